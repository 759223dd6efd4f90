#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "foundation/disk_file.h"
#include "prefs/account_sections.h"
#include "prefs/system_sections.h"

namespace lark {

// What the client's user picked to be checked or sent: texts of a kind, "/" and a name. The kind is an
// account's key or "public" for server folders; an empty list means everything.
using SelectionList = std::vector<std::string>;

// A mailbox that the relay fills: its folders, whether a check is asked for, and when one is due. Times are
// Mac dates, 0 for none. Accounts are mailboxes themselves; plain ones are the server folders below an
// account.
class MailboxDesc {
 public:
  MailboxDesc() = default;
  virtual ~MailboxDesc() = default;
  MailboxDesc(const MailboxDesc&) = delete;
  MailboxDesc& operator=(const MailboxDesc&) = delete;

  // The folders exist after the call; win_error -1 when they can't be made.
  DirectorySpec InboxPath() const;
  DirectorySpec BckgWorkPath() const;

  int SubMailboxCount() const { return static_cast<int>(subMailboxes_.size()); }
  MailboxDesc* SubMailbox(int index) const { return subMailboxes_[static_cast<size_t>(index)].get(); }

  // Asks for a check when the list picks this mailbox. It never takes such a request back.
  virtual void SelectFromList(const SelectionList& list);
  virtual bool IsCheckPending() const { return checkPending; }
  // Notes that a check has just ended.
  virtual void MarkChecked(bool alsoFolders);

  DirectorySpec baseFolder;        // holds the inbox
  DirectorySpec workParentFolder;  // holds the folder for work files
  std::string folderName;          // to open on the server; "inbox" for an account's own
  std::string key;  // in selection lists: "0", a further account's number, a folder's identifier
  bool serverFolder = false;
  bool checkPending = false;
  bool checkWithAll = false;
  bool leaveOnServer = false;
  bool sizeLimitOn = false;
  int32_t sizeLimit = 10;  // bytes
  uint32_t lastCheckTime = 0;
  uint32_t nextCheckTime = 0;

  bool stillConfigured = false;  // while the account above reads its preferences again

 protected:
  std::vector<std::unique_ptr<MailboxDesc>> subMailboxes_;
};

// The relay's working description of a user's mail accounts: servers, folders, what is asked for and when the
// next check is due. One object stands for the main account; the further accounts hang below it, and so do
// the subscribed server folders of the main account.
class AccountDesc : public MailboxDesc {
 public:
  AccountDesc();

  // Fills everything from the preferences; baseFolder and workParentFolder are set before. Accounts and
  // folders that were there already keep their requests and times, those no longer configured go.
  void LoadFromPrefs(const AccountsPrefs& accounts, const RelaySystemPrefs& system);

  int SubAccountCount() const { return static_cast<int>(subAccounts_.size()); }
  AccountDesc* SubAccount(int index) const { return subAccounts_[static_cast<size_t>(index)].get(); }

  // The folders exist after the call.
  DirectorySpec SentMailPath() const;
  DirectorySpec OutboxPath() const;

  // "0/inbox" in the list asks for a check of account 0, "0/outbox" for a send, "0/" for both.
  void SelectFromList(const SelectionList& list) override;
  virtual void SelectForCheck(const SelectionList& list);
  virtual void SelectForSend(const SelectionList& list);

  bool IsCheckPending() const override;
  virtual bool IsSendPending() const { return sendPending; }

  // Asks for a check and a send of every account whose time has come.
  virtual void MarkDueByTime();
  // What is checked with all but has no times of its own comes along when another account is due.
  void SelectUnscheduled();
  // The earliest time at which this or a further account is due; 0 when none is.
  uint32_t NextCheckTime() const;

  // After a check: sets the next one by the interval. One that ended up to 30 seconds early counts as the one
  // that was due.
  void MarkChecked(bool alsoFolders) override;
  void ClearPendingChecks(bool includeSubAccounts);
  void ClearSendPending() { sendPending = false; }

  std::string accountName;
  std::string popHost;
  uint16_t popPort = 110;
  std::string popAccount;
  std::string popPassword;
  bool secure = true;
  std::string smtpHost;
  uint16_t smtpPort = 25;
  std::string emailAddress;
  bool sendPending = false;
  uint32_t checkInterval = 0;  // seconds; 0 for no automatic check

 private:
  bool IsDue(uint32_t now);
  void TakeSettings(const AccountRecord& record, bool workOnline);
  void LoadServerFolders(const std::vector<SubMailboxRecord>& records);
  void LoadSubAccounts(const std::vector<AccountRecord>& records, bool workOnline);
  void AssignSubAccountFolders();

  std::vector<std::unique_ptr<AccountDesc>> subAccounts_;
};

}  // namespace lark
