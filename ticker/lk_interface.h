#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "foundation/program_messages.h"
#include "ticker/lt_view_list.h"

namespace lark {

enum class RelayState {
  kAbsent,
  kNobody,  // is logged in
  kSomebody,
  kUnclear,  // it answers what nobody understands, or not at all
};

enum class RefreshOutcome {
  kError,   // final, until the user changes what is shown
  kNobody,  // is logged in
  kRelayStarted,
  kUserUnknown,  // somebody is logged in, but the relay doesn't say who
  kScanned,
};

// What the ticker knows of the relay, and of the mail of the user that the relay works for. The mail folders
// are only read. Some operations wait, for the relay or for a file that somebody holds: all calls come from
// one thread, which isn't that of the window.
class LkInterface {
 public:
  // Sleeps. False when the scan is to be given up; what its operations answer then means nothing.
  using Sleeper = std::function<bool(std::chrono::milliseconds)>;
  explicit LkInterface(Sleeper sleep);

  // Fills the list anew: with the user's mail, or with a notice that says why there is none. Starts a relay
  // that doesn't run.
  RefreshOutcome RefreshItems(LtViewList& list, const DisplaySettings& display);

  // Whether the relay says that nobody is logged in any more, or another user than at the last scan.
  bool HasUserChanged();
  // Whether an index file is new or was written since the last call.
  bool IndexFilesChanged(const DisplaySettings& display);

  RelayState QueryRelayState();
  // The name of the user's folder; empty when the relay doesn't tell.
  std::string GetLoggedUser();

 private:
  struct FileState {
    int64_t lastWrite;
    uint32_t lastWriteNanosecond;  // several mails may be marked as read within a second
    uint64_t size;
    bool operator==(const FileState&) const = default;
  };

  // False when the relay doesn't say whose mail to show.
  bool ScanNewMail(LtViewList& list, const DisplaySettings& display);
  std::vector<std::string> CollectIndexPaths(const DisplaySettings& display) const;
  // None when an index file stays closed to us.
  std::optional<std::vector<MailEntry>> ReadMailboxIndexes(const DisplaySettings& display);
  bool ReadIndex(const std::string& path, std::vector<MailEntry>& entries);

  Sleeper sleep_;
  std::string user_;        // of the last scan
  std::string mailFolder_;  // his, with a backslash at its end
  std::map<std::string, FileState> indexFiles_;
};

}  // namespace lark
