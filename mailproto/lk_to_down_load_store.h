#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "foundation/file_spec.h"
#include "mailproto/lk_download_item.h"

namespace lark {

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
