#include "convert/coders/encoded_words.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>

#include "convert/coders/base64.h"
#include "convert/coders/charset_registry.h"
#include "convert/coders/latin1_text.h"
#include "convert/coders/quoted_printable.h"
#include "convert/core/memory_stream.h"

namespace lark {
namespace {

constexpr size_t kLongestCharsetName = 255;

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

struct EncodedWord {
  uint8_t charsetCode;
  std::string text;  // in that charset
  size_t codedSize;  // of the word in the header
};

// Many mailers leave the question marks of readable text as they are.
size_t FindWordEnd(std::string_view text, size_t codedStart) {
  constexpr size_t kLongestWord = 1000;
  const bool isReadable = std::string_view("Qq").find(text[codedStart - 2]) != std::string_view::npos;
  size_t size = isReadable ? text.substr(codedStart, kLongestWord).find("?=") : std::string_view::npos;
  if (size == std::string_view::npos) size = text.substr(codedStart).find('?');
  return size == std::string_view::npos ? text.size() : codedStart + size;
}

// The word that the text begins with; none when it begins with something else. The closing "?=" may be
// missing at the end.
std::optional<EncodedWord> DecodeOneEncodedWord(std::string_view text) {
  if (!text.starts_with("=?")) return std::nullopt;
  size_t nameEnd = text.substr(0, 2 + kLongestCharsetName + 1).find('?', 2);
  if (nameEnd == std::string_view::npos || nameEnd + 2 >= text.size() || text[nameEnd + 2] != '?') {
    return std::nullopt;
  }
  size_t codedStart = nameEnd + 3;
  size_t end = FindWordEnd(text, codedStart);
  auto decoder = MakeDecoder(text[nameEnd + 1], text.substr(codedStart, end - codedStart));
  if (end < text.size()) ++end;
  if (end < text.size() && text[end] == '=') ++end;
  EncodedWord word{CharsetCodeFromName(text.substr(2, nameEnd - 2)), decoder->ReadToEnd(), end};
  ReadForeignText(word.text, word.charsetCode);
  return word;
}

// Puts plain text and encoded words together in their order, as far as the buffer has room.
class TextJoiner {
 public:
  explicit TextJoiner(CharsetText out) : out_(out) {}

  void AddPlain(char byte) { plain_.push_back(byte); }

  // Mailers may split a character between two words, so the bytes of neighbours are joined before they are
  // read.
  void AddWord(const EncodedWord& word) {
    const bool isBlank = plain_.find_first_not_of(" \t\r\n") == std::string::npos;
    if (!words_.empty() && isBlank) plain_.clear();
    if (!plain_.empty() || word.charsetCode != wordsCharset_) Finish();
    words_ += word.text;
    wordsCharset_ = word.charsetCode;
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
      const bool mayBeShiftJis = charsetCode == kCharsetUsAscii || charsetCode == kCharsetShiftJis;
      const size_t size = mayBeShiftJis ? ShiftJisCut(text, room) : std::min(text.size(), room);
      if (size > 0) out_.AppendRun(text.substr(0, size), charsetCode);
      text.remove_prefix(size);
      isFull_ = size == 0;
    }
  }

  CharsetText out_;
  std::string words_;
  uint8_t wordsCharset_ = kCharsetUnknown;
  std::string plain_;
  bool isFull_ = false;
};

}  // namespace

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

void ReadForeignText(std::string& text, uint8_t& charsetCode) {
  if (!IsForeignCharset(charsetCode)) return;
  charsetCode = kCharsetUsAscii;
  std::ranges::replace_if(
      text, [](uint8_t byte) { return byte == 0 || byte >= 0x80; }, '?');
}

std::string DecodeCommentText(std::string_view comment) {
  std::string text;
  while (!comment.empty()) {
    const size_t blanks = std::min(comment.find_first_not_of(" \t\r"), comment.size());
    if (blanks > 0) {
      comment.remove_prefix(blanks);
      const bool isBetweenWords = text.ends_with("?=") && comment.starts_with("=?");
      if (!isBetweenWords) text.push_back(' ');
      continue;
    }
    const bool isPair = comment.size() > 1 && comment[0] == '\\' && comment[1] != '\r';
    text.push_back(comment[isPair ? 1 : 0]);
    comment.remove_prefix(isPair ? 2 : 1);
  }
  return text;
}

}  // namespace lark
