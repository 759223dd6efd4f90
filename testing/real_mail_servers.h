#pragma once

#include <sys/types.h>

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace lark {

// Dovecot for POP3 and aiosmtpd for SMTP, on ports of 127.0.0.1 and in a folder of their own; the machine's
// own mail is never touched. The users "ann" and "bob" have the password "secret". Mail that is sent to
// "ann@anywhere" over SMTP arrives in her POP3 mailbox.
class RealMailServers {
 public:
  // Whether the packages dovecot-pop3d, dovecot-lmtpd and python3-aiosmtpd are there.
  static bool AreInstalled();

  // Throws std::runtime_error when the servers don't start.
  RealMailServers();
  ~RealMailServers();
  RealMailServers(const RealMailServers&) = delete;
  RealMailServers& operator=(const RealMailServers&) = delete;

  uint16_t PopPort() const { return popPort_; }
  uint16_t SmtpPort() const { return smtpPort_; }

  // Puts copies of a message (with LF line ends) into the user's mailbox.
  void FillMailbox(const std::string& user, std::string_view message, size_t count) const;
  size_t CountMail(const std::string& user) const;

 private:
  std::string hostFolder_;
  pid_t process_ = -1;
  int input_ = -1;  // the servers end when it closes
  uint16_t popPort_ = 0;
  uint16_t smtpPort_ = 0;
};

}  // namespace lark
