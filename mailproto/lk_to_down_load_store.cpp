#include "mailproto/lk_to_down_load_store.h"

#include <algorithm>
#include <sstream>

#include "foundation/disk_helpers.h"
#include "foundation/zn_file.h"

namespace lark {
namespace {

bool IsThereAndNotEmpty(const FileSpec& file) {
  FileEntry entry;
  return FindFileInfo(file.GetFullPath(), entry) && entry.size > 0;
}

}  // namespace

LkToDownLoadStore::LkToDownLoadStore(std::string_view path) : listFile_(path), workingFile_(listFile_) {
  std::string extension = listFile_.GetExtension();
  if (extension.size() > 3) extension[3] = '_';
  workingFile_.SetPath(extension);
}

bool LkToDownLoadStore::HasData() const {
  return IsThereAndNotEmpty(listFile_) || IsThereAndNotEmpty(workingFile_);
}

LkDownloadItem* LkToDownLoadStore::First(DownloadWalk walk) {
  if (FileSpecExists(workingFile_)) {
    if (!ReadWorkingFile()) return nullptr;
    if (LkDownloadItem* item = NextInList(walk)) return item;
    DeleteWorkingFile();
  }
  return TakeListFile() && ReadWorkingFile() ? NextInList(walk) : nullptr;
}

LkDownloadItem* LkToDownLoadStore::Next(DownloadWalk walk) {
  if (LkDownloadItem* item = NextInList(walk)) return item;
  return TakeListFile() ? First(DownloadWalk::kPending) : nullptr;
}

LkDownloadItem* LkToDownLoadStore::NextInList(DownloadWalk walk) {
  if (walk == DownloadWalk::kAll) return next_ < items_.size() ? &items_[next_++] : nullptr;
  const auto pending = std::find_if(items_.begin(), items_.end(), [](auto& item) { return item.done == 0; });
  if (pending != items_.end()) return &*pending;
  DeleteWorkingFile();
  return nullptr;
}

bool LkToDownLoadStore::WriteAll(LkDownloadItem& item) {
  item.done = 1;
  std::ostringstream records;
  for (const LkDownloadItem& each : items_) WriteDownloadItem(records, each);
  return WriteWholeFile(workingFile_.GetFullPath(), records.str()) == FileError::kNone;
}

void LkToDownLoadStore::DeleteWorkingFile() { DeleteFileSpec(workingFile_); }

bool LkToDownLoadStore::TakeListFile() {
  return FileSpecExists(listFile_) &&
         ReplaceFile(listFile_.GetFullPath(), workingFile_.GetFullPath()) == FileError::kNone;
}

bool LkToDownLoadStore::ReadWorkingFile() {
  items_.clear();
  next_ = 0;
  ZnFile file;
  if (!file.OpenPath(workingFile_.GetFullPath(), kOpenRead | kOpenBinary)) return false;
  LkDownloadItem item;
  while (ReadDownloadItem(file, item)) items_.push_back(item);
  return file.eof();
}

}  // namespace lark
