#include "convert/coders/charset_registry.h"

#include <algorithm>
#include <array>

#include "convert/core/char_ports.h"

namespace lark {
namespace {

constexpr std::array<std::string_view, 30> kNames = {
    "",           "US-Ascii",    "iso-8859-1", "iso-8859-2", "iso-8859-3", "iso-8859-4",
    "iso-8859-5", "iso-8859-6",  "iso-8859-7", "iso-8859-8", "iso-8859-9", "iso-8859-10",
    "mac-ascii",  "iso-646.se",  "iso-646.dk", "iso-646.no", "iso-646.fi", "iso-646.pt",
    "iso-646.es", "iso-646.nl",  "iso-646.it", "iso-646.fr", "iso-646.de", "iso-646.ch",
    "iso-646.ca", "iso-2022-jp", "",           "",           "",           "jis-0208"};

constexpr std::string_view kSwedishAlias = "SEN_850200_B";
constexpr uint8_t kSwedish = 13;

bool EqualNoCase(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](char x, char y) { return ToUpperAscii(x) == ToUpperAscii(y); });
}

}  // namespace

uint8_t CharsetCodeFromName(std::string_view name) {
  if (name.empty()) return kCharsetUnknown;
  if (EqualNoCase(name, kSwedishAlias)) return kSwedish;
  auto found = std::find_if(kNames.begin(), kNames.end(),
                            [name](std::string_view known) { return EqualNoCase(known, name); });
  return found == kNames.end() ? kCharsetUnknown : static_cast<uint8_t>(found - kNames.begin());
}

std::string_view CharsetNameFromCode(uint8_t code) {
  return kNames[code < kNames.size() ? code : kCharsetUnknown];
}

}  // namespace lark
