/*
 * Checks two ways in which AppMain ends with 1, with the expected message boxes answered by
 * script.
 */
#include "relay/app_main.h"

#include <gtest/gtest.h>

#include "platform/message_box_test_support.h"
#include "platform/named_objects.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

TEST(AppMain, RunsOnce) {
  const TemporaryHome home;
  // The test holds the name itself until it ends, so AppMain finds the mutex existing and makes no
  // relay.
  const auto firstInstance = NamedMutex::Create("RUVOD20_ODOVI", true);
  ScriptedBoxes boxes;
  boxes.Expect("An instance of the Larkspire Relaymate is already running.", kAnswerOk);
  EXPECT_EQ(AppMain(), 1);
}

TEST(AppMain, EndsWhenThereIsNoDesktopClientToStart) {
  const TemporaryHome home;
  ScriptedBoxes boxes;
  boxes.Expect("Can't find the installation path", kAnswerOk);
  boxes.Expect("could not be found to launch", kAnswerOk);
  EXPECT_EQ(AppMain(), 1);
}

}  // namespace
}  // namespace lark
