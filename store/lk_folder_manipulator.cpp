#include "store/lk_folder_manipulator.h"

#include <utility>

#include "foundation/disk_helpers.h"
#include "store/base_dir_file.h"
#include "store/flush_to_disk.h"
#include "store/lk_bad_address_file.h"

namespace lark {
namespace {

// Moves a message that can't be converted among the dead mail. `message.file` names it there.
bool SaveRawAsText(Pop3Message& message, const ZNString& deadMailFolder) {
  FileSpec text(deadMailFolder, true);
  if (!MakeUniqueFileSpec(text, text, ".TXT")) return false;
  if (!FlushToDisk(message.file) || !RenameFileSpec(message.file, text)) return false;
  message.file = text;
  return true;
}

// A record may stand in the index although its entry was reported as failed, when the disk refused only what
// was written after it. An index that can't be opened hasn't got the record either.
bool IsListed(BaseDirFile& index, DirectoryRecord& record) {
  if (!index.Open(kOpenRead | kOpenBinary)) return false;
  const bool isListed = index.Find(record, BaseDirFile::Answer::kWhetherItMatches) == BaseDirFile::kMatches;
  index.Close();
  return isListed;
}

}  // namespace

LkFolderManipulator::LkFolderManipulator(BackgndStatusHandler& status, ConversionEngine engine)
    : convert_(status, std::move(engine)) {}

void LkFolderManipulator::SetAccount(const LkBackgndData& account) {
  account_ = &account;
  candidateCursor_ = 0;
  outbox_.SetAccount(account);
}

void LkFolderManipulator::ReconcileInboxUids(bool purgeVanished) {
  partialRecords_.clear();
  if (account_) partialRecords_ = ReconcileInbox(*account_, purgeVanished);
}

bool LkFolderManipulator::MakeUniqueQimName(Pop3Message& message) {
  return account_ && MakeUniqueFileSpec(message.file, FileSpec(account_->workFolder, true), ".QIM");
}

DeliveryResult LkFolderManipulator::DeliverDownloadedMessage(Pop3Message& message) {
  if (!account_) return DeliveryResult::kNotStored;
  // A copy: the conversion serves messages, and one of them may bring another user.
  const LkBackgndData account = *account_;
  ZnFile stored;
  if (!MakeUniqueFileSpec(stored, FileSpec(account.inboxFolder, true), ".EML")) {
    return DeliveryResult::kNotStored;
  }
  const int32_t result =
      convert_.ConvertInbound(account.installFolder, account.formName, message, stored.GetFullPath());
  DirectoryRecord record;
  if (result != 0 || !BaseDirFile::ReadFileHeader(stored, record) || !FlushToDisk(stored)) {
    const bool isKept = SaveRawAsText(message, account.deadMailFolder);
    DeleteFileSpec(stored);
    return isKept ? DeliveryResult::kKeptAsText : DeliveryResult::kNotKept;
  }

  record.SetFileName(stored.GetFileName());
  record.SetState(DirectoryRecord::kInUse);
  record.Repair();
  // An identifier is only of use while the server still has something of the message.
  if (!account.LeavesOnServer() && !record.Has(DirectoryRecord::kPartial)) record.SetUid({});
  BaseDirFile index(account.inboxFolder, account.inboxIndex);
  if (!index.InsertRecord(record, message.uid, CandidatePositions(message.uid), candidateCursor_)) {
    // The mail comes again with every check, and its text is still in the work file.
    if (!IsListed(index, record)) DeleteFileSpec(stored);
    return DeliveryResult::kNotIndexed;
  }
  DeleteFileSpec(message.file);
  if (record.GetPriority() == 1) message.newMailFiled = true;
  return DeliveryResult::kDelivered;
}

std::vector<int64_t> LkFolderManipulator::CandidatePositions(const ZNString& uid) const {
  std::vector<int64_t> positions;
  const auto [begin, end] = partialRecords_.equal_range(StoredUid(uid));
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
