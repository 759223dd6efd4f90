#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "convert/core/byte_filter.h"

namespace lark {

// Today's mailers write in charsets that the engine has no table for. Their text is read as Latin-1 with the
// characters that Windows puts between 0x80 and 0x9F, which goes together with all other text.

// Turns text in one of these charsets, UTF-8 and those with Latin letters that take one byte each, into
// Latin-1 and changes the code accordingly. UTF-8 is also looked for in text that claims to be us-ascii,
// which programs say of whatever they write, or whose charset is unknown. Every other text comes back as it
// is.
//
// `lostWords` becomes true once question marks were read in place of letters.
std::unique_ptr<ByteStream> ReadAsLatin1(std::unique_ptr<ByteStream> text, uint8_t& charsetCode,
                                         bool* lostWords = nullptr);
std::string ReadAsLatin1(std::string text, uint8_t& charsetCode);

// Characters that Latin-1 lacks give way to similar ones: letters lose their accents, odd blanks and dashes
// become common ones. What is like nothing becomes a question mark. Bytes that are no UTF-8 stay: they come
// from mailers that only say that they write it.
class Utf8ToLatin1 : public ByteFilter {
 public:
  explicit Utf8ToLatin1(std::unique_ptr<ByteStream> source, bool* lostWords = nullptr)
      : ByteFilter(std::move(source)), lostWords_(lostWords) {}

 protected:
  bool Convert(OutputBlock& out) override;

 private:
  void ConvertCharacter(OutputBlock& out);

  bool* const lostWords_;
};

// True for a text that holds characters beyond ASCII, all of them well formed. The last one may be cut.
bool IsUtf8(std::string_view text);

}  // namespace lark
