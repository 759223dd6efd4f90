#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "convert/coders/rtf_document.h"
#include "convert/core/char_ports.h"

namespace lark {

enum class TextFormat : uint8_t { kHtml = 0, kEnriched = 1, kPlain = 2 };

// Makes one document of the desktop client's styled text from the text parts of a message: Convert is called
// for each part in order, then WriteDocument once.
class TextToLkStyled {
 public:
  virtual ~TextToLkStyled() = default;

  // False when something in the input wasn't understood: the document then holds its text, but the caller
  // should keep the part itself as well.
  virtual bool Convert(ByteIStream& input, uint8_t charsetCode, TextFormat format) = 0;
  virtual void WriteDocument() = 0;
};

// The style that a caller wishes for converted text. The converters take only the font from it: size and
// colour follow the format of the text.
class TextAttributes {
 public:
  // An empty name stands for the default font.
  void SetFontName(std::string_view name);
  const std::string& GetFontName() const { return fontName_; }

  uint8_t style = 0;
  uint8_t size = 10;  // points
  uint16_t red = 0, green = 0, blue = 0;

 private:
  static constexpr std::string_view kDefaultFont = "Arial";

  std::string fontName_{kDefaultFont};
};

// Writes plain text, HTML and text/enriched as one RTF document. Until WriteDocument the text waits in a work
// file, which goes with the converter at the latest.
class TextToRtf : public TextToLkStyled {
 public:
  explicit TextToRtf(ByteOStream& output, TextAttributes attributes = {});

  bool Convert(ByteIStream& input, uint8_t charsetCode, TextFormat format) override;
  // Writes and flushes the document. Nothing is written when no text was converted.
  void WriteDocument() override;

  // Whether a part came as HTML or text/enriched, so that the document may hold formatting.
  bool IsStyled() const { return styled_; }

 private:
  bool ConvertPlain(ByteIStream& input, uint8_t charsetCode);

  ByteOStream& output_;
  TextAttributes attributes_;
  std::unique_ptr<RtfDocument> document_;
  bool started_ = false;  // a part was converted
  bool styled_ = false;
};

}  // namespace lark
