/*
 * Carries text between streams, files and memory a byte or a run at a time, and scans RTF words
 * and groups on top of that. GetChar and TakePlainText advance the same source, so a caller may
 * mix them freely. Output gathers in a buffer that goes to the file in blocks, so a Flush has to
 * follow the last PutChar.
 */
#include "convert/core/char_ports.h"

#include <string_view>

#include "convert/core/file_stream.h"
#include "convert/core/find_byte.h"
#include "convert/core/memory_stream.h"

namespace lark {
namespace {

constexpr size_t kBlock = 4096;

// A control word has letters and then maybe a number. Any other sign is a word of its own.
bool BelongsToWord(std::string_view word, uint8_t next) {
  // An empty word counts as ending in a letter, so a letter, a digit or '-' can begin it. After a
  // digit only digits go on: "li-360" ends at a following 'x'.
  const uint8_t last = word.empty() ? 'a' : static_cast<uint8_t>(word.back());
  if (IsAsciiDigit(next)) return IsAsciiLetter(last) || IsAsciiDigit(last) || last == '-';
  return IsAsciiLetter(last) && (IsAsciiLetter(next) || next == '-');
}

// Compares all neighbours: a search would stop at each of the many single blanks.
bool HasDoubleBlank(std::string_view text) {
  char found = 0;
  for (size_t i = 1; i < text.size(); ++i) found |= int{text[i - 1] == ' '} & int{text[i] == ' '};
  return found != 0;
}

}  // namespace

bool VelloConvertorStream::GetChar(uint8_t& character) {
  bool more = !source_.AtEnd();
  character = more ? source_.GetByte() : 0;
  return more;
}

std::string_view VelloConvertorStream::TakePlainText() {
  // No more, or text full of doubled blanks would be searched over and over.
  constexpr size_t kLongest = 256;
  std::string_view text = source_.PeekBlock().substr(0, kLongest);
  // The byte read before may have been a blank too, so a leading blank is left for GetChar.
  if (text.starts_with(' ')) return {};
  text = text.substr(0, FindByte(text, [](auto c) {
                       return (c < ' ') | (c >= 0x7F) | (c == '\\') | (c == '{') | (c == '}') | (c == '<') |
                              (c == '&');
                     }));
  // Keeps the first blank of the pair: "text  two" yields "text ", and the second blank stays in
  // the source.
  if (HasDoubleBlank(text)) text = text.substr(0, text.find("  ") + 1);
  source_.Consume(text.size());
  return text;
}

void VelloConvertorStream::PutChar(uint8_t character) {
  buffer_.push_back(static_cast<char>(character));
  // The inherited Write also comes through here byte by byte, so the size can't jump past kBlock.
  if (buffer_.size() == kBlock) Flush();
}

void VelloConvertorStream::Flush() {
  if (!buffer_.empty()) destination_.Write(buffer_);
  buffer_.clear();
}

void ScratchText::Write(std::string_view text) {
  constexpr size_t kMostInMemory = 64 << 10;
  buffer_ += text;
  if (buffer_.size() >= kMostInMemory) MoveToFile();
}

void ScratchText::MoveToFile() {
  file_.GetFile().Seek(SeekFrom::kEnd, 0);
  file_.GetFile().Write(buffer_);
  buffer_.clear();
}

std::unique_ptr<ByteStream> ScratchText::Open() {
  // An empty file means that the buffer still holds everything. Otherwise the rest is appended
  // first, so that one stream sees the whole text in order.
  if (file_.GetFile().GetSize() == 0) return std::make_unique<ByteStreamOnMemory>(buffer_);
  MoveToFile();
  return std::make_unique<FileStream>(file_.GetFile());
}

bool ReadRtfControlWord(uint8_t first, ByteIStream& port, std::string& word, uint8_t& stop) {
  constexpr size_t kLongest = 255;
  word.clear();
  if (first != 0) word.push_back(static_cast<char>(first));
  while (port.GetChar(stop)) {
    if (!BelongsToWord(word, stop)) return true;
    // Checked before the byte is added: a 256th byte fails the word, which keeps its first 255.
    if (word.size() == kLongest) return false;
    word.push_back(static_cast<char>(stop));
  }
  return false;
}

bool SkipRtfGroup(ByteIStream& port, uint8_t current) {
  int64_t depth = current == '{' ? 2 : 1;
  uint8_t next;
  while (depth > 0 && port.GetChar(next)) {
    if (next == '\\') {
      // The byte behind a backslash is passed over, so that "\}" and "\{" don't count as braces.
      // If the input ends here, the loop's next read ends it.
      port.GetChar(next);
    } else if (next == '{') {
      ++depth;
    } else if (next == '}') {
      --depth;
    }
  }
  return depth == 0;
}

}  // namespace lark
