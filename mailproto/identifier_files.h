#pragma once

#include <cstddef>
#include <cstdint>
#include <iosfwd>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/zn_file.h"
#include "foundation/zn_string.h"

namespace lark {

// The files that hold a server's listings as they came: one line for each message and a last line ".".
enum class ListingLine { kEntry, kLast, kCutOff };

// The next line without its end, which may be CR LF or LF. kCutOff when the file ends before its last line,
// or can't be read.
ListingLine ReadListingLine(std::istream& stream, std::string& line);

// Takes a decimal number from the start of the text; blanks and a sign may stand in front. None, and the text
// stays, when there is no number. Larger ones than fit give the largest.
std::optional<int32_t> TakeListingNumber(std::string_view& text);

// A mailbox index holds only so much of an identifier.
constexpr size_t kLongestStoredUid = 73;

// One line of a server's list of identifiers: "17 xyz" is message 17 with the identifier "xyz". Letter case
// makes a difference.
class LkPopUniqueMsgID {
 public:
  bool IsEqual(const LkPopUniqueMsgID& other) const { return id.Equals(other.id); }
  // The order of sorted lists.
  bool IsLess(const LkPopUniqueMsgID& other) const { return id.LessThan(other.id); }

  // The identifier is all that follows the first blank. False, and the entry stays as it was, for a line that
  // is no such entry.
  bool ParseLine(std::string_view line);

  ZNString id;
  int32_t number = 0;
};

// A file with the server's list of identifiers, as the server sent it.
class LkPopMsgIDStore {
 public:
  explicit LkPopMsgIDStore(std::string_view path) : file_(path) {}

  // Reads the file anew. True only for a whole listing: one that ends with the server's last line. A file
  // that is missing or cut off says nothing about what the server still has.
  bool Load();

  // Some servers give longer identifiers than they may. Here those have kLongestStoredUid characters, and are
  // still told apart: the whole program knows them in this form alone.
  const std::vector<LkPopUniqueMsgID>& Entries() const { return entries_; }

  // The file that the next Load reads. Its name may change.
  ZnFile& File() { return file_; }

 private:
  ZnFile file_;
  std::vector<LkPopUniqueMsgID> entries_;  // in the file's order
};

// A message on the server that is to be fetched or deleted, as the request files "DOWNLOAD.DAT" and
// "TODELETE.DAT" list it.
struct LkDownloadItem {
  LkDownloadItem() = default;
  explicit LkDownloadItem(ZNString identifier) : id(std::move(identifier)) {}

  ZNString id;        // the server's identifier
  uint16_t done = 0;  // 1 once it was handled
};

// A record: the mark with its low byte first, then the identifier behind a 4-byte big-endian length. A record
// that ends early leaves a failed stream.
std::ostream& WriteDownloadItem(std::ostream& stream, const LkDownloadItem& item);
std::istream& ReadDownloadItem(std::istream& stream, LkDownloadItem& item);

// All records of a request file, without a last one that was cut off. A missing file has none; nothing is
// answered when the file can't be read.
std::optional<std::vector<LkDownloadItem>> ReadRequestFile(const std::string& path);
// Without items there is no file, or an empty one when it can't be deleted.
bool WriteRequestFile(const std::string& path, const std::vector<LkDownloadItem>& items);

// The messages that are to be fetched whole, each once. New requests arrive in the list file
// ("DOWNLOAD.DAT"). The store moves them into the working file ("DOWNLOAD.DA_") and marks there what was
// handled, so that an interrupted session goes on where it stopped.
//
//   for (LkDownloadItem* item = store.First(); item; item = store.Next()) ...
class LkToDownLoadStore {
 public:
  // The path of the list file, which has an extension of three letters.
  explicit LkToDownLoadStore(std::string_view path);

  // The items that aren't handled yet. They live until the next call of First.
  LkDownloadItem* First();
  LkDownloadItem* Next();

  // Marks the item as handled in the working file, which goes with its last one. False when that failed.
  bool WriteAll(LkDownloadItem& item);

 private:
  bool TakeRequests();

  std::string listPath_;
  std::string workingPath_;
  std::vector<LkDownloadItem> items_;
  size_t next_ = 0;
};

// The messages that are to go from the server and aren't fetched (again), however often a connection breaks
// before the server has deleted them: those of the list file ("TODELETE.DAT"), and what a session notes.
//
// A note lies in the working file ("TODELETE.DA_") at once, but neither it nor the inbox may be on the disk
// yet. A power failure may lose the message then, so notes from before one don't count: the file begins with
// the SystemStartId under which it was written.
class LkToDeleteStore {
 public:
  // As for LkToDownLoadStore.
  explicit LkToDeleteStore(std::string_view path);

  // False when a file can't be read. Then the list is empty here, and saving none leaves the files alone.
  bool Load();
  const std::vector<ZNString>& Ids() const { return ids_; }

  // For a message that is safe in the inbox.
  void Note(const ZNString& id);
  // Whether something was noted since the last Save.
  bool HasNotes() const { return hasNotes_; }
  // The inbox may have lost what was noted: it is to be fetched again.
  void ForgetNotes();

  // Makes these the list, on the disk. What was noted must be on the disk, too.
  bool Save(const std::vector<ZNString>& ids);

 private:
  std::string listPath_;
  std::string workingPath_;
  std::vector<ZNString> ids_;
  ZnFile notes_;
  bool hasNotes_ = false;
};

}  // namespace lark
