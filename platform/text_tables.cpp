/*
 * Converts text between Windows bytes (code page 1252), Mac bytes and UTF-8, and changes and
 * compares case on Windows bytes. The tables are worked out at compile time, the lower-case one
 * from the upper-case one and Mac-to-Windows from its opposite, so a change to one carries over to
 * the other. Windows bytes are the middle form: Mac text goes through them to UTF-8. A character
 * without a Windows byte becomes '?', so the way from UTF-8 can lose text.
 */
#include "platform/text_tables.h"

#include <algorithm>
#include <cstring>

#include "platform/settings.h"

namespace lark {
namespace {

constexpr size_t kHighHalf = 0x80;

constexpr uint8_t kHighWindowsToMac[] = {
    0xAD, 0xB0, 0xE2, 0xC4, 0xE3, 0xC9, 0xA0, 0xE0, 0xF6, 0xE4, 0xB7, 0xDC, 0xCE, 0xB3, 0xDA, 0xB6,  // 80
    0xC6, 0xD4, 0xD5, 0xD2, 0xD3, 0xA5, 0xD0, 0xD1, 0xF7, 0xAA, 0xFB, 0xDD, 0xCF, 0xFF, 0xBD, 0xD9,  // 90
    0xCA, 0xC1, 0xA2, 0xA3, 0xDB, 0xB4, 0xC3, 0xA4, 0xAC, 0xA9, 0xBB, 0xC7, 0xC2, 0xFD, 0xA8, 0xF8,  // A0
    0xA1, 0xB1, 0xC5, 0xBA, 0xAB, 0xB5, 0xA6, 0xE1, 0xFC, 0xF5, 0xBC, 0xC8, 0xB9, 0xB8, 0xB2, 0xC0,  // B0
    0xCB, 0xE7, 0xE5, 0xCC, 0x80, 0x81, 0xAE, 0x82, 0xE9, 0x83, 0xE6, 0xE8, 0xED, 0xEA, 0xEB, 0xEC,  // C0
    0xF0, 0x84, 0xF1, 0xEE, 0xEF, 0xCD, 0x85, 0xD7, 0xAF, 0xF4, 0xF2, 0xF3, 0x86, 0xF9, 0xDE, 0xA7,  // D0
    0x88, 0x87, 0x89, 0x8B, 0x8A, 0x8C, 0xBE, 0x8D, 0x8F, 0x8E, 0x90, 0x91, 0x93, 0x92, 0x94, 0x95,  // E0
    0xFA, 0x96, 0x98, 0x97, 0x99, 0x9B, 0x9A, 0xD6, 0xBF, 0x9D, 0x9C, 0x9E, 0x9F, 0xFE, 0xDF, 0xD8,  // F0
};
static_assert(sizeof(kHighWindowsToMac) == kHighHalf);

constexpr std::array<uint8_t, 256> WithAsciiHalf(const uint8_t (&highHalf)[kHighHalf]) {
  std::array<uint8_t, 256> table{};
  for (size_t i = 0; i < kHighHalf; i++) {
    table[i] = static_cast<uint8_t>(i);
    table[kHighHalf + i] = highHalf[i];
  }
  return table;
}

constexpr std::array<uint8_t, 256> Inverse(const std::array<uint8_t, 256>& table) {
  std::array<uint8_t, 256> inverse{};
  // Undoes `table` fully only when no value occurs twice in it: of two equal ones the later index
  // wins, and a value that is absent gives 0.
  for (size_t i = 0; i < table.size(); i++) inverse[table[i]] = static_cast<uint8_t>(i);
  return inverse;
}

// Characters of the bytes 0x80 to 0x9F; the others are their own number. The five unused bytes are controls.
constexpr uint16_t kWindowsCharacters[] = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178,
};
constexpr size_t kFirstSpecial = 0x80;
constexpr size_t kFirstPlain = kFirstSpecial + std::size(kWindowsCharacters);

uint32_t CharacterOfByte(uint8_t byte) {
  return byte >= kFirstSpecial && byte < kFirstPlain ? kWindowsCharacters[byte - kFirstSpecial] : byte;
}

uint8_t ByteOfCharacter(uint32_t character) {
  if (character < kFirstSpecial || (character >= kFirstPlain && character <= 0xFF)) {
    return static_cast<uint8_t>(character);
  }
  // The rest is searched for: 0x20AC stands first and gives 0x80, 0x2122 at index 25 gives 0x99.
  // Of 0x80 to 0x9F, only the five controls in the table are found.
  auto found = std::find(std::begin(kWindowsCharacters), std::end(kWindowsCharacters), character);
  if (found == std::end(kWindowsCharacters)) return '?';
  return static_cast<uint8_t>(kFirstSpecial + (found - std::begin(kWindowsCharacters)));
}

// Takes one character off the front of `utf8`. A byte that starts no valid character counts as one, unknown.
uint32_t TakeCharacter(std::string_view& utf8) {
  constexpr uint32_t kUnknown = 0xFFFD;
  // `mask` picks the bits that mark the form, `lead` is their value, and `least` is the smallest
  // character that needs so many bytes. It turns away spellings that are too long: C0 80 gives 0,
  // below 0x80, and so counts as unknown.
  struct Form {
    uint8_t mask, lead;
    size_t length;
    uint32_t least;
  };
  constexpr Form kForms[] = {{0xE0, 0xC0, 2, 0x80}, {0xF0, 0xE0, 3, 0x800}, {0xF8, 0xF0, 4, 0x10000}};

  auto first = static_cast<uint8_t>(utf8[0]);
  auto form = std::find_if(std::begin(kForms), std::end(kForms),
                           [first](const Form& f) { return (first & f.mask) == f.lead; });
  uint32_t character = first;
  // Stays 1 unless the whole form is valid, so after a bad byte the next one is tried as a start,
  // and each call makes progress. `utf8` must not be empty.
  size_t length = 1;
  if (first >= 0x80) {
    character = kUnknown;
    if (form != std::end(kForms) && utf8.size() >= form->length) {
      // The bits outside the mask begin the number: for C3 A9 that is 3, and 3 << 6 | 0x29 is
      // 0xE9.
      uint32_t value = first & static_cast<uint8_t>(~form->mask);
      bool valid = true;
      for (size_t i = 1; i < form->length; i++) {
        valid = valid && (utf8[i] & 0xC0) == 0x80;
        value = value << 6 | (utf8[i] & 0x3F);
      }
      if (valid && value >= form->least) {
        character = value;
        length = form->length;
      }
    }
  }
  utf8.remove_prefix(length);
  return character;
}

// Their capitals are 0x20 lower, as 0xC9 is for 0xE9. 0xF7 is the division sign, and the capital
// of 0xFF lies elsewhere.
constexpr bool IsPairedSmallLetter(size_t byte) { return byte >= 0xE0 && byte <= 0xFE && byte != 0xF7; }

constexpr std::array<uint8_t, 256> MakeUpperTable() {
  std::array<uint8_t, 256> table{};
  for (size_t i = 0; i < table.size(); i++) {
    bool small = (i >= 'a' && i <= 'z') || IsPairedSmallLetter(i);
    table[i] = static_cast<uint8_t>(small ? i - 0x20 : i);
  }
  // These four don't follow the distance of 0x20: 0x9A - 0x20 would be 'z'.
  table[0x9A] = 0x8A;
  table[0x9C] = 0x8C;
  table[0x9E] = 0x8E;
  table[0xFF] = 0x9F;
  return table;
}

constexpr std::array<uint8_t, 256> MakeLowerTable(const std::array<uint8_t, 256>& upper) {
  std::array<uint8_t, 256> table{};
  for (size_t i = 0; i < table.size(); i++) table[i] = static_cast<uint8_t>(i);
  for (size_t i = 0; i < table.size(); i++) {
    // Turns the pairs round: 'a' has the capital 'A', so 'A' gets 'a'. Bytes that are their own
    // capital change nothing, so signs and digits keep the value set above.
    if (upper[i] != i) table[upper[i]] = static_cast<uint8_t>(i);
  }
  return table;
}

constexpr std::array<uint8_t, 256> kUpper = MakeUpperTable();
constexpr std::array<uint8_t, 256> kLower = MakeLowerTable(kUpper);

// Capital letters without their accents, for 0xC0 to 0xDF.
constexpr char kPlainCapitals[] =
    "AAAAAA\xC6"
    "CEEEEIIII\xD0NOOOOO\xD7\xD8UUUUY\xDE\xDF";
// 32 letters and the closing zero. The literal is split after \xC6 because the C and E that follow
// would be read as further hex digits.
static_assert(sizeof(kPlainCapitals) == 0x20 + 1);

// 0xE9 becomes 0xC9, and entry 9 of the list is 'E'. The capitals 0x8A, 0x8E and 0x9F lie outside
// the list, so they are named one by one; 0x8C stays itself.
uint8_t WithoutCaseAndAccent(uint8_t letter) {
  uint8_t capital = kUpper[letter];
  switch (capital) {
    case 0x8A:
      return 'S';
    case 0x8E:
      return 'Z';
    case 0x9F:
      return 'Y';
    default:
      return capital >= 0xC0 && capital <= 0xDF ? static_cast<uint8_t>(kPlainCapitals[capital - 0xC0])
                                                : capital;
  }
}

}  // namespace

constexpr std::array<uint8_t, 256> kWindowsToMacTable = WithAsciiHalf(kHighWindowsToMac);
// constinit has the table filled before any code runs, so constructors of other globals may use
// it. The inverse needs a constexpr source, hence the separate kWindowsToMacTable.
constinit const std::array<uint8_t, 256> kWindowsToMac = kWindowsToMacTable;
constinit const std::array<uint8_t, 256> kMacToWindows = Inverse(kWindowsToMacTable);

// Expects a number up to 0x10FFFF. 0xE9 gives C3 A9, and 0x20AC gives E2 82 AC.
std::string Utf8Character(uint32_t number) {
  auto trail = [number](int shift) { return static_cast<char>(0x80 | (number >> shift & 0x3F)); };
  if (number < 0x80) return {static_cast<char>(number)};
  if (number < 0x800) return {static_cast<char>(0xC0 | number >> 6), trail(0)};
  if (number < 0x10000) return {static_cast<char>(0xE0 | number >> 12), trail(6), trail(0)};
  return {static_cast<char>(0xF0 | number >> 18), trail(12), trail(6), trail(0)};
}

std::string WindowsToUtf8(std::string_view text) {
  const bool isAscii = std::all_of(text.begin(), text.end(), [](uint8_t byte) { return byte < 0x80; });
  if (isAscii) return std::string(text);
  std::string utf8;
  utf8.reserve(text.size());
  for (uint8_t byte : text) {
    if (byte < 0x80) {
      utf8 += static_cast<char>(byte);
    } else {
      utf8 += Utf8Character(CharacterOfByte(byte));
    }
  }
  return utf8;
}

std::string MacToWindows(std::string_view text) {
  std::string windows(text);
  for (char& c : windows) c = static_cast<char>(kMacToWindows[static_cast<uint8_t>(c)]);
  return windows;
}

std::string MacToUtf8(std::string_view text) { return WindowsToUtf8(MacToWindows(text)); }

std::string Utf8ToWindows(std::string_view utf8) {
  std::string text;
  text.reserve(utf8.size());
  while (!utf8.empty()) text += static_cast<char>(ByteOfCharacter(TakeCharacter(utf8)));
  return text;
}

uint8_t ToUpper(uint8_t letter) { return kUpper[letter]; }

uint8_t ToLower(uint8_t letter) { return kLower[letter]; }

std::string UpperCase(std::string_view text) {
  std::string upper(text);
  CharUpperBuff(upper.data(), upper.size());
  return upper;
}

std::string LowerCase(std::string_view text) {
  std::string lower(text);
  CharLowerBuff(lower.data(), lower.size());
  return lower;
}

void CharUpperBuff(char* text, size_t length) {
  std::transform(text, text + length, text, [](char c) { return kUpper[static_cast<uint8_t>(c)]; });
}

void CharLowerBuff(char* text, size_t length) {
  std::transform(text, text + length, text, [](char c) { return kLower[static_cast<uint8_t>(c)]; });
}

int CompareText(std::string_view a, std::string_view b) {
  // memcmp compares bytes as unsigned, so 0xE9 comes after 'z'. With equal beginnings the shorter
  // text is less: "ab" against "abc" gives -1.
  int order = std::memcmp(a.data(), b.data(), std::min(a.size(), b.size()));
  if (order != 0) return order;
  return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

bool StringEqualsNoCase(std::string_view a, std::string_view b) {
  // With both ends given, texts of different length are unequal and neither is read past its end.
  // 0xE9 equals 'E' here.
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](char x, char y) {
    return WithoutCaseAndAccent(static_cast<uint8_t>(x)) == WithoutCaseAndAccent(static_cast<uint8_t>(y));
  });
}

int AnsiCodePage() {
  constexpr int kJapanese = 932;
  for (const char* section : {"boot.description", "boot_description"}) {
    // Either spelling of the section will do. Any setting other than 932, and a missing one, which
    // reads as 437, ends in 1252.
    if (GetPrivateProfileInt(section, "codepage", 437, "SYSTEM.INI") == kJapanese) return kJapanese;
  }
  return 1252;
}

}  // namespace lark
