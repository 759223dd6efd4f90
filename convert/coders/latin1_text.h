#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "convert/core/byte_filter.h"

namespace lark {

// Today's mailers write in charsets that the engine has no table for. Their text is read as Latin-1 with the
// characters that Windows puts between 0x80 and 0x9F, which goes together with all other text.

// Turns text in one of these charsets, UTF-8 and iso-8859-15, into Latin-1 and changes the code accordingly.
// So does text that claims to be us-ascii, which programs say of whatever they write. Every other text comes
// back as it is.
std::unique_ptr<ByteStream> ReadAsLatin1(std::unique_ptr<ByteStream> text, uint8_t& charsetCode);

// Characters that Latin-1 lacks give way to similar ones: letters lose their accents, odd blanks and dashes
// become common ones. What is like nothing becomes a question mark. Bytes that are no UTF-8 stay: they come
// from mailers that only say that they write it.
class Utf8ToLatin1 : public ByteFilter {
 public:
  explicit Utf8ToLatin1(std::unique_ptr<ByteStream> source) : ByteFilter(std::move(source)) {}

 protected:
  bool Convert(OutputBlock& out) override;

 private:
  void ConvertCharacter(OutputBlock& out);
};

// True for a text that holds characters beyond ASCII, all of them well formed. The last one may be cut.
bool IsUtf8(std::string_view text);

}  // namespace lark
