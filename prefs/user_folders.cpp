/*
 * Finds the mail users by looking through the folders of the data folder, and reads their names
 * from the accounts stored there. Nothing is remembered between calls: listing and finding both
 * search the disk again and open the stores one by one, so both see the same order and the same
 * rule for damaged stores.
 */
#include "prefs/user_folders.h"

#include "platform/files.h"
#include "prefs/account_sections.h"
#include "prefs/data_folders.h"
#include "prefs/login_texts.h"
#include "prefs/pref_store.h"

namespace lark {
namespace {

std::vector<std::string> FoldersWithAccounts() {
  const std::string dataPath = GetDataPath() + "\\";
  // Nothing is put between the two texts, so a separator there has to come with them.
  const std::string accounts = std::string("\\") + kLoginRelayStoreFolder.Text() + kLoginAccountsFile.Text();
  std::vector<std::string> folders;
  // A search that fails counts as one that finds nothing.
  for (const FileInfo& entry : FindFiles(dataPath + "*").value_or(std::vector<FileInfo>())) {
    if (entry.isFolder && DoesPathExist(dataPath + entry.name + accounts)) folders.push_back(entry.name);
  }
  return folders;
}

// One user's damaged store must not hide the others: it counts as one without a name.
std::string KeyOfFolder(const std::string& folder) {
  try {
    return GetAccountUserName(folder, UserNameForm::kKey);
  } catch (const std::exception&) {
    return {};
  }
}

}  // namespace

std::string GetAccountUserName(std::string_view userFolder, UserNameForm form) {
  const TaggedValue section = ReadUserPrefSection(PrefStore::kRelay, kLoginAccountsFile.Text(), userFolder);
  if (section.IsEmpty()) return {};
  AccountsPrefs accounts;
  FromTagged(accounts, section);
  const PString& first = accounts.mainAccount.person.firstName;
  const PString& last = accounts.mainAccount.person.lastName;

  // The "|" is there even when both names are empty, so such a user still has a key that isn't
  // empty and gets listed.
  if (form == UserNameForm::kKey) return last.ToStdString() + "|" + first.ToStdString();
  if (last.IsEmpty()) return first.ToStdString();
  if (first.IsEmpty()) return last.ToStdString();
  return ConcatPStrings(ConcatPString(first, " "), last).ToStdString();
}

std::vector<std::string> ListUserNames() {
  std::vector<std::string> keys;
  for (const std::string& folder : FoldersWithAccounts()) {
    if (std::string key = KeyOfFolder(folder); !key.empty()) keys.push_back(std::move(key));
  }
  return keys;
}

std::string FindUserFolder(std::string_view key) {
  // KeyOfFolder gives an empty key for a store that can't be read. Without this line an empty key
  // would find the first such folder.
  if (key.empty()) return {};
  for (const std::string& folder : FoldersWithAccounts()) {
    if (KeyOfFolder(folder) == key) return folder;
  }
  return {};
}

}  // namespace lark
