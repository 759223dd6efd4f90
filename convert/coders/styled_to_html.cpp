#include "convert/coders/styled_to_html.h"

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "convert/coders/charset_registry.h"
#include "convert/coders/html_text.h"
#include "convert/coders/rtf_document.h"
#include "convert/coders/tag_scanner.h"

namespace lark {
namespace {

// The character attributes of styled text; font and colour are numbers of the document's tables.
struct HtmlRunStyle {
  int font = 0;
  int colour = 0;
  int size = 12;  // points
  bool bold = false, italic = false, underline = false;

  bool operator==(const HtmlRunStyle&) const = default;
};

// Writes the tags that give HTML text its style.
class HtmlStyleTags {
 public:
  explicit HtmlStyleTags(HtmlWriter& output) : output_(output) {}

  // Closes the tags that are open. To be called before a table changes, as their style then means another
  // font or colour.
  void ForgetStyle();
  // The tables of the document. The first face for a number counts.
  void AddFace(int number, std::string_view face) { faces_.emplace(number, face); }
  void AddColour(Colour colour) { colours_.push_back(colour); }

  // Closes the tags of another style and opens those of this one, unless it is written already.
  void SwitchStyleTags(const HtmlRunStyle& style);

  void OpenStyleTags(const HtmlRunStyle& style);
  void CloseStyleTags(const HtmlRunStyle& style);

 private:
  void WriteFontTag(const HtmlRunStyle& style);

  HtmlWriter& output_;
  std::optional<HtmlRunStyle> written_;
  std::unordered_map<int, std::string> faces_;
  std::vector<Colour> colours_;
};

std::string QuotedText(std::string_view text) {
  std::string quoted = "\"";
  for (uint8_t byte : text) {
    std::string_view character = HtmlCharText(byte, kCharsetUnknown);
    quoted += character;
    if (character.size() > 1) quoted += ';';
  }
  return quoted + '"';
}

std::string ColourText(Colour colour) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string text = "#";
  for (uint8_t component : {colour.red, colour.green, colour.blue}) {
    text += kDigits[component >> 4];
    text += kDigits[component & 15];
  }
  return text;
}

void HtmlStyleTags::ForgetStyle() {
  if (written_) CloseStyleTags(*written_);
  written_.reset();
}

void HtmlStyleTags::SwitchStyleTags(const HtmlRunStyle& style) {
  if (written_ == style) return;
  ForgetStyle();
  OpenStyleTags(style);
  written_ = style;
}

void HtmlStyleTags::OpenStyleTags(const HtmlRunStyle& style) {
  WriteFontTag(style);
  if (style.bold) output_.WriteHtmlString("<B>");
  if (style.italic) output_.WriteHtmlString("<I>");
  if (style.underline) output_.WriteHtmlString("<U>");
}

void HtmlStyleTags::CloseStyleTags(const HtmlRunStyle& style) {
  if (style.underline) output_.WriteHtmlString("</U>");
  if (style.italic) output_.WriteHtmlString("</I>");
  if (style.bold) output_.WriteHtmlString("</B>");
  output_.WriteHtmlString("</FONT>");
}

void HtmlStyleTags::WriteFontTag(const HtmlRunStyle& style) {
  std::string tag = "<FONT";
  if (auto face = faces_.find(style.font); face != faces_.end()) tag += " FACE=" + QuotedText(face->second);
  tag += " SIZE=" + std::to_string(HtmlSizeFromPoints(static_cast<uint8_t>(std::min(style.size, 255))));
  const auto colour = static_cast<size_t>(style.colour);
  if (colour < colours_.size()) tag += " COLOR=\"" + ColourText(colours_[colour]) + '"';
  output_.WriteHtmlString(tag + '>');
}

constexpr size_t kLongestFaceName = 31;
constexpr size_t kLongestWord = 255;
constexpr size_t kDeepestNesting = 1000;

// The styles to return to where groups close. Beyond the deepest level that is kept, a style lasts until a
// group further out closes.
class StyleStack {
 public:
  void Push(const HtmlRunStyle& style) {
    if (++depth_ <= kDeepestNesting) saved_.push_back(style);
  }
  void Pop(HtmlRunStyle& style) {
    if (depth_ == 0) return;
    if (depth_-- > kDeepestNesting) return;
    style = saved_.back();
    saved_.pop_back();
  }

 private:
  size_t depth_ = 0;
  std::vector<HtmlRunStyle> saved_;
};

// Groups that hold no text of the message.
constexpr std::string_view kSkippedGroups[] = {"info", "stylesheet", "pict", "*"};

// Translates in one pass. Tags are written whenever the style has changed before a run of text.
class StyledTextReader {
 public:
  StyledTextReader(ByteIStream& input, ByteOStream& output, uint8_t charsetCode)
      : input_(input), html_(output, charsetCode), isJapanese_(charsetCode == kCharsetIso2022Jp) {}

  bool Convert();

 private:
  // What ends a run of text.
  enum class RunEnd { kOpeningBrace, kClosingBrace, kControlWord, kEndOfInput };

  bool NextByte(uint8_t& byte);
  bool ReadWord(uint8_t first);

  RunEnd WriteRtfTextRun();
  std::optional<RunEnd> HandleBackslash();
  std::optional<uint8_t> ReadHexEscape();
  void WriteText(uint8_t byte);
  void WriteSign(uint8_t byte);

  void HandleWord();
  bool MatchNumberedWord(std::string_view letters, int& value) const;
  void SkipGroup();
  void ReadRtfFontTable();
  std::optional<uint8_t> ReadFaceEscape(int& number);
  void ReadRtfColourTable();

  ByteIStream& input_;
  HtmlWriter html_;
  const bool isJapanese_;
  HtmlStyleTags tags_{html_};

  std::optional<uint8_t> pending_;  // read already, but to be read again
  std::string word_;                // the last control word

  HtmlRunStyle style_;
  StyleStack saved_;

  // The first run of text has its style's tags twice.
  enum class FirstRun { kAhead, kOpen, kDone } firstRun_ = FirstRun::kAhead;
};

bool StyledTextReader::Convert() {
  html_.WriteHtmlString("<HTML><HEAD></HEAD><BODY>");
  uint8_t first;
  if (!input_.GetChar(first) || first != '{') return false;
  saved_.Push(style_);
  for (;;) {
    if (pending_ != '\\') tags_.SwitchStyleTags(style_);
    const RunEnd end = WriteRtfTextRun();
    if (firstRun_ == FirstRun::kOpen) {
      tags_.CloseStyleTags(style_);
      firstRun_ = FirstRun::kDone;
    }
    if (end == RunEnd::kEndOfInput) break;
    if (end == RunEnd::kControlWord) {
      HandleWord();
      continue;
    }
    if (end == RunEnd::kOpeningBrace) saved_.Push(style_);
    if (end == RunEnd::kClosingBrace) saved_.Pop(style_);
    if (uint8_t next; input_.GetChar(next)) pending_ = next;
  }
  html_.WriteHtmlString("</BODY></HTML>");
  return true;
}

bool StyledTextReader::NextByte(uint8_t& byte) {
  if (!pending_) return input_.GetChar(byte);
  byte = *pending_;
  pending_.reset();
  return true;
}

// Reads a control word; what ends it, unless that is a blank, is read next. A word that is too long for any
// known one is read to its end and stands for nothing.
bool StyledTextReader::ReadWord(uint8_t first) {
  uint8_t stop = 0;
  bool tooLong = false;
  while (!ReadRtfControlWord(first, input_, word_, stop)) {
    if (word_.size() < kLongestWord) return false;
    tooLong = true;
    first = 0;
  }
  if (tooLong) word_.clear();
  if (stop != ' ') pending_ = stop;
  return true;
}

StyledTextReader::RunEnd StyledTextReader::WriteRtfTextRun() {
  uint8_t byte;
  while (NextByte(byte)) {
    switch (byte) {
      case '\r':
      case '\n':
        break;
      case '{':
        return RunEnd::kOpeningBrace;
      case '}':
        return RunEnd::kClosingBrace;
      case '\\':
        if (auto end = HandleBackslash()) return *end;
        break;
      default:
        WriteText(byte);
    }
  }
  return RunEnd::kEndOfInput;
}

// None when the run goes on.
std::optional<StyledTextReader::RunEnd> StyledTextReader::HandleBackslash() {
  uint8_t next;
  if (!NextByte(next)) return RunEnd::kEndOfInput;
  switch (next) {
    case '\\':
    case '{':
    case '}':
      html_.WriteHtmlChar(next);
      return std::nullopt;
    case '~':  // a blank and a hyphen that end no line
    case '_':
      html_.WriteHtmlChar(next == '~' ? ' ' : '-');
      return std::nullopt;
    case '-':
    case '|':
    case ' ':
    case '\r':
    case '\n':
      return std::nullopt;
    case '\'':
      // The other half of a Japanese letter may follow as it is, so the tags have to be there already.
      if (auto byte = ReadHexEscape()) WriteText(*byte);
      return std::nullopt;
  }
  if (!ReadWord(next)) return RunEnd::kEndOfInput;
  auto character = RtfCharacter(word_);
  if (!character) return RunEnd::kControlWord;
  WriteSign(*character);
  return std::nullopt;
}

// None for digits that make no byte; these are dropped.
std::optional<uint8_t> StyledTextReader::ReadHexEscape() {
  int value = 0;
  for (int digits = 0; digits < 2; ++digits) {
    uint8_t byte;
    if (!NextByte(byte)) return std::nullopt;
    auto digit = HexDigitValue(byte);
    if (!digit) {
      pending_ = byte;
      return std::nullopt;
    }
    value = value << 4 | *digit;
  }
  return static_cast<uint8_t>(value);
}

void StyledTextReader::WriteText(uint8_t byte) {
  if (firstRun_ == FirstRun::kAhead) {
    tags_.OpenStyleTags(style_);
    firstRun_ = FirstRun::kOpen;
  }
  html_.WriteHtmlChar(byte);
}

// A quotation mark, dash or the like. In Japanese text its byte would be half of a letter.
void StyledTextReader::WriteSign(uint8_t byte) {
  const std::string sign(1, static_cast<char>(byte));
  for (uint8_t letter : isJapanese_ ? AsciiLikeness(sign) : sign) html_.WriteHtmlChar(letter);
}

void StyledTextReader::HandleWord() {
  auto is = [this](std::string_view keyword) { return EqualNoCase(word_, keyword); };
  if (is("par") || is("line")) {
    if (is("par")) tags_.SwitchStyleTags(style_);
    html_.WriteUncounted("\r\n");
    html_.WriteHtmlString("<BR>");
    html_.ResetColumn();
  } else if (is("b") || is("b0")) {
    style_.bold = is("b");
  } else if (is("i") || is("i0")) {
    style_.italic = is("i");
  } else if (is("ul") || is("ul0") || is("ulnone")) {
    style_.underline = is("ul");
  } else if (is("plain")) {
    style_ = HtmlRunStyle{.font = style_.font, .size = style_.size};
  } else if (is("colortbl")) {
    tags_.ForgetStyle();
    ReadRtfColourTable();
  } else if (is("fonttbl")) {
    tags_.ForgetStyle();
    ReadRtfFontTable();
  } else if (std::any_of(std::begin(kSkippedGroups), std::end(kSkippedGroups), is)) {
    SkipGroup();
  } else if (int halfPoints; MatchNumberedWord("fs", halfPoints)) {
    style_.size = halfPoints / 2;
  } else if (!MatchNumberedWord("deff", style_.font) && !MatchNumberedWord("cf", style_.colour)) {
    MatchNumberedWord("f", style_.font);
  }
}

// True when the word consists of these letters and a number.
bool StyledTextReader::MatchNumberedWord(std::string_view letters, int& value) const {
  const std::string_view word = word_;
  if (word.size() <= letters.size() || !EqualNoCase(word.substr(0, letters.size()), letters)) return false;
  if (!IsAsciiDigit(word[letters.size()])) return false;
  value = ParseDecimal(word.substr(letters.size()));
  return true;
}

// Skips to the brace that closes the present group and leaves that to be read.
void StyledTextReader::SkipGroup() {
  const uint8_t current = pending_.value_or(0);
  pending_.reset();
  if (current == '}' || SkipRtfGroup(input_, current)) pending_ = '}';
}

// Reads {\fonttbl{\f0\fswiss Arial;}{\f1 Times;}}, with or without the inner braces. The closing brace of the
// table is left to be read.
void StyledTextReader::ReadRtfFontTable() {
  int depth = 1, number = 0;
  std::string face;
  uint8_t byte;
  while (NextByte(byte)) {
    std::optional<uint8_t> letter;
    if (byte == '\\') {
      letter = ReadFaceEscape(number);
    } else if (byte == '{') {
      ++depth;
    } else if (byte == '}' || byte == ';') {
      if (!face.empty()) tags_.AddFace(number, face);
      face.clear();
      if (byte == '}' && --depth == 0) {
        pending_ = byte;
        return;
      }
    } else if (byte != '\r' && byte != '\n') {
      letter = byte;
    }
    if (letter && face.size() < kLongestFaceName) face.push_back(static_cast<char>(*letter));
  }
}

// Behind a backslash of that table: a letter of the face's name, or none for a control word. Of those "f1"
// tells the number of the entry.
std::optional<uint8_t> StyledTextReader::ReadFaceEscape(int& number) {
  uint8_t byte;
  if (!NextByte(byte)) return std::nullopt;
  if (byte == '\'') return ReadHexEscape();
  if (!IsAsciiLetter(byte) && byte != '*') return byte;
  if (!ReadWord(byte)) return std::nullopt;
  if (word_ == "*") {
    SkipGroup();
  } else {
    MatchNumberedWord("f", number);
  }
  return std::nullopt;
}

// Reads {\colortbl ;\red255\green0\blue0;}, where a semicolon ends each entry and an empty one is black. The
// closing brace is left to be read.
void StyledTextReader::ReadRtfColourTable() {
  int red = 0, green = 0, blue = 0;
  auto addColour = [&] {
    auto component = [](int value) { return static_cast<uint8_t>(std::min(value, 255)); };
    tags_.AddColour({component(red), component(green), component(blue)});
    red = green = blue = 0;
  };
  uint8_t byte;
  while (NextByte(byte)) {
    if (byte == '}') {
      pending_ = byte;
      return;
    }
    if (byte == ';') addColour();
    if (byte != '\\') continue;
    if (!NextByte(byte) || !ReadWord(byte)) return;
    MatchNumberedWord("red", red) || MatchNumberedWord("green", green) || MatchNumberedWord("blue", blue);
  }
}

}  // namespace

bool WriteStyledTextAsHtml(ByteIStream& input, ByteOStream& output, uint8_t charsetCode) {
  return StyledTextReader(input, output, charsetCode).Convert();
}

}  // namespace lark
