#include "relay/app_main.h"

#include <gtest/gtest.h>

#include "platform/named_objects.h"
#include "platform/paths.h"
#include "platform/scripted_boxes.h"
#include "platform/settings.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

TEST(AppMain, RunsOnce) {
  const TemporaryHome home;
  const auto firstInstance = NamedMutex::Create("RUVOD20_ODOVI", true);
  ScriptedBoxes boxes;
  boxes.Expect("An instance of the Larkspire Relaymate is already running.", kAnswerOk);
  EXPECT_EQ(AppMain(), 1);
}

TEST(AppMain, EndsWithoutADesktopClientAndRecordsWhereItLies) {
  const TemporaryHome home;
  EXPECT_EQ(AppMain(), 1);
  EXPECT_EQ(ReadRegistryText(RegistryRoot::kUsers, ".DEFAULT\\Software\\Zenoby\\Larkspire", "InstallPath"),
            GetProgramFolder());
}

}  // namespace
}  // namespace lark
