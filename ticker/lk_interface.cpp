/*
 * Finds out whether the relay runs and for whom, and fills the ticker's list from the index files
 * of that user's mail folders. RefreshItems asks for the relay's state and, when somebody is
 * logged in, lets ScanNewMail fetch the name, set user_ and mailFolder_ and read the indexes.
 * HasUserChanged and IndexFilesChanged compare against what is remembered, so they make sense
 * after a scan. Waiting is cut into short pieces, with the Sleeper asked in between whether to go
 * on.
 */
#include "ticker/lk_interface.h"

#include "convert/desktopmsg/directory_record.h"
#include "foundation/kernel_objects.h"
#include "platform/processes.h"
#include "platform/text_tables.h"
#include "prefs/data_folders.h"
#include "ticker/disk_path.h"
#include "ticker/ticker_texts.h"

namespace lark {
namespace {

using std::chrono::milliseconds;
using std::chrono::steady_clock;

// Long waits are made of short ones, and look in between whether to go on.
constexpr milliseconds kShortWait{200};
// The limit for the user's name and for opening one index file, about 150 short waits.
constexpr milliseconds kPatience{30000};

WindowHandle FindRelay() { return FindWindow(kRelayWindow, kRelayWindow); }

// Passes the outcome through, so that a case can add its notice and return in one statement.
RefreshOutcome Notify(LtViewList& list, std::string text, RefreshOutcome outcome) {
  list.emplace_back(ItemKind::kNotice, std::move(text));
  return outcome;
}

MailEntry EntryOf(const DirectoryRecord& record) {
  return {.subject = MacToWindows(std::string(record.GetSubject()) += record.GetSubjectContinuation()),
          .sender = MacToWindows(FormatUserName(record.GetCorrespondent(), true)),
          .kind = record.GetPriority(),
          .isRead = record.Has(DirectoryRecord::kRead)};
}

}  // namespace

LkInterface::LkInterface(Sleeper sleep) : sleep_(std::move(sleep)) {}

RelayState LkInterface::QueryRelayState() {
  // The window is looked up anew in each round, so a relay that has ended leads out of the loop to
  // kAbsent. One that keeps running into the time limit is asked again until the Sleeper says
  // stop.
  while (const WindowHandle relay = FindRelay()) {
    const auto start = steady_clock::now();
    const uint32_t answer =
        SendMessage(relay, kCommandMessage, static_cast<uint32_t>(RelayCommand::kIsLoggedIn), 0, kShortWait);
    if (answer == kLoggedIn) return RelayState::kSomebody;
    if (answer == kNobodyLoggedIn) return RelayState::kNobody;
    // A relay that is busy may answer the next time, and one that dies is absent in a moment.
    const bool hasAnswered =
        answer != 0 || (steady_clock::now() - start < kShortWait && sleep_(kShortWait) && IsWindow(relay));
    if (hasAnswered || !sleep_(milliseconds(0))) return RelayState::kUnclear;
  }
  return RelayState::kAbsent;
}

std::string LkInterface::GetLoggedUser() {
  SharedText block(kTickerUserBlock, kTickerBlockSize);
  // The reset comes before the request: an event left from an earlier answer would end the wait
  // too soon, and a reset after the request could wipe out a quick answer.
  if (!block.Event().Reset()) return {};  // it can't be had, as on a full disk
  constexpr auto kRequest = static_cast<uint32_t>(RelayCommand::kWriteTickerUser);
  if (!PostMessage(FindRelay(), kCommandMessage, kRequest, 0)) return {};
  const auto end = steady_clock::now() + kPatience;
  while (!block.Event().Wait(kShortWait)) {
    // A sleep of zero only asks whether to go on, because the waiting is done on the event.
    if (steady_clock::now() >= end || !sleep_(milliseconds(0))) return {};
  }
  return ReadUserName(block).value_or("");
}

RefreshOutcome LkInterface::RefreshItems(LtViewList& list, const DisplaySettings& display) {
  list.clear();
  switch (QueryRelayState()) {
    case RelayState::kAbsent:
      // The new relay isn't waited for; the list shows a notice, and a later refresh has to fetch
      // the mail.
      if (StartProcess(LoadString(TickerText::kRelayProgram))) {
        return Notify(list, LoadString(TickerText::kLoggingIn), RefreshOutcome::kRelayStarted);
      }
      return Notify(list, LoadString(TickerText::kNoRelay), RefreshOutcome::kError);
    case RelayState::kNobody:
      return Notify(list, "Larkspire is servicing no one... ", RefreshOutcome::kNobody);
    case RelayState::kSomebody:
      // When this fails it has added nothing, so the notice stands alone in the list.
      if (ScanNewMail(list, display)) return RefreshOutcome::kScanned;
      return Notify(list, LoadString(TickerText::kNoUserData), RefreshOutcome::kUserUnknown);
    case RelayState::kUnclear:
      break;
  }
  return Notify(list, LoadString(TickerText::kRelayProblem), RefreshOutcome::kError);
}

bool LkInterface::HasUserChanged() {
  const RelayState state = QueryRelayState();
  // An absent or unclear relay doesn't count as a change, while kNobody does on every call.
  if (state != RelayState::kSomebody) return state == RelayState::kNobody;
  const std::string user = GetLoggedUser();
  // A name that can't be had is no change either. user_ isn't updated here, so the answer stays
  // true until the next scan.
  return !user.empty() && user != user_;
}

bool LkInterface::IndexFilesChanged(const DisplaySettings& display) {
  bool hasChanged = false;
  for (const std::string& path : CollectIndexPaths(display)) {
    const std::optional<FileInfo> info = GetFileInfo(path);
    if (!info) continue;
    const FileState state{info->lastWrite, info->lastWriteNanosecond, info->size};
    // try_emplace leaves a known entry as it is, so the old state is still there to compare before
    // the line below replaces it.
    const auto [known, isNew] = indexFiles_.try_emplace(path, state);
    // There is no early return: every file's state has to be brought up to date. If two files
    // changed, one call reports both, and the next answers false.
    hasChanged |= isNew || known->second != state;
    known->second = state;
  }
  return hasChanged;
}

bool LkInterface::ScanNewMail(LtViewList& list, const DisplaySettings& display) {
  user_ = GetLoggedUser();
  if (user_.empty()) return false;
  mailFolder_ = GetDataPath() + "\\" + user_ + "\\" + kLoginMailFolder.Text() + "\\";
  // It is all or nothing: if one index can't be read, no entries of the others are shown either.
  if (const std::optional<std::vector<MailEntry>> entries = ReadMailboxIndexes(display)) {
    for (const MailEntry& entry : *entries) AddTickerItemIfShown(list, display, entry);
  } else {
    indexFiles_.clear();  // what couldn't be read now counts as changed the next time
  }
  // The separator goes in front, and only when some entry passed the display settings; otherwise
  // the list stays empty.
  if (!list.empty()) list.emplace(list.begin(), ItemKind::kSeparator, "");
  return true;
}

std::vector<std::string> LkInterface::CollectIndexPaths(const DisplaySettings& display) const {
  std::vector<std::string> paths;
  const auto add = [&](const std::string& folder) {
    const std::string path = folder + "\\DFile";
    // Paths without an index file are dropped here, so the callers can offer folders that may not
    // exist.
    if (disk::MakePath(path).Exists(disk::EntryKind::kFile)) paths.push_back(path);
  };
  const auto addAccount = [&](const std::string& folder, bool hasReceipts) {
    add(folder + "Inbox");
    if (hasReceipts && display.returnReceipts) add(folder + "Receipts");
  };
  const auto addAllBelow = [&](const std::string& folder, bool haveReceipts) {
    // A folder that can't be listed counts as empty. With mailFolder_ "C:\M\" and an entry "x",
    // the path becomes "C:\M\SubAccounts\x\Inbox\DFile".
    for (const FileInfo& entry : FindFiles(folder + "*").value_or(std::vector<FileInfo>())) {
      addAccount(folder + entry.name + "\\", haveReceipts);
    }
  };
  addAccount(mailFolder_, true);
  if (display.subAccounts) addAllBelow(mailFolder_ + "SubAccounts\\", true);
  if (display.sharedMailBoxes) addAllBelow(mailFolder_ + "ServerFolders\\", false);
  return paths;
}

std::optional<std::vector<MailEntry>> LkInterface::ReadMailboxIndexes(const DisplaySettings& display) {
  std::vector<MailEntry> entries;
  for (const std::string& path : CollectIndexPaths(display)) {
    // Entries collected so far are thrown away, so a partial result never reaches the list.
    if (!ReadIndex(path, entries)) return std::nullopt;
  }
  return entries;
}

bool LkInterface::ReadIndex(const std::string& path, std::vector<MailEntry>& entries) {
  constexpr size_t kHeaderSize = DirectoryRecord::kSize;
  constexpr size_t kRecordsAtOnce = 64;
  const disk::Path file = disk::MakePath(path);
  const auto end = steady_clock::now() + kPatience;
  File index = disk::OpenFile(file, "rb");
  while (!index.IsOpen()) {
    // A file that has vanished in the meantime counts as an empty index. False is kept for one
    // that stays closed until the time is up or the Sleeper says stop.
    if (!file.Exists(disk::EntryKind::kFile)) return true;
    if (steady_clock::now() >= end || !sleep_(kShortWait)) return false;
    index = disk::OpenFile(file, "rb");
  }
  // The header is as long as one record, so the records begin at the second place.
  if (index.Seek(kHeaderSize) != FileError::kNone) return true;
  std::string block(kRecordsAtOnce * DirectoryRecord::kSize, '\0');
  // A failed read is treated like the end of the file, and the entries read until then stay.
  while (const size_t size = index.Read(block.data(), block.size()).value_or(0)) {
    std::string_view rest = std::string_view(block).substr(0, size);
    // The block holds 64 whole records. A piece shorter than one record at the end of what was
    // read is left out: ten and a half records give ten.
    for (; rest.size() >= DirectoryRecord::kSize; rest.remove_prefix(DirectoryRecord::kSize)) {
      const DirectoryRecord record(rest);
      if (record.GetState() == DirectoryRecord::kInUse) entries.push_back(EntryOf(record));
    }
  }
  return true;
}

}  // namespace lark
