/*
 * Works in a temporary folder that a Conversion names as its work folder, and checks which name is
 * chosen, when the search gives up and that the file goes with its object.
 */
#include "convert/core/scratch_file.h"

#include <gtest/gtest.h>

#include "convert/core/conversion_params.h"
#include "convert/core/errors.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

class ScratchFileTest : public testing::Test {
 protected:
  static ConversionParams In(std::string folder) {
    ConversionParams params;
    // Drops the separator at the end, since MakeUniqueWorkFileName adds its own.
    folder.pop_back();
    params.workFolder = std::move(folder);
    return params;
  }

  // The order matters: each member is initialized from the one before it.
  TemporaryHome home;
  std::string folder = home.MakeFolder("work");
  Conversion conversion{In(folder)};
};

TEST_F(ScratchFileTest, TakesTheFirstFreeName) {
  home.Write("work\\Text0000.tmp", "mine");
  home.MakeFolder("work\\Text0001.tmp");
  EXPECT_EQ(MakeUniqueWorkFileName("Text", "tmp"), folder + "Text0002.tmp");
  EXPECT_EQ(home.Read("work\\Text0002.tmp"), "");
  EXPECT_EQ(home.Read("work\\Text0000.tmp"), "mine");
  EXPECT_EQ(MakeUniqueWorkFileName("Vello", "tmp"), folder + "Vello000.tmp");
}

TEST_F(ScratchFileTest, GivesUpWhenAllNamesAreTaken) {
  // Seven letters leave one digit and so ten names; eight letters leave a single name.
  for (int i = 0; i < 10; ++i) MakeUniqueWorkFileName("Sevenlt", "tmp");
  EXPECT_THROW(MakeUniqueWorkFileName("Sevenlt", "tmp"), mac_error);
  MakeUniqueWorkFileName("EightLtr", "tmp");
  EXPECT_THROW(MakeUniqueWorkFileName("EightLtr", "tmp"), mac_error);
  // The folder "none" doesn't exist, which ends the search at once instead of leading to another
  // number.
  EXPECT_THROW(MakeUniqueWorkFileName("none\\x", "tmp"), mac_error);
  EXPECT_THROW(MakeUniqueWorkFileName("Vello", std::string(250, 'x')), vello_failure);
}

TEST_F(ScratchFileTest, GoesWithItsObject) {
  {
    ScratchFile scratch;
    scratch.GetFile().Write("work");
    EXPECT_TRUE(VELLO_File(folder + "Vello000.tmp").Exists());
  }
  EXPECT_FALSE(VELLO_File(folder + "Vello000.tmp").Exists());
}

}  // namespace
}  // namespace lark
