#include "convert/core/find_byte.h"

#include <gtest/gtest.h>

#include <string>

namespace lark {
namespace {

TEST(FindByteTest, FindsTheFirstWhereverItLies) {
  const auto isLineEnd = [](auto byte) { return (byte == '\r') | (byte == '\n'); };
  for (size_t size = 0; size < 50; ++size) {
    std::string text(size, '\xFF');
    EXPECT_EQ(FindByte(text, isLineEnd), size);
    for (size_t place = size; place-- > 0;) {
      text[place] = place % 2 ? '\r' : '\n';
      EXPECT_EQ(FindByte(text, isLineEnd), place) << "of " << size;
    }
  }
}

}  // namespace
}  // namespace lark
