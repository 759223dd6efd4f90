#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "prefs/account_sections.h"
#include "prefs/system_sections.h"

namespace lark {

// A user of the desktop client, as the client keeps him: settings for the relay, and mail folders with their
// indexes. All of it lies where the relay looks for it, which is LARK_HOME in tests.
//
//   ClientUser ann("ann");
//   ann.accounts.mainAccount.popPort = server.Port();
//   ann.Save();
class ClientUser {
 public:
  // `folderName` names the user's folder in the data folder. A user who isn't there yet begins with one
  // account, which is called after him and uses 127.0.0.1 with the password "secret".
  explicit ClientUser(std::string folderName);

  AccountsPrefs accounts;
  RelaySystemPrefs system;
  RelaySendReceivePrefs sendReceive;

  // Stores the settings, and makes the mail folders of all accounts where they are missing. Failures throw
  // win_error.
  void Save() const;

  // "C:\...\ann\LKMAIL\Inbox\" for "Inbox"; the folder of another account for that account's number.
  std::string MailFolder(std::string_view name, int32_t account = 0) const;

 private:
  std::vector<std::string> Mailboxes() const;

  std::string folderName_;
};

// Makes an installation folder and records it, as the client's setup does. The client that the relay can
// start from there only says so. Answers the folder's path.
std::string MakeInstallation();

}  // namespace lark
