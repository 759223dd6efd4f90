#pragma once

#include <cstddef>
#include <deque>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "convert/desktopmsg/directory_record.h"
#include "foundation/zn_file.h"
#include "mailproto/lk_backgnd_data.h"
#include "mailproto/outgoing_mail.h"
#include "prefs/tagged_value.h"
#include "store/mail_user.h"
#include "store/message_convert.h"

namespace lark {

// Marks a message of the outbox as being in somebody's hands: by an empty file with its name and the
// extension ".SEM". The desktop client keeps to the same rule.
//
// The lock file outlives the object, and the program: only Release removes it.
class LkMailMessageSemaphore {
 public:
  // `path` is any file of the message. False when somebody has the message, or the lock file can't be made;
  // the lock that is held already stays.
  bool Acquire(std::string_view path);

  // Removes the lock of the message that was acquired last. False when none is held, or it was gone already.
  bool Release();
  // Removes the lock of any message.
  static bool Release(std::string_view path);

  bool IsHeld() const { return !path_.empty(); }
  // Whether anybody has the message.
  static bool IsLocked(std::string_view path);

  // Leaves the lock file where it is, for good.
  void Forget() { path_.clear(); }

 private:
  std::string path_;  // of the message; empty while none is held
};

// The file of refused recipients beside a message of the outbox: a line for each, its address, a tab and the
// server's reply. While it exists, the message isn't sent again.
class LkBadAddressFile {
 public:
  // With an extension, the file that has it and otherwise this path.
  explicit LkBadAddressFile(std::string_view path, std::string_view extension = {});

  bool Exists() const;

  // Makes the file when there is none. A line end inside the texts becomes a blank, so a server can't add
  // lines of its own.
  static bool AppendEntry(ZnFile& file, std::string_view address, std::string_view reply);

 private:
  FileSpec file_;
};

// Turns the outbox into a sequence of messages for the SMTP session. The desktop client leaves two files for
// each: the stored message (".EML") and the list of its recipients (".ADR"). Recipients that want the message
// in the same form make up a group; each group gets a converted copy of its own, and leaves the list then.
// Those whom the server doesn't take now stay on the list for a later session, and hold up nobody else.
//
// When every group has been sent, the stored message moves into the sent-mail folder. When the server refused
// anybody and nobody waits, it stays in the outbox, and is no longer offered for sending. A sent message that
// can't be moved stays as well, locked, so that nobody gets it twice; later sessions try again.
//
// Beside each lock of its own there is a note in the work folder (".SND"). When the program is killed, its
// next run finishes by these notes what was begun.
//
// A message that was given up comes last in later sessions: if one always breaks the connection, the others
// are sent all the same.
class LkBackgrndOutbox {
 public:
  explicit LkBackgrndOutbox(LkrMessageConvert& convert) : convert_(convert) {}

  // The account's data must stay as they are while messages are sent.
  void SetAccount(const LkBackgndData& account) { account_ = &account; }

  // Unlocks the messages that an earlier run had in its hands, and files those that the server had taken. Not
  // for use during a session.
  void FinishInterrupted();

  // Whether any list of recipients lies in the outbox, also one that a scan would pass over.
  bool MessageFileExists() const;

  OutgoingResult Begin(SmtpMessage& message);
  // Books the message by its status and goes on to the next group. A message that can't be sent now is not
  // offered again before the next Begin.
  OutgoingResult Next(SmtpMessage& message);
  // Marks the message's index record.
  void FlagRefusedMessage(const SmtpMessage& message);
  // Gives the message up; a later session sends what hasn't been sent. Does nothing when there is none.
  void Release(SmtpMessage& message);

 private:
  OutgoingResult StartScan(SmtpMessage& message);
  OutgoingResult NextMessage(SmtpMessage& message);
  bool CanBeSent(const FileSpec& addressFile) const;
  bool MakeNote();
  bool TakeInHand();
  bool ReadAddressFile();

  struct Recipient {
    MailUser user;
    SendState state = SendState::kNotSent;  // he waits until a session has tried
  };
  size_t Count(SendState state) const;
  bool IsEverybodyServed() const { return Count(SendState::kSent) == recipients_.size(); }
  std::span<Recipient> NextGroup();
  OutgoingResult ConvertGroup(SmtpMessage& message);
  OutgoingResult PutOff(SmtpMessage& message);

  void BookGroup(const SmtpMessage& message);
  void KeepRemainingRecipients() const;
  void BookMessage(SmtpMessage& message);
  bool FileSentMessage();
  bool MoveToSentMail(const FileSpec& addressFile, DirectoryRecord sentRecord, bool isFirstTry);
  void LetGo();

  LkrMessageConvert& convert_;
  const LkBackgndData* account_ = nullptr;

  // Paths of address files.
  std::deque<std::string> waiting_;   // in this session
  std::vector<std::string> putOff_;   // until the next session
  std::vector<std::string> givenUp_;  // in any session, the latest at the end

  // The message in progress. It is locked as long as there is one.
  LkMailMessageSemaphore lock_;
  FileSpec addressFile_;
  FileSpec workFile_;
  DirectoryRecord record_;  // by which the outbox index knows it
  TaggedValue recipientList_;
  std::vector<Recipient> recipients_;  // in the order of the list
  std::span<Recipient> group_;         // those of the last group whom no session has tried yet
};

}  // namespace lark
