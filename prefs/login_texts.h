#pragma once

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
inline constexpr RText kLoginErrorCaption = LoginText(30, "Error");
inline constexpr RText kLoginNoInstallPath =
    LoginText(31, "Can't find the installation path for Larkspire Pro 2.0. Please reinstall!");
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

}  // namespace lark
