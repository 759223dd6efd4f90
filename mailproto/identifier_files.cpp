/*
 * Reads lists of message identifiers and keeps the requests for downloads and deletions in files.
 * Each of the two request stores pairs its list with a working file whose name ends in '_'.
 * Downloads move from the list to the working file, which is rewritten as items get done.
 * Deletions are noted in the working file one by one until Save writes a new list. First collects
 * the items that Next walks through, and Load sets the state that Save compares with.
 */
#include "mailproto/identifier_files.h"

#include <algorithm>
#include <charconv>
#include <istream>
#include <limits>
#include <ostream>
#include <sstream>
#include <unordered_set>

#include "foundation/md5.h"
#include "platform/clock.h"
#include "platform/files.h"

namespace lark {
namespace {

// An identifier that is too long for an index keeps its beginning. A digest of the whole replaces the rest.
ZNString Shortened(const ZNString& id) {
  constexpr size_t kDigestLength = 32;
  if (id.size() <= kLongestStoredUid) return id;
  // The digest covers the whole identifier, so two long ones with the same beginning still differ.
  // The result is kLongestStoredUid characters long.
  return id.substr(0, kLongestStoredUid - kDigestLength) + MD5HexDigest(id);
}

// "DOWNLOAD.DA_" for "DOWNLOAD.DAT".
std::string WorkingPath(std::string path) {
  // The path must not be empty, since back() needs a character.
  path.back() = '_';
  return path;
}

}  // namespace

ListingLine ReadListingLine(std::istream& stream, std::string& line) {
  // A stream that ends before the line "." gives kCutOff, which lets Load tell a whole list from a
  // broken one.
  if (!std::getline(stream, line)) return ListingLine::kCutOff;
  if (line.ends_with('\r')) line.pop_back();
  return line == "." ? ListingLine::kLast : ListingLine::kEntry;
}

std::optional<int32_t> TakeListingNumber(std::string_view& text) {
  // For a text of blanks only, min turns npos into the size, as substr would throw on npos.
  std::string_view digits = text.substr(std::min(text.find_first_not_of(" \t"), text.size()));
  if (digits.starts_with('+')) digits.remove_prefix(1);
  int32_t number = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
  if (error == std::errc::invalid_argument) return std::nullopt;
  // from_chars sets `end` behind the digits even when the number is too large, so 99999999999 is
  // used up and answered as the maximum. "+12 x" gives 12 and leaves " x". Without digits the
  // method has returned already and `text` is unchanged.
  text = {end, static_cast<size_t>(text.data() + text.size() - end)};
  return error == std::errc::result_out_of_range ? std::numeric_limits<int32_t>::max() : number;
}

bool LkPopUniqueMsgID::ParseLine(std::string_view line) {
  const size_t blank = line.find(' ');
  if (blank == line.npos) return false;
  // "12 abc" gives 12 and "abc". A line that starts with a blank has nothing to parse here and is
  // refused, with `number` and `id` as they were.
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
    // A line of another form is skipped and does not make the list fail.
    if (!entry.ParseLine(line)) continue;
    entry.id = Shortened(entry.id);
    entries_.push_back(std::move(entry));
  }
  file_.Close();
  return kind == ListingLine::kLast;
}

std::ostream& WriteDownloadItem(std::ostream& stream, const LkDownloadItem& item) {
  // Low byte first: 1 is stored as the bytes 1 and 0, unlike the big-endian length behind it.
  stream.put(static_cast<char>(item.done & 0xFF)).put(static_cast<char>(item.done >> 8));
  return stream.good() ? WriteBaseString(stream, item.id) : stream;
}

std::istream& ReadDownloadItem(std::istream& stream, LkDownloadItem& item) {
  char mark[2];
  if (!stream.read(mark, sizeof(mark))) return stream;
  // Without the uint8_t casts a byte such as 0xFF could be widened with its sign and spoil the
  // high byte.
  item.done = static_cast<uint16_t>(static_cast<uint8_t>(mark[0]) | static_cast<uint8_t>(mark[1]) << 8);
  return ReadBaseString(stream, item.id);
}

std::optional<std::vector<LkDownloadItem>> ReadRequestFile(const std::string& path) {
  std::vector<LkDownloadItem> items;
  // A missing file means no requests, while nullopt means that the file is there but can't be
  // read.
  if (!DoesPathExist(path)) return items;
  const std::optional<std::string> records = ReadWholeFile(path);
  if (!records) return std::nullopt;
  std::istringstream stream(*records);
  // A last record that is cut off ends the loop and is left out; the ones before it count.
  LkDownloadItem item;
  while (ReadDownloadItem(stream, item)) items.push_back(item);
  return items;
}

bool WriteRequestFile(const std::string& path, const std::vector<LkDownloadItem>& items) {
  if (items.empty()) {
    // When the file can't be deleted, kCreateAlways empties it instead, which ReadRequestFile also
    // takes as no requests.
    File file;
    return !DoesPathExist(path) || DeleteFile(path) == FileError::kNone ||
           file.Open(path, FileAccess::kWrite, FileShare::kReadWrite, FileCreate::kCreateAlways) ==
               FileError::kNone;
  }
  std::ostringstream records;
  for (const LkDownloadItem& item : items) WriteDownloadItem(records, item);
  return WriteWholeFile(path, records.str()) == FileError::kNone;
}

LkToDownLoadStore::LkToDownLoadStore(std::string_view path)
    : listPath_(path), workingPath_(WorkingPath(listPath_)) {}

LkDownloadItem* LkToDownLoadStore::First() {
  next_ = 0;
  return TakeRequests() ? Next() : nullptr;
}

LkDownloadItem* LkToDownLoadStore::Next() { return next_ < items_.size() ? &items_[next_++] : nullptr; }

// Requests that were interrupted may have come anew.
bool LkToDownLoadStore::TakeRequests() {
  items_.clear();
  std::unordered_set<std::string> taken;
  // The working file comes first, so interrupted requests stay ahead of new ones, and `taken`
  // drops what is in both.
  for (const std::string& path : {workingPath_, listPath_}) {
    const std::optional<std::vector<LkDownloadItem>> requests = ReadRequestFile(path);
    if (!requests) return false;
    for (const LkDownloadItem& item : *requests) {
      if (item.done == 0 && taken.insert(item.id).second) items_.push_back(item);
    }
  }
  // The list is deleted only after the working file holds its requests. A stop between the two
  // steps leaves them in both files, and the next run drops the doubles.
  return !DoesPathExist(listPath_) ||
         (WriteRequestFile(workingPath_, items_) && DeleteFile(listPath_) == FileError::kNone);
}

bool LkToDownLoadStore::WriteAll(LkDownloadItem& item) {
  // `item` must be an element of items_, as First and Next give it; otherwise the mark would be
  // missing from the records written below. Once no item is pending, the empty list removes the
  // working file.
  item.done = 1;
  const bool isPending = std::ranges::any_of(items_, [](const auto& each) { return each.done == 0; });
  return WriteRequestFile(workingPath_, isPending ? items_ : std::vector<LkDownloadItem>());
}

LkToDeleteStore::LkToDeleteStore(std::string_view path)
    : listPath_(path), workingPath_(WorkingPath(listPath_)) {}

bool LkToDeleteStore::Load() {
  ids_.clear();
  hasNotes_ = DoesPathExist(workingPath_);
  const std::string start = SystemStartId();
  // With the start identifier taken from the outset, the first record of the working file is not
  // mistaken for a message.
  std::unordered_set<std::string> taken{start};
  for (const std::string& path : {listPath_, workingPath_}) {
    const std::optional<std::vector<LkDownloadItem>> requests = ReadRequestFile(path);
    if (!requests) {
      ids_.clear();
      hasNotes_ = false;
      return false;
    }
    // Notes count only under the system start that their first record names; others are passed
    // over.
    const bool areVoid = path == workingPath_ && !requests->empty() && requests->front().id != start;
    if (areVoid) continue;
    for (const LkDownloadItem& item : *requests) {
      if (taken.insert(item.id).second) ids_.push_back(item.id);
    }
  }
  return true;
}

void LkToDeleteStore::Note(const ZNString& id) {
  ids_.push_back(id);
  if (!notes_.IsOpen() && notes_.OpenPath(workingPath_, kOpenWrite | kOpenBinary)) {
    WriteDownloadItem(notes_, LkDownloadItem(SystemStartId()));
  }
  // The flush hands the note to the system at once, so it isn't lost in a buffer if the program
  // ends early.
  WriteDownloadItem(notes_, LkDownloadItem(id)).flush();
  hasNotes_ = true;
}

void LkToDeleteStore::ForgetNotes() {
  // The notes are closed before their file is removed; Load then rebuilds the identifiers from
  // what the files hold.
  notes_.Close();
  WriteRequestFile(workingPath_, {});
  Load();
}

bool LkToDeleteStore::Save(const std::vector<ZNString>& ids) {
  if (ids == ids_ && !hasNotes_) return true;
  std::vector<LkDownloadItem> items;
  for (const ZNString& id : ids) items.emplace_back(id);
  notes_.Close();
  // The list is written first, so the notes are still there if that fails. ids_ and hasNotes_
  // change only after both steps have succeeded.
  if (!WriteRequestFile(listPath_, items) || !WriteRequestFile(workingPath_, {})) return false;
  ids_ = ids;
  hasNotes_ = false;
  return true;
}

}  // namespace lark
