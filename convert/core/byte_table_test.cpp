/*
 * Tests the computed tables at bytes that they change or leave alone, and the search for stored
 * tables with blocks registered here under a type of their own.
 */
#include "convert/core/byte_table.h"

#include <gtest/gtest.h>

#include "convert/core/errors.h"
#include "platform/resources.h"

namespace lark {
namespace {

constexpr std::array<uint8_t, 256> kShifted = [] {
  std::array<uint8_t, 256> images{};
  // Each byte maps to the next one, 255 to 0, so the table can't be mistaken for the identity.
  for (size_t i = 0; i < images.size(); ++i) images[i] = static_cast<uint8_t>(i + 1);
  return images;
}();
constexpr std::array<uint8_t, 3> kShort = {1, 2, 3};

// The names are in the form that the search produces: "iso-646.se" and "Apple" give ISO646SEAPPLE.
const ByteBlocks kTables{{"TSTC", "ISO646SEAPPLE", kShifted}, {"TSTC", "SHORTAPPLE", kShort}};

TEST(ByteTable, BuiltInTablesChangeOnlyTheirBytes) {
  EXPECT_EQ(ByteTable::ByteTableBuiltIn(BuiltInTable::kStripEightBit)[0xE9], 0);
  EXPECT_EQ(ByteTable::ByteTableBuiltIn(BuiltInTable::kStripEightBit)['A'], 'A');
  EXPECT_EQ(ByteTable::ByteTableBuiltIn(BuiltInTable::kBlankToUnderscore)[' '], '_');
  EXPECT_EQ(ByteTable::ByteTableBuiltIn(BuiltInTable::kUpperCase)[0xE9], 0xC9);
  EXPECT_EQ(ByteTable::ByteTableBuiltIn(BuiltInTable::kLowerCase)['Z'], 'z');
  EXPECT_EQ(ByteTable::ByteTableBuiltIn(BuiltInTable::kIdentity)[0x80], 0x80);
}

TEST(ByteTable, FindsStoredTablesByTheNamesOfCharsets) {
  constexpr FourCharCode kType = FourChars("TSTC");
  const ByteTable& table = ByteTable::ByteTableFromResource("iso-646.se", "Apple", kType);
  EXPECT_EQ(table['a'], 'b');
  // The same address shows that the second spelling found the cached table and did not load
  // another.
  EXPECT_EQ(&ByteTable::ByteTableFromResource("ISO-646.SE", "apple", kType), &table);

  // The first has no block at all, the second one of only three bytes; both must give the same
  // error.
  for (const char* missing : {"iso-8859-2", "short"}) {
    SCOPED_TRACE(missing);
    try {
      ByteTable::ByteTableFromResource(missing, "Apple", kType);
      FAIL() << "there is no such table";
    } catch (const mac_error& error) {
      EXPECT_EQ(error.number, -108);
    }
  }
}

}  // namespace
}  // namespace lark
