/*
 * Saves settings, spoils or leaves out some of them in the registry, and checks what a fresh
 * LtPrefData makes of the rest. Values are compared with those of an untouched object where a
 * default should survive.
 */
#include "ticker/lt_pref_data.h"

#include <gtest/gtest.h>

#include "platform/settings.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

// Must match the key that the settings use, or Write would change numbers that Load never looks
// at.
constexpr const char* kKey = "Software\\Zenoby\\Larkspire\\larkmarquee\\Prefs";

class LtPrefDataTest : public testing::Test {
 protected:
  // A failed ASSERT leaves only this helper; the test itself goes on.
  static void Write(const char* name, int32_t number) {
    ASSERT_TRUE(WriteRegistryNumber(RegistryRoot::kCurrentUser, kKey, name, static_cast<uint32_t>(number)));
  }

  // Declared first, so the temporary home exists before any settings object is made.
  TemporaryHome home_;
  const LtPrefData builtIn_;
};

TEST_F(LtPrefDataTest, KeepsAllSettings) {
  LtPrefData saved;
  // All display and font values here differ from their defaults, so one that isn't stored or read
  // shows up.
  saved.display = {.allMessages = false,
                   .unreadOnly = true,
                   .returnReceipts = false,
                   .subAccounts = false,
                   .sharedMailBoxes = false,
                   .hideWhenEmpty = true};
  saved.scrollSpeed = 7;
  saved.scrollAmount = 3;
  // Negative, to check that the sign survives being stored as an unsigned number.
  saved.left = -1200;
  saved.top = 30;
  saved.width = 444;
  saved.font = {-21, 1, 2, 3, 700, 1, 1, 1, 2, 3, 4, 5, 34, "Comic Sans"};
  saved.textColour = 0x00A01020;
  ASSERT_TRUE(saved.Save());

  LtPrefData loaded;
  EXPECT_TRUE(loaded.Load());
  EXPECT_EQ(loaded.display, saved.display);
  EXPECT_EQ(loaded.scrollSpeed, 7);
  EXPECT_EQ(loaded.scrollAmount, 3);
  EXPECT_EQ(loaded.left, -1200);
  EXPECT_EQ(loaded.top, 30);
  EXPECT_EQ(loaded.width, 444);
  EXPECT_EQ(loaded.font, saved.font);
  EXPECT_EQ(loaded.textColour, 0x00A01020u);
}

TEST_F(LtPrefDataTest, TakesPlaceAndWidthFromSettingsThatLackTheRest) {
  LtPrefData moved;
  EXPECT_TRUE(moved.SavePosition(5, 6));
  EXPECT_TRUE(moved.SaveWidth(300));
  LtPrefData loaded;
  EXPECT_FALSE(loaded.Load());
  EXPECT_EQ(loaded.left, 5);
  EXPECT_EQ(loaded.top, 6);
  EXPECT_EQ(loaded.width, 300);
  EXPECT_EQ(loaded.display, builtIn_.display);
  EXPECT_EQ(loaded.font, LogFont());
}

// "Hide When Empty" is read before "Scroll Speed", and the amount and font after it. So the first
// keeps its stored value and the others their defaults.
TEST_F(LtPrefDataTest, StopsAtTheFirstMissingSetting) {
  LtPrefData saved;
  saved.display.hideWhenEmpty = true;
  saved.scrollAmount = 9;
  saved.font.height = -40;
  ASSERT_TRUE(saved.Save());
  // This number marks a setting as missing, though it is stored.
  Write("Scroll Speed", -9999);
  LtPrefData loaded;
  EXPECT_FALSE(loaded.Load());
  EXPECT_TRUE(loaded.display.hideWhenEmpty);
  EXPECT_EQ(loaded.scrollSpeed, builtIn_.scrollSpeed);
  EXPECT_EQ(loaded.scrollAmount, builtIn_.scrollAmount);
  EXPECT_EQ(loaded.font, LogFont());
}

TEST_F(LtPrefDataTest, BringsOddValuesIntoTheirLimits) {
  ASSERT_TRUE(builtIn_.Save());
  Write("Scroll Speed", -5);
  // 257 is 0x101, and a byte keeps only the 1.
  Write("Font-Italic", 257);
  ASSERT_TRUE(WriteRegistryText(RegistryRoot::kCurrentUser, kKey, "Font-FaceName", std::string(40, 'f')));
  LtPrefData loaded;
  EXPECT_TRUE(loaded.Load());
  EXPECT_EQ(loaded.scrollSpeed, 0);
  EXPECT_EQ(loaded.font.italic, 1);
  EXPECT_EQ(loaded.font.faceName, std::string(31, 'f'));
}

}  // namespace
}  // namespace lark
