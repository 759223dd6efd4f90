/*
 * Checks that a key is translated inside its own buffer, byte for byte, with DEL and \xFD both
 * giving \xFE.
 */
#include "foundation/trans_table.h"

#include <gtest/gtest.h>

#include <string>

namespace lark {
namespace {

TEST(TransTable, TurnsStoredKeysIntoMacintoshRoman) {
  std::string text = "a\xE9\x80\xA4\x7F\xFD";
  EXPECT_EQ(TransTable::Instance().Translate(text.data(), text.size()), text.data());
  EXPECT_EQ(text, "a\x8E\xAD\xDB\xFE\xFE");
}

}  // namespace
}  // namespace lark
