#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/kernel_objects.h"
#include "foundation/r_text.h"

namespace lark {

// Names of the registry, of folders and of files by which all programs of the system, the desktop client
// included, find their data; and what the login library tells its users. A translation may replace any of
// them.

constexpr RText LoginText(int32_t line, const char* text) { return {"LoginUtils", line, true, text}; }

inline constexpr RText kLoginIniFile = LoginText(1, "DORazo.ini");
inline constexpr RText kLoginIniSection = LoginText(2, "Larkspire Pro 32");
inline constexpr RText kLoginDataPathValue = LoginText(3, "DataPath");
inline constexpr RText kLoginInstallPathValue = LoginText(4, "InstallPath");
inline constexpr RText kLoginPathNotFound = LoginText(5, "Path Not Found");
inline constexpr RText kLoginDataIniFile = LoginText(6, "LkData.ini");
inline constexpr RText kLoginDefaultPopUsers = LoginText(7, "Default POP3 Users");
inline constexpr RText kLoginPopUsers = LoginText(8, "POP3 Users");
inline constexpr RText kLoginPopSection = LoginText(9, "Larkspire POP");
inline constexpr RText kLoginZnFile = LoginText(10, "Zn.dat");
inline constexpr RText kLoginMailFolder = LoginText(11, "LKMail");
inline constexpr RText kLoginRulesFolder = LoginText(12, "Rules");
inline constexpr RText kLoginContactsFolder = LoginText(13, "Contacts");
inline constexpr RText kLoginPreferencesFolder = LoginText(14, "Preferences");
inline constexpr RText kLoginInboxFolder = LoginText(15, "Inbox");
inline constexpr RText kLoginOutboxFolder = LoginText(16, "Outbox");
inline constexpr RText kLoginSentMailFolder = LoginText(17, "Sentmail");
inline constexpr RText kLoginTrashFolder = LoginText(18, "Trash");
inline constexpr RText kLoginMyMailFile = LoginText(19, "Mymail.fld");
inline constexpr RText kLoginWorkFolder = LoginText(20, "BckgWork");
inline constexpr RText kLoginDeadMailFolder = LoginText(21, "DeadMail");
inline constexpr RText kLoginSpellingFolder = LoginText(22, "Spelling");
inline constexpr RText kLoginUsersRoot = LoginText(23, "HKEY_USERS");
inline constexpr RText kLoginLarkspireKey = LoginText(24, ".DEFAULT\\Software\\Zenoby\\Larkspire");
inline constexpr RText kLoginUseProfilesValue = LoginText(25, "UseProfiles");
inline constexpr RText kLoginProfileData = LoginText(26, "Profiles\\{1}\\Application Data\\Zenoby\\LKData");
inline constexpr RText kLoginProfileApplicationData = LoginText(27, "Profiles\\{1}\\Application Data\\");
inline constexpr RText kLoginMakerFolder = LoginText(28, "Zenoby");
inline constexpr RText kLoginDataFolder = LoginText(29, "LKData");
inline constexpr RText kLoginErrorCaption("LoginUtils", 30, false, "Error");
inline constexpr RText kLoginNoInstallPath(
    "LoginUtils", 31, false, "Can't find the installation path for Larkspire Pro 2.0. Please reinstall!");
inline constexpr RText kLoginNoDataPath =
    LoginText(32, "Can't find the data path for Larkspire Pro 2.0. Please reinstall!");
inline constexpr RText kLoginUpdatingIniFile = LoginText(33, "Updating Inifile");
inline constexpr RText kLoginCopyingAccounts = LoginText(34, "Copying old accounts");
inline constexpr RText kLoginMakerData = LoginText(35, "Application Data\\Zenoby");
inline constexpr RText kLoginShellFoldersKey =
    LoginText(36, ".DEFAULT\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\Shell Folders");
inline constexpr RText kLoginAppDataValue = LoginText(37, "AppData");
inline constexpr RText kLoginApplicationData = LoginText(38, "\\Application Data");
inline constexpr RText kLoginProfiles = LoginText(39, "\\Profiles\\");
inline constexpr RText kLoginUserSettingsKey = LoginText(40, "Software\\Zenoby\\Larkspire\\");
inline constexpr RText kLoginRelayStoreFolder = LoginText(41, "LK Pro Relaymate Prefs\\");
inline constexpr RText kLoginAccountsFile = LoginText(42, "Accounts");
inline constexpr RText kLoginDictionaryFile = LoginText(43, "ZnDict.znd");
inline constexpr RText kLoginPersonalDictionary = LoginText(44, "\\Spelling\\Personal.dct");

// Where the product and its data lie. All programs ask here, so they always agree. Every call looks afresh;
// paths have no backslash at their end, unless the installation was recorded with one.

// The installation folder as the registry has it, perhaps empty. When it isn't recorded or isn't there, the
// user is told first.
std::string GetInstallPath();
// The same without a word to the user.
std::string RecordedInstallPath();

// Starts another program of the product, such as "LARKMARQUEE.EXE": the one beside this program, or else that
// of the installation folder. False when neither is there.
bool StartCompanion(std::string_view fileName);

// The folder that holds a folder for each mail user. Its missing levels are made; where that fails, opening
// something inside will tell.
std::string GetDataPath();

// Makes each missing folder on the way to this one, and itself. Failures show when the folder is used.
void CreateMissingFolders(std::string_view path);

// Whether a name that came from outside names a folder right here, and nothing above or below.
bool IsPlainFolderName(std::string_view name);

// The folder name of a user. None when the block can't be read or holds no plain folder name.
std::optional<std::string> ReadUserName(SharedText& block);

// Mail users are known by their key: last name, "|" and first name of their main account. A folder of the
// data folder is a user's when it holds the relay's "Accounts" section.

enum class UserNameForm {
  kKey,      // "Lee|Ann"
  kDisplay,  // "Ann Lee"
};

// The name that a user folder's accounts give, empty when it has none stored. A damaged section throws
// (pref_store.h), and so does a name beyond the 254 characters of a text (pascal_length_error).
std::string GetAccountUserName(std::string_view userFolder, UserNameForm form);

// Keys of all users, in the order in which the disk lists their folders. Folders that can't be read are left
// out.
std::vector<std::string> ListUserNames();

// Name of the first folder whose user has exactly this key; empty when there is none.
std::string FindUserFolder(std::string_view key);

}  // namespace lark
