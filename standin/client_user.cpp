/*
 * Keeps a client user's settings and mail folders on disk. The constructor begins with a default
 * account and lays stored sections over it; the caller then changes the public records, and Save
 * writes them back. Save also derives the mail folders from the accounts as they are then, so
 * accounts added in between get theirs. MakeInstallation is independent of users.
 */
#include "standin/client_user.h"

#include <utility>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/settings.h"
#include "prefs/data_folders.h"
#include "prefs/pref_store.h"
#include "store/base_dir_file.h"

namespace lark {
namespace {

constexpr unsigned kOwnerOnly = 0600;
// The program needs the execute bits, or it couldn't be started.
constexpr unsigned kProgram = 0755;

constexpr char kClientProgram[] = "#!/bin/sh\necho 'The desktop client opens now.'\n";

template <class Record>
void Load(Record& record, std::string_view section, std::string_view user) {
  const TaggedValue stored = ReadUserPrefSection(PrefStore::kRelay, section, user);
  // A section that isn't stored leaves the record as it was, which keeps the defaults of a new
  // user.
  if (!stored.IsEmpty()) FromTagged(record, stored);
}

template <class Record>
void Store(const Record& record, std::string_view section, std::string_view user) {
  // Each section is a file of its own, named like the section, in the user's folder for relay
  // settings.
  const std::string folder = PrefStoreFolderForUser(PrefStore::kRelay, user);
  CreateMissingFolders(folder);
  ThrowIfWinError(WriteWholeFile(folder + "\\" + std::string(section), ToTagged(record).Data(), kOwnerOnly));
}

AccountRecord NewAccount(const std::string& user) {
  AccountRecord account;
  account.name = PString(user);
  account.person.firstName = PString(user);
  account.person.email = PString(user + "@lark.example");
  account.smtpHost = account.popHost = "127.0.0.1";
  account.popAccount = PString(user);
  account.popPassword = "secret";
  return account;
}

void MakeMailbox(const std::string& folder) {
  CreateMissingFolders(folder);
  // The folder's path already ends with a backslash, so the index lies inside it.
  const std::string index = folder + "DFile";
  // An index that exists is kept, so saving again doesn't empty a mailbox. A new one is a single
  // directory record of zeros.
  if (!FileExists(index)) ThrowIfWinError(WriteWholeFile(index, std::string(kDirRecordSize, '\0')));
}

}  // namespace

ClientUser::ClientUser(std::string folderName) : folderName_(std::move(folderName)) {
  // Has to come before loading, or it would overwrite the stored account.
  accounts.mainAccount = NewAccount(folderName_);
  Load(accounts, "Accounts", folderName_);
  Load(system, "System", folderName_);
  Load(sendReceive, "Send & Receive", folderName_);
}

void ClientUser::Save() const {
  Store(accounts, "Accounts", folderName_);
  Store(system, "System", folderName_);
  Store(sendReceive, "Send & Receive", folderName_);
  for (const std::string& folder : Mailboxes()) MakeMailbox(folder);
  // These two get only a folder, without an index.
  CreateMissingFolders(MailFolder("BckgWork"));
  CreateMissingFolders(MailFolder("DeadMail"));
}

std::string ClientUser::MailFolder(std::string_view name, int32_t account) const {
  std::string folder = GetDataPath() + "\\" + folderName_ + "\\LKMAIL\\";
  // Number 0 is the main account, whose folders lie directly in LKMAIL. For account 3, "Inbox"
  // becomes "...\LKMAIL\SubAccounts\3\Inbox\".
  if (account != 0) folder += "SubAccounts\\" + std::to_string(account) + "\\";
  return folder + std::string(name) + "\\";
}

std::vector<std::string> ClientUser::Mailboxes() const {
  // Trash and the server folders exist only for the main account. With one other account and no
  // server folders the list has 1 + 2 * 3 = 7 folders.
  std::vector<std::string> folders = {MailFolder("Trash")};
  for (const SubMailboxRecord& mailbox : accounts.mainAccount.subMailboxes) {
    folders.push_back(MailFolder("ServerFolders\\" + mailbox.id.ToStdString() + "\\Inbox"));
  }
  std::vector<int32_t> numbers = {0};
  for (const AccountRecord& account : accounts.otherAccounts) numbers.push_back(account.id);
  for (int32_t account : numbers) {
    for (const char* name : {"Inbox", "Outbox", "SentMail"}) folders.push_back(MailFolder(name, account));
  }
  return folders;
}

std::string MakeInstallation() {
  const std::string folder = GetWindowsDirectory() + "\\Program";
  CreateMissingFolders(folder);
  ThrowIfWinError(WriteWholeFile(folder + "\\larkdesk", kClientProgram, kProgram));
  // Recorded last, so that the entry names a folder which already holds the program.
  WriteRegistryText(RegistryRoot::kUsers, kLoginLarkspireKey.Text(), kLoginInstallPathValue.Text(), folder);
  return folder;
}

}  // namespace lark
