/*
 * Offers the dial-up calls by running the Connect and Disconnect commands that PHONEBOOK.INI holds
 * for an entry. LoadDialupLibrary hands out functions bound to one Phonebook, unless
 * SetDialupLibrary has put something else in its place. Dial starts a command, stores a line and
 * leaves a detached thread to wait for the end; the outcome is posted to a window made in the
 * dialling thread and so reaches the notifier. The handle from Dial leads the other calls to the
 * line until HangUp removes it. A mutex guards the lines, which callers and threads share.
 */
#include "platform/dialup.h"

#include <ifaddrs.h>
#include <signal.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/types.h>
#include <sys/wait.h>

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/settings.h"
#include "platform/text_tables.h"
#include "platform/windows.h"

extern char** environ;

namespace lark {
namespace {

constexpr char kFileName[] = "PHONEBOOK.INI";
constexpr uint32_t kDialling = 0;
constexpr uint32_t kEntryNotFound = 623;
constexpr uint32_t kDeviceError = 651;
constexpr uint32_t kInvalidHandle = 6;

// The words of a command line; double quotes keep blanks together.
std::vector<std::string> SplitCommand(const std::string& command) {
  std::vector<std::string> words;
  bool isInWord = false;
  bool isQuoted = false;
  for (const char c : command) {
    const bool isBreak = !isQuoted && (c == ' ' || c == '\t');
    // A quote opens a word as well, so "" makes an empty one, and a "b c"d makes two: a and b cd.
    if (!isBreak && !std::exchange(isInWord, true)) words.emplace_back();
    if (isBreak) isInWord = false;
    if (c == '"') isQuoted = !isQuoted;
    if (!isBreak && c != '"') words.back() += c;
  }
  return words;
}

std::string CommandOf(const std::string& entryName, std::string_view key) {
  return GetPrivateProfileString(entryName, key, "", kFileName);
}

// 0 when the command can't be started.
pid_t StartCommand(const std::string& command) {
  // Quotes around a program's path alone are gone: settings come without those at their ends.
  std::vector<std::string> words{WindowsToUtf8(command)};
  if (!FileExists(command)) words = SplitCommand(words[0]);
  // A command of blanks alone has no words, and arguments[0] below would be null.
  if (words.empty()) return 0;
  std::vector<char*> arguments;
  for (std::string& word : words) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  pid_t process = 0;
  return posix_spawnp(&process, arguments[0], nullptr, nullptr, arguments.data(), environ) == 0 ? process : 0;
}

// Returns when the process has ended, which then still has its number until TakeExitCode.
void AwaitEnd(pid_t process) {
  // WNOWAIT leaves the ended process unreaped, so the system can't give its number to another
  // while HangUp may still signal it.
  siginfo_t info;
  while (waitid(P_PID, static_cast<id_t>(process), &info, WEXITED | WNOWAIT) != 0 && errno == EINTR) continue;
}

bool TakeExitCode(pid_t process) {
  // If waitpid fails, -1 stays and doesn't count as a normal exit, so the answer is false, as for
  // a command ended by a signal.
  int status = -1;
  while (waitpid(process, &status, 0) < 0 && errno == EINTR) continue;
  return WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

// The names of the machine's network interfaces that have an address.
std::set<std::string> Interfaces() {
  std::set<std::string> names;
  ifaddrs* first = nullptr;
  if (getifaddrs(&first) != 0) return names;
  for (const ifaddrs* each = first; each; each = each->ifa_next) {
    // An interface may come without an address, or once for each of several; the set keeps its
    // name once. IPv4 alone counts.
    if (each->ifa_addr && each->ifa_addr->sa_family == AF_INET) names.insert(each->ifa_name);
  }
  freeifaddrs(first);
  return names;
}

// The dial-up service over the user's phonebook file. It knows the lines that this process has dialled.
class Phonebook {
 public:
  static Phonebook& Get();
  static bool Exists();
  DialupLibrary Library();

 private:
  struct Line {
    std::string entryName;
    uint32_t state = 0;
    pid_t connecting = 0;  // the command that runs, or 0
    WindowHandle window = kNoWindow;
    std::set<std::string> interfaces;  // that came with it
  };

  Phonebook() = default;
  uint32_t EnumConnections(std::vector<DialupConnection>& connections);
  uint32_t Dial(const DialupParameters& parameters, DialupNotifier notifier, DialupHandle& connection);
  uint32_t HangUp(DialupHandle connection);
  uint32_t GetConnectStatus(DialupHandle connection, DialupStatus& status);
  void OnConnectEnded(DialupHandle connection, bool isConnected, const std::set<std::string>& before);
  static bool HasDropped(const Line& line);

  // Guards lines_, next_ and the process number in connecting, which a thread reaps and HangUp
  // signals.
  std::mutex mutex_;
  std::map<DialupHandle, Line> lines_;
  // Counts up and is not reset, so a thread that ends late can't take a newer line for its own.
  DialupHandle next_ = 1;
};

// Tells an empty library that was set, and so means no dial-up, from none set at all.
struct Choice {
  bool isMade = false;
  std::optional<DialupLibrary> library;
};

Choice& ChosenLibrary() {
  static Choice choice;
  return choice;
}

}  // namespace

Phonebook& Phonebook::Get() {
  // Never destroyed: commands may outlive the main thread's objects.
  static Phonebook& phonebook = *new Phonebook;
  return phonebook;
}

bool Phonebook::Exists() { return FileExists(GetWindowsDirectory() + "\\" + kFileName); }

DialupLibrary Phonebook::Library() {
  DialupLibrary library;
  library.RasEnumConnections = [this](auto& connections) { return EnumConnections(connections); };
  library.RasDial = [this](const auto& parameters, DialupNotifier notifier, DialupHandle& connection) {
    return Dial(parameters, std::move(notifier), connection);
  };
  library.RasHangUp = [this](DialupHandle connection) { return HangUp(connection); };
  library.RasGetConnectStatus = [this](DialupHandle connection, DialupStatus& status) {
    return GetConnectStatus(connection, status);
  };
  return library;
}

uint32_t Phonebook::EnumConnections(std::vector<DialupConnection>& connections) {
  std::lock_guard lock(mutex_);
  connections.clear();
  // Lines still dialling, failed or dropped are listed too; GetConnectStatus tells their state.
  for (const auto& [handle, line] : lines_) connections.push_back({handle, line.entryName, "", ""});
  return 0;
}

uint32_t Phonebook::Dial(const DialupParameters& parameters, DialupNotifier notifier,
                         DialupHandle& connection) {
  const std::string command = CommandOf(parameters.entryName, "Connect");
  if (command.empty()) return kEntryNotFound;
  std::lock_guard lock(mutex_);
  // Taken before the command starts; later, an interface it brought would look like an old one.
  const std::set<std::string> before = Interfaces();
  const pid_t process = StartCommand(command);
  if (process == 0) return kDeviceError;
  const DialupHandle handle = connection = next_++;
  // The outcome comes to the dialling thread as a message.
  const WindowHandle window = CreateMessageWindow(
      "LkDialup", "", [handle, notifier](WindowHandle, uint32_t message, uint32_t state, uint32_t error) {
        if (message == kWmUser) notifier(handle, state, error);
        return 0u;
      });
  // The mutex is held from before the start until here, so the thread finds the line however soon
  // the command ends.
  lines_[handle] = {parameters.entryName, kDialling, process, window, {}};
  std::thread([this, handle, process, before] {
    // Waits without the mutex, so that a long connect doesn't block HangUp or the status.
    AwaitEnd(process);
    std::lock_guard ended(mutex_);
    // Reaping and setting connecting to 0 share one lock: HangUp sees either a process that still
    // holds its number or none.
    const bool isConnected = TakeExitCode(process);
    OnConnectEnded(handle, isConnected, before);
  }).detach();
  return 0;
}

void Phonebook::OnConnectEnded(DialupHandle connection, bool isConnected,
                               const std::set<std::string>& before) {
  const auto place = lines_.find(connection);
  // HangUp may have removed the line meanwhile; then nobody is notified.
  if (place == lines_.end()) return;
  Line& line = place->second;
  line.connecting = 0;
  line.state = isConnected ? kDialupConnected : kDialupDisconnected;
  line.interfaces = Interfaces();
  // With lo and eth0 before, and lo, eth0 and ppp0 now, ppp0 is left.
  std::erase_if(line.interfaces, [&](const std::string& name) { return before.contains(name); });
  PostMessage(line.window, kWmUser, line.state, isConnected ? 0 : kDeviceError);
}

// Whether the provider has ended the line, which no command tells: its network interfaces are gone then. One
// that brought none is taken to be up.
bool Phonebook::HasDropped(const Line& line) {
  if (line.state != kDialupConnected || line.interfaces.empty()) return false;
  const std::set<std::string> now = Interfaces();
  return std::ranges::none_of(line.interfaces, [&](const std::string& name) { return now.contains(name); });
}

uint32_t Phonebook::HangUp(DialupHandle connection) {
  std::unique_lock lock(mutex_);
  const auto place = lines_.find(connection);
  if (place == lines_.end()) return kInvalidHandle;
  Line& line = place->second;
  if (line.connecting != 0) kill(line.connecting, SIGTERM);
  // Taken out now, because erase below destroys the line before the window's turn comes.
  const WindowHandle window = std::exchange(line.window, kNoWindow);
  const bool wasUp = line.state != kDialupDisconnected;
  // A line whose connect command failed has nothing to end, so no command runs and it is erased at
  // once.
  const pid_t process = wasUp ? StartCommand(CommandOf(line.entryName, "Disconnect")) : 0;
  if (process == 0) {
    lines_.erase(place);
  } else {
    // The line is gone when the command has ended.
    std::thread([this, connection, process] {
      // No line holds this number, so it can be reaped without the mutex. The exit code doesn't
      // matter: the line goes either way.
      TakeExitCode(process);
      std::lock_guard ended(mutex_);
      lines_.erase(connection);
    }).detach();
  }
  lock.unlock();
  DestroyWindow(window);
  return 0;
}

uint32_t Phonebook::GetConnectStatus(DialupHandle connection, DialupStatus& status) {
  std::lock_guard lock(mutex_);
  const auto place = lines_.find(connection);
  if (place == lines_.end()) return kInvalidHandle;
  // Worked out at each call and not stored, so the line counts as up again if its interface
  // returns.
  status.state = HasDropped(place->second) ? kDialupDisconnected : place->second.state;
  return 0;
}

std::optional<DialupLibrary> LoadDialupLibrary() {
  if (ChosenLibrary().isMade) return ChosenLibrary().library;
  if (!Phonebook::Exists()) return std::nullopt;
  return Phonebook::Get().Library();
}

void SetDialupLibrary(std::optional<DialupLibrary> library) { ChosenLibrary() = {true, std::move(library)}; }

}  // namespace lark
