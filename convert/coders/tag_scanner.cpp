/*
 * Takes markup apart, from two kinds of source. The functions on a string_view cut what they read
 * from the front of `rest`, so calls in a row walk through a tag; ReadHref does this with names
 * and values in turn. The functions on a ByteIStream pull single bytes and put none back, so after
 * a failed match the caller goes on behind the bytes already read. ReadParamValue is meant to
 * follow ReadParamOpen, which consumes the opening tag.
 */
#include "convert/coders/tag_scanner.h"

#include <algorithm>
#include <charconv>
#include <limits>

namespace lark {
namespace {

constexpr size_t kLongestTag = 61;
constexpr size_t kLongestParam = 80;

bool ReadLiteral(ByteIStream& input, std::string_view upperCaseText) {
  uint8_t byte;
  // Stops at the first byte that differs, and that byte is consumed too. Only the input is raised
  // to upper case, so the wanted text must be given that way.
  return std::all_of(upperCaseText.begin(), upperCaseText.end(),
                     [&](uint8_t wanted) { return input.GetChar(byte) && ToUpperAscii(byte) == wanted; });
}

}  // namespace

bool MatchKeyword(std::string_view text, std::string_view keyword) {
  if (!EqualNoCase(text.substr(0, keyword.size()), keyword)) return false;
  // The match above means that `text` is at least as long as the keyword, so the index is in
  // range. "FONT SIZE=3" matches FONT, "FONTS" doesn't.
  return text.size() == keyword.size() || text[keyword.size()] == ' ' || text[keyword.size()] == '=';
}

std::optional<uint8_t> HexDigitValue(uint8_t digit) {
  if (IsAsciiDigit(digit)) return digit - '0';
  uint8_t letter = ToUpperAscii(digit);
  if (letter >= 'A' && letter <= 'F') return letter - 'A' + 10;
  return std::nullopt;
}

int ParseDecimal(std::string_view text) {
  // from_chars would accept a minus sign, so "-5" has to be turned away here. With a digit in
  // front, overflow is the only error left below.
  if (text.empty() || !IsAsciiDigit(text[0])) return 0;
  int value = 0;
  auto result = std::from_chars(text.data(), text.data() + text.size(), value);
  return result.ec == std::errc() ? value : std::numeric_limits<int>::max();
}

void SkipWhiteSpace(std::string_view& rest) {
  // When nothing but white space is left the search gives npos, which the minimum turns into the
  // whole length.
  rest.remove_prefix(std::min(rest.find_first_not_of(kWhiteSpace), rest.size()));
}

void SkipWord(std::string_view& rest) { TakeUntil(rest, kWhiteSpace); }

void SkipToValue(std::string_view& rest) {
  SkipWhiteSpace(rest);
  if (rest.starts_with('=')) rest.remove_prefix(1);
  SkipWhiteSpace(rest);
}

std::string_view TakeUntil(std::string_view& rest, std::string_view stops, size_t limit) {
  // The stop character itself stays in `rest`. Without one, the search gives npos and substr cuts
  // at the end of the text.
  std::string_view taken = rest.substr(0, std::min(rest.find_first_of(stops), limit));
  rest.remove_prefix(taken.size());
  return taken;
}

std::string ReadAttributeName(std::string_view& rest) {
  SkipWhiteSpace(rest);
  return std::string(TakeUntil(rest, "= "));
}

std::string ReadAttributeValue(std::string_view& rest) {
  std::string value;
  SkipWhiteSpace(rest);
  if (!rest.starts_with('=')) return value;
  SkipToValue(rest);
  if (rest.starts_with('\'')) {
    rest.remove_prefix(1);
    value = TakeUntil(rest, "'");
    if (!rest.empty()) rest.remove_prefix(1);
    return value;
  }
  bool quoted = false;
  // A double quote only switches the state, so a value may go on behind it: "a b"c gives a bc. An
  // unclosed quote takes the rest of the text.
  while (!rest.empty() && (quoted || rest[0] != ' ')) {
    if (rest[0] == '"') {
      quoted = !quoted;
    } else {
      value.push_back(rest[0]);
    }
    rest.remove_prefix(1);
  }
  return value;
}

std::string ReadHref(std::string_view attributes) {
  // Each round shortens the text: a name is empty only at its end or before an equals sign, which
  // ReadAttributeValue then takes.
  while (!attributes.empty()) {
    const std::string name = ReadAttributeName(attributes);
    const std::string value = ReadAttributeValue(attributes);
    if (EqualNoCase(name, "HREF")) return value.starts_with('#') ? "" : value;
  }
  return {};
}

bool ReadHtmlChar(ByteIStream& input, uint8_t& character, bool preformatted) {
  uint8_t next;
  while (input.GetChar(next)) {
    if (next == '\0' || next == '\n') continue;
    if (!preformatted && (next == '\t' || next == ' ')) {
      // The caller's last character decides, so a run of blanks is cut to one even across calls.
      if (character == ' ') continue;
      next = ' ';
    }
    character = next;
    return true;
  }
  return false;
}

bool ReadEnrichedChar(ByteIStream& input, uint8_t& character, uint8_t& previous) {
  uint8_t next;
  do {
    if (!input.GetChar(next)) return false;
  } while (next == '\n');
  // One CR gives a blank; "a\r\rb" gives a, blank, CR, b. `previous` keeps the byte as read,
  // because `character` no longer shows that the blank was a CR.
  character = next == '\r' && previous != '\r' ? ' ' : next;
  previous = next;
  return true;
}

std::optional<std::string> ReadTagText(ByteIStream& input, uint8_t first) {
  std::string tag;
  uint8_t byte = first;
  while (byte != '>') {
    if (byte != '\r' && byte != '\n' && byte != '\0') tag.push_back(static_cast<char>(byte));
    // The size is tested before the next byte is read, so 60 characters is the longest tag
    // returned, and the byte behind the 61st stays in the input.
    if (tag.size() == kLongestTag || !input.GetChar(byte)) return std::nullopt;
  }
  return tag;
}

bool ReadParamOpen(ByteIStream& input) {
  uint8_t byte;
  do {
    if (!input.GetChar(byte)) return false;
  } while (byte == '\r' || byte == '\n' || byte == '\t' || byte == ' ');
  return byte == '<' && ReadLiteral(input, "PARAM>");
}

std::optional<std::string> ReadParamValue(ByteIStream& input) {
  std::string value;
  uint8_t character, previous = 0;
  while (ReadEnrichedChar(input, character, previous)) {
    if (character == '<') {
      if (!ReadLiteral(input, "/PARAM>")) return std::nullopt;
      return value;
    }
    // ReadEnrichedChar has already made a blank of the first CR, so a line break inside a name
    // still parts its words. Further CRs are dropped.
    if (character == '\r' || (value.empty() && (character == ' ' || character == '\t'))) continue;
    if (value.size() == kLongestParam) return std::nullopt;
    value.push_back(static_cast<char>(character));
  }
  return std::nullopt;
}

}  // namespace lark
