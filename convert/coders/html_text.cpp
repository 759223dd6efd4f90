#include "convert/coders/html_text.h"

#include <algorithm>
#include <iterator>

#include "convert/coders/html_entities.h"

namespace lark {
namespace {

constexpr int kLineLength = 80;
constexpr int kPoints[] = {9, 10, 12, 14, 18, 24, 36};
constexpr int kLargestSize = static_cast<int>(std::size(kPoints));

}  // namespace

void HtmlWriter::WriteHtmlString(std::string_view text) {
  for (uint8_t byte : text) {
    const bool isBlank = byte == ' ';
    if (isBlank && afterBlank_) {
      WriteNoBreakSpace();
    } else {
      output_.PutChar(byte);
    }
    afterBlank_ = isBlank;
    if (++column_ > kLineLength && isBlank) {
      WriteUncounted("\r\n");
      column_ = 0;
    }
  }
}

// Japanese mail has no byte for it.
void HtmlWriter::WriteNoBreakSpace() {
  charsetCode_ == kCharsetIso2022Jp ? WriteUncounted("&nbsp;") : output_.PutChar(0xA0);
}

void HtmlWriter::WriteHtmlChar(uint8_t byte) {
  std::string_view text = HtmlCharText(byte, charsetCode_);
  WriteHtmlString(text);
  if (text.size() > 1) WriteHtmlString(";");
}

void HtmlWriter::WriteUncounted(std::string_view bytes) {
  for (uint8_t byte : bytes) output_.PutChar(byte);
}

int PointsFromHtmlSize(int htmlSize) { return kPoints[std::clamp(htmlSize, 1, kLargestSize) - 1]; }

int HtmlSizeFromPoints(uint8_t points) {
  auto size = std::lower_bound(std::begin(kPoints), std::end(kPoints), points);
  return std::min(static_cast<int>(size - std::begin(kPoints)) + 1, kLargestSize);
}

}  // namespace lark
