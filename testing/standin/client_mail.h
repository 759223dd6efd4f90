#pragma once

#include <string>
#include <vector>

namespace lark {

// A message as a person writes and reads it: texts in UTF-8, with LF line ends.
struct ClientMail {
  struct Person {
    std::string name;
    std::string address;
  };
  struct Attachment {
    std::string name;
    std::string contents;
  };

  Person sender;
  std::vector<Person> recipients = {};
  std::string subject = {};
  std::string text = {};
  std::vector<Attachment> attachments = {};
};

// One message file in the client's format. Paths are "C:\...". What fails is thrown.
void WriteStoredMail(const std::string& path, const ClientMail& mail);
ClientMail ReadStoredMail(const std::string& path);

}  // namespace lark
