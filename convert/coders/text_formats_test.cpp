/*
 * Feeds random mixtures of markup to the converters and checks that they survive. Each round turns
 * two hostile parts and a known last one into RTF, which the plain text reader must follow to the
 * end. That RTF and a fresh hostile text then go through both RTF readers.
 */
#include <random>

#include "convert/coders/rtf_test_support.h"
#include "convert/coders/rtf_to_plain.h"
#include "convert/coders/styled_to_html.h"
#include "convert/core/memory_stream.h"

namespace lark {
namespace {

using TextFormatsTest = RtfTest;

// Pieces of all formats, whole and cut, in any order.
std::string HostileText(std::mt19937& random) {
  // The cut pieces matter as much as the whole ones: they leave groups, tags, entities and escapes
  // open for whatever comes next. The long numbers don't fit into 32 bits.
  static constexpr std::string_view kPieces[] = {"<",
                                                 ">",
                                                 "&",
                                                 "&#",
                                                 "&#8217;",
                                                 ";",
                                                 "\"",
                                                 "=",
                                                 " ",
                                                 "\r",
                                                 "\n",
                                                 "\t",
                                                 ",",
                                                 "#",
                                                 "+",
                                                 "-99999999999",
                                                 "<FONT ",
                                                 "COLOR=",
                                                 "SIZE=",
                                                 "FACE=",
                                                 "</FONT>",
                                                 "<IMG SRC=",
                                                 "<PRE>",
                                                 "<A HREF=",
                                                 "</A>",
                                                 "<BASE HREF=",
                                                 "<BLOCKQUOTE>",
                                                 "</BLOCKQUOTE>",
                                                 "<LI>",
                                                 "<!--",
                                                 "<color>",
                                                 "<param>",
                                                 "</param>",
                                                 "<fontfamily>",
                                                 "<bigger>",
                                                 "{",
                                                 "}",
                                                 "\\",
                                                 "\\'",
                                                 "\\'e",
                                                 "{\\fonttbl",
                                                 "{\\colortbl",
                                                 "\\f99999999999",
                                                 "\\red",
                                                 "\\fs",
                                                 "\\cf1",
                                                 "\\par",
                                                 "{\\info",
                                                 "{\\*",
                                                 "\\b ",
                                                 "text",
                                                 "99999999999"};
  // About half of the texts begin as RTF, so that the RTF readers get past their check of the
  // start. No closing brace is added.
  std::string text = random() % 2 ? "{\\rtf1" : "";
  for (size_t count = random() % 60; count > 0; --count) {
    // The four choices beyond the 52 pieces, one in 14, stand for a run of a random byte.
    size_t choice = random() % (std::size(kPieces) + 4);
    if (choice < std::size(kPieces)) {
      text += kPieces[choice];
    } else {
      // The product is 0 to 2 times 0 to 149, so a run has 1 to 299 bytes. The byte may have any
      // value, including zero.
      text.append(1 + random() % 3 * (random() % 150), static_cast<char>(random()));
    }
  }
  return text;
}

// What our own writers make of any text must be well-formed enough for our own readers.
TEST_F(TextFormatsTest, SurviveHostileText) {
  // The seed is fixed, so that a failure can be repeated.
  std::mt19937 random(1998);
  for (int round = 0; round < 1500; ++round) {
    output.text.clear();
    // A new converter for each round keeps the parts of earlier rounds out of its document.
    converter = std::make_unique<TextToRtf>(output);
    for (int part = 0; part < 2; ++part) {
      // The remainder of 3 covers the values 0 to 2 of TextFormat, and has to grow with them.
      Convert(static_cast<TextFormat>(random() % 3), HostileText(random),
              static_cast<uint8_t>(random() % 30));
    }
    // This part is never the first, so a paragraph end goes before it, which the reader returns as
    // the CR in front of "The end". If a hostile part left a group or a skipped destination open,
    // these words would be lost or changed.
    Convert(TextFormat::kPlain, "The end");
    converter->WriteDocument();

    RtfToPlainFilter plain(std::make_unique<ByteStreamOnMemory>(output.text));
    ASSERT_TRUE(plain.ReadToEnd().ends_with("\rThe end")) << output.text;

    // The list holds copies, so both texts stay as they are while the readers work.
    for (const std::string& rtf : {output.text, HostileText(random)}) {
      TextInput input(rtf);
      TextOutput html;
      // Neither the answer nor the HTML is checked, as a hostile text needn't be RTF at all. The
      // readers only have to come to an end without a crash.
      WriteStyledTextAsHtml(input, html, static_cast<uint8_t>(random() % 30));

      RtfToPlainFilter(std::make_unique<ByteStreamOnMemory>(rtf)).ReadToEnd();
    }
  }
}

}  // namespace
}  // namespace lark
