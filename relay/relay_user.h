#pragma once

#include <memory>
#include <string>

#include "foundation/zn_string.h"
#include "mailproto/lk_backgnd_data.h"
#include "prefs/account_desc.h"

namespace lark {

// The mail user for whom the relay works: settings, folders and accounts, as they were stored at the last
// loading. Loading may happen whenever messages are served, also in the middle of a transfer: hold no account
// across that, but find it again by its key.
class RelayUser {
 public:
  // For FindAccount; further accounts are called by their number.
  static constexpr const char* kMainAccount = "";

  // Takes everything from LkPrefsData. False when that lacks the relay's sections: then all stays as it was.
  bool BuildFolderTable();

  // Leaves no account behind.
  void Forget() { account_.reset(); }

  const LkBackgndData& Settings() const { return settings_; }
  const ZNString& DialUpEntry() const { return dialUpEntry_; }
  // The user's choice, which the program keeps until the stores are read again. His accounts are checked by
  // themselves only while he works online.
  void SetWorkOffline(bool on);
  bool WorksOffline() const { return settings_.HasOption(LkBackgndData::kWorkOffline); }

  // The main account; none before the first loading.
  AccountDesc* Account() { return account_.get(); }
  // None when there is no such account (any more).
  AccountDesc* FindAccount(const std::string& key);
  // Forgets all checks and sends that are asked for. What is due now waits for its next time.
  void DropRequests();

 private:
  void BuildAccountDescription(const std::string& mailFolder, const AccountsPrefs& accounts,
                               const RelaySystemPrefs& system, const RelaySendReceivePrefs& sendReceive);

  LkBackgndData settings_;
  ZNString dialUpEntry_;
  std::unique_ptr<AccountDesc> account_;
  std::string mailFolder_;  // of the user whom account_ describes
};

// Account data that the desktop client wants to have tried before it stores them. It leaves them in the file
// "LKUSER.DAT" of the "Windows folder".
class LkPopUserVerify {
 public:
  // "LKUSER.DAT" with its folder.
  static std::string GetPath();

  // `server` gets "user@host" with its additions, `entryName` the dial-up entry, which may be empty. False
  // when any of the four is missing; those before it are filled. Afterwards only the owner can read the file,
  // since it holds a password.
  static bool ReadUserFile(ZNString& accountName, ZNString& password, ZNString& server, ZNString& entryName);
};

}  // namespace lark
