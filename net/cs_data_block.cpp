/*
 * Plain setters; CsTCPIPProtocol looks at the fixed size before the mode, so a fixed buffer takes
 * precedence over either other source.
 */
#include "net/cs_data_block.h"

namespace lark {

void CsDataBlock::SetSendBuffer(char* buffer, int32_t capacity) {
  buffer_ = buffer;
  capacity_ = capacity;
  mode_ = Mode::kBuffer;
}

void CsDataBlock::SetSendFile(const ZNString& path) {
  file_ = path;
  mode_ = Mode::kFile;
}

void CsDataBlock::SetFixedBuffer(char* buffer, int32_t size) {
  fixedBuffer_ = buffer;
  fixedSize_ = size;
}

}  // namespace lark
