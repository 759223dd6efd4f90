#include "net/cs_win_platform_data.h"

#include <gtest/gtest.h>

namespace lark {
namespace {

TEST(CsWinPlatformData, DialsOnlyAsTheSettingsAllow) {
  CsWinPlatformData data;
  data.LoadDefaults(0, "Office");
  data.SetDialUp(true);
  data.SetHangUp(true);
  EXPECT_FALSE(data.ShouldDial());
  EXPECT_FALSE(data.ShouldHangUp());

  data.LoadDefaults(CsWinPlatformData::kOptionDial | CsWinPlatformData::kOptionHangUp, "Office");
  EXPECT_FALSE(data.ShouldDial());
  data.SetDialUp(true);
  data.SetHangUp(true);
  EXPECT_TRUE(data.ShouldDial());
  EXPECT_TRUE(data.ShouldHangUp());
  data.SetEntryName("");
  EXPECT_FALSE(data.ShouldDial());
  EXPECT_TRUE(data.ShouldHangUp());
}

TEST(CsWinPlatformData, FollowsTheSettingsUntilSomebodyNamesAnEntry) {
  CsWinPlatformData data;
  data.LoadDefaults(CsWinPlatformData::kOptionDial, "Office");
  EXPECT_TRUE(data.ShouldDial());
  EXPECT_FALSE(data.ShouldHangUp());

  CsWinPlatformData named;
  named.SetEntryName("Home");
  EXPECT_TRUE(named.ShouldDial());
  EXPECT_TRUE(named.ShouldHangUp());

  CsWinPlatformData unnamed;
  unnamed.LoadDefaults(CsWinPlatformData::kOptionDial | CsWinPlatformData::kOptionHangUp, "Office");
  unnamed.SetEntryName("");
  EXPECT_FALSE(unnamed.ShouldDial());
  EXPECT_FALSE(unnamed.ShouldHangUp());
}

}  // namespace
}  // namespace lark
