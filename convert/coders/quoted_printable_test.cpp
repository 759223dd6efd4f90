/*
 * Checks both directions of quoted-printable in its body and header forms: first on fixed texts
 * with their exact output, then on random ones that have to survive a round trip, and finally
 * against Python's quopri and email.header. The random generators have fixed seeds, so a failure
 * comes back on the next run.
 */
#include "convert/coders/quoted_printable.h"

#include "convert/coders/tool_test_support.h"
#include "convert/core/filter_test_support.h"

namespace lark {
namespace {

std::string Encode(std::string_view text) {
  return RewindableFilterOutput([](auto source) { return std::make_unique<QPEncoder>(std::move(source)); },
                                text);
}

std::string EncodeWord(std::string_view text) {
  return RewindableFilterOutput(
      [](auto source) { return QPEncoder::QPEncoderForWord(std::move(source), "iso-8859-1"); }, text);
}

std::string Decode(std::string_view text, QuotedPrintable form = QuotedPrintable::kBody) {
  return RewindableFilterOutput(
      [=](auto source) { return std::make_unique<QPDecoder>(std::move(source), form); }, text);
}

std::string Repeated(std::string_view text, int count) {
  std::string repeated;
  for (int i = 0; i < count; ++i) repeated += text;
  return repeated;
}

TEST(QuotedPrintable, EncodesBodies) {
  struct Case {
    const char* what;
    std::string text, coded;
  };
  // A full line has 75 characters and the "=" of the soft break: 75 letters, or 25 escapes of
  // three. In the last text the break moves back behind the blank at column 73, so that "the"
  // stays whole. LF is escaped, since only CR ends a line here.
  const Case cases[] = {
      {"empty", "", ""},
      {"signs", "a=b \xE9\n\x7F\r", "a=3Db =E9=0A=7F\r"},
      {"blanks before a line end", "end \rtab\t\rlast ", "end=20\rtab=09\rlast=20"},
      {"no place for a break", std::string(100, 'a'), std::string(75, 'a') + "=\r" + std::string(25, 'a')},
      {"escapes stay whole", Repeated("\xE9", 30), Repeated("=E9", 25) + "=\r" + Repeated("=E9", 5)},
      {"words stay whole",
       "The quick brown fox jumps over the lazy dog, and then the dog jumps over the fox.\r",
       "The quick brown fox jumps over the lazy dog, and then the dog jumps over =\rthe fox.\r"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(Encode(c.text), c.coded);
  }
}

TEST(QuotedPrintable, EncodesHeaderWords) {
  EXPECT_EQ(EncodeWord("a b_c,d?e\tf"), "a_b=5Fc=2Cd=3Fe_f");
  EXPECT_EQ(EncodeWord("a \rb"), "a=20=0D=0Ab");
  EXPECT_EQ(EncodeWord("(a) \"b\" <c@d>"), "=28a=29_=22b=22_=3Cc=40d=3E")
      << "part of a name, not of an address";
  // The break between words has 19 characters for this charset, which leaves 75 + 1 - 19 = 57 for
  // the text, or 19 escapes.
  EXPECT_EQ(EncodeWord(Repeated("\xE9", 20)), Repeated("=E9", 19) + "?=\r =?iso-8859-1?Q?=E9");
  EXPECT_EQ(EncodeWord(Repeated("\xE9", 19)), Repeated("=E9", 19)) << "no empty word behind a full one";
  const std::string letters = Repeated("a", 55);
  // The escape would reach column 59, so the break goes back behind the full stop. The 55 letters
  // and the escape then fill 58 columns, one beyond the limit, and the next sign has to open
  // another word.
  EXPECT_EQ(EncodeWord("." + letters + "\xE9!"),
            ".?=\r =?iso-8859-1?Q?" + letters + "=E9?=\r =?iso-8859-1?Q?!")
      << "a sign doesn't stay on a line that is full";
}

TEST(QuotedPrintable, DecodesWhatItCan) {
  EXPECT_EQ(Decode("caf=E9=e9 a_b soft=\rbreak "), "caf\xE9\xE9 a_b softbreak ");
  EXPECT_EQ(Decode("soft=\r\nbreak\r\n=0D=\r\n"), "softbreak\r\n\r");
  EXPECT_EQ(Decode("a_b=5F", QuotedPrintable::kWord), "a b_");
  // The sign at the very end is dropped like a soft line break; the others stay because no two hex
  // digits follow them.
  EXPECT_EQ(Decode("a=b ==== =G1 =4G="), "a=b ==== =G1 =4G") << "signs that nobody escaped";
  EXPECT_EQ(Decode("x=4"), "x=4");
  EXPECT_EQ(Decode("soft= \t\rbreak= \r\na = b= "), "softbreaka = b") << "blanks that were added on the way";
}

TEST(QuotedPrintable, AnyTextComesBack) {
  std::mt19937 random(1);
  for (std::string_view letters : {"", "  \t\r=\xE9", "ab \r", "aaaaaaaaaaaaaaaaaaaa \r"}) {
    std::string text = RandomBytes(random, 5000, letters);
    std::string coded = Encode(text);
    EXPECT_EQ(Decode(coded), text);
    for (size_t start = 0, end; start < coded.size(); start = end + 1) {
      // The last line may have no CR, and then ends with the text.
      end = std::min(coded.find('\r', start), coded.size());
      EXPECT_LE(end - start, 78u);
    }
  }
}

TEST(QuotedPrintable, SpeaksWithPython) {
  std::mt19937 random(2);
  // There is no LF among the letters: the encoder would write it as =0A, and LfToCr would make a
  // CR of what Python decodes from that.
  std::string text = RandomBytes(random, 20000, "abcdefg  ,.=\t\r\xE9\xFC");
  ToolFolder tools;
  const std::string python = "python3 -c \"import sys, quopri; quopri.";
  const std::string ports = "(sys.stdin.buffer, sys.stdout.buffer";
  EXPECT_EQ(LfToCr(tools.Run(python + "decode" + ports + ")\"", CrToLf(Encode(text)))), text);
  EXPECT_EQ(Decode(LfToCr(tools.Run(python + "encode" + ports + ", quotetabs=False)\"", CrToLf(text)))),
            text);

  std::string subject = RandomBytes(random, 300, "abc _?=,\xE9\xFC");
  std::string header = "=?iso-8859-1?Q?" + EncodeWord(subject) + "?=";
  EXPECT_EQ(
      tools.Run("python3 -c \"import sys, email.header as h\n"
                "for text, charset in h.decode_header(sys.stdin.read()): sys.stdout.buffer.write(text)\"",
                CrToLf(header)),
      subject);
}

}  // namespace
}  // namespace lark
