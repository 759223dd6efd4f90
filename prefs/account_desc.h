#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "prefs/account_sections.h"
#include "prefs/mailbox_desc.h"
#include "prefs/system_sections.h"

namespace lark {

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

  // The list picks checks and sends: the account's key and "/" both, with "inbox" or "outbox" behind it one.
  void SelectFromList(const SelectionList& list) override;
  virtual void SelectForCheck(const SelectionList& list);
  virtual void SelectForSend(const SelectionList& list);

  bool IsCheckPending() const override;
  virtual bool IsSendPending() const { return sendPending; }

  // Asks for a check and a send of every account whose time has come.
  virtual void MarkDueByTime();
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
