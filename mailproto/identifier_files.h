#pragma once

#include <cstddef>
#include <cstdint>
#include <iosfwd>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/file_spec.h"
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

// Which items a walk hands out.
enum class DownloadWalk { kPending = 0, kAll = 1 };

// A work list of messages on the server that survives an interrupted check. New lists arrive in the list file
// ("DOWNLOAD.DAT"); the store renames it to the working file ("DOWNLOAD.DA_"), reads that, and marks in it
// what was handled. A new list waits until the working file is used up.
//
//   for (LkDownloadItem* item = store.First(walk); item; item = store.Next(walk)) ...
//
// Items belong to the store and live until it reads a file again, which First and Next may do.
class LkToDownLoadStore {
 public:
  // The path of the list file, which has an extension of three letters.
  explicit LkToDownLoadStore(std::string_view path);

  // Whether one of the two files is there and not empty.
  bool HasData() const;

  // The first item of the working file, else of the list file. A working file that can't be read ends the
  // walk and stays.
  LkDownloadItem* First(DownloadWalk walk);
  // Behind the last item, a list file that has come meanwhile is gone through for its pending items.
  LkDownloadItem* Next(DownloadWalk walk);

  // Marks the item as handled and writes the working file anew. False when that failed.
  bool WriteAll(LkDownloadItem& item);

  // All items of the file that was read last, the handled ones included.
  size_t Count() const { return items_.size(); }

  // For a walk that is over before its last item. A list file that waits stays.
  void DeleteWorkingFile();

 private:
  bool ReadWorkingFile();
  // Makes the list file the working file.
  bool TakeListFile();
  LkDownloadItem* NextInList(DownloadWalk walk);

  std::vector<LkDownloadItem> items_;
  size_t next_ = 0;  // where a walk over all items goes on
  FileSpec listFile_;
  FileSpec workingFile_;
};

}  // namespace lark
