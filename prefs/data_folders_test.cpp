#include "prefs/data_folders.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "platform/files.h"
#include "platform/message_box.h"
#include "platform/paths.h"
#include "platform/settings.h"
#include "prefs/account_sections.h"
#include "prefs/pref_store.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

class UserFolders : public testing::Test {
 protected:
  ~UserFolders() override { SetLoggedUserName(""); }

  static void AddUser(const char* folder, std::string_view first, std::string_view last) {
    AccountsPrefs accounts;
    accounts.mainAccount.person.firstName = first;
    accounts.mainAccount.person.lastName = last;
    SetLoggedUserName(folder);
    WritePrefSection(PrefStore::kRelay, "Accounts", ToTagged(accounts));
  }

  TemporaryHome home_;
};

TEST_F(UserFolders, FindsUsersBesideDamagedNeighbours) {
  CreateMissingFolders(GetDataPath() + "\\no accounts");
  WriteWholeFile(GetDataPath() + "\\a file", "x");
  AddUser("damaged", "", "");
  WriteWholeFile(PrefStoreFolder(PrefStore::kRelay) + "\\Accounts", "damaged");
  AddUser("empty", "", "");
  WriteWholeFile(PrefStoreFolder(PrefStore::kRelay) + "\\Accounts", "");
  AddUser("ann", "Ann", "Lee");
  AddUser("lee", "", "Lee");
  AddUser("nameless", "", "");

  std::vector<std::string> names = ListUserNames();
  std::ranges::sort(names);
  EXPECT_EQ(names, (std::vector<std::string>{"Lee|", "Lee|Ann", "|"}));
  const std::pair<const char*, const char*> folders[] = {
      {"Lee|Ann", "ann"}, {"Lee|", "lee"}, {"|", "nameless"}, {"lee|ann", ""}, {"", ""}};
  for (const auto& [key, folder] : folders) EXPECT_EQ(FindUserFolder(key), folder) << key;
  EXPECT_ANY_THROW(GetAccountUserName("damaged", UserNameForm::kKey));
}

TEST_F(UserFolders, NamesHaveTwoForms) {
  AddUser("ann", "Ann", "Lee");
  EXPECT_EQ(GetAccountUserName("ann", UserNameForm::kDisplay), "Ann Lee");
  AddUser("ann", "Ann", "");
  EXPECT_EQ(GetAccountUserName("ann", UserNameForm::kDisplay), "Ann");
  EXPECT_EQ(GetAccountUserName("ann", UserNameForm::kKey), "|Ann");
  EXPECT_EQ(GetAccountUserName("nobody", UserNameForm::kKey), "");

  AddUser("ann", std::string(200, 'a'), std::string(60, 'b'));
  EXPECT_THROW(GetAccountUserName("ann", UserNameForm::kDisplay), pascal_length_error);
  EXPECT_EQ(GetAccountUserName("ann", UserNameForm::kKey).size(), 261u);
}

TEST_F(UserFolders, TheDataFolderIsMadeInTheUsersApplicationData) {
  EXPECT_EQ(GetDataPath(), GetApplicationDataFolder() + "\\Zenoby\\LKData");
  EXPECT_TRUE(FolderExists(GetDataPath()));
}

TEST_F(UserFolders, AMissingInstallationIsTold) {
  std::vector<std::string> boxes;
  const auto before = SetMessageBoxHandler([&](const MessageBoxRequest& request) {
    boxes.push_back(request.caption + ": " + request.text);
    return kAnswerOk;
  });
  const auto install = [](const std::string& path) {
    WriteRegistryText(RegistryRoot::kUsers, ".DEFAULT\\Software\\Zenoby\\Larkspire", "InstallPath", path);
  };
  EXPECT_EQ(GetInstallPath(), "");
  install("C:\\gone away");
  EXPECT_EQ(GetInstallPath(), "C:\\gone away");
  EXPECT_EQ(boxes.size(), 2u);
  EXPECT_EQ(boxes.at(0), "Error: Can't find the installation path for Larkspire Pro 2.0. Please reinstall!");
  install(home_.Path());
  EXPECT_EQ(GetInstallPath(), home_.Path());
  EXPECT_EQ(boxes.size(), 2u);
  SetMessageBoxHandler(before);
}

TEST(ReadUserName, TakesOnlyPlainFolderNames) {
  const TemporaryHome home;
  SharedText block("User", 512);
  for (const char* name : {"", "..", "..\\bob", "bob/x", "C:"}) {
    block.Write(name);
    EXPECT_EQ(ReadUserName(block), std::nullopt) << name;
  }
}

}  // namespace

}  // namespace lark
