#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "convert/coders/html_font_tag.h"
#include "convert/coders/html_text.h"
#include "convert/coders/rtf_document.h"
#include "convert/coders/tag_scanner.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

constexpr size_t kLongestTag = 2048;  // the addresses of links can be that long
constexpr std::string_view kCommentStart = "!--";
constexpr size_t kLongestReference = 9;  // "#", seven digits and the character behind them
constexpr uint8_t kNoBreakSpace = 0xA0;
constexpr size_t kDeepestNesting = 40;
constexpr int kQuoteIndent = 360;  // twips
constexpr int kLargestIndent = 32767;

struct ParaSpec {
  int leftIndent = 0;
  int rightIndent = 0;
  bool operator==(const ParaSpec&) const = default;
};

// What FONT and BLOCKQUOTE save until their closing tags. Tags nested too deeply share the last saved value.
template <typename Format>
class FormatStack {
 public:
  void Push(const Format& format) {
    if (saved_.size() < kDeepestNesting) saved_.push_back(format);
  }
  void Pop(Format& format) {
    if (saved_.empty()) return;
    format = saved_.back();
    saved_.pop_back();
  }

 private:
  std::vector<Format> saved_;
};

// Reads one part. Bold, italic and underline are written where their tags stand; the formats of FONT and
// BLOCKQUOTE wait for the next character of text.
class HtmlReader {
 public:
  HtmlReader(ByteIStream& input, uint8_t charsetCode, bool isFirstPart, RtfDocument& document)
      : input_(input),
        charsetCode_(charsetCode),
        tables_(document.tables),
        body_(document.body),
        atParagraphStart_(isFirstPart) {}

  bool Convert();
  bool HasWords() {
    seeksWords_ = true;
    Convert();
    return hasWords_;
  }

 private:
  struct TagHandler {
    std::string_view name;
    void (HtmlReader::*handle)(std::string_view attributes);
  };
  static const TagHandler kTagHandlers[];

  // What stands between two blocks of a page. It waits for text, so that blocks without any leave no lines.
  enum class Break { kNone, kLine, kParagraph };

  bool NextChar(bool preformatted);

  void HandleLineEnd();
  void HandleText(uint8_t character);
  void TakePlainText();
  void AddBlank();
  void HandleReference();
  std::optional<std::string> TextOfReference(std::string_view reference) const;
  std::string ResolveReferences(std::string_view text) const;

  void EndLine(Break end);
  void WriteParaSpec();
  void WriteFontSpec();

  bool BeginsTag();
  bool TakeRestOfValue(uint8_t quote, std::string& tag);
  std::string ReadTag();
  void SkipPast(std::string_view end);
  void HandleTag(std::string_view tag);
  void BreakParagraph(std::string_view = {});
  void BreakLine(std::string_view = {});
  void EndParagraph(std::string_view = {}) { EndLine(Break::kParagraph); }
  void BeginLine(std::string_view = {}) { EndLine(Break::kLine); }
  void WritePendingBreak();
  void SetBase(std::string_view attributes);
  void BeginLink(std::string_view attributes) { linkTarget_ = ReadHref(attributes); }
  void EndLink(std::string_view);
  void WriteImageSource(std::string_view attributes);
  std::string FullAddress(std::string_view address) const;
  void BeginFont(std::string_view attributes);
  void EndFont(std::string_view) { savedFonts_.Pop(font_); }
  void BeginQuote(std::string_view);
  void EndQuote(std::string_view) { savedParas_.Pop(para_); }
  void BeginPreformatted(std::string_view);
  void EndPreformatted(std::string_view);
  void WriteBullet(std::string_view);
  void SkipStyles(std::string_view) { SkipElement("</STYLE"); }
  void SkipScript(std::string_view) { SkipElement("</SCRIPT"); }
  void SkipElement(std::string_view closingTag);
  void BeginRow(std::string_view);
  void BeginCell(std::string_view);

  ByteIStream& input_;
  const uint8_t charsetCode_;
  RtfTables& tables_;
  RtfBody& body_;

  uint8_t character_ = 0;  // read last; ReadHtmlChar needs it
  std::string waiting_;    // read already, but to be read again

  FontSpec font_{0, 10, 0}, writtenFont_ = font_;
  ParaSpec para_, writtenPara_;
  FormatStack<FontSpec> savedFonts_;
  FormatStack<ParaSpec> savedParas_;
  bool formatUnwritten_ = true;

  bool atParagraphStart_;  // no character since the last paragraph break
  Break pendingBreak_ = Break::kNone;
  bool atRowStart_ = false;  // no character since the start of a row of a table
  bool atLineStart_ = true;
  bool firstCharacter_ = true;  // none was written yet
  bool preformatted_ = false;
  bool pendingBlank_ = false;  // waits for the next character; a break swallows it

  std::string linkTarget_;
  std::string base_;  // the folder of the page's address
  bool understood_ = true;
  bool seeksWords_ = false;  // and stops behind the first one
  bool hasWords_ = false;
};

bool HtmlReader::Convert() {
  while (!(seeksWords_ && hasWords_) && NextChar(preformatted_)) {
    switch (character_) {
      case '\r':
        HandleLineEnd();
        break;
      case '<':
        BeginsTag() ? HandleTag(ReadTag()) : HandleText('<');
        break;
      case '&':
        HandleReference();
        break;
      default:
        HandleText(character_);
        TakePlainText();
    }
  }
  return understood_;
}

bool HtmlReader::NextChar(bool preformatted) {
  if (waiting_.empty()) return ReadHtmlChar(input_, character_, preformatted);
  character_ = waiting_[0];
  waiting_.erase(0, 1);
  return true;
}

void HtmlReader::HandleLineEnd() {
  if (preformatted_) {
    body_.PutControl("\\line \r\n");
  } else {
    AddBlank();
  }
}

// White space between two words reads as one blank. At the start of a line it is only the layout of the page.
void HtmlReader::AddBlank() { pendingBlank_ = !atParagraphStart_ && !atLineStart_; }

void HtmlReader::HandleText(uint8_t character) {
  if (character == ' ') {
    if (preformatted_) {
      body_.PutChar(' ');
    } else {
      AddBlank();
    }
    return;
  }
  hasWords_ |= character != kNoBreakSpace;
  WritePendingBreak();
  if (!atParagraphStart_ && firstCharacter_) {
    body_.PutControl("\r\n\\par \\pard");
    pendingBlank_ = false;
    atParagraphStart_ = true;
  }
  if (para_ != writtenPara_) WriteParaSpec();
  if (formatUnwritten_ || font_ != writtenFont_) WriteFontSpec();
  if (pendingBlank_) body_.PutChar(' ');
  body_.PutChar(character);
  pendingBlank_ = false;
  atParagraphStart_ = atLineStart_ = atRowStart_ = firstCharacter_ = false;
}

// Behind a letter, plain text goes to the document as it is: no format or break waits there. Only a blank at
// its end has to wait for what follows.
void HtmlReader::TakePlainText() {
  if (character_ == ' ' || !waiting_.empty()) return;
  std::string_view text = input_.TakePlainText();
  if (text.empty()) return;
  character_ = static_cast<uint8_t>(text.back());
  const bool endsWithBlank = character_ == ' ';
  if (endsWithBlank) text.remove_suffix(1);
  body_.PutPlainText(text);
  if (endsWithBlank) HandleText(' ');
}

void HtmlReader::WriteParaSpec() {
  if (!atParagraphStart_) {
    body_.PutControl("\r\n\\par ");
    pendingBlank_ = false;
  }
  if (para_.leftIndent != writtenPara_.leftIndent) body_.PutControl("\\li", para_.leftIndent);
  if (para_.rightIndent != writtenPara_.rightIndent) body_.PutControl("\\ri", para_.rightIndent);
  writtenPara_ = para_;
}

void HtmlReader::WriteFontSpec() {
  auto write = [this](std::string_view word, int wanted, int written, int factor) {
    if (formatUnwritten_ || wanted != written) body_.PutControl(word, wanted * factor);
  };
  write("\\cf", font_.colourIndex, writtenFont_.colourIndex, 1);
  write("\\fs", font_.pointSize, writtenFont_.pointSize, 2);
  write("\\f", font_.fontIndex, writtenFont_.fontIndex, 1);
  writtenFont_ = font_;
  formatUnwritten_ = false;
}

// An ampersand that begins no reference is text, and what follows it is read as if nothing had happened.
void HtmlReader::HandleReference() {
  std::string reference;
  char ending = '\0';
  while (reference.size() < kLongestReference && NextChar(false)) {
    const bool belongs =
        IsAsciiLetter(character_) || IsAsciiDigit(character_) || (character_ == '#' && reference.empty());
    if (!belongs) {
      ending = static_cast<char>(character_);
      break;
    }
    reference.push_back(static_cast<char>(character_));
  }
  // A number may do without the semicolon.
  const bool isComplete = ending == ';' || reference.starts_with('#');
  const auto text = TextOfReference(reference);
  if (isComplete && text) {
    if (ending != '\0' && ending != ';') waiting_.insert(0, 1, ending);
    for (uint8_t byte : *text) HandleText(byte);
    return;
  }
  const bool isCut = reference.size() == kLongestReference;
  if (isComplete || text || isCut) understood_ = false;  // it may well have been meant as a character
  if (ending != '\0') reference.push_back(ending);
  waiting_.insert(0, reference);
  HandleText('&');
}

// In Japanese text a letter beyond ASCII would be half of another one.
std::optional<std::string> HtmlReader::TextOfReference(std::string_view reference) const {
  auto text = HtmlReferenceText(reference);
  if (text && charsetCode_ == kCharsetIso2022Jp) text = AsciiLikeness(*text);
  return text;
}

// For the value of an attribute. In an address "&copy=3" is a parameter, so a reference needs its semicolon
// there.
std::string HtmlReader::ResolveReferences(std::string_view text) const {
  std::string resolved;
  while (!text.empty()) {
    const size_t end = text[0] == '&' ? text.substr(0, kLongestReference + 1).find(';') : text.npos;
    const auto character = end == text.npos ? std::nullopt : TextOfReference(text.substr(1, end - 1));
    resolved += character.value_or(std::string(1, text[0]));
    text.remove_prefix(character ? end + 1 : 1);
  }
  return resolved;
}

// Called behind a "<", which many pages write as a sign, as in "1 < 2" or "<3".
bool HtmlReader::BeginsTag() {
  if (!NextChar(preformatted_)) return false;
  waiting_.insert(0, 1, static_cast<char>(character_));
  return IsAsciiLetter(character_) || character_ == '/' || character_ == '!' || character_ == '?';
}

// At a closing bracket between quotes. Some pages forget the second quote: then the next tag begins before it
// comes, and the bracket ends the tag.
bool HtmlReader::TakeRestOfValue(uint8_t quote, std::string& tag) {
  std::string rest;
  while (rest.size() < kLongestTag && character_ != '<' && NextChar(false)) {
    rest.push_back(static_cast<char>(character_));
    if (character_ != quote) continue;
    std::erase(rest, '\r');
    tag.append(">").append(rest);
    return true;
  }
  waiting_.insert(0, rest);
  character_ = '>';
  return false;
}

// The text of a tag without its brackets. A line end inside it separates words like a blank, but drops out of
// quoted values. What is too long is cut, and the caller then has to keep the page.
std::string HtmlReader::ReadTag() {
  std::string tag;
  uint8_t quote = '\0';  // around the value that is being read
  while (NextChar(false)) {
    if (character_ == '>') {
      if (quote == '\0' || !TakeRestOfValue(quote, tag)) break;
      quote = '\0';
      continue;
    }
    if (tag == kCommentStart) {
      SkipPast("-->");
      return tag;
    }
    if (quote != '\0') {
      if (character_ == quote) quote = '\0';
    } else if (character_ == '"' || character_ == '\'') {
      const size_t last = tag.find_last_not_of(' ');
      if (last != tag.npos && tag[last] == '=') quote = character_;
    }
    if (character_ == '\r') {
      if (quote != '\0') continue;
      character_ = ' ';
    }
    if (tag.size() < kLongestTag) {
      tag.push_back(static_cast<char>(character_));
    } else {
      understood_ = false;
    }
  }
  return tag;
}

// When the end never comes, the rest of the page is skipped, and the caller is told to keep the page itself.
void HtmlReader::SkipPast(std::string_view end) {
  std::string last(1, static_cast<char>(character_));
  while (!EqualNoCase(last, end)) {
    if (!NextChar(false)) {
      understood_ = false;
      return;
    }
    if (last.size() == end.size()) last.erase(0, 1);
    last.push_back(static_cast<char>(character_));
  }
}

struct StyleTag {
  std::string_view name;
  std::string_view control;
};
constexpr StyleTag kStyleTags[] = {
    {"B", "\\b "},  {"STRONG", "\\b "}, {"/B", "\\b0 "},  {"/STRONG", "\\b0 "}, {"I", "\\i "},
    {"EM", "\\i "}, {"/I", "\\i0 "},    {"/EM", "\\i0 "}, {"U", "\\ul "},       {"/U", "\\ulnone "},
};
constexpr std::string_view kIgnoredTags[] = {"META", "HTML",  "/HTML", "BODY", "/BODY",
                                             "/BR",  "TITLE", "HEAD",  "/HEAD"};

// These tags aren't converted. They only keep the words before and behind them apart.
constexpr std::string_view kBlockTags[] = {
    "H1",     "H2",      "H3",       "H4",     "H5",     "H6",        "UL",      "OL",
    "LI",     "DL",      "DT",       "DD",     "HR",     "TABLE",     "CENTER",  "CAPTION",
    "FORM",   "ADDRESS", "FIELDSET", "LEGEND", "OPTION", "SECTION",   "ARTICLE", "ASIDE",
    "HEADER", "FOOTER",  "MAIN",     "NAV",    "FIGURE", "FIGCAPTION"};

// Whether a page shows something for the tag alone.
bool IsSeen(std::string_view tag) {
  constexpr std::string_view kSeenTags[] = {"IMG",    "HR",    "INPUT",  "BUTTON", "SELECT", "TEXTAREA",
                                            "OBJECT", "EMBED", "IFRAME", "VIDEO",  "SVG"};
  const bool isLink = MatchKeyword(tag, "A") && !ReadHref(tag.substr(1)).empty();
  return isLink || UpperCase(tag).find("BACKGROUND") != std::string::npos ||
         std::ranges::any_of(kSeenTags, [tag](std::string_view name) { return MatchKeyword(tag, name); });
}

const HtmlReader::TagHandler HtmlReader::kTagHandlers[] = {
    {"P", &HtmlReader::BreakParagraph},      {"/P", &HtmlReader::EndParagraph},
    {"BR", &HtmlReader::BreakLine},          {"DIV", &HtmlReader::BeginLine},
    {"/DIV", &HtmlReader::EndParagraph},     {"BASE", &HtmlReader::SetBase},
    {"A", &HtmlReader::BeginLink},           {"/A", &HtmlReader::EndLink},
    {"FONT", &HtmlReader::BeginFont},        {"/FONT", &HtmlReader::EndFont},
    {"BLOCKQUOTE", &HtmlReader::BeginQuote}, {"/BLOCKQUOTE", &HtmlReader::EndQuote},
    {"PRE", &HtmlReader::BeginPreformatted}, {"/PRE", &HtmlReader::EndPreformatted},
    {"IMG", &HtmlReader::WriteImageSource},  {"LI", &HtmlReader::WriteBullet},
    {"STYLE", &HtmlReader::SkipStyles},      {"SCRIPT", &HtmlReader::SkipScript},
    {"/TITLE", &HtmlReader::EndParagraph},   {"TR", &HtmlReader::BeginRow},
    {"TD", &HtmlReader::BeginCell},          {"TH", &HtmlReader::BeginCell},
};

void HtmlReader::HandleTag(std::string_view tag) {
  const bool isClosed = tag.ends_with('/');  // "<BR/>"
  if (isClosed) tag.remove_suffix(1);
  if (tag.starts_with('!')) return;  // comments and declarations
  if (seeksWords_) {
    hasWords_ = IsSeen(tag);
    if (MatchKeyword(tag, "TITLE") && !isClosed) return SkipElement("</TITLE");  // it isn't on the page
  }
  for (const StyleTag& style : kStyleTags) {
    if (MatchKeyword(tag, style.name)) return body_.PutControl(style.control);
  }
  for (const TagHandler& known : kTagHandlers) {
    if (MatchKeyword(tag, known.name)) return (this->*known.handle)(tag.substr(known.name.size()));
  }
  auto matches = [&](std::string_view name) { return MatchKeyword(tag, name); };
  if (std::any_of(std::begin(kIgnoredTags), std::end(kIgnoredTags), matches)) return;
  understood_ = false;
  if (tag.starts_with('/')) tag.remove_prefix(1);
  if (std::any_of(std::begin(kBlockTags), std::end(kBlockTags), matches)) EndParagraph();
}

void HtmlReader::BreakParagraph(std::string_view) {
  if (!atParagraphStart_) body_.PutControl("\r\n\\par ");
  pendingBlank_ = false;
  pendingBreak_ = Break::kNone;
  atParagraphStart_ = true;
}

void HtmlReader::BreakLine(std::string_view) {
  WritePendingBreak();
  body_.PutControl("\\line \r\n");
  atLineStart_ = true;
  pendingBlank_ = false;
}

void HtmlReader::EndLine(Break end) {
  if (!atParagraphStart_ && !atLineStart_) pendingBreak_ = end;
}

void HtmlReader::WritePendingBreak() {
  const Break pending = std::exchange(pendingBreak_, Break::kNone);
  if (pending == Break::kNone) return;
  const bool endsParagraph = pending == Break::kParagraph || para_ != writtenPara_;
  endsParagraph ? BreakParagraph() : BreakLine();
}

void HtmlReader::SetBase(std::string_view attributes) {
  base_ = ReadHref(attributes);
  size_t slash = base_.rfind('/');
  if (slash != std::string::npos) base_.resize(slash + 1);
}

void HtmlReader::EndLink(std::string_view) {
  if (linkTarget_.empty()) return;
  body_.PutString(" <" + FullAddress(linkTarget_) + ">");
  linkTarget_.clear();
}

void HtmlReader::WriteImageSource(std::string_view attributes) {
  understood_ = false;
  while (!attributes.empty()) {
    const std::string name = ReadAttributeName(attributes);
    const std::string value = ReadAttributeValue(attributes);
    if (!EqualNoCase(name, "SRC")) continue;
    for (uint8_t byte : "(" + FullAddress(value) + ")") HandleText(byte);
  }
}

// A relative address follows the page's base.
std::string HtmlReader::FullAddress(std::string_view address) const {
  std::string full = address.find(':') == std::string_view::npos ? base_ : "";
  if (address.starts_with('/')) address.remove_prefix(1);
  return full.append(ResolveReferences(address));
}

void HtmlReader::BeginFont(std::string_view attributes) {
  savedFonts_.Push(font_);
  ParseFontTag(attributes, charsetCode_, tables_, font_);
}

void HtmlReader::BeginQuote(std::string_view) {
  savedParas_.Push(para_);
  para_.leftIndent = std::min(para_.leftIndent + kQuoteIndent, kLargestIndent);
  para_.rightIndent = std::min(para_.rightIndent + kQuoteIndent, kLargestIndent);
}

void HtmlReader::BeginPreformatted(std::string_view) {
  BreakParagraph();
  preformatted_ = true;
}

void HtmlReader::EndPreformatted(std::string_view) {
  BreakParagraph();
  preformatted_ = false;
}

void HtmlReader::WriteBullet(std::string_view) {
  understood_ = false;
  BreakParagraph();
  // In Japanese text the byte of a bullet would be half of a letter.
  charsetCode_ == kCharsetIso2022Jp ? body_.PutString("* ") : body_.PutControl("\\bullet  ");
}

void HtmlReader::SkipElement(std::string_view closingTag) {
  understood_ = false;
  SkipPast(closingTag);
  ReadTag();
}

// Tables aren't converted. Their rows become lines, with blanks between the cells.
void HtmlReader::BeginRow(std::string_view) {
  understood_ = false;
  atRowStart_ = true;
  BeginLine();
}

void HtmlReader::BeginCell(std::string_view) {
  understood_ = false;
  if (atRowStart_) return;
  pendingBreak_ = Break::kNone;
  AddBlank();
}

}  // namespace

bool ConvertHtml(ByteIStream& input, uint8_t charsetCode, bool isFirstPart, RtfDocument& document) {
  return HtmlReader(input, charsetCode, isFirstPart, document).Convert();
}

bool HasHtmlWords(ByteIStream& input, uint8_t charsetCode) {
  RtfDocument document;
  return HtmlReader(input, charsetCode, true, document).HasWords();
}

}  // namespace lark
