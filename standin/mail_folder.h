#pragma once

#include <cstddef>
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

// What the desktop client does with the mail folders that it shares with the relay. Folders are "C:\...\" and
// have an index, as ClientUser makes them. What fails is thrown.

// Leaves a message for the relay to send: the stored message, its place in the index and its address file.
// Answers the path of the stored message.
std::string PutIntoOutbox(const std::string& outbox, const ClientMail& mail);

// How many messages of the outbox wait to be sent.
size_t CountWaitingMail(const std::string& outbox);

// All messages that the folder's index lists.
std::vector<ClientMail> ReadMailFolder(const std::string& folder);

}  // namespace lark
