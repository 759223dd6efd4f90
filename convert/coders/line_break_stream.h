#pragma once

#include <cstdint>
#include <memory>

#include "convert/core/byte_filter.h"

namespace lark {

// Breaks lines that are longer than a limit, at their last blank when that lies in the last third, else where
// the limit falls. A Shift-JIS pair is never split, nor is a link, which then ends its line.
//
// What follows a blank that became a line end isn't counted towards the limit of the next line.
class LineBreakStream : public ByteFilter {
 public:
  // Limits under 2 count as 2.
  LineBreakStream(std::unique_ptr<ByteStream> source, int16_t lineLength);

 protected:
  bool Convert(OutputBlock& out) override;

 private:
  void BreakLine(OutputBlock& out);

  const size_t lineLength_;
};

}  // namespace lark
