/*
 * Checks the lookup against two small resources, one well formed and one whose text has no 0 at
 * its end, and the order in which Format replaces.
 */
#include "foundation/r_text.h"

#include <gtest/gtest.h>

#include "platform/resources.h"

namespace lark {
namespace {

constexpr uint8_t kTranslation[] = {1, 0, 'P', 'A', 'T', 'H', ':', 'x', 0, 2, 1, 'y', 0, 0, 0, 3, 0, 'z', 0};
constexpr uint8_t kBroken[] = {1, 0, 'o', 'p', 'e', 'n'};
const ByteBlocks kBlocks{{"RTEXTDATA", "name_part", kTranslation}, {"RTEXTDATA", "broken", kBroken}};

TEST(RText, TakesItsTranslationOrItsDefault) {
  EXPECT_STREQ(RText("src\\name.part.cpp", 1, true, "d").Text(), "x");
  EXPECT_STREQ(RText("name.part.cpp", 1, false, "d").Text(), "PATH:x");
  // The number's low byte comes first: 2 + 1 * 256 = 258.
  EXPECT_STREQ(RText("name.part.cpp", 258, false, "d").Text(), "y");
  EXPECT_STREQ(RText("name.part.cpp", 3, false, "d").Text(), "d");
  EXPECT_STREQ(RText("broken.cpp", 1, false, "d").Text(), "d");
  EXPECT_STREQ(RText("other.cpp", 1, false, nullptr).Text(), "");
}

TEST(RText, PutsInTwoTextsInTurn) {
  const RText text("other.cpp", 1, false, "{1} {2} {1}");
  EXPECT_EQ(text.Format("a", "b"), "a b {1}");
  // The second replacement searches the result of the first, so it hits the "{2}" that was just
  // put in.
  EXPECT_EQ(text.Format("{2}", "z"), "z {2} {1}");
}

}  // namespace
}  // namespace lark
