#include "store/lk_folder_manipulator.h"

#include <utility>

#include "convert/core/errors.h"
#include "foundation/disk_helpers.h"
#include "platform/files.h"
#include "store/base_dir_file.h"
#include "store/lk_backgrnd_outbox.h"

namespace lark {
namespace {

// A message that couldn't be delivered comes again with the next check, and so does one that was on its way
// when the program was killed. Earlier files beside it go then, if it begins with all that they hold. Any
// other may be the last copy of its message, and stays. False when there were none.
bool DeleteEarlierCopies(const FileSpec& message) {
  const std::string folder = message.GetDirectoryWithSlash();
  const auto files = FindFiles(folder + "*" + message.GetExtension());
  if (!files || files->size() < 2) return false;
  const std::string text = ReadWholeFile(message.GetFullPath()).value_or("");
  for (const FileInfo& file : *files) {
    if (file.name == message.GetFileName() || file.size > text.size()) continue;
    const std::optional<std::string> earlier = ReadWholeFile(folder + file.name);
    if (earlier && text.starts_with(*earlier)) DeleteFilePath(folder + file.name);
  }
  return true;
}

// Moves a message that can't be converted among the dead mail. `message.file` names it there.
bool SaveRawAsText(Pop3Message& message, const ZNString& deadMailFolder) {
  FileSpec text(deadMailFolder, true);
  if (!MakeUniqueFileSpec(text, text, ".TXT") || !RenameFileSpec(message.file, text)) return false;
  message.file = text;
  if (!FlushToDisk(text)) return false;  // with its new name, under which the user finds it
  DeleteEarlierCopies(text);
  return true;
}

// What becomes of a message that got no stored form, by the conversion's result. Only a fault of its own
// makes it dead mail: a file that can't be used now may be all right with the next check.
DeliveryResult KeepUnconverted(Pop3Message& message, int32_t result, const ZNString& deadMailFolder) {
  if (result == kMacDiskFull) return DeliveryResult::kDiskFull;
  if (result == 0 || IsFileFailure(result)) return DeliveryResult::kNotStored;
  return SaveRawAsText(message, deadMailFolder) ? DeliveryResult::kKeptAsText : DeliveryResult::kNotKept;
}

}  // namespace

LkFolderManipulator::LkFolderManipulator(BackgndStatusHandler& status, ConversionEngine engine)
    : convert_(status, std::move(engine)) {}

void LkFolderManipulator::SetAccount(const LkBackgndData& account) {
  account_ = &account;
  candidateCursor_ = 0;
  hasEarlierFiles_ = true;
  isInboxDamaged_ = false;
  outbox_.SetAccount(account);
}

bool LkFolderManipulator::ReconcileInboxUids(bool purgeVanished) {
  const auto partialRecords = account_ ? ReconcileInbox(*account_, purgeVanished) : std::nullopt;
  partialRecords_ = partialRecords.value_or(PartialRecords());
  return partialRecords.has_value();
}

bool LkFolderManipulator::MakeUniqueQimName(Pop3Message& message) {
  return account_ && MakeUniqueFile(message.file, FileSpec(account_->workFolder, true), ".QIM");
}

DeliveryResult LkFolderManipulator::DeliverDownloadedMessage(Pop3Message& message) {
  ZnFile stored;
  if (!account_ || !MakeUniqueFile(stored, FileSpec(account_->inboxFolder, true), ".EML")) {
    return DeliveryResult::kNotStored;
  }
  // Unless the delivery succeeds, this message's own work file stays behind for the next one to look at.
  const bool hadEarlierFiles = std::exchange(hasEarlierFiles_, true) && DeleteEarlierCopies(message.file);
  const int32_t result =
      convert_.ConvertInbound(account_->installFolder, account_->formName, message, stored.GetFullPath());
  DirectoryRecord record;
  const bool isConverted =
      result == 0 && stored.Open(kOpenRead | kOpenBinary) && BaseDirFile::ReadFileHeader(stored, record);
  if (!isConverted || !stored.FlushContents() || !stored.Close()) {
    stored.Delete();
    return KeepUnconverted(message, result, account_->deadMailFolder);
  }

  record.SetFileName(stored.GetFileName());
  record.SetState(DirectoryRecord::kInUse);
  record.Repair();
  // An identifier is only of use while the server still has something of the message.
  if (!account_->LeavesOnServer() && !record.Has(DirectoryRecord::kPartial)) record.SetUid({});
  if (!EnterInInbox(record, message.uid)) {
    const bool isListed = BaseDirFile(account_->inboxFolder, account_->inboxIndex).Find(record) >= 0;
    if (!isListed) stored.Delete();  // nobody would ever find it
    isInboxDamaged_ |= isListed;     // the disk refused it, and doesn't say so again
    return DeliveryResult::kNotIndexed;
  }
  hasEarlierFiles_ = hadEarlierFiles;  // the caller deletes the work file
  if (record.GetPriority() == 1) message.urgentMailFiled = true;
  return DeliveryResult::kDelivered;
}

// An index that is open isn't flushed with each record: FlushInbox does it once for all. But where the
// message takes the place of another, whose file goes at once, the record must be on the disk before.
bool LkFolderManipulator::EnterInInbox(const DirectoryRecord& record, const ZNString& uid) {
  BaseDirFile index(account_->inboxFolder, account_->inboxIndex);
  const std::vector<int64_t> candidates = CandidatePositions(uid);
  if (!candidates.empty()) return index.InsertRecord(record, uid, candidates, candidateCursor_);
  return index.OpenPath(index.GetFullPath(), kOpenRead | kOpenWrite | kOpenBinary) &&
         index.InsertRecord(record, uid, candidates, candidateCursor_) && index.Close();
}

bool LkFolderManipulator::FlushInbox() {
  const bool wasDamaged = std::exchange(isInboxDamaged_, false);
  return account_ && !wasDamaged && FlushToDisk(FileSpec(account_->inboxFolder + account_->inboxIndex));
}

std::vector<int64_t> LkFolderManipulator::CandidatePositions(const ZNString& uid) const {
  std::vector<int64_t> positions;
  const auto [begin, end] = partialRecords_.equal_range(uid);
  for (auto each = begin; each != end; ++each) positions.push_back(each->second);
  return positions;
}

std::optional<std::vector<ZNString>> LkFolderManipulator::CollectMessageUids(const FileSpec& indexFile) {
  return BaseDirFile(indexFile.GetDirectory(), indexFile.GetFileName()).CollectMessageUids();
}

bool LkFolderManipulator::AppendBadAddress(const FileSpec& errorFile, std::string_view address,
                                           std::string_view reply) {
  ZnFile file(errorFile.GetFullPath());
  return LkBadAddressFile::AppendEntry(file, address, reply);
}

}  // namespace lark
