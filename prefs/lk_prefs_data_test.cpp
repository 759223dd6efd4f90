#include "prefs/lk_prefs_data.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "platform/files.h"
#include "platform/paths.h"
#include "prefs/data_folders.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

class LkPrefsDataTest : public testing::Test {
 protected:
  LkPrefsDataTest() { SetLoggedUserName("ann"); }
  ~LkPrefsDataTest() override {
    LkPrefsData::Destroy();
    SetLoggedUserName("");
  }

  static std::vector<FileInfo> SectionFiles(PrefStore store) {
    return FindFiles(PrefStoreFolder(store) + "\\*").value_or(std::vector<FileInfo>());
  }
  static std::string SectionPath(PrefStore store, const std::string& section) {
    return PrefStoreFolder(store) + "\\" + section;
  }
  static ino_t FileNumber(const std::string& path) {
    struct stat status {};
    EXPECT_EQ(stat(HostPath(path).c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u) << path;
    return status.st_ino;
  }

  TemporaryHome home_;
};

TEST_F(LkPrefsDataTest, ANewUserGetsAllSectionsOnce) {
  LkPrefsData::Create();
  EXPECT_THROW(LkPrefsData::Create(), assert_error);
  EXPECT_EQ(SectionFiles(PrefStore::kRelay).size(), 3u);
  EXPECT_EQ(SectionFiles(PrefStore::kClient).size(), 14u);
  EXPECT_EQ(LkPrefsData::Current()->RelaySystemPrefs().repeatMinutes, 15);

  // A written file is a new one.
  const auto number = [&](PrefStore store) {
    std::vector<ino_t> found;
    for (const FileInfo& file : SectionFiles(store)) {
      EXPECT_GT(file.size, 0u);
      found.push_back(FileNumber(SectionPath(store, file.name)));
    }
    return found;
  };
  const auto relayFiles = number(PrefStore::kRelay);
  const auto clientFiles = number(PrefStore::kClient);
  LkPrefsData::Destroy();
  LkPrefsData::Create();
  EXPECT_EQ(number(PrefStore::kRelay), relayFiles);
  EXPECT_EQ(number(PrefStore::kClient), clientFiles);
}

TEST_F(LkPrefsDataTest, ADamagedSectionIsReportedAndKept) {
  RelaySystemPrefs system;
  system.workOnline = false;
  WritePrefSection(PrefStore::kRelay, "System", ToTagged(system));
  const std::string accounts = SectionPath(PrefStore::kRelay, "Accounts");
  ASSERT_EQ(WriteWholeFile(accounts, "not a tagged value"), FileError::kNone);

  EXPECT_THROW(LkPrefsData::Create(), data_corrupt);
  ASSERT_NE(LkPrefsData::Current(), nullptr);
  EXPECT_FALSE(LkPrefsData::Current()->RelaySystemPrefs().workOnline);
  EXPECT_EQ(LkPrefsData::Current()->AccountsPrefs().mainAccount.popPort, 110);
  EXPECT_EQ(ReadWholeFile(accounts), "not a tagged value");
}

TEST_F(LkPrefsDataTest, StoresBelongToTheLoggedInUser) {
  const TaggedValue value = TaggedValue::MakeScalar("text", "TEXT"_tag);
  EXPECT_TRUE(ReadPrefSection(PrefStore::kContacts, "A & B").IsEmpty());
  WritePrefSection(PrefStore::kContacts, "A & B", TaggedValue::MakeScalar(std::string(100, 'x'), "TEXT"_tag));
  WritePrefSection(PrefStore::kContacts, "A & B", value);
  EXPECT_EQ(ReadWholeFile(GetDataPath() + "\\ann\\Contacts\\Preferences\\A & B"), value.Data());

  EXPECT_TRUE(ReadUserPrefSection(PrefStore::kRelay, "System", "bob").IsEmpty());
  EXPECT_FALSE(DoesPathExist(GetDataPath() + "\\bob"));
  EXPECT_THROW(ReadUserPrefSection(PrefStore::kRelay, "System", "..\\bob"), win_error);
  EXPECT_THROW(PrefStoreFolder(PrefStore{3}), win_error);

  SetLoggedUserName("");
  EXPECT_THROW(ReadPrefSection(PrefStore::kRelay, "System"), assert_error);
  EXPECT_THROW(WritePrefSection(PrefStore::kRelay, "System", value), assert_error);
  EXPECT_EQ(ReadUserPrefSection(PrefStore::kContacts, "A & B", "ann").Data(), value.Data());
}

}  // namespace
}  // namespace lark
