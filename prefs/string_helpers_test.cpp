#include "prefs/string_helpers.h"

#include <gtest/gtest.h>

namespace lark {
namespace {

TEST(StringHelpers, ReadAndWriteNumbers) {
  const std::pair<const char*, bool> numbers[] = {{"", false},  {"-", true},   {"+12", true},
                                                  {"-0", true}, {"1 ", false}, {"1-", false}};
  for (const auto& [text, isNumber] : numbers) EXPECT_EQ(IsDecimalNumber(text), isNumber) << text;

  EXPECT_EQ(StringToLong("010"), 8);
  EXPECT_EQ(StringToLong("0x1F"), 31);
  EXPECT_EQ(StringToLong(" -7"), -7);

  EXPECT_EQ(NumberToHexText(-2, NumberForm::kDecimal), "-2");
  EXPECT_EQ(NumberToHexText(4096, NumberForm::kHex2), "00");
  EXPECT_EQ(NumberToHexText(255, NumberForm::kHex4), "00FF");
  EXPECT_EQ(NumberToHexText(-2, NumberForm::kHex8), "FFFFFFFE");
}

}  // namespace
}  // namespace lark
