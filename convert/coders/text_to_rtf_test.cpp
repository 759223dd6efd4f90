/*
 * Checks the RTF that TextToRtf makes from one or more parts, and the life of its work file. The
 * fixture supplies the converter and its output; tests that need other attributes, another input
 * stream or a second document put a new converter in place. Whole documents are compared once,
 * while other tests look at the body or the font table alone.
 */
#include "convert/coders/text_to_rtf.h"

#include <random>

#include "convert/coders/charset_registry.h"
#include "convert/coders/rtf_test_support.h"
#include "convert/core/filter_test_support.h"
#include "platform/files.h"

namespace lark {
namespace {

using TextToRtfTest = RtfTest;

TEST_F(TextToRtfTest, WritesPlainTextAsAWholeDocument) {
  // The backslash and the brace are escaped, the byte A9 becomes \'a9 and the CR becomes \par.
  EXPECT_TRUE(Convert(TextFormat::kPlain, "a\\{\xA9\rb"));
  converter->WriteDocument();
  EXPECT_EQ(output.text,
            "{\\rtf1\\ansi\\deff0 {\\fonttbl{\\f0 Arial;}}{\\colortbl\\red0\\green0\\blue0;}\\plain\\f0 "
            "\\cf0 \\fs24 \\f0 a\\\\\\{\\'a9\\par b}");
  EXPECT_EQ(output.flushedSize, output.text.size());
  EXPECT_FALSE(converter->IsStyled());
}

TEST_F(TextToRtfTest, PutsAllPartsIntoOneDocument) {
  Convert(TextFormat::kPlain, "one");
  Convert(TextFormat::kPlain, "two", kCharsetIso2022Jp);
  Convert(TextFormat::kEnriched, "three");
  Convert(TextFormat::kHtml, "four");
  EXPECT_TRUE(converter->IsStyled());
  // The same font name in another charset gets its own number, so "two" uses \f1, and "four" goes
  // back to \f0.
  EXPECT_EQ(Body(),
            "\\cf0 \\fs24 \\f0 one"
            "\\par \\pard\\cf0 \\fs24 \\f1 two"
            "\\par \\pard three"
            "\r\n\\par \\pard\\cf0 \\fs20 \\f0 four");
  EXPECT_NE(head.find("{\\f0 Arial;}{\\f1\\fcharset128 Arial;}"), std::string::npos) << head;
}

TEST_F(TextToRtfTest, KeepsLongTextsWhole) {
  std::string text(200'000, 'x');
  Convert(TextFormat::kPlain, text);
  EXPECT_EQ(Body(), "\\cf0 \\fs24 \\f0 " + text);
}

// Text can reach the converter in runs or byte by byte, depending on how the source cuts it. The
// body must be the same for each block size; with blocks of 1 and 7 bytes, pieces such as "&amp;",
// "<BR>" and "\r\n" get cut in two.
TEST_F(TextToRtfTest, PassesRunsOfTextAsTheirCharacters) {
  std::mt19937 random(1);
  VELLO_File noOutput;
  for (TextFormat format : {TextFormat::kPlain, TextFormat::kHtml}) {
    std::string text;
    for (int i = 0; i < 3000; ++i) {
      constexpr std::string_view kPieces[] = {"a",     "bc",     " ",     "  ", "\r\n", "\t", "<B>",  "<BR>",
                                              "<PRE>", "</PRE>", "&amp;", "&",  "\\",   "{",  "\xE9", "<P>"};
      text += kPieces[random() % std::size(kPieces)];
    }
    Convert(format, text);
    const std::string expected = Body();
    for (size_t blockSize : {1, 7, 4096}) {
      // The new converter writes to the same output, so the text of the last run has to go first.
      output.text.clear();
      BlockSource source(text, blockSize);
      VelloConvertorStream input(source, noOutput);
      converter = std::make_unique<TextToRtf>(output);
      converter->Convert(input, kCharsetLatin1, format);
      EXPECT_EQ(Body(), expected) << "in blocks of " << blockSize;
    }
    // The next format needs an empty output and an unused converter for its own expected text.
    output.text.clear();
    converter = std::make_unique<TextToRtf>(output);
  }
}

TEST_F(TextToRtfTest, WritesNothingWithoutText) {
  converter->WriteDocument();
  EXPECT_EQ(output.text, "");
}

TEST_F(TextToRtfTest, LeavesNoWorkFileBehind) {
  const std::string workFile = home.Path("Work\\Vello000.tmp");
  const std::string text(200'000, 'x');
  Convert(TextFormat::kPlain, text);
  // The file must be seen here first, or its absence later would prove nothing.
  EXPECT_TRUE(FileExists(workFile));
  // The file has to go in both cases: when the converter is destroyed without writing, and below
  // when the document is written while the converter lives on.
  converter.reset();
  EXPECT_FALSE(FileExists(workFile));

  converter = std::make_unique<TextToRtf>(output);
  Convert(TextFormat::kPlain, text);
  converter->WriteDocument();
  EXPECT_FALSE(FileExists(workFile));
}

TEST_F(TextToRtfTest, UsesTheFontOfTheAttributes) {
  TextAttributes attributes;
  // Another casing of the default is stored in the default's own spelling.
  attributes.SetFontName("ARIAL");
  EXPECT_EQ(attributes.GetFontName(), "Arial");
  // In the font table the letter E9 and the underscore, 5F, are both written as hex escapes.
  attributes.SetFontName("Caf\xE9_");
  converter = std::make_unique<TextToRtf>(output, attributes);
  Convert(TextFormat::kPlain, "x");
  converter->WriteDocument();
  EXPECT_NE(output.text.find("{\\f0 Caf\\'e9\\'5f;}"), std::string::npos) << output.text;
}

}  // namespace
}  // namespace lark
