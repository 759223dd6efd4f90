#include "store/lk_folder_manipulator.h"

#include <algorithm>
#include <utility>

#include "convert/core/errors.h"
#include "foundation/disk_helpers.h"
#include "store/base_dir_file.h"
#include "store/flush_to_disk.h"
#include "store/lk_bad_address_file.h"

namespace lark {
namespace {

// Whether a work file ends otherwise than a message that has come whole from a server. Only such a message
// may be the last copy.
bool IsRemains(std::string_view path) {
  constexpr std::string_view kEndOfData = "\n.\r\n";
  File file;
  file.Open(path, FileAccess::kRead, FileShare::kReadWrite, FileCreate::kOpenExisting);
  const std::optional<uint64_t> size = file.Size();
  if (!size) return false;
  file.Seek(*size - std::min<uint64_t>(*size, kEndOfData.size()));
  char end[kEndOfData.size()];
  const std::optional<size_t> count = file.Read(end, sizeof end);
  return count && std::string_view(end, *count) != kEndOfData;
}

// Clears away what a program that was killed has left of its work. Whole messages stay: they couldn't be
// delivered, and go when they come again.
void DeleteRemains(const std::string& workFolder) {
  for (const char* pattern : {"*.QIM", "Vello*.tmp"}) {
    const auto files = FindFiles(workFolder + pattern);
    if (!files) continue;
    for (const FileInfo& file : *files) {
      if (IsRemains(workFolder + file.name)) DeleteFilePath(workFolder + file.name);
    }
  }
}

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
  if (!account_) return;
  DeleteRemains(account_->workFolder);
  partialRecords_ = ReconcileInbox(*account_, purgeVanished);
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
  if (result == kMacDiskFull) {
    // The message is as good as any. It stays on the server until there is room.
    DeleteFileSpec(stored);
    return DeliveryResult::kDiskFull;
  }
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
