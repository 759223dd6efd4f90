/*
 * Runs the mail servers through a Python script in a child process and reaches their mailboxes
 * directly through the file system. The constructor makes a temporary folder, starts the script
 * with pipes as its standard input and output, and waits for the two port numbers. The input pipe
 * then stays open for the object's life. FillMailbox and CountMail work in folders such as
 * mail/ann/Maildir below the temporary one.
 */
#include "testing/real_mail_servers.h"

#include <fcntl.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <stdexcept>

namespace lark {
namespace {

constexpr char kScript[] = TESTING_FOLDER "/real_mail_servers.py";

}  // namespace

bool RealMailServers::AreInstalled() {
  for (const char* file : {"/usr/sbin/dovecot", "/usr/lib/dovecot/pop3", "/usr/lib/dovecot/lmtp",
                           "/usr/lib/python3/dist-packages/aiosmtpd"}) {
    if (!std::filesystem::exists(file)) return false;
  }
  return true;
}

RealMailServers::RealMailServers() {
  char folder[] = "/tmp/lark-mail-XXXXXX";
  if (!mkdtemp(folder)) throw std::runtime_error("no temporary folder can be made");
  hostFolder_ = folder;

  std::array<int, 2> input;
  std::array<int, 2> output;
  // The copies that dup2 makes lose the close-on-exec flag, so the script keeps just its two
  // standard streams. If it inherited the writing end of its own input, it would never see that
  // input end.
  if (pipe2(input.data(), O_CLOEXEC) != 0 || pipe2(output.data(), O_CLOEXEC) != 0) {
    throw std::runtime_error("no pipe can be made");
  }
  process_ = fork();
  if (process_ == 0) {
    dup2(input[0], STDIN_FILENO);
    dup2(output[1], STDOUT_FILENO);
    execl("/usr/bin/python3", "python3", kScript, folder, nullptr);
    // Reached only when Python can't be started. The child's end of the output pipe closes with
    // it, and the parent's fscanf fails instead of waiting.
    _exit(127);
  }
  close(input[0]);
  // While the parent held this end, reading from a script that has died would never end.
  close(output[1]);
  input_ = input[1];

  FILE* answer = fdopen(output[0], "r");
  const bool isReady = fscanf(answer, "%hu %hu", &popPort_, &smtpPort_) == 2;
  fclose(answer);
  // A constructor that throws gets no destructor call, so the folder named here stays to be looked
  // into.
  if (!isReady) throw std::runtime_error("the mail servers don't start: see " + hostFolder_);
}

RealMailServers::~RealMailServers() {
  // Closing comes first, since the script waits for it and waitpid waits for the script. The
  // folder goes last, when the script has ended.
  close(input_);
  waitpid(process_, nullptr, 0);
  std::error_code ignored;  // a folder that stays harms no other test
  std::filesystem::remove_all(hostFolder_, ignored);
}

void RealMailServers::FillMailbox(const std::string& user, std::string_view message, size_t count) const {
  const std::filesystem::path home = hostFolder_ + "/mail/" + user;
  struct stat owner;
  if (stat(home.parent_path().c_str(), &owner) != 0) throw std::runtime_error("the mail folder is gone");
  // What is made here gets the owner and group of the folder that holds all mailboxes.
  const auto give = [&](const std::filesystem::path& path) {
    if (chown(path.c_str(), owner.st_uid, owner.st_gid) != 0) {
      throw std::runtime_error("can't give away " + path.string());
    }
  };
  // Outer folders come before inner ones, so each is given away and none is made unnoticed as a
  // parent. The empty name stands for the user's home itself.
  for (const char* folder : {"", "Maildir", "Maildir/new", "Maildir/cur", "Maildir/tmp"}) {
    std::filesystem::create_directories(home / folder);
    give(home / folder);
  }
  // Static, so that names don't repeat between objects of one process either; the first is
  // 1000001.test.host.
  static int64_t lastMail = 1000000;  // Dovecot remembers every name
  for (size_t i = 0; i < count; i++) {
    const std::filesystem::path mail = home / "Maildir/new" / (std::to_string(++lastMail) + ".test.host");
    std::ofstream(mail, std::ios::binary) << message;
    give(mail);
  }
}

size_t RealMailServers::CountMail(const std::string& user) const {
  size_t count = 0;
  // In a Maildir, mail moves from new to cur once a reader has seen it, so both count. A missing
  // folder counts as empty.
  for (const char* folder : {"new", "cur"}) {
    const std::filesystem::path path = hostFolder_ + "/mail/" + user + "/Maildir/" + folder;
    if (!std::filesystem::exists(path)) continue;
    for ([[maybe_unused]] const auto& mail : std::filesystem::directory_iterator(path)) count++;
  }
  return count;
}

}  // namespace lark
