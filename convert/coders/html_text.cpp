#include "convert/coders/html_text.h"

#include <algorithm>
#include <iterator>

#include "convert/coders/html_entities.h"

namespace lark {
namespace {

constexpr int kLineLength = 80;
constexpr uint8_t kNoBreakSpace = 0xA0;
constexpr int kPoints[] = {9, 10, 12, 14, 18, 24, 36};
constexpr int kLargestSize = static_cast<int>(std::size(kPoints));

}  // namespace

void HtmlWriter::WriteHtmlString(std::string_view text) {
  for (uint8_t byte : text) {
    const bool isBlank = byte == ' ';
    output_.PutChar(isBlank && afterBlank_ ? kNoBreakSpace : byte);
    afterBlank_ = isBlank;
    if (++column_ > kLineLength && isBlank) {
      WriteUncounted("\r\n");
      column_ = 0;
    }
  }
}

void HtmlWriter::WriteHtmlChar(uint8_t byte, uint8_t charsetCode) {
  std::string_view text = HtmlCharText(byte, charsetCode);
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
