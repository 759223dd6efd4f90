#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "convert/core/byte_stream.h"
#include "convert/core/errors.h"

namespace lark {

// A source for tests: hands out its bytes in blocks of a chosen size, each in memory of its own, so that a
// filter which keeps a block too long is found by the address sanitizer. It may fail at a chosen place.
class BlockSource : public ByteStream {
 public:
  BlockSource(std::string_view bytes, size_t blockSize, std::optional<size_t> cancelAt = {})
      : bytes_(bytes), blockSize_(blockSize), cancelAt_(cancelAt) {}

  void Reset() override {
    DropWindow();
    next_ = 0;
  }

 protected:
  bool Refill() override {
    if (next_ == cancelAt_) throw vello_failure(kMacCancelled, FourChars("cncl"));
    size_t size = std::min(blockSize_, cancelAt_.value_or(bytes_.size()) - next_);
    if (size == 0) return false;
    block_ = std::make_unique<char[]>(size);
    bytes_.copy(block_.get(), size, next_);
    next_ += size;
    SetWindow(block_.get(), size);
    return true;
  }

 private:
  std::string bytes_;
  size_t blockSize_;
  std::optional<size_t> cancelAt_;
  size_t next_ = 0;
  std::unique_ptr<char[]> block_;
};

using MakeFilter = std::function<std::unique_ptr<ByteStream>(std::unique_ptr<ByteStream> source)>;

// What the filter makes of `input`. On the way it checks what every filter promises: the result doesn't
// depend on the blocks that the source comes in or on how it is read, and a cancel in the middle of the
// source reaches the reader.
inline std::string FilterOutput(const MakeFilter& makeFilter, std::string_view input) {
  std::string expected = makeFilter(std::make_unique<BlockSource>(input, 4096))->ReadToEnd();
  for (size_t blockSize : {1, 7, 4096}) {
    SCOPED_TRACE("source in blocks of " + std::to_string(blockSize));
    EXPECT_EQ(makeFilter(std::make_unique<BlockSource>(input, blockSize))->ReadToEnd(), expected);

    std::string bytewise;
    auto filter = makeFilter(std::make_unique<BlockSource>(input, blockSize));
    while (!filter->AtEnd()) bytewise.push_back(static_cast<char>(filter->GetByte()));
    EXPECT_EQ(bytewise, expected) << "read byte by byte";
    EXPECT_THROW(filter->GetByte(), vello_stream_no_data);

    EXPECT_THROW(makeFilter(std::make_unique<BlockSource>(input, blockSize, input.size() / 2))->ReadToEnd(),
                 vello_failure)
        << "a cancel was taken for the end of the data";
  }
  return expected;
}

// The same, and the filter gives its output again after Reset, from the middle and from the end.
inline std::string RewindableFilterOutput(const MakeFilter& makeFilter, std::string_view input) {
  std::string expected = FilterOutput(makeFilter, input);
  auto filter = makeFilter(std::make_unique<BlockSource>(input, 7));
  filter->Skip(static_cast<int64_t>(expected.size() / 2));
  for (const char* where : {"middle", "end"}) {
    filter->Reset();
    EXPECT_EQ(filter->ReadToEnd(), expected) << "after Reset in the " << where;
  }
  return expected;
}

}  // namespace lark
