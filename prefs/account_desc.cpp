/*
 * Turns the mail account preferences into a tree of descriptions and keeps what is asked for and
 * when the next check is due. Loading can be repeated: entries are matched by key, so known ones
 * keep their requests. Requests come from a user's selection or from the clock; MarkChecked and
 * the clearing calls take them back. MarkChecked also works out the next time from the interval.
 * Nothing here locks, so threads that share a description must take turns.
 */
#include "prefs/account_desc.h"

#include <algorithm>
#include <string_view>

#include "foundation/mac_date.h"
#include "prefs/data_folders.h"

namespace lark {
namespace {

constexpr uint32_t kEarlySeconds = 30;

std::string Text(const PString& text) { return std::string(text.View()); }

DirectorySpec MakeChild(const DirectorySpec& parent, std::string_view name) {
  return DirectorySpec::DirectorySpecChild(parent, name, true);
}

// The description with this key, a new one at the end when there is none. It counts as configured from now
// on.
template <class Desc>
Desc& Configure(std::vector<std::unique_ptr<Desc>>& descriptions, const std::string& key) {
  auto found = std::ranges::find(descriptions, key, [](const auto& desc) { return desc->key; });
  if (found == descriptions.end()) {
    descriptions.push_back(std::make_unique<Desc>());
    // push_back may move the vector's storage, which makes the old iterator invalid.
    found = descriptions.end() - 1;
    (*found)->key = key;
  }
  (*found)->stillConfigured = true;
  return **found;
}

// Views into the strings of the list, which must outlive them.
struct SelectionText {
  std::string_view kind;
  std::string_view name;
};

// The list's texts taken apart; those without "/" are left out.
std::vector<SelectionText> SplitSelection(const SelectionList& list) {
  std::vector<SelectionText> texts;
  for (const std::string_view text : list) {
    // Only the first slash divides: public/a/b gives the kind public and the name a/b.
    const size_t slash = text.find('/');
    if (slash != text.npos) texts.push_back({text.substr(0, slash), text.substr(slash + 1)});
  }
  return texts;
}

}  // namespace

DirectorySpec MailboxDesc::InboxPath() const { return MakeChild(baseFolder, "Inbox"); }

DirectorySpec MailboxDesc::BckgWorkPath() const { return MakeChild(workParentFolder, "BckgWork"); }

void MailboxDesc::SelectFromList(const SelectionList& list) {
  // An empty list means everything, yet a mailbox that isn't checked with all stays out and has to
  // be picked by its key.
  if (list.empty() && checkWithAll) checkPending = true;
  for (const SelectionText& text : SplitSelection(list)) {
    if (text.kind == "public" && text.name == key) checkPending = true;
  }
}

void MailboxDesc::MarkChecked(bool) {
  lastCheckTime = GetMacEpochTime();
  checkPending = false;
}

AccountDesc::AccountDesc() {
  stillConfigured = true;
  leaveOnServer = true;
}

DirectorySpec AccountDesc::SentMailPath() const { return MakeChild(baseFolder, "SentMail"); }
DirectorySpec AccountDesc::OutboxPath() const { return MakeChild(baseFolder, "Outbox"); }

void AccountDesc::LoadFromPrefs(const AccountsPrefs& accounts, const RelaySystemPrefs& system) {
  const AccountRecord& record = accounts.mainAccount;
  key = "0";
  TakeSettings(record, system.workOnline);
  // Replaces the name that TakeSettings has just put there, so the order counts.
  accountName = Text(record.person.firstName) + " " + Text(record.person.lastName);
  LoadServerFolders(record.subMailboxes);
  LoadSubAccounts(accounts.otherAccounts, system.workOnline);
  // Comes last because accounts that were just added have no folders until now.
  AssignSubAccountFolders();
}

void AccountDesc::TakeSettings(const AccountRecord& record, bool workOnline) {
  accountName = Text(record.name);
  folderName = "inbox";
  popHost = Text(record.popHost);
  popPort = static_cast<uint16_t>(record.popPort);
  popAccount = Text(record.popAccount);
  popPassword = Text(record.popPassword);
  secure = record.secure;
  smtpHost = Text(record.smtpHost);
  smtpPort = static_cast<uint16_t>(record.smtpPort);
  emailAddress = Text(record.person.email);
  leaveOnServer = record.leaveOnServer;
  checkWithAll = record.checkWithAll;

  // Checking every 15 minutes gives 900 seconds; offline, or with 0 or fewer minutes, there is no
  // automatic check.
  const bool periodic = record.periodicCheck && workOnline && record.checkMinutes > 0;
  checkInterval = periodic ? static_cast<uint32_t>(record.checkMinutes) * 60 : 0;
  // An account that was never checked is due at once. One without an interval gets this single
  // check, as MarkChecked then sets its time to 0.
  if (lastCheckTime == 0 && (checkWithAll || checkInterval != 0)) nextCheckTime = GetMacEpochTime();
}

void AccountDesc::LoadServerFolders(const std::vector<SubMailboxRecord>& records) {
  const DirectorySpec serverRoot = MakeChild(baseFolder, "ServerFolders");
  // Configure sets the flag again for what the records still name, and the rest is erased at the
  // end. Pointers from SubMailbox to an erased folder are invalid after that.
  for (const auto& mailbox : subMailboxes_) mailbox->stillConfigured = false;
  for (const SubMailboxRecord& record : records) {
    // The identifier comes from a server and becomes a folder's name.
    if (!record.subscribed || !IsPlainFolderName(record.id)) continue;
    MailboxDesc& mailbox = Configure(subMailboxes_, Text(record.id));
    mailbox.folderName = Text(record.name);
    mailbox.baseFolder = MakeChild(serverRoot, record.id);
    mailbox.workParentFolder = mailbox.baseFolder;
    mailbox.serverFolder = true;
    mailbox.leaveOnServer = true;
    mailbox.checkWithAll = record.checkWithAll;
    mailbox.sizeLimitOn = sizeLimitOn;
    mailbox.sizeLimit = sizeLimit;
  }
  std::erase_if(subMailboxes_, [](const auto& mailbox) { return !mailbox->stillConfigured; });
}

// Works by the same flag as LoadServerFolders. The key is the record's number, so a renamed
// account keeps its state.
void AccountDesc::LoadSubAccounts(const std::vector<AccountRecord>& records, bool workOnline) {
  for (const auto& account : subAccounts_) account->stillConfigured = false;
  for (const AccountRecord& record : records) {
    Configure(subAccounts_, std::to_string(record.id)).TakeSettings(record, workOnline);
  }
  std::erase_if(subAccounts_, [](const auto& account) { return !account->stillConfigured; });
}

void AccountDesc::AssignSubAccountFolders() {
  const DirectorySpec root = MakeChild(baseFolder, "SubAccounts");
  for (const auto& account : subAccounts_) {
    account->baseFolder = MakeChild(root, account->key);
    account->workParentFolder = account->baseFolder;
    // Called for their effect, the folders; the paths themselves aren't needed.
    account->InboxPath();
    account->OutboxPath();
  }
}

void AccountDesc::SelectFromList(const SelectionList& list) {
  SelectForCheck(list);
  SelectForSend(list);
}

void AccountDesc::SelectForCheck(const SelectionList& list) {
  if (list.empty() && checkWithAll) checkPending = true;
  for (const auto& mailbox : subMailboxes_) mailbox->SelectFromList(list);
  for (const auto& account : subAccounts_) account->SelectForCheck(list);

  for (const SelectionText& text : SplitSelection(list)) {
    if (text.kind != key) continue;
    if (text.name.empty() || text.name == "inbox") checkPending = true;
    // With 0/ the main account's folders are asked as by an empty list, so just those that are
    // checked with all follow; 0/inbox leaves them out.
    if (text.name.empty()) {
      for (const auto& mailbox : subMailboxes_) mailbox->SelectFromList({});
    }
  }
}

void AccountDesc::SelectForSend(const SelectionList& list) {
  // Sending has no setting of its own here: checkWithAll decides for it too.
  if (list.empty() && checkWithAll) sendPending = true;
  for (const auto& account : subAccounts_) account->SelectForSend(list);
  for (const SelectionText& text : SplitSelection(list)) {
    if (text.kind == key && (text.name.empty() || text.name == "outbox")) sendPending = true;
  }
}

bool AccountDesc::IsCheckPending() const {
  return checkPending ||
         std::ranges::any_of(subMailboxes_, [](const auto& mailbox) { return mailbox->IsCheckPending(); });
}

// A clock that is set back doesn't put the check off for longer than its interval. Whoever is late without a
// check that waits or runs has slept, and the network comes back after him.
bool AccountDesc::IsDue(uint32_t now) {
  // With an interval of 600 at time 1000, a next check at 5000 is beyond 1630 and becomes 1600. A
  // shortened interval takes effect the same way.
  if (checkInterval != 0 && nextCheckTime > now + checkInterval + kEarlySeconds) {
    nextCheckTime = now + checkInterval;
  }
  const bool isLate = nextCheckTime != 0 && now > nextCheckTime + kEarlySeconds;
  // Due at 1000 but first asked about at 5000, the check moves to 5030. The call that finds it due
  // must come within 30 seconds after that time, or it moves again.
  if (isLate && !checkPending) nextCheckTime = now + kEarlySeconds;
  return nextCheckTime != 0 && now >= nextCheckTime;
}

void AccountDesc::MarkDueByTime() {
  const uint32_t now = GetMacEpochTime();
  if (IsDue(now)) {
    checkPending = sendPending = true;
    for (const auto& mailbox : subMailboxes_) mailbox->SelectFromList({});
  }
  for (const auto& account : subAccounts_) {
    if (account->IsDue(now)) account->checkPending = account->sendPending = true;
  }
}

void AccountDesc::SelectUnscheduled() {
  // Folders have no interval, so the account's decides for them: with one set, MarkDueByTime takes
  // them along.
  if (checkInterval == 0) {
    if (checkWithAll) checkPending = true;
    for (const auto& mailbox : subMailboxes_) mailbox->SelectFromList({});
  }
  for (const auto& account : subAccounts_) account->SelectUnscheduled();
}

uint32_t AccountDesc::NextCheckTime() const {
  uint32_t next = nextCheckTime;
  for (const auto& account : subAccounts_) {
    // 0 means no time and must not win as the smallest: 0, 500 and 300 give 300.
    if (account->nextCheckTime != 0 && (next == 0 || account->nextCheckTime < next)) {
      next = account->nextCheckTime;
    }
  }
  return next;
}

void AccountDesc::MarkChecked(bool alsoFolders) {
  // With an interval of 900 and a check due at 10000, an end at 9980 moves the next one to 10900,
  // while an end at 9900 leaves 10000 standing.
  MailboxDesc::MarkChecked(alsoFolders);
  // When no check was due (0), the difference wraps to a late time: only the second line sets the next one.
  if (lastCheckTime >= nextCheckTime - kEarlySeconds) nextCheckTime += checkInterval;
  // After a long delay one interval isn't enough: for an end at 12000, 10900 is already past and
  // becomes 12900.
  if (nextCheckTime < lastCheckTime) nextCheckTime = lastCheckTime + checkInterval;
  if (checkInterval == 0) nextCheckTime = 0;
  if (!alsoFolders) return;
  for (const auto& mailbox : subMailboxes_) mailbox->checkPending = false;
}

void AccountDesc::ClearPendingChecks(bool includeSubAccounts) {
  sendPending = checkPending = false;
  // Requests of the folders go also when further accounts are left alone.
  for (const auto& mailbox : subMailboxes_) mailbox->checkPending = false;
  if (!includeSubAccounts) return;
  for (const auto& account : subAccounts_) account->ClearPendingChecks(true);
}

}  // namespace lark
