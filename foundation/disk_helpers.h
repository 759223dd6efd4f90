#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/file_spec.h"
#include "platform/files.h"

namespace lark {

constexpr uint32_t kAttributeReadOnly = 0x01;
constexpr uint32_t kAttributeHidden = 0x02;
constexpr uint32_t kAttributeDirectory = 0x10;
constexpr uint32_t kAttributeArchive = 0x20;  // a plain file

struct FileEntry {
  uint32_t size = 0;  // the low 32 bits
  uint32_t attributes = 0;
  uint16_t time = 0;  // DOS time and date of the last write, in local time
  uint16_t date = 0;
  std::string name;
};

// Finds the files and folders that match a path whose last component may hold "*" and "?". They are those
// that were there at FindFirst.
class FileFinder {
 public:
  bool FindFirst(std::string_view pattern, FileEntry& entry);
  bool FindNext(FileEntry& entry);
  void Close();

 private:
  std::vector<FileInfo> found_;
  size_t next_ = 0;
};

// Files by their paths. All answer false on a failure, and for paths of more than kMaxPathLength characters.
constexpr size_t kMaxPathLength = 259;

// Whether an entry matches; the last component may hold "*" and "?". With kAttributeDirectory in the mask a
// plain file that comes first doesn't count, but whatever follows it does. Other bits filter nothing.
bool PathExists(std::string_view path, uint32_t mask = 0);
bool FileSpecExists(const FileSpec& spec, uint32_t mask = 0);

// The first entry that matches.
bool FindFileInfo(std::string_view path, FileEntry& entry);

bool DeleteFilePath(std::string_view path);
bool DeleteFileSpec(const FileSpec& spec);

// Renames or moves; the new name must be free.
bool RenameFilePath(std::string_view from, std::string_view to);
bool RenameFileSpec(const FileSpec& from, const FileSpec& to);

// Walks the entries of a folder that match a pattern:
//
//   scanner.SetPattern(FileSpec("C:\\Outbox\\*.ADR"));
//   while (scanner.FindNext()) {
//     if (scanner.MatchesAttributes()) scanner.GetEntrySpec(spec);
//   }
//   scanner.EndScan();
class DirectoryScanner {
 public:
  DirectoryScanner() = default;
  // The program's current folder is again the one that it was before ChangeDirectory.
  ~DirectoryScanner();
  DirectoryScanner(const DirectoryScanner&) = delete;
  DirectoryScanner& operator=(const DirectoryScanner&) = delete;

  // `attributeMask` 0 lets every entry match, else those match that share a bit with it.
  void SetPattern(const FileSpec& pattern, uint32_t attributeMask = 0);

  // The first call, and the first after EndScan, starts from the beginning.
  bool FindNext();
  bool MatchesAttributes() const;

  // Gives `spec`, which names the pattern's folder, the entry's name; a folder is appended to its folder.
  // False when there is no entry.
  bool GetEntrySpec(FileSpec& spec) const;
  void EndScan();

  // Makes the folder of `spec` the program's current one. False when it can't be entered.
  bool ChangeDirectory(const FileSpec& spec);
  FileSpec GetCurrentDirectory() const;

 private:
  FileFinder finder_;
  FileSpec pattern_;
  uint32_t attributeMask_ = 0;
  bool restart_ = true;
  FileEntry entry_;
  std::string savedDirectory_;  // empty while unchanged
};

}  // namespace lark
