/*
 * Tests the contract between ByteFilter and its Convert with a small filter, and the growth of
 * OutputBlock. The filter has a step that writes nothing and two ways to end, which are the cases
 * that Refill must tell apart.
 */
#include "convert/core/byte_filter.h"

#include <gtest/gtest.h>

#include "convert/core/filter_test_support.h"

namespace lark {
namespace {

// Doubles every letter, drops digits, and ends at a full stop.
class Doubler : public ByteFilter {
 public:
  explicit Doubler(std::unique_ptr<ByteStream> source) : ByteFilter(std::move(source)) {}

 protected:
  bool Convert(OutputBlock& out) override {
    // At the end of the source this throws, which Refill takes as the end of the filter.
    uint8_t next = Source().GetByte();
    if (next == '.') return false;
    // Nothing written but not finished: Refill must call again instead of showing an empty window.
    if (IsDigit(next)) return true;
    out.Put(next);
    out.Put(next);
    return true;
  }

 private:
  static bool IsDigit(uint8_t c) { return c >= '0' && c <= '9'; }
};

TEST(ByteFilter, EndsWithItsSourceOrBeforeIt) {
  MakeFilter doubler = [](auto source) { return std::make_unique<Doubler>(std::move(source)); };
  EXPECT_EQ(RewindableFilterOutput(doubler, "ab123c4"), "aabbcc");
  EXPECT_EQ(RewindableFilterOutput(doubler, "abcd.xy"), "aabbccdd");
  EXPECT_EQ(RewindableFilterOutput(doubler, "1234567890"), "");
  EXPECT_EQ(Doubler(nullptr).ReadToEnd(), "");
}

TEST(ByteFilter, RewindsTheWholeChain) {
  MakeFilter chain = [](auto source) {
    return std::make_unique<Doubler>(std::make_unique<Doubler>(std::move(source)));
  };
  // Each filter doubles once, ab to aabb to aaaabbbb.
  EXPECT_EQ(RewindableFilterOutput(chain, "ab"), "aaaabbbb");
}

TEST(OutputBlock, KeepsItsBytesWhileItGrows) {
  OutputBlock block;
  std::string expected;
  // 15000 bytes in all, so the block grows from 4096 to 8192 and 16384 on the way.
  for (int round = 0; round < 3000; ++round) {
    block.Put('a');
    block.Append("bcd");
    // Asks for more room than it uses; only Advance decides what counts.
    char* end = block.Room(2);
    *end++ = 'e';
    block.Advance(end);
    expected += "abcde";
  }
  EXPECT_EQ(block.Bytes(), expected);
  block.Clear();
  EXPECT_TRUE(block.IsEmpty());
}

}  // namespace
}  // namespace lark
