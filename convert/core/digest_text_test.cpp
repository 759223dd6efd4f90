/*
 * Checks both forms against known digests; the digits "d41d8cd9" and the bytes d4 1d 8c d9 must
 * agree.
 */
#include "convert/core/digest_text.h"

#include <gtest/gtest.h>

namespace lark {
namespace {

TEST(MD5DigestToText, WritesTheDigestAsDigitsOrBytes) {
  EXPECT_EQ(MD5DigestToText("abc"), "900150983cd24fb0d6963f7d28e17f72");
  EXPECT_EQ(MD5DigestToText("").substr(0, 8), "d41d8cd9");
  EXPECT_EQ(MD5DigestToText("", DigestForm::kBytes).substr(0, 4), "\xd4\x1d\x8c\xd9");
}

}  // namespace
}  // namespace lark
