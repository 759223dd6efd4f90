/*
 * Translates text byte by byte between the Macintosh character set and other charsets. The tables
 * for the national ISO 646 variants are built at compile time from short lists of differences, and
 * a charset code leads to its table by way of a name. ByteConverter then runs a stream through one
 * table; if that table leaves ASCII unchanged, the ASCII at the head of each block is copied
 * without a lookup.
 */
#include "convert/coders/byte_converter.h"

#include <initializer_list>
#include <string_view>
#include <utility>

#include "convert/coders/charset_registry.h"
#include "convert/core/find_byte.h"

namespace lark {
namespace {

constexpr std::array<uint8_t, 10> kNationalPositions = {0x5B, 0x5C, 0x5D, 0x5E, 0x5F,
                                                        0x60, 0x7B, 0x7C, 0x7D, 0x7E};

// The Macintosh characters at the national positions; 0 where the variant keeps the ASCII character.
using NationalSet = std::array<uint8_t, 10>;

struct Exception {
  uint8_t mac;
  uint8_t byte;
};

// Macintosh 0x80 to 0x9F are accented letters: these are the letters without their accents.
constexpr std::string_view kPlainLetters = "AACENOUaaaaaaceeeeiiiinooooouuuu";
constexpr uint8_t kMacSharpS = 0xA7;

// `exceptions` are the Macintosh characters that the stored tables send elsewhere than the rule would.
constexpr Iso646Tables MakeTables(const NationalSet& national,
                                  std::initializer_list<Exception> exceptions = {}) {
  // Entries that aren't set below stay 0. The steps run from the general to the special, and later
  // ones overwrite earlier ones, so their order matters.
  Iso646Tables tables{};
  for (uint8_t ascii = 0; ascii < 0x80; ++ascii) tables.toMac[ascii] = tables.fromMac[ascii] = ascii;
  for (size_t i = 0; i < kPlainLetters.size(); ++i) {
    tables.fromMac[0x80 + i] = static_cast<uint8_t>(kPlainLetters[i]);
  }
  tables.fromMac[kMacSharpS] = 'b';
  for (size_t i = 0; i < national.size(); ++i) {
    if (national[i] == 0) continue;
    tables.toMac[kNationalPositions[i]] = national[i];
    // With 0x80 at the first position, byte 0x5B is read as 0x80, and 0x80 is written as 0x5B
    // instead of its plain letter A.
    tables.fromMac[national[i]] = kNationalPositions[i];
  }
  // Changes the way out alone: the Swedish table reads 0x5E as 0x86 but writes 0x86 as U.
  for (const Exception& exception : exceptions) tables.fromMac[exception.mac] = exception.byte;
  return tables;
}

}  // namespace

// The extern declarations in the header give these tables external linkage, which constexpr alone
// would not.
constexpr Iso646Tables kIso646Swedish = MakeTables({0x80, 0x85, 0x81, 0x86, 0, 0x8E, 0x8A, 0x9A, 0x8C, 0x9F},
                                                   {{0x86, 'U'}, {0x8E, 'e'}, {0x9F, 'u'}});
constexpr Iso646Tables kIso646Danish = MakeTables({0xAE, 0xAF, 0x81, 0, 0, 0, 0xBE, 0xBF, 0x8C, 0});
constexpr Iso646Tables kIso646Portuguese =
    MakeTables({0xCC, 0x82, 0xCD, 0, 0, 0, 0x8B, 0x8D, 0x9B, 0}, {{0x9A, 0x7C}});
// An exception to 0 takes the way back from a character: 0x5B is read as 0xC1, but 0xC1 has no
// byte to go to.
constexpr Iso646Tables kIso646Spanish =
    MakeTables({0xC1, 0x84, 0xC0, 0, 0, 0, 0xA1, 0x96, 0x8D, 0},
               {{0x7C, 0x5C}, {0x84, 'N'}, {0xAB, 0x7E}, {0xAC, 0x7B}, {0xC0, 0}, {0xC1, 0}, {0xC4, 0x7C}});
constexpr Iso646Tables kIso646Dutch = MakeTables({0xD8, 0, 0, 0, 0, 0, 0xAC, 0xC4, 0, 0xAB}, {{0xAB, 0}});
constexpr Iso646Tables kIso646Italian = MakeTables({0xA1, 0x8D, 0x8E, 0, 0, 0, 0x88, 0x98, 0x8F, 0x93},
                                                   {{0x8E, 'e'}, {0x8F, 'e'}, {0x96, 0x5D}, {0x97, 0x7D}});
constexpr Iso646Tables kIso646French =
    MakeTables({0xA1, 0x8D, 0xA4, 0, 0, 0, 0x8E, 0x9D, 0x8F, 0xAC}, {{0x83, 0x40}});
constexpr Iso646Tables kIso646German = MakeTables({0x80, 0x85, 0x86, 0, 0, 0, 0x8A, 0x9A, 0x9F, 0xA7});
constexpr Iso646Tables kIso646Swiss =
    MakeTables({0x8E, 0x8D, 0x90, 0x94, 0x8F, 0x99, 0x8A, 0x9A, 0x9F, 0x9E}, {{0x99, 'o'}, {0xA7, 0}});
constexpr Iso646Tables kIso646Canadian =
    MakeTables({0x89, 0x8D, 0x90, 0x94, 0, 0x99, 0x8E, 0x9D, 0x8F, 0x9E}, {{0xA7, 0}});

namespace {

constexpr size_t kBlockSize = 4096;

}  // namespace

const ByteTable& ConversionTableToMac(uint8_t charsetCode) {
  // The set that the bytes are in comes first, the wanted one second.
  return ByteTable::ByteTableFromResource(CharsetNameFromCode(charsetCode), "Apple");
}

const ByteTable& ConversionTableFromMac(uint8_t charsetCode) {
  return ByteTable::ByteTableFromResource("Apple", CharsetNameFromCode(charsetCode));
}

ByteConverter::ByteConverter(std::unique_ptr<ByteStream> source, const ByteTable& table, Unmapped unmapped)
    : ByteFilter(std::move(source)), table_(table), unmapped_(unmapped) {
  // A single changed entry below 0x80 turns off the shortcut in Convert.
  for (uint8_t byte = 0; byte < 0x80; ++byte) keepsAscii_ &= table_[byte] == byte;
}

bool ByteConverter::Convert(OutputBlock& out) {
  std::string_view in = Source().TakeBlock(kBlockSize);
  if (keepsAscii_) {
    // A 0 ends the stretch too, as it may have to be dropped.
    const size_t ascii = FindByte(in, [](auto byte) { return (byte == 0) | (byte >= 0x80); });
    out.Append(in.substr(0, ascii));
    in.remove_prefix(ascii);
    // The whole block was ASCII, or it was empty because the source has ended; ascii is 0 just in
    // the second case.
    if (in.empty()) return ascii > 0;
  }
  // Each byte gives at most one, so room for the rest of the input is enough.
  char* to = out.Room(in.size());
  const bool drop = unmapped_ == Unmapped::kDrop;
  for (uint8_t byte : in) {
    *to = static_cast<char>(table_[byte]);
    // A dropped 0 has been written but isn't counted, so the next byte overwrites it.
    to += !(drop && *to == 0);
  }
  out.Advance(to);
  // True even if all bytes were dropped, since the source may go on.
  return !in.empty();
}

}  // namespace lark
