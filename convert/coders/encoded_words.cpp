#include "convert/coders/encoded_words.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "convert/coders/base64.h"
#include "convert/coders/charset_registry.h"
#include "convert/coders/latin1_text.h"
#include "convert/coders/quoted_printable.h"
#include "convert/core/memory_stream.h"

namespace lark {
namespace {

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

  // Mailers may split a character between two words, so the bytes of neighbours are joined before they are
  // read.
  void AddWord(const EncodedWord& word) {
    const bool isBlank = plain_.find_first_not_of(" \t\r\n") == std::string::npos;
    if (!words_.empty() && holdsFold_ && isBlank) plain_.clear();
    if (!plain_.empty() || word.charsetCode != wordsCharset_) Finish();
    words_ += word.text;
    wordsCharset_ = word.charsetCode;
    holdsFold_ = false;
  }

  // Writes what is waiting: words, and the plain text behind them.
  void Finish() {
    words_ = ReadAsLatin1(std::move(words_), wordsCharset_);
    Write(words_, wordsCharset_);
    uint8_t plainCharset = kCharsetUsAscii;
    if (IsUtf8(plain_)) {
      plainCharset = kCharsetUtf8;
      plain_ = ReadAsLatin1(std::move(plain_), plainCharset);
    }
    Write(plain_, plainCharset);
    words_.clear();
    plain_.clear();
  }

  bool IsFull() const {
    constexpr size_t kLongestCharacter = 4;
    return isFull_ || words_.size() + plain_.size() > kLongestCharacter * CharsetString::kCapacity;
  }

 private:
  void Write(std::string_view text, uint8_t charsetCode) {
    while (!text.empty() && !isFull_) {
      // Undeclared text may well be Shift-JIS.
      const size_t room = out_.RoomFor(charsetCode);
      const size_t size =
          charsetCode == kCharsetUsAscii ? ShiftJisCut(text, room) : std::min(text.size(), room);
      if (size > 0) out_.AppendRun(text.substr(0, size), charsetCode);
      text.remove_prefix(size);
      isFull_ = size == 0;
    }
  }

  CharsetText out_;
  std::string words_;
  uint8_t wordsCharset_ = kCharsetUnknown;
  std::string plain_;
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
  auto decoder = MakeDecoder(text[nameEnd + 1], text.substr(codedStart, end - codedStart));
  if (end < text.size()) ++end;
  if (end < text.size() && text[end] == '=') ++end;
  return EncodedWord{charsetCode, decoder->ReadToEnd(), end};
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
