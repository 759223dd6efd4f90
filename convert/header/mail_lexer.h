#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace lark {

class ByteStream;

// Codes of the header lexer's tokens. A code from 0 to 255 is the single byte of that value.
enum HeaderToken : int16_t {
  TokenEndOfInput = -1,
  TokenBlank = 256,       // blanks and tabs with every folded line end among them
  TokenEndOfField = 257,  // a line end that isn't folded
  TokenAtom = 258,
  TokenEncodedWord = 259,    // from "=?" on, still encoded
  TokenQuotedString = 260,   // both quotes included
  TokenDomainLiteral = 261,  // both brackets included
  TokenComment = 262,        // nested comments included
};

// Cuts the text of one mail header into tokens. Lines end with CR; the header ends at its empty line, and
// nothing behind that is taken from the source. What forms no token of a kind comes out as single bytes: the
// lexer has no syntax errors, the parsers decide what is wrong. It costs time linear in the header, whatever
// the header holds.
class MailLexer {
 public:
  // Longer headers are cut here.
  static constexpr size_t kMaxHeaderBytes = 0x400000;

  // Reads the header's text; the first token is current afterwards. A read error passes to the caller.
  explicit MailLexer(ByteStream& source);

  int16_t Token() const { return token_; }
  void NextToken();
  // Passes over blanks and comments and returns the code of what follows.
  int16_t SkipBlanksAndComments();

  // Whether a closing angle bracket follows in this field before any opening one.
  bool IsBeforeClosingAngle();
  // Whether only words stand between the current token and an opening angle bracket.
  bool IsBeforeOpeningAngle() const;

  // The current token's bytes as they stand in the header.
  std::string_view TokenBytes() const { return std::string_view(text_).substr(start_, scan_ - start_); }
  // What a quoted string or domain literal holds, each run of blanks and folds as one blank. Quoted pairs
  // keep their backslash. A comment: what DecodeCommentText makes of it. Any other token: its bytes.
  std::string TokenText() const;

 private:
  bool AtEnd() const { return scan_ == text_.size(); }
  bool NextIs(char byte) const { return !AtEnd() && text_[scan_] == byte; }
  bool NextHas(uint8_t classes) const;
  bool EndsField(size_t at) const;

  void ReadBlanks();
  bool ReadFold();
  void ReadLineEnd();
  void ReadAtom();
  void ReadEncodedWord();
  void ReadDelimited(uint8_t allowed, char closing, int16_t code, size_t& hopelessUntil);
  void ReadComment();
  void SkipQuotedPair();
  bool SkipJapaneseText();

  std::string text_;
  size_t start_ = 0;  // first byte of the current token
  size_t scan_ = 0;   // the byte behind it
  int16_t token_ = TokenEndOfInput;
  // A quote (bracket) before this place has no closing one: an earlier search has shown it.
  size_t noQuoteUntil_ = 0;
  size_t noBracketUntil_ = 0;
  size_t noEscapeUntil_ = 0;  // the same for the sequence that ends Japanese text
  size_t nextAngle_ = 0;      // the first angle bracket from the last search on, or the end of its field
};

}  // namespace lark
