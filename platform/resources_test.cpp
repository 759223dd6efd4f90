/*
 * Registers texts and a block at namespace scope, as a folder's header would, and looks them up
 * again.
 */
#include "platform/resources.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace lark {
namespace {

const StringTable kTexts{{900001, "An error"}, {900002, "M\xFCller"}};
constexpr uint8_t kPicture[] = {1, 2, 3};
const ByteBlocks kBlocks{{"ICON", "Small", kPicture}};

TEST(Resources, FindsTextsByNumber) {
  EXPECT_EQ(LoadString(900002), "M\xFCller");
  EXPECT_EQ(LoadString(900003), "");
}

TEST(Resources, RefusesASecondTextOfANumber) {
  // The extra parentheses keep the macro from splitting the braces at their comma.
  EXPECT_THROW((StringTable{{900001, "Another"}}), std::logic_error);
  EXPECT_EQ(LoadString(900001), "An error");
}

TEST(Resources, FindsBlocksByTypeAndNameInAnyCase) {
  auto picture = FindResource("ICON", "SMALL");
  ASSERT_TRUE(picture);
  // The same address: the bytes are handed out without a copy.
  EXPECT_EQ(picture->data(), kPicture);
  EXPECT_EQ(picture->size(), 3u);
  EXPECT_FALSE(FindResource("BCNV", "SMALL"));
}

}  // namespace
}  // namespace lark
