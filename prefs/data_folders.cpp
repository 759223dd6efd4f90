#include "prefs/data_folders.h"

#include "platform/files.h"
#include "platform/message_box.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "platform/settings.h"
#include "prefs/account_sections.h"
#include "prefs/pref_store.h"

namespace lark {
namespace {

// Somebody without a logon name or an application-data folder has his data below the "Windows folder".
std::string ApplicationData() {
  const std::string user = GetUserName();
  const std::string folder = user.empty() ? "" : GetApplicationDataFolder();
  if (!folder.empty()) return folder;
  return GetWindowsDirectory() + kLoginProfiles.Text() + user + kLoginApplicationData.Text();
}

std::vector<std::string> FoldersWithAccounts() {
  const std::string dataPath = GetDataPath() + "\\";
  const std::string accounts = std::string("\\") + kLoginRelayStoreFolder.Text() + kLoginAccountsFile.Text();
  std::vector<std::string> folders;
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

std::string RecordedInstallPath() {
  return ReadRegistryText(RegistryRoot::kUsers, kLoginLarkspireKey.Text(), kLoginInstallPathValue.Text())
      .value_or("");
}

std::string GetInstallPath() {
  const std::string path = RecordedInstallPath();
  if (path.empty() || !DoesPathExist(path)) {
    MessageBox(kNoWindow, kLoginNoInstallPath.Text(), kLoginErrorCaption.Text(), kBoxOk);
  }
  return path;
}

bool StartCompanion(std::string_view fileName) {
  const auto startFrom = [fileName](const std::string& folder) {
    return StartProcess(folder + "\\" + std::string(fileName), {}, folder);
  };
  return startFrom(GetProgramFolder()) || startFrom(GetInstallPath());
}

std::string GetDataPath() {
  const std::string path =
      ApplicationData() + "\\" + kLoginMakerFolder.Text() + "\\" + kLoginDataFolder.Text();
  if (!DoesPathExist(path)) CreateMissingFolders(path);
  return path;
}

void CreateMissingFolders(std::string_view path) {
  // What stands before the first backslash is the drive.
  size_t end = path.find('\\');
  while (end != std::string_view::npos) {
    end = path.find('\\', end + 1);
    const std::string_view folder = path.substr(0, end);
    if (!DoesPathExist(folder)) CreateDirectory(folder);
  }
}

bool IsPlainFolderName(std::string_view name) {
  constexpr std::string_view kNeverInNames("\\/:\0", 4);
  return !name.empty() && name != "." && name != ".." && name.find_first_of(kNeverInNames) == name.npos;
}

std::optional<std::string> ReadUserName(SharedText& block) {
  constexpr size_t kLongestName = 255;
  std::optional<std::string> name = block.Read();
  if (!name) return std::nullopt;
  name->resize(std::min(name->find('\0'), name->size()));
  if (name->size() > kLongestName || !IsPlainFolderName(*name)) return std::nullopt;
  return name;
}

std::string GetAccountUserName(std::string_view userFolder, UserNameForm form) {
  const TaggedValue section = ReadUserPrefSection(PrefStore::kRelay, kLoginAccountsFile.Text(), userFolder);
  if (section.IsEmpty()) return {};
  AccountsPrefs accounts;
  FromTagged(accounts, section);
  const PString& first = accounts.mainAccount.person.firstName;
  const PString& last = accounts.mainAccount.person.lastName;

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
  if (key.empty()) return {};
  for (const std::string& folder : FoldersWithAccounts()) {
    if (KeyOfFolder(folder) == key) return folder;
  }
  return {};
}

}  // namespace lark
