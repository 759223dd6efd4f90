/*
 * Feeds enriched text to the converter of the shared fixture and compares the RTF body, the result
 * flag and, for colours, the head.
 */
#include "convert/coders/rtf_document.h"
#include "convert/coders/rtf_test_support.h"

namespace lark {
namespace {

using EnrichedToRtfTest = RtfTest;

TEST_F(EnrichedToRtfTest, ConvertsTagsAndLineEnds) {
  struct Case {
    std::string_view text;
    std::string_view body;
    bool understood = true;
  };
  // The reader gives up on this tag before the "y", so the rest comes out as text.
  const std::string longTag = "<" + std::string(61, 'x') + "y>z";
  const Case cases[] = {
      {"<bold>Hi</bold> <<x\r\n\r\ny", "\\b Hi\\b0  <x \\par \r\ny"},
      {"a\r\nb\r\n\r\n\r\nc", "a b \\par \r\n\\par \r\nc"},
      {"<bigger><bigger>a</bigger>", "\\fs28 \\fs32 a\\fs28 "},
      {"<smaller><smaller><smaller>a", "\\fs20 \\fs16 \\fs16 a"},
      {"<color><param>red</param>a</color>b", "\\cf1 a\\cf0 b"},
      {"<color><param>#12</param>a", "a"},
      {"<fontfamily><param> Courier </param>a", "\\f1 a"},
      {"<fontfamily>a", ""},
      {"<nofill>a<indent><param>left</param>b", "ab", false},
      {longTag, "y>z"},
      {"a<bold", "a"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.text);
    output.text.clear();
    // A new converter empties the font and colour tables; otherwise numbers such as \f1 and \cf1
    // would depend on the cases before.
    converter = std::make_unique<TextToRtf>(output);
    EXPECT_EQ(Convert(TextFormat::kEnriched, c.text), c.understood);
    EXPECT_EQ(Body(), c.body);
  }
}

TEST_F(EnrichedToRtfTest, KnowsItsOwnColours) {
  Convert(TextFormat::kEnriched, "<color><param>ffff,0000,8000</param>a<color><param>green</param>b");
  EXPECT_EQ(Body(), "\\cf1 a\\cf2 b");
  // Colour parts have 16 bits and keep their high byte: 8000 becomes 128. The table lists colours
  // in the order of their first use.
  EXPECT_NE(head.find("\\red255\\green0\\blue128;\\red0\\green255\\blue0;"), std::string::npos) << head;
}

}  // namespace
}  // namespace lark
