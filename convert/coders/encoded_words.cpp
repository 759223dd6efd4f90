#include "convert/coders/encoded_words.h"

#include <algorithm>
#include <memory>

#include "convert/coders/base64.h"
#include "convert/coders/charset_registry.h"
#include "convert/coders/latin1_text.h"
#include "convert/coders/quoted_printable.h"
#include "convert/core/byte_buffer.h"
#include "convert/core/memory_stream.h"

namespace lark {
namespace {

constexpr size_t kLongestWord = 253;
constexpr size_t kLongestCharsetName = 255;
constexpr uint8_t kDel = 0x7F;

std::unique_ptr<ByteStream> MakeDecoder(char encoding, std::string_view coded) {
  auto source = std::make_unique<ByteStreamOnMemory>(coded);
  switch (encoding) {
    case 'Q':
    case 'q':
      return std::make_unique<QPDecoder>(std::move(source), QuotedPrintable::kWord);
    case 'B':
    case 'b':
      return std::make_unique<Base64Decoder>(std::move(source));
    default:
      return source;
  }
}

// Puts plain text and encoded words together in their order, as far as the buffer has room.
class TextJoiner {
 public:
  explicit TextJoiner(CharsetText out) : out_(out) {}

  void AddPlain(char byte) {
    plain_.push_back(byte);
    holdsFold_ |= byte == '\r' || byte == '\n';
  }

  // White space that reads as one blank.
  void AddBlank(std::string_view space) {
    plain_.push_back(' ');
    holdsFold_ |= space.find('\r') != std::string_view::npos;
  }

  void AddWord(const EncodedWord& word) {
    bool isBlank = plain_.find_first_not_of(" \t\r\n") == std::string::npos;
    if (afterWord_ && holdsFold_ && isBlank) plain_.clear();
    Finish();
    Append(word.text, word.charsetCode);
    afterWord_ = true;
  }

  // Writes the plain text that is waiting.
  void Finish() {
    uint8_t charsetCode = kCharsetUsAscii;
    if (IsUtf8(plain_)) {
      charsetCode = kCharsetUtf8;
      plain_ = ReadAsLatin1(std::make_unique<ByteBuffer>(std::move(plain_)), charsetCode)->ReadToEnd();
    }
    // Undeclared text may well be Shift-JIS.
    for (std::string_view rest = plain_; !rest.empty() && !isFull_;) {
      size_t size = ShiftJisCut(rest, kLongestWord);
      Append(rest.substr(0, size), charsetCode);
      rest.remove_prefix(size);
    }
    plain_.clear();
    afterWord_ = holdsFold_ = false;
  }

  bool IsFull() const { return isFull_ || plain_.size() > CharsetString::kCapacity; }

 private:
  void Append(std::string_view text, uint8_t charsetCode) {
    if (isFull_) return;
    size_t room = out_.RoomFor(charsetCode);
    isFull_ = text.size() > room;
    if (isFull_) text = text.substr(0, charsetCode == kCharsetUsAscii ? ShiftJisCut(text, room) : room);
    if (!text.empty()) out_.AppendRun(text, charsetCode);
  }

  CharsetText out_;
  std::string plain_;
  bool afterWord_ = false;
  bool holdsFold_ = false;
  bool isFull_ = false;
};

}  // namespace

std::optional<EncodedWord> DecodeOneEncodedWord(std::string_view text) {
  if (!text.starts_with("=?")) return std::nullopt;
  size_t nameEnd = text.substr(0, 2 + kLongestCharsetName + 1).find('?', 2);
  if (nameEnd == std::string_view::npos || nameEnd + 2 >= text.size() || text[nameEnd + 2] != '?') {
    return std::nullopt;
  }
  uint8_t charsetCode = CharsetCodeFromName(text.substr(2, nameEnd - 2));
  if (charsetCode == kCharsetUnknown) return std::nullopt;

  size_t codedStart = nameEnd + 3;
  size_t end = std::min(text.find('?', codedStart), text.size());
  auto decoder =
      ReadAsLatin1(MakeDecoder(text[nameEnd + 1], text.substr(codedStart, end - codedStart)), charsetCode);
  char decoded[kLongestWord + 1];
  size_t size = decoder->Read(decoded, sizeof decoded);
  if (size > kLongestWord) return std::nullopt;

  if (end < text.size()) ++end;
  if (end < text.size() && text[end] == '=') ++end;
  return EncodedWord{charsetCode, std::string(decoded, size), end};
}

CharsetString DecodeEncodedWords(std::string_view text) {
  CharsetString result;
  TextJoiner joiner(result.Text());
  while (!text.empty() && !joiner.IsFull()) {
    if (auto word = DecodeOneEncodedWord(text)) {
      joiner.AddWord(*word);
      text.remove_prefix(word->codedSize);
    } else {
      joiner.AddPlain(text.front());
      text.remove_prefix(1);
    }
  }
  joiner.Finish();
  return result;
}

size_t DecodeCommentText(std::string_view comment, CharsetText out) {
  TextJoiner joiner(out);
  std::string_view rest = comment.substr(std::min<size_t>(comment.size(), 1));
  size_t depth = 1;
  while (!rest.empty() && depth > 0 && rest.front() != kDel) {
    size_t used = 1;
    char byte = rest.front();
    if (byte == '(') ++depth;
    if (byte == ')') --depth;
    if (byte == ' ' || byte == '\t' || byte == '\r') {
      used = std::min(rest.find_first_not_of(" \t\r"), rest.size());
      joiner.AddBlank(rest.substr(0, used));
    } else if (auto word = DecodeOneEncodedWord(rest)) {
      joiner.AddWord(*word);
      used = word->codedSize;
    } else if (byte == '\\') {
      if (rest.size() > 1) joiner.AddPlain(rest[1]);
      used = std::min<size_t>(rest.size(), 2);
    } else if (depth > 0) {
      joiner.AddPlain(byte);
    }
    rest.remove_prefix(used);
  }
  for (; depth > 1; --depth) joiner.AddPlain(')');
  joiner.Finish();
  return comment.size() - rest.size();
}

}  // namespace lark
