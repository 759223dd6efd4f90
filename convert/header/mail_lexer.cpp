#include "convert/header/mail_lexer.h"

#include <algorithm>
#include <array>

#include "convert/coders/encoded_words.h"
#include "convert/core/byte_stream.h"

namespace lark {
namespace {

enum CharClass : uint8_t {
  CharCtl = 0x01,
  CharAtom = 0x02,         // may stand in an atom
  CharQText = 0x04,        // may stand in a quoted string
  CharDText = 0x08,        // may stand in a domain literal
  CharCText = 0x10,        // may stand in a comment
  CharSpecial = 0x20,      // special of the address syntax
  CharWordSpecial = 0x40,  // ends the charset of an encoded word
};

constexpr std::array<uint8_t, 256> InitCharClasses() {
  std::array<uint8_t, 256> classes{};
  auto set = [&classes](std::string_view bytes, int value) {
    for (char c : bytes) classes[static_cast<uint8_t>(c)] = static_cast<uint8_t>(value);
  };
  for (size_t c = 0; c < 32; ++c) classes[c] = CharCtl | CharQText | CharDText | CharCText;
  for (size_t c = 32; c < 127; ++c) classes[c] = CharAtom | CharQText | CharDText | CharCText;
  for (size_t c = 128; c < 256; ++c) classes[c] = CharQText | CharCText;
  set("\r\x7F", CharCtl);
  set(" ", CharQText | CharDText | CharCText);
  set("(<>,;.:@", CharQText | CharDText | CharCText | CharSpecial | CharWordSpecial);
  set(")", CharQText | CharDText | CharSpecial | CharWordSpecial);
  set("[]", CharQText | CharCText | CharSpecial | CharWordSpecial);
  set("\"", CharDText | CharCText | CharSpecial | CharWordSpecial);
  set("\\", CharSpecial | CharWordSpecial);
  set("?", CharAtom | CharQText | CharDText | CharCText | CharWordSpecial);
  set("=", CharQText | CharDText | CharCText | CharWordSpecial);
  return classes;
}

constexpr std::array<uint8_t, 256> kCharClasses = InitCharClasses();

bool IsBlank(char c) { return c == ' ' || c == '\t'; }

// A header may also end with its source, without an empty line.
std::string ReadHeaderText(ByteStream& source) {
  std::string text;
  while (text.size() < MailLexer::kMaxHeaderBytes && !source.AtEnd()) {
    char byte = static_cast<char>(source.GetByte());
    if (byte == '\r' && !text.empty() && text.back() == '\r') break;
    text.push_back(byte);
  }
  return text;
}

}  // namespace

MailLexer::MailLexer(ByteStream& source) : text_(ReadHeaderText(source)) { NextToken(); }

bool MailLexer::NextHas(uint8_t classes) const {
  return !AtEnd() && (kCharClasses[static_cast<uint8_t>(text_[scan_])] & classes);
}

void MailLexer::NextToken() {
  start_ = scan_;
  if (AtEnd()) {
    token_ = TokenEndOfInput;
    return;
  }
  char first = text_[scan_];
  token_ = static_cast<uint8_t>(first);
  switch (first) {
    case '\r':
      return ReadLineEnd();
    case ' ':
    case '\t':
      return ReadBlanks();
    case '"':
      return ReadDelimited(CharQText, '"', TokenQuotedString, noQuoteUntil_);
    case '[':
      return ReadDelimited(CharDText, ']', TokenDomainLiteral, noBracketUntil_);
    case '(':
      return ReadComment();
    case '=':
      return ReadEncodedWord();
    default:
      if (NextHas(CharAtom)) return ReadAtom();
      if (SkipJapaneseText()) {
        token_ = TokenAtom;
      } else {
        ++scan_;
      }
  }
}

int16_t MailLexer::SkipBlanksAndComments() {
  while (token_ == TokenBlank || token_ == TokenComment) NextToken();
  return token_;
}

bool MailLexer::IsBeforeClosingAngle() {
  nextAngle_ = std::max(nextAngle_, start_);
  while (nextAngle_ < text_.size() && text_[nextAngle_] != '<' && text_[nextAngle_] != '>' &&
         !EndsField(nextAngle_)) {
    ++nextAngle_;
  }
  return nextAngle_ < text_.size() && text_[nextAngle_] == '>';
}

bool MailLexer::IsBeforeOpeningAngle() const {
  size_t at = scan_;
  while (at < text_.size() && !EndsField(at) &&
         std::string_view(",;:@<>").find(text_[at]) == std::string::npos) {
    ++at;
  }
  return at < text_.size() && text_[at] == '<';
}

// At a line end that isn't folded.
bool MailLexer::EndsField(size_t at) const {
  return text_[at] == '\r' && (at + 1 == text_.size() || !IsBlank(text_[at + 1]));
}

void MailLexer::ReadBlanks() {
  do {
    while (!AtEnd() && IsBlank(text_[scan_])) ++scan_;
  } while (ReadFold());
  token_ = TokenBlank;
}

// Passes over a CR that a blank follows. Any other CR ends the field and stays.
bool MailLexer::ReadFold() {
  if (!NextIs('\r') || scan_ + 1 == text_.size() || !IsBlank(text_[scan_ + 1])) return false;
  ++scan_;
  return true;
}

void MailLexer::ReadLineEnd() {
  if (ReadFold()) return ReadBlanks();
  ++scan_;
  token_ = TokenEndOfField;
}

void MailLexer::ReadAtom() {
  while (NextHas(CharAtom)) ++scan_;
  token_ = TokenAtom;
}

// At an equals sign. When no encoded word starts there, the sign stands alone.
void MailLexer::ReadEncodedWord() {
  size_t behindSign = ++scan_;
  auto pass = [this](std::string_view oneOf) {
    if (AtEnd() || oneOf.find(text_[scan_]) == std::string_view::npos) return false;
    ++scan_;
    return true;
  };
  auto passCharset = [this] {
    while (!AtEnd() && !NextHas(CharCtl | CharWordSpecial)) ++scan_;
    return true;
  };
  if (!(pass("?") && passCharset() && pass("?") && pass("QqBb") && pass("?"))) {
    scan_ = behindSign;
    return;
  }
  while (!AtEnd() && !NextHas(CharCtl) && !NextIs('?')) ++scan_;
  if (pass("?")) pass("=");
  token_ = TokenEncodedWord;
}

// A quoted string or a domain literal. Without its closing byte on this line the opening one stands alone.
void MailLexer::ReadDelimited(uint8_t allowed, char closing, int16_t code, size_t& hopelessUntil) {
  size_t behindOpening = ++scan_;
  if (behindOpening <= hopelessUntil) return;
  while (!AtEnd()) {
    if (SkipJapaneseText()) continue;
    if (NextIs('\\')) {
      SkipQuotedPair();
    } else if (NextHas(allowed)) {
      ++scan_;
    } else if (!ReadFold()) {
      break;
    }
  }
  if (NextIs(closing)) {
    ++scan_;
    token_ = code;
    return;
  }
  hopelessUntil = scan_;
  scan_ = behindOpening;
}

// A comment ends at its closing parenthesis or, when that is missing, at the end of the field.
void MailLexer::ReadComment() {
  size_t depth = 0;
  while (!AtEnd()) {
    if (SkipJapaneseText()) continue;
    if (NextIs('\\')) {
      SkipQuotedPair();
    } else if (NextIs('=')) {
      ReadEncodedWord();
    } else if (NextIs(')')) {
      ++scan_;
      if (--depth == 0) break;
    } else if (NextHas(CharCText)) {
      if (NextIs('(')) ++depth;
      ++scan_;
    } else if (!ReadFold()) {
      break;
    }
  }
  token_ = TokenComment;
}

// A backslash and the byte that it quotes. A line end can't be quoted: the next field would be lost.
void MailLexer::SkipQuotedPair() {
  ++scan_;
  if (!AtEnd() && !NextIs('\r')) ++scan_;
}

// Old mailers send it as it is, between escape sequences. Any byte of it may look like a special character.
bool MailLexer::SkipJapaneseText() {
  constexpr std::string_view kStart = "\x1B$", kEnd = "\x1B(";
  const std::string_view rest = std::string_view(text_).substr(scan_);
  if (scan_ < noEscapeUntil_ || !rest.starts_with(kStart)) return false;
  const size_t lineEnd = std::min(rest.find('\r'), rest.size());
  const size_t end = rest.substr(0, lineEnd).find(kEnd);
  if (end == std::string_view::npos || end + kEnd.size() == lineEnd) {
    noEscapeUntil_ = scan_ + lineEnd;
    return false;
  }
  scan_ += end + kEnd.size() + 1;
  return true;
}

std::string MailLexer::TokenText() const {
  std::string_view bytes = TokenBytes();
  if (token_ == TokenComment) return DecodeCommentText(bytes);
  if (token_ != TokenQuotedString && token_ != TokenDomainLiteral) return std::string(bytes);
  std::string text;
  for (char c : bytes.substr(1, bytes.size() - 2)) {
    bool blank = IsBlank(c) || c == '\r';
    if (!blank) {
      text.push_back(c);
    } else if (text.empty() || text.back() != ' ') {
      text.push_back(' ');
    }
  }
  return text;
}

}  // namespace lark
