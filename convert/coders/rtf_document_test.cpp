/*
 * Checks that colour parsing accepts complete, known forms and gives nothing for others, and that
 * the font table numbers faces in order of first use. The font calls share one table, so the
 * number expected from a call depends on those before it.
 */
#include "convert/coders/rtf_document.h"

#include <gtest/gtest.h>

#include "convert/coders/charset_registry.h"

namespace lark {
namespace {

TEST(ParseColour, TakesNothingButColours) {
  struct Case {
    std::string_view text;
    std::optional<Colour> colour;
  };
  // Four-digit components shrink to a byte: 8000 becomes 128, as 80 does in the two-digit form.
  const Case cases[] = {
      {"#FF0080", Colour{255, 0, 128}},
      {"ffff,0000,8000", Colour{255, 0, 128}},
      {"Navy", Colour{0, 0, 128}},
      {"green", Colour{0, 128, 0}},
      {"LightGoldenrodYellow", std::nullopt},
      {"#FF00", std::nullopt},
      {"#GG0000", std::nullopt},
      {"ffff,0000", std::nullopt},
      {"", std::nullopt},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.text);
    EXPECT_EQ(ParseColour(c.text), c.colour);
  }
}

TEST(RtfTables, GiveEachFaceOneNumber) {
  RtfTables tables;
  EXPECT_EQ(tables.AddFont("Arial Black", kCharsetLatin1), 0);
  EXPECT_EQ(tables.AddFont("Arial", kCharsetLatin1), 1) << "not the face whose name begins like this";
  EXPECT_EQ(tables.AddFont("ARIAL", kCharsetLatin1), 1);
  EXPECT_EQ(tables.AddFont("Arial", kCharsetIso2022Jp), 2);
  EXPECT_EQ(tables.AddFont("Helvetica", kCharsetLatin1), 1) << "replaced by its Windows counterpart";

  // Number 3 follows 2 because "ARIAL" and "Helvetica" found entry 1 and added nothing.
  const std::string longName(40, 'n');
  EXPECT_EQ(tables.AddFont(longName, kCharsetLatin1), 3);
  EXPECT_EQ(tables.AddFont(longName, kCharsetLatin1), 3);
}

}  // namespace
}  // namespace lark
