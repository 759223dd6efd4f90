#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "net/cs_data_block.h"
#include "net/cs_notifier.h"

namespace lark {

// The block that receives a server's reply, piece by piece, each from the start of its buffer.
class ReplyBuffer : public CsDataBlock {
 public:
  explicit ReplyBuffer(int32_t capacity);

  // Takes the piece that has just come. kComplete, or kFromStart when more is wanted, or kFailed.
  Verdict TakePiece() { return Parse({SendBuffer(), static_cast<size_t>(Position())}); }

  virtual Verdict Parse(std::string_view bytes) = 0;

 protected:
  // No server has more to say in the lines that are kept in memory.
  static constexpr size_t kLongestReply = 4 << 20;

  // Moves bytes over to `line` up to and including its CR LF, which may come in two pieces. True when the
  // line is whole.
  static bool TakeLine(std::string_view& bytes, std::string& line);

 private:
  std::vector<char> buffer_;
};

}  // namespace lark
