#include "mailproto/identifier_files.h"

#include <algorithm>
#include <charconv>
#include <istream>
#include <limits>
#include <ostream>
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

ListingLine ReadListingLine(std::istream& stream, std::string& line) {
  if (!std::getline(stream, line)) return ListingLine::kCutOff;
  if (line.ends_with('\r')) line.pop_back();
  return line == "." ? ListingLine::kLast : ListingLine::kEntry;
}

std::optional<int32_t> TakeListingNumber(std::string_view& text) {
  std::string_view digits = text.substr(std::min(text.find_first_not_of(" \t"), text.size()));
  if (digits.starts_with('+')) digits.remove_prefix(1);
  int32_t number = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
  if (error == std::errc::invalid_argument) return std::nullopt;
  text = {end, static_cast<size_t>(text.data() + text.size() - end)};
  return error == std::errc::result_out_of_range ? std::numeric_limits<int32_t>::max() : number;
}

bool LkPopUniqueMsgID::ParseLine(std::string_view line) {
  const size_t blank = line.find(' ');
  if (blank == line.npos) return false;
  std::string_view beginning = line.substr(0, blank);
  const std::optional<int32_t> parsed = TakeListingNumber(beginning);
  if (!parsed) return false;
  number = *parsed;
  id = line.substr(blank + 1);
  return true;
}

bool LkPopMsgIDStore::Load() {
  entries_.clear();
  if (!file_.Open(kOpenRead)) return false;
  std::string line;
  ListingLine kind;
  while ((kind = ReadListingLine(file_, line)) == ListingLine::kEntry) {
    LkPopUniqueMsgID entry;
    if (entry.ParseLine(line)) entries_.push_back(std::move(entry));
  }
  file_.Close();
  return kind == ListingLine::kLast;
}

std::ostream& WriteDownloadItem(std::ostream& stream, const LkDownloadItem& item) {
  stream.put(static_cast<char>(item.done & 0xFF)).put(static_cast<char>(item.done >> 8));
  return stream.good() ? WriteBaseString(stream, item.id) : stream;
}

std::istream& ReadDownloadItem(std::istream& stream, LkDownloadItem& item) {
  char mark[2];
  if (!stream.read(mark, sizeof(mark))) return stream;
  item.done = static_cast<uint16_t>(static_cast<uint8_t>(mark[0]) | static_cast<uint8_t>(mark[1]) << 8);
  return ReadBaseString(stream, item.id);
}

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
