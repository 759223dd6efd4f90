#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <utility>

#include "convert/coders/charset_registry.h"
#include "convert/core/byte_filter.h"
#include "platform/resources.h"

namespace lark {

// Japanese text is Shift-JIS on the Macintosh side. In mail it is ISO-2022-JP, which is seven bits wide and
// switches between character sets by escape sequences, or now and then EUC or Shift-JIS as it stands.

// Which encodings DetectJapaneseEncoding looks for: E for EUC, J for JIS escape sequences, S for Shift-JIS.
inline constexpr uint32_t kJapaneseDetectionLetters = 29;
inline const StringTable kJapaneseTexts{{kJapaneseDetectionLetters, "J"}};

// The character set in force in ISO-2022-JP text.
enum class JisMode : uint8_t { kAscii, kJis0208, kKatakana };

// Shift-JIS to ISO-2022-JP. Every line, and the text, ends in ASCII.
class MacToISO2022JP : public ByteFilter {
 public:
  explicit MacToISO2022JP(std::unique_ptr<ByteStream> source) : ByteFilter(std::move(source)) {}

  void Reset() override;

 protected:
  bool Convert(OutputBlock& out) override;

 private:
  void ConvertByte(uint8_t byte, OutputBlock& out);
  void SwitchTo(JisMode mode, OutputBlock& out);

  JisMode mode_ = JisMode::kAscii;
};

// Any of the Japanese encodings to Shift-JIS.
class ISO2022JPToMac : public ByteFilter {
 public:
  // What the source holds: iso-2022-jp or one of the codes that DetectJapaneseEncoding finds. Nothing comes
  // out for other codes.
  explicit ISO2022JPToMac(std::unique_ptr<ByteStream> source, uint8_t sourceCharset = kCharsetIso2022Jp)
      : ByteFilter(std::move(source)), sourceCharset_(sourceCharset) {}

  void Reset() override;

 protected:
  bool Convert(OutputBlock& out) override;

 private:
  void ConvertJis(uint8_t byte, OutputBlock& out);
  void ConvertEuc(uint8_t byte, OutputBlock& out);
  bool ReadEscape();

  const uint8_t sourceCharset_;
  JisMode mode_ = JisMode::kAscii;
};

struct BytePair {
  uint8_t first;
  uint8_t second;
};

// The high bits of both bytes don't count, so EUC pairs can be given too.
BytePair JisToShiftJis(BytePair jis);
BytePair ShiftJisToJis(BytePair shiftJis);

// Reads a text until it is clear what it holds: us-ascii (1) when nothing but ASCII was met, 26 to 28 for the
// encodings that the letters ask for, 0 when it can't tell.
uint8_t DetectJapaneseEncoding(ByteStream& text);
uint8_t DetectJapaneseEncoding(ByteStream& text, std::string_view letters);

}  // namespace lark
