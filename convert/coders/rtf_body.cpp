/*
 * Gathers RTF text in memory and moves it to a work file whenever 32768 bytes are reached, so that
 * CopyTo can later give out the whole in order.
 */
#include "convert/coders/rtf_body.h"

#include "convert/core/file_stream.h"

namespace lark {
namespace {

constexpr size_t kBufferSize = 32768;

}  // namespace

std::string RtfHexEscape(uint8_t byte) {
  constexpr char kDigits[] = "0123456789abcdef";
  return {'\\', '\'', kDigits[byte >> 4], kDigits[byte & 15]};
}

void RtfBody::PutChar(uint8_t byte) {
  // The escape goes through PutControl, because its own backslash must not be escaped.
  if (byte >= 0x80) return PutControl(RtfHexEscape(byte));
  if (byte == '\\' || byte == '{' || byte == '}') buffer_.push_back('\\');
  buffer_.push_back(static_cast<char>(byte));
  WriteIfFull();
}

void RtfBody::PutString(std::string_view text) {
  for (uint8_t byte : text) PutChar(byte);
}

void RtfBody::PutControl(std::string_view words) {
  buffer_.append(words);
  WriteIfFull();
}

void RtfBody::PutControl(std::string_view word, int number) {
  PutControl(word);
  // Without the blank, digits of the text behind it would be read as part of the number.
  PutControl(std::to_string(number) + ' ');
}

void RtfBody::CopyTo(ByteOStream& output) {
  if (file_) {
    FileStream written(file_->GetFile());
    for (std::string_view block = written.TakeBlock(); !block.empty(); block = written.TakeBlock()) {
      for (uint8_t byte : block) output.PutChar(byte);
    }
  }
  // The buffer holds what came last, so it follows the file.
  for (uint8_t byte : buffer_) output.PutChar(byte);
}

void RtfBody::WriteIfFull() {
  if (buffer_.size() < kBufferSize) return;
  if (!file_) file_.emplace();
  file_->GetFile().Write(buffer_);
  buffer_.clear();
}

}  // namespace lark
