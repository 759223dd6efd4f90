#include "store/lk_backgrnd_outbox.h"

#include <algorithm>
#include <exception>
#include <functional>
#include <optional>
#include <utility>

#include "foundation/big_endian.h"
#include "foundation/disk_helpers.h"
#include "foundation/mac_date.h"
#include "platform/files.h"
#include "store/base_dir_file.h"

namespace lark {
namespace {

FileSpec LockFileOf(std::string_view path) {
  FileSpec file(path);
  file.SetPath(".SEM");
  return file;
}

std::string OnOneLine(std::string_view text) {
  std::string line(text.substr(0, text.find_last_not_of("\r\n") + 1));
  std::ranges::replace_if(
      line, [](char c) { return c == '\r' || c == '\n'; }, ' ');
  return line;
}

constexpr char kAddressFiles[] = "*.ADR";

FileSpec WithExtension(FileSpec file, std::string_view extension) {
  file.SetPath(extension);
  return file;
}

bool WantTheSameForm(const MailUser& a, const MailUser& b) {
  return a.options == b.options && a.outboundFlags.enclosureFlag == b.outboundFlags.enclosureFlag &&
         a.outboundFlags.dispositionNotificationFlag == b.outboundFlags.dispositionNotificationFlag;
}

// The record by which the outbox index knows a stored message. The message itself may leave out its own name.
std::optional<DirectoryRecord> RecordOf(const FileSpec& storedMessage) {
  ZnFile file(storedMessage.GetFullPath());
  DirectoryRecord record;
  if (!BaseDirFile::ReadFileHeader(file, record)) return std::nullopt;
  record.SetState(DirectoryRecord::kInUse);
  if (record.GetFileName().empty()) record.SetFileName(storedMessage.GetFileName());
  return record;
}

// Only these fields change: what else an index record and a message's own one differ in stays.
void WriteSendingTime(const FileSpec& storedMessage, uint32_t time) {
  constexpr int64_t kStateAt = 2;
  constexpr int64_t kStampAt = 300;
  ZnFile file(storedMessage.GetFullPath());
  if (!file.Open(kOpenRead | kOpenWrite | kOpenBinary)) return;
  BigEndianWriter stamp;
  stamp.Long(time);
  ZnFileSeek(file, kStateAt);
  file.put(DirectoryRecord::kInUse);
  ZnFileSeek(file, kStampAt);
  file << stamp.Record();
  file.Close();
}

}  // namespace

bool LkMailMessageSemaphore::Acquire(std::string_view path) {
  File lock;
  const FileError result = lock.Open(LockFileOf(path).GetFullPath(), FileAccess::kWrite,
                                     FileShare::kReadWrite, FileCreate::kCreateNew);
  if (result != FileError::kNone) return false;
  path_ = path;
  return true;
}

bool LkMailMessageSemaphore::Release() { return IsHeld() && Release(std::exchange(path_, {})); }

bool LkMailMessageSemaphore::Release(std::string_view path) { return DeleteFileSpec(LockFileOf(path)); }

LkBadAddressFile::LkBadAddressFile(std::string_view path, std::string_view extension) : file_(path) {
  if (!extension.empty()) file_.SetPath(extension);
}

bool LkBadAddressFile::Exists() const { return FileExists(file_.GetFullPath()); }

bool LkBadAddressFile::AppendEntry(ZnFile& file, std::string_view address, std::string_view reply) {
  if (!file.Open(kOpenWrite | kOpenAppend)) return false;
  file << OnOneLine(address) << '\t' << OnOneLine(reply) << std::endl;
  const bool isWritten = file.good();
  return file.Close() && isWritten;
}

bool LkBackgrndOutbox::MessageFileExists() const {
  return account_ && PathExists(account_->outboxFolder + kAddressFiles);
}

OutgoingResult LkBackgrndOutbox::Begin(SmtpMessage& message) {
  if (!account_) return OutgoingResult::kNothingLeft;
  Release(message);
  return StartScan(message);
}

OutgoingResult LkBackgrndOutbox::StartScan(SmtpMessage& message) {
  const FileSpec outbox(account_->outboxFolder, true);
  if (!scanner_.ChangeDirectory(outbox)) return OutgoingResult::kFailed;
  scanner_.SetPattern(WithExtension(outbox, kAddressFiles));
  scanner_.EndScan();
  return TakeNextMessage(message);
}

OutgoingResult LkBackgrndOutbox::TakeNextMessage(SmtpMessage& message) {
  while (scanner_.FindNext()) {
    addressFile_ = FileSpec(account_->outboxFolder, true);
    if (!scanner_.GetEntrySpec(addressFile_) || !CanBeSent(addressFile_)) continue;
    if (!lock_.Acquire(addressFile_.GetFullPath())) continue;
    if (ReadAddressFile(addressFile_)) return ConvertGroup(message);
    Release(message);
  }
  return OutgoingResult::kNothingLeft;
}

bool LkBackgrndOutbox::CanBeSent(const FileSpec& addressFile) const {
  return !LkBadAddressFile(addressFile.GetFullPath(), ".ERR").Exists() &&
         FileExists(WithExtension(addressFile, ".EML").GetFullPath());
}

// False when there is nobody to send to.
bool LkBackgrndOutbox::ReadAddressFile(const FileSpec& addressFile) {
  const std::optional<std::string> contents = ReadWholeFile(addressFile.GetFullPath());
  if (!contents) return false;
  try {
    TaggedValue list;
    list.Attach(*contents);
    for (size_t i = 0; i < list.Count(); i++) {
      recipients_.emplace_back().ReadRecipientRecord(list.GetItem(i));
    }
  } catch (const std::exception&) {
    return false;  // damaged: the message waits until the client writes its recipients anew
  }
  return !recipients_.empty();
}

std::span<const MailUser> LkBackgrndOutbox::TakeRecipientGroup() {
  const auto begin = recipients_.begin() + static_cast<ptrdiff_t>(nextRecipient_);
  const auto last = std::adjacent_find(begin, recipients_.end(), std::not_fn(WantTheSameForm));
  const auto end = last == recipients_.end() ? last : last + 1;
  nextRecipient_ = static_cast<size_t>(end - recipients_.begin());
  return {begin, end};
}

OutgoingResult LkBackgrndOutbox::ConvertGroup(SmtpMessage& message) {
  const std::span<const MailUser> group = TakeRecipientGroup();
  message.recipients.clear();
  for (const MailUser& recipient : group) message.recipients.push_back(recipient.address);

  FileSpec workFile(account_->workFolder, true);
  if (!MakeUniqueFileSpec(workFile, workFile, ".QIM")) {
    Release(message);
    return OutgoingResult::kFailed;
  }
  message.file = workFile.GetFullPath();
  message.storedFile = WithExtension(addressFile_, ".EML").GetFullPath();

  // The session may be stopped by a message that is served meanwhile: then Release has emptied the list.
  const OutboundOptions options = group[0].options;
  const OutboundFlags flags = group[0].outboundFlags;
  const int32_t result =
      convert_.ConvertOutbound(options, flags, account_->installFolder, message.storedFile, message.file);
  if (!lock_.IsHeld()) {
    DeleteFilePath(message.file);
    return OutgoingResult::kNothingLeft;
  }
  if (result == 0) return OutgoingResult::kReady;
  Release(message);
  return OutgoingResult::kFailed;
}

OutgoingResult LkBackgrndOutbox::Next(SmtpMessage& message) {
  if (lock_.IsHeld()) {
    DeleteFilePath(message.file);
    if (message.status == SendState::kRefused) isRefused_ = true;
    if (HasMoreGroups()) {
      message.status = SendState::kNotSent;
      return ConvertGroup(message);
    }
    BookMessage(message);
  }
  const OutgoingResult result = TakeNextMessage(message);
  if (result != OutgoingResult::kNothingLeft || !MessageFileExists()) return result;
  return StartScan(message);  // for what was written during the session
}

void LkBackgrndOutbox::BookMessage(SmtpMessage& message) {
  const bool isSent = message.status == SendState::kSent;
  message.status = SendState::kBooked;
  if (isRefused_) {
    DeleteFileSpec(addressFile_);
  } else if (isSent && !FileSentMessage(WithExtension(addressFile_, ".EML"))) {
    lock_.Forget();
  }
  Release(message);
}

bool LkBackgrndOutbox::FileSentMessage(const FileSpec& storedMessage) {
  std::optional<DirectoryRecord> record = RecordOf(storedMessage);
  FileSpec sentMessage(account_->sentMailFolder, true);
  if (!record || !MakeUniqueFileSpec(sentMessage, sentMessage, ".EML")) return false;

  // The sent mail lists the message before it moves there, so at no moment it is listed nowhere.
  BaseDirFile sentMail(account_->sentMailFolder, account_->sentMailIndex);
  DirectoryRecord sentRecord = *record;
  sentRecord.SetFileName(sentMessage.GetFileName());
  sentRecord.SetStamp(GetMacEpochTime());
  if (!sentMail.Append(sentRecord)) return false;
  if (!RenameFileSpec(storedMessage, sentMessage)) {
    sentMail.ChangeFlags(sentRecord, BaseDirFile::FlagChange::kFree);
    return false;
  }
  DeleteFileSpec(addressFile_);
  WriteSendingTime(sentMessage, sentRecord.GetStamp());
  BaseDirFile(account_->outboxFolder, account_->outboxIndex).DeleteMessage(*record);
  return true;
}

void LkBackgrndOutbox::FlagRefusedMessage(const SmtpMessage& message) {
  std::optional<DirectoryRecord> record = RecordOf(FileSpec(message.storedFile));
  if (record) BaseDirFile(account_->outboxFolder, account_->outboxIndex).SetFlag40(*record);
}

void LkBackgrndOutbox::Release(const SmtpMessage& message) {
  DeleteFilePath(message.file);
  recipients_.clear();
  nextRecipient_ = 0;
  isRefused_ = false;
  lock_.Release();
}

}  // namespace lark
