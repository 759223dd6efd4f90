#include "store/inbox_reconciliation.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <set>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/disk_helpers.h"
#include "mailproto/identifier_files.h"
#include "platform/files.h"
#include "store/base_dir_file.h"

namespace lark {
namespace {

using Texts = std::set<std::string, std::less<>>;

// A file of requests to the server: what it holds already, and what is added.
class RequestFile {
 public:
  explicit RequestFile(std::string path) : path_(std::move(path)), items_(ReadRequestFile(path_)) {
    if (!items_) return;
    for (const LkDownloadItem& item : *items_) listed_.insert(item.id);
  }

  void Add(std::string_view uid) {
    if (listed_.contains(uid)) return;
    if (items_) items_->emplace_back(ZNString(uid));
    hasChanged_ = true;
  }

  bool Save() const { return !hasChanged_ || (items_ && WriteRequestFile(path_, *items_)); }

 private:
  std::string path_;
  std::optional<std::vector<LkDownloadItem>> items_;
  Texts listed_;
  bool hasChanged_ = false;
};

struct Change {
  int64_t position;
  DirectoryRecord before;
  bool clearsUid = false;
  bool frees = false;
  bool deletesFile = false;
};

class Reconciliation {
 public:
  Reconciliation(const LkBackgndData& account, bool purgeVanished)
      : account_(account),
        index_(account.inboxFolder, account.inboxIndex),
        toDelete_(account.workFolder + "TODELETE.DAT"),
        download_(account.workFolder + "DOWNLOAD.DAT") {
    LkPopMsgIDStore listing(account.workFolder + "UIDLIST.DAT");
    knowsServer_ = listing.Load();
    // Where mail doesn't stay on the server, it is no mirror of the folder.
    purgesVanished_ = purgeVanished && knowsServer_ && account.LeavesOnServer();
    for (const LkPopUniqueMsgID& entry : listing.Entries()) onServer_.insert(entry.id);
  }

  std::optional<PartialRecords> Run() {
    if (!index_.Open(kOpenRead | kOpenWrite | kOpenBinary)) return std::nullopt;
    const auto examine = [this](const DirectoryRecord& record, int64_t position) {
      Examine(record, position);
      return true;
    };
    if (!index_.ForEachRecord(kFirstDirRecord, examine)) return std::nullopt;
    if (takesWholeMessages_ && !EnsureOnDisk()) return std::nullopt;
    // The requests first: a record that has lost its identifier can't repeat them.
    if (!toDelete_.Save() || !download_.Save()) return std::nullopt;
    ApplyChanges();
    index_.Close();
    return std::move(partialRecords_);
  }

 private:
  void Examine(const DirectoryRecord& record, int64_t position) {
    const std::string_view uid = record.GetUid();
    const bool hasUid = !uid.empty();
    const bool isPartial = record.Has(DirectoryRecord::kPartial);  // the server has the only whole copy
    Change change{position, record};
    if (hasUid && !isPartial && !account_.LeavesOnServer()) {
      toDelete_.Add(uid);
      change.clearsUid = takesWholeMessages_ = true;
    } else if (record.GetState() == DirectoryRecord::kDeleteFromServer) {
      if (hasUid) toDelete_.Add(uid);
      // The server may soon give the identifier to another message.
      change.clearsUid = change.frees = true;
    } else if (record.GetState() != DirectoryRecord::kFree) {
      const bool isWanted = record.Has(DirectoryRecord::kFetchWhole);
      if (hasUid && (isWanted || isPartial)) partialRecords_.emplace(uid, position);
      if (hasUid && isWanted) download_.Add(uid);
      const bool isOnServer = hasUid && (!knowsServer_ || onServer_.contains(uid));
      change.clearsUid = hasUid && !isOnServer;
      change.deletesFile = change.frees = !isOnServer && purgesVanished_;
    }
    if (change.clearsUid || change.frees) changes_.push_back(change);
  }

  // A disk that has refused the records says so only once, so a flush alone proves nothing: they are written
  // again as they are.
  bool EnsureOnDisk() {
    const auto asItIs = [](const Change& change) { return change.before; };
    return WriteRecords(asItIs) && index_.FlushContents();
  }

  void ApplyChanges() {
    if (changes_.empty()) return;
    WriteRecords([this](const Change& change) { return Apply(change); });
    BlockMap changedBlocks;
    for (const Change& change : changes_) changedBlocks.Mark(DirRecordNumber(change.position));
    index_.MarkChanged(changedBlocks);
  }

  using Version = std::function<DirectoryRecord(const Change&)>;

  // Writes records that lie side by side together, which is faster when a whole inbox changes. False when
  // anything wasn't written.
  bool WriteRecords(const Version& version) {
    bool isWritten = true;
    for (size_t start = 0, next; start < changes_.size(); start = next) {
      const size_t limit = std::min(start + BaseDirFile::kMaxWrittenAtOnce, changes_.size());
      for (next = start + 1; next < limit; next++) {
        if (changes_[next].position != changes_[next - 1].position + kDirRecordSize) break;
      }
      isWritten &= WriteRun(std::span(changes_).subspan(start, next - start), version);
    }
    return isWritten;
  }

  // A record that another program has changed meanwhile is left for the next time, with those behind it.
  bool WriteRun(std::span<const Change> run, const Version& version) {
    std::vector<DirectoryRecord> records;
    index_.ForEachRecord(run[0].position, [&](const DirectoryRecord& record, int64_t) {
      const Change& change = run[records.size()];
      if (record.Bytes() != change.before.Bytes()) return false;
      records.push_back(version(change));
      return records.size() < run.size();
    });
    return index_.WriteAt(records, run[0].position) && records.size() == run.size();
  }

  // Answers the changed record, and deletes the message's file where that is a part of the change.
  DirectoryRecord Apply(const Change& change) {
    DirectoryRecord record = change.before;
    if (change.deletesFile) DeleteMessageFile(record);
    if (change.clearsUid) record.SetUid({});
    if (change.frees) record.SetState(DirectoryRecord::kFree);
    record.ClearTransientWord();
    return record;
  }

  void DeleteMessageFile(const DirectoryRecord& record) {
    if (const std::optional<FileSpec> file = index_.MessageFile(record)) DeleteFileSpec(*file);
  }

  const LkBackgndData& account_;
  BaseDirFile index_;
  RequestFile toDelete_;
  RequestFile download_;
  bool knowsServer_;
  bool purgesVanished_;
  bool takesWholeMessages_ = false;  // the server is to delete some, and the only copy is here then
  Texts onServer_;

  std::vector<Change> changes_;
  PartialRecords partialRecords_;
};

}  // namespace

std::optional<PartialRecords> ReconcileInbox(const LkBackgndData& account, bool purgeVanished) {
  return Reconciliation(account, purgeVanished).Run();
}

}  // namespace lark
