/*
 * Drives a notice tick by tick, without waiting for real time, and counts the beeps that come in
 * place of sound files.
 */
#include "relay/new_mail_notice.h"

#include <gtest/gtest.h>

#include "mailproto/session_test_support.h"
#include "platform/message_box.h"

namespace lark {
namespace {

TEST(NewMailNotice, FlashesAndRepeatsItsSoundUntilItIsAcknowledged) {
  LkBackgndData settings;
  settings.optionFlags = LkBackgndData::kSoundForNewMail | LkBackgndData::kFlashForNewMail;
  settings.notificationRepeat = 1;
  std::vector<uint32_t> beeps;
  SetMessageBeepHandler([&](uint32_t type) { beeps.push_back(type); });
  RecordingStatus display;
  NewMailNotice notice(settings, display);
  const auto pass = [&](std::chrono::milliseconds time) {
    for (; time.count() > 0; time -= NewMailNotice::kTick) notice.Tick(true);
  };

  notice.NotifyNewMail(true, true);
  EXPECT_TRUE(notice.IsPending());
  EXPECT_EQ(beeps, std::vector<uint32_t>{kBoxIconInformation}) << "there is no sound file";
  const uint16_t icon = notice.Icon();
  pass(NewMailNotice::kTick);
  EXPECT_NE(notice.Icon(), icon);
  notice.Tick(false);
  EXPECT_GE(notice.Icon(), kIconFlashOffline);
  // With the two ticks before, these make 102, too few for a repeat after 1 minute; the next 40
  // pass the 122nd, which beeps.
  pass(std::chrono::seconds(50));
  EXPECT_EQ(beeps.size(), 1u);
  pass(std::chrono::seconds(20));
  EXPECT_EQ(beeps.size(), 2u);

  notice.Acknowledge();
  EXPECT_FALSE(notice.IsPending());
  pass(std::chrono::minutes(2));
  EXPECT_EQ(notice.Icon(), kIconIdle);
  EXPECT_EQ(beeps.size(), 2u);
  // The handler refers to the local `beeps`, so it must be gone before the test returns.
  SetMessageBeepHandler({});
}

}  // namespace
}  // namespace lark
