/*
 * Checks the MD5 functions against published digests, then checks that cutting a text into pieces
 * doesn't change its digest. Digest is the shared helper: it runs MD5Init, one MD5Update for each
 * piece and MD5Final, and looks at the context afterwards.
 */
#include "foundation/md5.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

namespace lark {
namespace {

std::string Digest(const std::vector<std::string>& pieces) {
  MD5Context context;
  MD5Init(context);
  for (const std::string& piece : pieces) MD5Update(context, piece.data(), piece.size());
  uint8_t digest[16];
  MD5Final(digest, context);
  const auto* cleared = reinterpret_cast<const uint8_t*>(&context);
  // MD5Final must leave 0 in every byte of the context: state, count and buffer.
  EXPECT_TRUE(std::all_of(cleared, cleared + sizeof(context), [](uint8_t byte) { return byte == 0; }));
  return std::string(digest, digest + sizeof(digest));
}

TEST(Md5, GivesThePublishedDigests) {
  struct Case {
    const char* text;
    const char* digest;
  };
  const Case cases[] = {
      {"", "d41d8cd98f00b204e9800998ecf8427e"},
      {"a", "0cc175b9c0f1b6a831c399e269772661"},
      {"abc", "900150983cd24fb0d6963f7d28e17f72"},
      {"message digest", "f96b697d7cb7938d525a2f31aaf161d0"},
      {"abcdefghijklmnopqrstuvwxyz", "c3fcd3d76192e4007dfb496cca67e13b"},
      {"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789", "d174ab98d277d9f5a5611c2c9f419d9f"},
      {"12345678901234567890123456789012345678901234567890123456789012345678901234567890",
       "57edf4a22be3c955ac49da2e2107b67a"},
  };
  for (const Case& c : cases) EXPECT_EQ(MD5HexDigest(c.text), c.digest) << c.text;
}

TEST(Md5, DoesNotDependOnThePieces) {
  const std::string text(304, 'x');
  std::vector<std::string> pieces;
  // The sizes add up to 304, the length of the whole text. The pieces start at 0, 1, 56, 48, 47
  // and 47 in the 64-byte buffer, so some end inside a block and others run across its border.
  for (size_t size : {1, 55, 56, 63, 64, 65}) pieces.emplace_back(size, 'x');
  EXPECT_EQ(Digest(pieces), Digest({text}));
}

}  // namespace
}  // namespace lark
