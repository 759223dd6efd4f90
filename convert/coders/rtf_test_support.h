#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <string_view>

#include "convert/coders/text_to_rtf.h"
#include "convert/core/conversion_params.h"
#include "testing/temporary_home.h"

namespace lark {

// Ports in memory, for tests of the text formats.
class TextInput : public ByteIStream {
 public:
  explicit TextInput(std::string_view text) : text_(text) {}

  bool GetChar(uint8_t& character) override {
    character = position_ < text_.size() ? text_[position_] : 0;
    return position_ < text_.size() && ++position_;
  }
  std::string Rest() const { return text_.substr(position_); }

 private:
  std::string text_;
  size_t position_ = 0;
};

class TextOutput : public ByteOStream {
 public:
  void PutChar(uint8_t character) override { text.push_back(static_cast<char>(character)); }
  void Flush() override { flushedSize = text.size(); }

  std::string text;
  size_t flushedSize = 0;
};

// A running conversion with one converter. Document() splits what the converter writes.
class RtfTest : public testing::Test {
 protected:
  bool Convert(TextFormat format, std::string_view text, uint8_t charsetCode = 2) {
    TextInput input(text);
    return converter->Convert(input, charsetCode, format);
  }

  // What follows "\plain\f0 ", without the document's closing brace.
  std::string Body() {
    constexpr std::string_view kBodyStart = "\\plain\\f0 ";
    converter->WriteDocument();
    EXPECT_TRUE(output.text.ends_with('}'));
    size_t start = output.text.find(kBodyStart) + kBodyStart.size();
    head = output.text.substr(0, start);
    std::string body = output.text.substr(start, output.text.size() - start - 1);
    // The head ends its line when it is long.
    return body.starts_with("\r\n") && head.size() > 80 ? body.substr(2) : body;
  }

  ConversionParams ParamsWithWorkFolder() {
    ConversionParams params;
    params.workFolder = home.MakeFolder("Work");
    params.fontAvailable = [](std::string_view face) { return face == "Verdana" || face == "Geneva"; };
    return params;
  }

  TemporaryHome home;
  Conversion conversion{ParamsWithWorkFolder()};
  TextOutput output;
  std::string head;
  std::unique_ptr<TextToRtf> converter = std::make_unique<TextToRtf>(output);
};

}  // namespace lark
