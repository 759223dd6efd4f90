#pragma once

#include <cstdint>
#include <string>

#include "foundation/file_finder.h"
#include "foundation/file_spec.h"

namespace lark {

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
