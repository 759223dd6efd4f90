// Stands in for the desktop client. It reads commands from standard input, one on a line, with quotes around
// words that hold blanks, and serves the relay meanwhile. What a command prints ends with a line "ok" or
// "failed: ...". The program ends with its input.

#include <poll.h>
#include <unistd.h>

#include <array>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iomanip>
#include <iostream>
#include <iterator>
#include <map>
#include <optional>
#include <sstream>
#include <stdexcept>

#include "foundation/lk_timer.h"
#include "foundation/message_pump.h"
#include "platform/message_queue.h"
#include "standin/client_user.h"
#include "standin/desktop_client.h"
#include "standin/mail_folder.h"

namespace lark {
namespace {

// The limit for each single wait on the relay. LogIn can wait twice, for idleness and for the
// login, so it may take up to 40 seconds.
constexpr std::chrono::seconds kPatience{20};

using Words = std::vector<std::string>;

// What is thrown here ends the command, not the program: Run catches it and prints the text after
// "failed: ".
void Require(bool isGood, const char* trouble) {
  if (!isGood) throw std::runtime_error(trouble);
}

// Binary mode keeps the bytes unchanged, and an empty file gives an empty string.
std::string ReadHostFile(const std::filesystem::path& path) {
  std::ifstream file(path, std::ios::binary);
  Require(file.good(), "the file can't be read");
  return {std::istreambuf_iterator<char>(file), {}};
}

void Print(const ClientMail& mail) {
  std::cout << "From:       " << mail.sender.name << " <" << mail.sender.address << ">\n"
            << "Subject:    " << mail.subject << "\n";
  for (const ClientMail::Attachment& attachment : mail.attachments) {
    std::cout << "Attachment: " << attachment.name << ", " << attachment.contents.size() << " bytes\n";
  }
  std::cout << "\n" << mail.text << "\n";
}

// Looks commands up in a table and runs them as member functions, because they share state:
// `login` sets the user whose folders `compose`, `send`, `fetch` and `inbox` then use.
class CommandReader {
 public:
  bool Run(const std::string& line);

 private:
  struct Command {
    size_t arguments;  // at least
    const char* usage;
    void (CommandReader::*run)(const Words& words);
  };
  static const std::map<std::string, Command> kCommands;

  void MakeUser(const Words& words);
  void Compose(const Words& words);
  void LogIn(const Words& words);
  void Attach(const Words& words);
  void Send(const Words& words);
  void Fetch(const Words& words);
  void PrintInbox(const Words& words);
  void StopTransfers(const Words& words);
  void QuitRelay(const Words& words);

  LkTimer timer_{TimerKind::kProgram};
  DesktopClient client_;
  // The folder given to the last `login`; empty before that.
  std::string user_;
};

// Run checks the number in each entry before the call, so a handler may use that many words
// without a check of its own. With 3 for `compose`, words[0] to words[2] exist. Raise the number
// when a handler reads more.
const std::map<std::string, CommandReader::Command> CommandReader::kCommands = {
    {"user", {5, "user FOLDER FIRST-NAME LAST-NAME POP3-PORT SMTP-PORT", &CommandReader::MakeUser}},
    {"login", {1, "login FOLDER", &CommandReader::LogIn}},
    {"attach", {0, "attach", &CommandReader::Attach}},
    {"compose", {3, "compose ADDRESS SUBJECT TEXT [FILE...]", &CommandReader::Compose}},
    {"send", {0, "send", &CommandReader::Send}},
    {"fetch", {1, "fetch COUNT", &CommandReader::Fetch}},
    {"inbox", {0, "inbox", &CommandReader::PrintInbox}},
    {"stop", {0, "stop", &CommandReader::StopTransfers}},
    {"quit", {0, "quit", &CommandReader::QuitRelay}},
};

bool CommandReader::Run(const std::string& line) {
  std::istringstream stream(line);
  std::string name;
  stream >> name;
  Words words;
  // A word in quotes may hold blanks or be empty. Inside quotes a backslash escapes the next
  // character, so a quote is written \" and a backslash \\.
  for (std::string word; stream >> std::quoted(word);) words.push_back(word);
  try {
    const auto command = kCommands.find(name);
    Require(command != kCommands.end(), "there is no such command");
    Require(words.size() >= command->second.arguments, command->second.usage);
    (this->*command->second.run)(words);
    // endl also flushes, so whoever drives the program through a pipe gets the answer at once.
    std::cout << "ok" << std::endl;
    return true;
  } catch (const std::exception& error) {
    std::cout << "failed: " << error.what() << std::endl;
    return false;
  }
}

// The user's servers are on loopback, and his password there is "secret".
void CommandReader::MakeUser(const Words& words) {
  ClientUser user(words[0]);
  AccountRecord& account = user.accounts.mainAccount;
  account.person.firstName = PString(words[1]);
  account.person.lastName = PString(words[2]);
  // The field is a signed 16-bit number, so ports above 32767 wrap: 50000 is kept as -15536, which
  // has the same bits.
  account.popPort = static_cast<int16_t>(std::stoi(words[3]));
  account.smtpPort = static_cast<int16_t>(std::stoi(words[4]));
  user.Save();
}

// A relay that runs takes the user over when it has nothing else to do.
void CommandReader::LogIn(const Words& words) {
  user_ = words[0];
  // Without a relay there is nobody to tell; the user is only set, and `attach` can later wait for
  // a relay that has been started.
  if (!DesktopClient::IsRelayThere()) return client_.SetUser(user_);
  Require(DesktopClient::WaitUntil([] { return DesktopClient::Ask(RelayCommand::kIsIdle) != 0; }, kPatience),
          "the relay stays busy");
  // The user changes only after the relay has reported itself idle, and before it is told to log
  // in.
  client_.SetUser(user_);
  DesktopClient::Tell(RelayCommand::kLogIn);
  Attach(words);
}

// Waits for a relay that has just been started.
void CommandReader::Attach(const Words&) {
  Require(client_.WaitForLogin(kPatience), "the relay doesn't log the user in");
}

void CommandReader::Compose(const Words& words) {
  const ClientUser user(user_);
  const PersonalRecord& person = user.accounts.mainAccount.person;
  ClientMail mail = {.sender = {person.firstName.ToStdString() + " " + person.lastName.ToStdString(),
                                person.email.ToStdString()},
                     .recipients = {{"", words[0]}},
                     .subject = words[1],
                     .text = words[2]};
  // The words after the text are files: with five words, words[3] and words[4] are attached.
  for (size_t i = 3; i < words.size(); i++) {
    const std::filesystem::path path = words[i];
    // The attachment is named by the last part of the path, "map.png" for "/tmp/map.png". A file
    // that can't be read throws here, before anything is put into the outbox.
    mail.attachments.push_back({path.filename(), ReadHostFile(path)});
  }
  PutIntoOutbox(user.MailFolder("Outbox"), mail);
}

void CommandReader::Send(const Words&) {
  const std::string outbox = ClientUser(user_).MailFolder("Outbox");
  DesktopClient::Tell(RelayCommand::kSendMail);
  // The mail counts as sent when no address file is left in the outbox.
  Require(DesktopClient::WaitUntil([&] { return CountWaitingMail(outbox) == 0; }, kPatience),
          "mail stays in the outbox");
}

void CommandReader::Fetch(const Words& words) {
  const std::string inbox = ClientUser(user_).MailFolder("Inbox");
  // Converted before the relay is told anything, so a word that is no number fails without
  // starting a transfer.
  const size_t count = std::stoul(words[0]);
  DesktopClient::Tell(RelayCommand::kCheckAndSend);
  // The count is the total in the inbox, not the number of new messages: with 2 there already,
  // `fetch 3` waits for one more. Each check reads the whole folder again.
  Require(DesktopClient::WaitUntil([&] { return ReadMailFolder(inbox).size() >= count; }, kPatience),
          "the mail doesn't come");
}

void CommandReader::PrintInbox(const Words&) {
  for (const ClientMail& mail : ReadMailFolder(ClientUser(user_).MailFolder("Inbox"))) Print(mail);
}

void CommandReader::StopTransfers(const Words&) { DesktopClient::Ask(RelayCommand::kStopTransfer); }

void CommandReader::QuitRelay(const Words&) {
  DesktopClient::Tell(RelayCommand::kStopRequest, kQuit);
  Require(DesktopClient::WaitUntil([] { return !DesktopClient::IsRelayThere(); }, kPatience),
          "the relay doesn't end");
}

// Lines of standard input. Messages are served until one comes; none at the end.
class InputLines {
 public:
  std::optional<std::string> Next() {
    size_t end;
    // Lines that are already buffered are handed out without polling, so messages are served only
    // when the buffer holds no whole line.
    while ((end = waiting_.find('\n')) == std::string::npos) {
      std::array<pollfd, 2> sources{{{STDIN_FILENO, POLLIN, 0}, {QueueDescriptor(), POLLIN, 0}}};
      // Sleeps without a limit until input or a message comes. Messages are served after each
      // wake, whichever source caused it.
      poll(sources.data(), sources.size(), -1);
      PumpMessages();
      // Tests for any event, not just POLLIN: a closed pipe may report only a hangup, and the read
      // then finds the end.
      if (sources[0].revents != 0 && !ReadMore()) return std::nullopt;
    }
    // With "a\nbc" waiting, the end is 1: "a" is answered, two characters are erased and "bc"
    // stays for the next call.
    std::string line = waiting_.substr(0, end);
    waiting_.erase(0, end + 1);
    return line;
  }

 private:
  // Called only after poll has reported the input, so it doesn't hold up the messages. False at
  // the end of the input and on a read error alike.
  bool ReadMore() {
    std::array<char, 4096> buffer;
    const ssize_t size = read(STDIN_FILENO, buffer.data(), buffer.size());
    if (size > 0) waiting_.append(buffer.data(), static_cast<size_t>(size));
    return size > 0;
  }

  std::string waiting_;
};

int RunCommands() {
  if (!std::getenv("LARK_HOME")) {
    std::cerr << "LARK_HOME must name a folder to play in: real mail isn't touched\n";
    return 1;
  }
  MakeInstallation();
  CommandReader commands;
  InputLines lines;
  // &= runs the command whatever came before, so one failure doesn't stop the rest but still makes
  // the exit code 1.
  bool isGood = true;
  while (const auto line = lines.Next()) isGood &= commands.Run(*line);
  return isGood ? 0 : 1;
}

}  // namespace
}  // namespace lark

int main() { return lark::RunCommands(); }
