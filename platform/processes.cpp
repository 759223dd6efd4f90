/*
 * Starts programs and loads libraries that are named the Windows way. FindProgram turns the name
 * into a host file, Spawn starts it with clean signal settings in a session of its own, and
 * StartProcess and RunProcess differ only in who waits for the end. LoadedLibrary builds its path
 * from the same Stem, but looks in no more than two folders.
 */
#include "platform/processes.h"

#include <dlfcn.h>
#include <signal.h>
#include <spawn.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <thread>

#include "platform/paths.h"
#include "platform/text_tables.h"

extern char** environ;

namespace lark {
namespace {

// A colon counts as well, so "C:NAME.EXE" has a folder.
bool HasFolder(std::string_view file) { return file.find_first_of("\\/:") != std::string_view::npos; }

// The name without its folder and its last extension, in small letters.
std::string Stem(std::string_view file) {
  const size_t separator = file.find_last_of("\\/:");
  if (separator != std::string_view::npos) file.remove_prefix(separator + 1);
  // "C:\lark\LARKDESK.EXE" gives "larkdesk". Without a dot rfind returns npos, and the whole name
  // stays.
  return LowerCase(file.substr(0, file.rfind('.')));
}

bool IsProgram(const std::string& hostPath) {
  struct stat info;
  return !hostPath.empty() && stat(hostPath.c_str(), &info) == 0 && S_ISREG(info.st_mode) &&
         access(hostPath.c_str(), X_OK) == 0;
}

// The program starts with every signal as usual, and outlives the terminal of this one.
class SpawnSettings {
 public:
  // A child inherits blocked and ignored signals. The empty mask unblocks them and the full
  // default set undoes the ignoring; the flags are needed for either to take effect.
  explicit SpawnSettings(const std::string& workingFolder) {
    sigset_t signals;
    posix_spawnattr_init(&attributes_);
    sigemptyset(&signals);
    posix_spawnattr_setsigmask(&attributes_, &signals);
    sigfillset(&signals);
    posix_spawnattr_setsigdefault(&attributes_, &signals);
    posix_spawnattr_setflags(&attributes_,
                             POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSID);
    posix_spawn_file_actions_init(&actions_);
    // The change of folder happens in the child alone; this process stays where it is.
    if (!workingFolder.empty()) posix_spawn_file_actions_addchdir_np(&actions_, workingFolder.c_str());
  }
  ~SpawnSettings() {
    posix_spawn_file_actions_destroy(&actions_);
    posix_spawnattr_destroy(&attributes_);
  }
  SpawnSettings(const SpawnSettings&) = delete;
  SpawnSettings& operator=(const SpawnSettings&) = delete;

  const posix_spawnattr_t* Attributes() const { return &attributes_; }
  const posix_spawn_file_actions_t* Actions() const { return &actions_; }

 private:
  posix_spawnattr_t attributes_;
  posix_spawn_file_actions_t actions_;
};

// 0 when it can't be started.
pid_t Spawn(std::string_view file, const std::vector<std::string>& arguments,
            std::string_view workingFolder) {
  std::string program = FindProgram(file);
  if (program.empty()) return 0;
  // The first entry is by custom the program's own name. The array points into program and
  // arguments, which must outlive the call below.
  std::vector<char*> vector{program.data()};
  for (const std::string& argument : arguments) vector.push_back(const_cast<char*>(argument.c_str()));
  vector.push_back(nullptr);

  const std::string folder = workingFolder.empty() ? "" : HostPath(workingFolder);
  // A folder that was named but has no host path is a failure; going on would start the program in
  // the current folder instead.
  if (folder.empty() && !workingFolder.empty()) return 0;
  SpawnSettings settings(folder);
  pid_t child;
  // The variant with p searches PATH for a name without a slash, which is what FindProgram leaves
  // when nothing lies beside this program. The error is the return value, not errno.
  const int error = posix_spawnp(&child, program.c_str(), settings.Actions(), settings.Attributes(),
                                 vector.data(), environ);
  return error == 0 ? child : 0;
}

std::optional<int> AwaitExitCode(pid_t child) {
  int status = -1;
  while (waitpid(child, &status, 0) < 0 && errno == EINTR) continue;
  // A program killed by a signal has no exit code. If waitpid itself fails, status is still -1,
  // whose low seven bits aren't 0, so that counts as no exit as well.
  return WIFEXITED(status) ? std::optional(WEXITSTATUS(status)) : std::nullopt;
}

}  // namespace

std::string FindProgram(std::string_view file) {
  if (!HasFolder(file)) {
    // The name now has a folder, so the call goes only one level deep.
    const std::string beside = FindProgram(GetProgramFolder() + "\\" + std::string(file));
    return beside.empty() ? WindowsToUtf8(file) : beside;
  }
  const std::string asNamed = HostPath(file);
  if (IsProgram(asNamed)) return asNamed;
  // Keeps the separator: "C:\lark\LARKDESK.EXE" gives "C:\lark\", to which the stem is added.
  const std::string folder(file.substr(0, file.find_last_of("\\/:") + 1));
  const std::string native = HostPath(folder + Stem(file));
  return IsProgram(native) ? native : "";
}

bool StartProcess(std::string_view file, const std::vector<std::string>& arguments,
                  std::string_view workingFolder) {
  const pid_t child = Spawn(file, arguments, workingFolder);
  if (child == 0) return false;
  // Somebody has to take the exit code, or the ended program stays in the process table.
  std::thread([child] { AwaitExitCode(child); }).detach();
  return true;
}

std::optional<int> RunProcess(std::string_view file, const std::vector<std::string>& arguments) {
  const pid_t child = Spawn(file, arguments, {});
  return child == 0 ? std::nullopt : AwaitExitCode(child);
}

std::unique_ptr<LoadedLibrary> LoadedLibrary::Load(std::string_view fileName,
                                                   std::string_view installFolder) {
  // A name with a folder could lead out of the two permitted ones, so it is refused before any
  // path is made.
  if (HasFolder(fileName)) return nullptr;
  for (const std::string& folder : {GetProgramFolder(), std::string(installFolder)}) {
    // Without a folder the path would begin with "\lib" and point to neither of the two.
    if (folder.empty()) continue;
    const std::string path = HostPath(folder + "\\lib" + Stem(fileName) + ".so");
    // Its code stays: objects of libraries that it uses may live until the program ends.
    void* handle = path.empty() ? nullptr : dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE);
    // The constructor is private, so make_unique can't be used. If dlopen fails, the next folder
    // gets its turn.
    if (handle) return std::unique_ptr<LoadedLibrary>(new LoadedLibrary(handle));
  }
  return nullptr;
}

// Gives back the handle only; RTLD_NODELETE keeps the code mapped, so addresses from Find still
// point to it.
LoadedLibrary::~LoadedLibrary() { dlclose(handle_); }

void* LoadedLibrary::Find(const std::string& exportName) const { return dlsym(handle_, exportName.c_str()); }

}  // namespace lark
