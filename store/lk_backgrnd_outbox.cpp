#include "store/lk_backgrnd_outbox.h"

#include <algorithm>
#include <chrono>
#include <exception>
#include <optional>
#include <utility>

#include "foundation/big_endian.h"
#include "foundation/disk_helpers.h"
#include "foundation/mac_date.h"
#include "foundation/message_pump.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/text_tables.h"
#include "prefs/data_folders.h"
#include "store/base_dir_file.h"

namespace lark {
namespace {

FileSpec WithExtension(FileSpec file, std::string_view extension) {
  file.SetPath(extension);
  return file;
}

FileSpec LockFileOf(std::string_view path) { return WithExtension(FileSpec(path), ".SEM"); }

std::string OnOneLine(std::string_view text) {
  std::string line(text.substr(0, text.find_last_not_of("\r\n") + 1));
  std::ranges::replace_if(
      line, [](char c) { return c == '\r' || c == '\n'; }, ' ');
  return line;
}

constexpr char kAddressFiles[] = "*.ADR";

bool HasRefusedRecipients(const FileSpec& addressFile) {
  return LkBadAddressFile(addressFile.GetFullPath(), ".ERR").Exists();
}

// A refusal would end the message: the server is to repeat it when nobody waits any more. False when somebody
// reads the file of refusals, and it stays.
bool ForgetRefusals(const FileSpec& addressFile) {
  DeleteFileSpec(WithExtension(addressFile, ".ERR"));
  return !HasRefusedRecipients(addressFile);
}

bool WantTheSameForm(const MailUser& a, const MailUser& b) {
  return a.options == b.options && a.outboundFlags.enclosureFlag == b.outboundFlags.enclosureFlag &&
         a.outboundFlags.dispositionNotificationFlag == b.outboundFlags.dispositionNotificationFlag;
}

// The record by which the outbox index knows a stored message, wherever its file is now. The message itself
// may leave out its own name.
std::optional<DirectoryRecord> RecordOf(const FileSpec& message, const std::string& nameInOutbox) {
  ZnFile file(message.GetFullPath());
  DirectoryRecord record;
  if (!BaseDirFile::ReadFileHeader(file, record)) return std::nullopt;
  record.SetState(DirectoryRecord::kInUse);
  if (record.GetFileName().empty()) record.SetFileName(nameInOutbox);
  return record;
}

// The note on a message in hand: the record by which the sent mail is to list it, and the name of its work
// file. The record counts from the moment when the server has the message for all its recipients; it is
// written in place then, which needs no room on the disk.
FileSpec NoteOn(const FileSpec& addressFile, const std::string& workFolder) {
  return FileSpec(workFolder + addressFile.GetName() + ".SND");
}

bool WriteNote(const FileSpec& note, const DirectoryRecord& record, const std::string& workFile) {
  File file;
  const std::string text = std::string(record.Bytes()) + workFile;
  return file.Open(note.GetFullPath(), FileAccess::kWrite, FileShare::kReadWrite, FileCreate::kOpenAlways) ==
             FileError::kNone &&
         file.Write(text.data(), text.size()) == FileError::kNone;
}

// A message that somebody reads can't move. He has half a minute to close it.
FileError MoveWhenFree(const FileSpec& from, const FileSpec& to, bool waits) {
  constexpr std::chrono::milliseconds kPatience(30000);
  constexpr std::chrono::milliseconds kPause(500);
  const uint32_t start = GetTickCount();
  for (;;) {
    const FileError result = MoveFile(from.GetFullPath(), to.GetFullPath());
    if (result != FileError::kSharingViolation || !waits) return result;
    if (GetTickCount() - start >= kPatience.count() || WaitAndPump(kPause)) return result;
  }
}

// The record that the message begins with may hold more than the one in the index: only its state and time
// change.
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

bool LkMailMessageSemaphore::IsLocked(std::string_view path) {
  return FileExists(LockFileOf(path).GetFullPath());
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
  if (file.Close() && isWritten) return true;
  if (ReadWholeFile(file.GetFullPath()) == "") DeleteFileSpec(file);  // an empty list would end the message
  return false;
}

bool LkBackgrndOutbox::MessageFileExists() const {
  return account_ && PathExists(account_->outboxFolder + kAddressFiles);
}

void LkBackgrndOutbox::FinishInterrupted() {
  if (!account_ || lock_.IsHeld()) return;
  const std::string& workFolder = account_->workFolder;
  for (const FileInfo& found : FindFiles(workFolder + "*.SND").value_or(std::vector<FileInfo>())) {
    const FileSpec note(workFolder + found.name);
    const std::optional<std::string> text = ReadWholeFile(note.GetFullPath());
    if (!text) continue;  // it may say that the server has the message
    const DirectoryRecord sentRecord(*text);
    const FileSpec addressFile(account_->outboxFolder + note.GetName() + ".ADR");
    const bool isSent = sentRecord.GetState() == DirectoryRecord::kInUse;
    if (!isSent && addressFile.Exists() && !ForgetRefusals(addressFile)) continue;
    if (LkMailMessageSemaphore::IsLocked(addressFile.GetFullPath())) {
      if (isSent && !MoveToSentMail(addressFile, sentRecord, false)) continue;
      if (!LkMailMessageSemaphore::Release(addressFile.GetFullPath())) continue;
    }
    const std::string workFile = text->substr(std::min(text->size(), DirectoryRecord::kSize));
    if (IsPlainFolderName(workFile)) DeleteFilePath(workFolder + workFile);
    DeleteFileSpec(note);
  }
}

OutgoingResult LkBackgrndOutbox::Begin(SmtpMessage& message) {
  if (!account_) return OutgoingResult::kNothingLeft;
  Release(message);
  putOff_.clear();
  return StartScan(message);
}

OutgoingResult LkBackgrndOutbox::StartScan(SmtpMessage& message) {
  const std::string& outbox = account_->outboxFolder;
  auto files = FindFiles(outbox + kAddressFiles).value_or(std::vector<FileInfo>());
  std::ranges::stable_sort(
      files, {}, [](const FileInfo& file) { return std::pair(file.lastWrite, file.lastWriteNanosecond); });
  waiting_.clear();
  for (const FileInfo& file : files) waiting_.push_back(FileSpec(outbox + file.name).GetFullPath());
  std::ranges::stable_sort(waiting_, {}, [this](const std::string& path) {
    const auto place = std::ranges::find(givenUp_, path);
    return place == givenUp_.end() ? 0 : place - givenUp_.begin() + 1;
  });
  return NextMessage(message);
}

OutgoingResult LkBackgrndOutbox::NextMessage(SmtpMessage& message) {
  while (!waiting_.empty()) {
    addressFile_ = FileSpec(waiting_.front());
    waiting_.pop_front();
    if (!CanBeSent(addressFile_)) continue;
    if (!MakeNote()) return PutOff(message);
    if (!TakeInHand()) continue;
    if (ReadAddressFile()) return ConvertGroup(message);
    LetGo();
  }
  return OutgoingResult::kNothingLeft;
}

bool LkBackgrndOutbox::CanBeSent(const FileSpec& addressFile) const {
  return std::ranges::count(putOff_, addressFile.GetFullPath()) == 0 &&
         !LkMailMessageSemaphore::IsLocked(addressFile.GetFullPath()) && !HasRefusedRecipients(addressFile) &&
         FileExists(WithExtension(addressFile, ".EML").GetFullPath());
}

// The note comes before the lock: a lock without a note would stay for ever, should the program be killed.
bool LkBackgrndOutbox::MakeNote() {
  if (!MakeUniqueFileSpec(workFile_, FileSpec(account_->workFolder, true), ".QIM")) return false;
  const FileSpec note = NoteOn(addressFile_, account_->workFolder);
  if (WriteNote(note, DirectoryRecord(), workFile_.GetFileName())) return true;
  DeleteFileSpec(note);
  return false;
}

bool LkBackgrndOutbox::TakeInHand() {
  if (lock_.Acquire(addressFile_.GetFullPath())) return true;
  DeleteFileSpec(NoteOn(addressFile_, account_->workFolder));
  return false;
}

// False when there is nobody to send to.
bool LkBackgrndOutbox::ReadAddressFile() {
  const std::optional<std::string> contents = ReadWholeFile(addressFile_.GetFullPath());
  if (!contents) return false;
  try {
    recipientList_.Attach(*contents);
    for (size_t i = 0; i < recipientList_.Count(); i++) {
      recipients_.emplace_back().user.ReadRecipientRecord(recipientList_.GetItem(i));
    }
  } catch (const std::exception&) {
    return false;  // damaged: the message waits until the client writes its recipients anew
  }
  return !recipients_.empty();
}

size_t LkBackgrndOutbox::Count(SendState state) const {
  return static_cast<size_t>(std::ranges::count(recipients_, state, &Recipient::state));
}

// The first ones in a row who wait and want the same form.
std::span<LkBackgrndOutbox::Recipient> LkBackgrndOutbox::NextGroup() {
  const auto begin = std::ranges::find(recipients_, SendState::kNotSent, &Recipient::state);
  const auto last =
      std::ranges::adjacent_find(begin, recipients_.end(), std::not_fn(WantTheSameForm), &Recipient::user);
  return {begin, last == recipients_.end() ? last : last + 1};
}

OutgoingResult LkBackgrndOutbox::ConvertGroup(SmtpMessage& message) {
  message.status = SendState::kNotSent;
  const FileSpec storedMessage = WithExtension(addressFile_, ".EML");
  const std::optional<DirectoryRecord> record = RecordOf(storedMessage, storedMessage.GetFileName());
  if (!record) return PutOff(message);
  record_ = *record;

  const bool isConverted = !group_.empty();  // the rest of a group gets the copy that its beginning had
  if (!isConverted) group_ = NextGroup();
  message.recipients.clear();
  message.putOff.clear();
  for (const Recipient& recipient : group_) message.recipients.push_back(recipient.user.address);
  message.subject = MacToWindows(std::string(record_.GetSubject()) += record_.GetSubjectContinuation());
  message.file = workFile_.GetFullPath();
  message.storedFile = storedMessage.GetFullPath();
  if (isConverted) return OutgoingResult::kReady;

  // The session may be stopped by a message that is served meanwhile: then Release has emptied the list.
  const OutboundOptions options = group_[0].user.options;
  const OutboundFlags flags = group_[0].user.outboundFlags;
  const int32_t result =
      convert_.ConvertOutbound(options, flags, account_->installFolder, message.storedFile, message.file);
  if (!lock_.IsHeld()) {
    DeleteFilePath(message.file);
    return OutgoingResult::kNothingLeft;
  }
  return result == 0 ? OutgoingResult::kReady : PutOff(message);
}

OutgoingResult LkBackgrndOutbox::PutOff(SmtpMessage& message) {
  putOff_.push_back(addressFile_.GetFullPath());
  Release(message);
  return OutgoingResult::kFailed;
}

OutgoingResult LkBackgrndOutbox::Next(SmtpMessage& message) {
  if (lock_.IsHeld()) {
    BookGroup(message);
    if (Count(SendState::kNotSent) > 0) return ConvertGroup(message);
    BookMessage(message);
  }
  const OutgoingResult result = NextMessage(message);
  if (result != OutgoingResult::kNothingLeft || !MessageFileExists()) return result;
  return StartScan(message);  // for what was written during the session
}

// The session has left only those in the message whose turn it was. The others of the group come next.
void LkBackgrndOutbox::BookGroup(const SmtpMessage& message) {
  const std::span<Recipient> tried = group_.first(std::min(group_.size(), message.recipients.size()));
  for (Recipient& recipient : tried) recipient.state = message.status;
  group_ = group_.subspan(tried.size());
  if (group_.empty()) DeleteFilePath(message.file);  // first: the list may need its room on the disk
  if (message.status == SendState::kSent) {
    for (const size_t place : message.putOff) tried[place].state = SendState::kPutOff;
  }
  // Also after a group that wasn't sent: the disk may have refused the list before.
  if (Count(SendState::kSent) > 0 && !IsEverybodyServed()) KeepRemainingRecipients();
}

// Whatever happens to the message from here on, those who have it don't get it again. Those whom the server
// refuses come last, since it may end each session at them.
void LkBackgrndOutbox::KeepRemainingRecipients() const {
  if (!addressFile_.Exists()) return;  // the client has deleted the message
  TaggedValue remaining = TaggedValue::MakeList(recipientList_.TypeCode());
  for (const bool isRefused : {false, true}) {
    for (size_t i = 0; i < recipients_.size(); i++) {
      const SendState state = recipients_[i].state;
      if (state == SendState::kSent || (state == SendState::kRefused) != isRefused) continue;
      remaining.AppendItem(recipientList_.GetItem(i));
    }
  }
  WriteWholeFile(addressFile_.GetFullPath(), remaining.Data());
}

void LkBackgrndOutbox::BookMessage(SmtpMessage& message) {
  const bool isSent = message.status == SendState::kSent;
  message.status = SendState::kBooked;
  if (HasRefusedRecipients(addressFile_) && Count(SendState::kPutOff) == 0) {
    DeleteFileSpec(addressFile_);  // the message stays for the user, and is offered no more
  } else if (!IsEverybodyServed()) {
    ForgetRefusals(addressFile_);
    putOff_.push_back(addressFile_.GetFullPath());
  } else if (isSent && !FileSentMessage()) {
    if (FileExists(message.storedFile)) message.notFiled = message.subject;
    lock_.Forget();
  }
  LetGo();
}

// False when something remains to be done; the lock and the note must stay then.
bool LkBackgrndOutbox::FileSentMessage() {
  FileSpec sentMessage(account_->sentMailFolder, true);
  MakeUniqueFileSpec(sentMessage, sentMessage, ".EML");
  DirectoryRecord sentRecord = record_;
  sentRecord.SetFileName(sentMessage.GetFileName());
  sentRecord.SetStamp(GetMacEpochTime());
  const FileSpec note = NoteOn(addressFile_, account_->workFolder);
  WriteNote(note, sentRecord, workFile_.GetFileName());
  if (MoveToSentMail(addressFile_, sentRecord, true)) return true;
  // Later sessions go by the note, also after a power failure.
  WriteNote(note, sentRecord, workFile_.GetFileName());
  FlushToDisk(note);
  return false;
}

// Except on the first try, any step may have been taken before, in this run or in one that was killed. Only
// the first try waits for somebody who reads the message.
bool LkBackgrndOutbox::MoveToSentMail(const FileSpec& addressFile, DirectoryRecord sentRecord,
                                      bool isFirstTry) {
  const FileSpec storedMessage = WithExtension(addressFile, ".EML");
  FileSpec sentMessage(account_->sentMailFolder + std::string(sentRecord.GetFileName()));
  const bool isMoved = sentMessage.Exists() && !storedMessage.Exists();
  std::optional<DirectoryRecord> record =
      RecordOf(isMoved ? sentMessage : storedMessage, storedMessage.GetFileName());

  // The sent mail lists the message before it moves there, so at no moment it is listed nowhere. Where the
  // index can't be written it moves all the same: in the outbox it would look unsent.
  BaseDirFile sentMail(account_->sentMailFolder, account_->sentMailIndex);
  // It is listed anew: the disk may have refused what an earlier run wrote, and doesn't say so twice.
  if (!isFirstTry) sentMail.ChangeFlags(sentRecord, BaseDirFile::FlagChange::kFree);
  if (!isMoved && sentMessage.Exists()) {  // another message has got the name meanwhile
    MakeUniqueFileSpec(sentMessage, sentMessage, ".EML");
    sentRecord.SetFileName(sentMessage.GetFileName());
  }
  const bool isListed = sentMail.Append(sentRecord);
  if (!isMoved && MoveWhenFree(storedMessage, sentMessage, isFirstTry) != FileError::kNone) {
    if (isListed) sentMail.ChangeFlags(sentRecord, BaseDirFile::FlagChange::kFree);
    return !storedMessage.Exists();  // somebody has deleted it: nothing remains to be done
  }
  BaseDirFile outbox(account_->outboxFolder, account_->outboxIndex);
  if (!record || (!outbox.DeleteMessage(*record) && outbox.Find(*record) >= 0)) return false;
  WriteSendingTime(sentMessage, sentRecord.GetStamp());  // the outbox knows the message by the earlier one
  DeleteFileSpec(addressFile);
  return isListed && !addressFile.Exists();
}

void LkBackgrndOutbox::FlagRefusedMessage(const SmtpMessage& message) {
  const FileSpec storedMessage(message.storedFile);
  std::optional<DirectoryRecord> record = RecordOf(storedMessage, storedMessage.GetFileName());
  if (record) BaseDirFile(account_->outboxFolder, account_->outboxIndex).SetFlag40(*record);
}

void LkBackgrndOutbox::Release(SmtpMessage& message) {
  if (!lock_.IsHeld()) return;
  DeleteFileSpec(workFile_);  // also when more of the group wait: the list may need its room
  BookGroup(message);
  const bool isRefused = Count(SendState::kNotSent) == 0 && HasRefusedRecipients(addressFile_);
  if (isRefused || IsEverybodyServed()) return BookMessage(message);
  if (Count(SendState::kRefused) > 0) KeepRemainingRecipients();
  ForgetRefusals(addressFile_);
  // In later sessions it comes last.
  const std::string path = addressFile_.GetFullPath();
  std::erase_if(givenUp_, [&](const std::string& each) { return each == path || !FileExists(each); });
  givenUp_.push_back(path);
  LetGo();
}

// Releases the current message. The note goes last: by it the next session removes what can't be removed now.
void LkBackgrndOutbox::LetGo() {
  recipients_.clear();
  group_ = {};
  DeleteFileSpec(workFile_);
  const bool isRefusalLeft = addressFile_.Exists() && HasRefusedRecipients(addressFile_);
  if (lock_.Release() && !workFile_.Exists() && !isRefusalLeft) {
    DeleteFileSpec(NoteOn(addressFile_, account_->workFolder));
  }
}

}  // namespace lark
