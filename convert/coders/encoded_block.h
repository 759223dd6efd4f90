#pragma once

#include <cstdint>

namespace lark {

// Where an encoded file lies in a text, as positions of the file that the text is read from.
struct EncodedBlock {
  int64_t begin;
  int64_t end;  // one past its last byte
};

}  // namespace lark
