/*
 * Turns RTF into plain text block by block. Convert drops the document's opening brace, then deals
 * with each byte by its kind: nested groups are skipped, a backslash goes to ConvertEscape, and
 * other text is copied in runs. The source's position and atStart_ carry over between calls, so a
 * call resumes where the last one stopped.
 */
#include "convert/coders/rtf_to_plain.h"

#include <algorithm>

#include "convert/coders/rtf_document.h"
#include "convert/coders/tag_scanner.h"
#include "convert/core/find_byte.h"

namespace lark {
namespace {

constexpr size_t kBlockSize = 4096;
constexpr size_t kLongestWord = 99;

}  // namespace

void RtfToPlainFilter::Reset() {
  // Otherwise a second pass would take the document's opening brace for a nested group and skip it
  // whole.
  atStart_ = true;
  ByteFilter::Reset();
}

bool RtfToPlainFilter::Convert(OutputBlock& out) {
  if (atStart_) Source().GetByte();
  atStart_ = false;
  // Checked only between pieces, so a long run may take the block beyond kBlockSize.
  while (out.Size() < kBlockSize) {
    if (Source().AtEnd()) return false;
    uint8_t byte = Source().GetByte();
    switch (byte) {
      case '\r':
      case '\n':
      case '}':
        break;
      case '{':
        SkipGroup();
        break;
      case '\\':
        ConvertEscape(out);
        break;
      default:
        out.Put(byte);
        TakePlainText(out);
    }
  }
  return true;
}

void RtfToPlainFilter::TakePlainText(OutputBlock& out) {
  const std::string_view block = Source().PeekBlock();
  // Convert handles these bytes itself; one missing here would be copied as text wherever it stood
  // inside a run.
  const size_t size = FindByte(
      block, [](auto c) { return (c == '\\') | (c == '{') | (c == '}') | (c == '\r') | (c == '\n'); });
  out.Append(block.substr(0, size));
  Source().Consume(size);
}

void RtfToPlainFilter::ConvertEscape(OutputBlock& out) {
  const uint8_t next = Source().PeekByte();
  switch (next) {
    case '\\':
    case '{':
    case '}':
      out.Put(Source().GetByte());
      return;
    case '-':
    case '_':
    case '|':
    case '~':
      Source().GetByte();
      return;
    case '\'': {
      Source().GetByte();
      // For e9 this gives 14 << 4 | 9, or 0xE9. A character that is no hex digit counts as 0 and
      // is still consumed.
      const uint8_t high = HexDigitValue(Source().GetByte()).value_or(0);
      const uint8_t low = HexDigitValue(Source().GetByte()).value_or(0);
      out.Put(static_cast<uint8_t>(high << 4 | low));
      return;
    }
    default: {
      const std::string word = ReadControlWord();
      if (EqualNoCase(word, "par") || EqualNoCase(word, "line")) {
        out.Put('\r');
      } else if (auto character = RtfCharacter(word)) {
        out.Put(*character);
      }
    }
  }
}

// Braces inside count even when a backslash stands before them.
void RtfToPlainFilter::SkipGroup() {
  // Starts at 1 because Convert has already taken the opening brace.
  for (int64_t depth = 1; depth > 0;) {
    const uint8_t byte = Source().GetByte();
    if (byte == '{') ++depth;
    if (byte == '}') --depth;
  }
}

// Ends at a backslash, an opening brace, a blank, which belongs to it, or a line end.
std::string RtfToPlainFilter::ReadControlWord() {
  std::string word;
  for (;;) {
    const uint8_t byte = Source().GetByte();
    // Bytes beyond the limit are read but not kept, so a long word takes no more memory.
    if (byte != '\r' && byte != '\n' && word.size() < kLongestWord) word.push_back(static_cast<char>(byte));
    switch (Source().PeekByte()) {
      case ' ':
        Source().GetByte();
        return word;
      case '\\':
      case '{':
      case '\r':
      case '\n':
        return word;
    }
  }
}

}  // namespace lark
