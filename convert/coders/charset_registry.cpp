/*
 * Translates between charset names and one-byte codes. A lookup by name tries kAliases first and
 * then kNames, where the index is the code. A lookup by code uses kNames alone, so an alias comes
 * back under the main name of its code, or under none.
 */
#include "convert/coders/charset_registry.h"

#include <algorithm>
#include <array>

#include "convert/core/char_ports.h"

namespace lark {
namespace {

// A name added or removed in the middle would renumber those behind it. The empty slots 26 to 28
// put jis-0208 on 29.
constexpr std::array<std::string_view, 30> kNames = {
    "",           "US-Ascii",    "iso-8859-1", "iso-8859-2", "iso-8859-3", "iso-8859-4",
    "iso-8859-5", "iso-8859-6",  "iso-8859-7", "iso-8859-8", "iso-8859-9", "iso-8859-10",
    "mac-ascii",  "iso-646.se",  "iso-646.dk", "iso-646.no", "iso-646.fi", "iso-646.pt",
    "iso-646.es", "iso-646.nl",  "iso-646.it", "iso-646.fr", "iso-646.de", "iso-646.ch",
    "iso-646.ca", "iso-2022-jp", "",           "",           "",           "jis-0208"};

struct Alias {
  std::string_view name;
  uint8_t code;
};
constexpr Alias kAliases[] = {
    {"SEN_850200_B", 13},
    {"utf-8", kCharsetUtf8},
    {"utf8", kCharsetUtf8},
    {"iso-8859-15", kCharsetLatin9},
    {"windows-1252", kCharsetLatin1},
    {"cp1252", kCharsetLatin1},
    {"windows-1250", kCharsetWindows1250},
    {"windows-1254", kCharsetLatin5},
    {"macintosh", kCharsetMacRoman},
    {"x-mac-roman", kCharsetMacRoman},
    {"latin1", kCharsetLatin1},
    {"latin-1", kCharsetLatin1},
    {"iso8859-1", kCharsetLatin1},
    {"ascii", kCharsetUsAscii},
    {"ansi_x3.4-1968", kCharsetUsAscii},
    {"unknown-8bit", kCharsetUsAscii},
    {"x-unknown", kCharsetUsAscii},
    {"shift_jis", kCharsetShiftJis},
    {"shift-jis", kCharsetShiftJis},
    {"x-sjis", kCharsetShiftJis},
};

}  // namespace

bool IsAscii(std::string_view text) {
  // The uint8_t parameter matters: in a signed char, bytes from 0x80 up are negative and would
  // pass. An empty text counts as ASCII.
  return std::all_of(text.begin(), text.end(), [](uint8_t byte) { return byte < 0x80; });
}

uint8_t CharsetCodeFromName(std::string_view name) {
  if (name.empty()) return kCharsetUnknown;
  for (const Alias& alias : kAliases) {
    if (EqualNoCase(name, alias.name)) return alias.code;
  }
  auto found = std::find_if(kNames.begin(), kNames.end(),
                            [name](std::string_view known) { return EqualNoCase(known, name); });
  return found == kNames.end() ? kCharsetUnknown : static_cast<uint8_t>(found - kNames.begin());
}

std::string_view CharsetNameFromCode(uint8_t code) {
  // Codes from 30 up lie past the array and get the empty name of slot 0.
  return kNames[code < kNames.size() ? code : kCharsetUnknown];
}

std::string_view CharsetNameForText(uint8_t code, std::string_view text) {
  // These bytes are control codes in iso-8859-1. The name windows-1252 leads back to the same code
  // 2 through its alias.
  const bool isFromWindows =
      std::any_of(text.begin(), text.end(), [](uint8_t byte) { return byte >= 0x80 && byte < 0xA0; });
  return code == kCharsetLatin1 && isFromWindows ? "windows-1252" : CharsetNameFromCode(code);
}

}  // namespace lark
