/*
 * Checks the filters in both directions and the detection. Short literals cover the escapes and
 * odd bytes, and the output of Python's codecs covers the character table as a whole. ToJis and
 * ToShiftJis pass on a function that wraps a source in the filter, so the helper behind them makes
 * the filter itself.
 */
#include "convert/coders/japanese_text.h"

#include "convert/coders/tool_test_support.h"
#include "convert/core/filter_test_support.h"
#include "convert/core/memory_stream.h"

namespace lark {
namespace {

std::string ToJis(std::string_view shiftJis) {
  return RewindableFilterOutput(
      [](auto source) { return std::make_unique<MacToISO2022JP>(std::move(source)); }, shiftJis);
}

std::string ToShiftJis(std::string_view text, uint8_t charset = kCharsetIso2022Jp) {
  return RewindableFilterOutput(
      [=](auto source) { return std::make_unique<ISO2022JPToMac>(std::move(source), charset); }, text);
}

TEST(JapaneseText, SwitchesCharacterSetsOnlyWhereTheyChange) {
  EXPECT_EQ(ToJis("plain\r"), "plain\r");
  EXPECT_EQ(ToJis("\x93\xFA\x96\x7B\r\x95\x5C"), "\x1B$BF|K\\\x1B(B\r\x1B$BI=\x1B(B");
  EXPECT_EQ(ToJis("\xB1\x80\xFF"), "\x1B(I1\x1B(B");
}

TEST(JapaneseText, ReadsTheEscapesOfOtherSenders) {
  // The literal is split because \xA0a and \xB1b would each be read as one longer hex number.
  EXPECT_EQ(ToShiftJis("\x1B$@$\"\x1B(Ja\x1B(I1\x1B(Hb"),
            "\x82\xA0"
            "a\xB1"
            "b");
  EXPECT_EQ(ToShiftJis("\x1B$B$\"\rabc"), "\x82\xA0\rabc") << "a line end returns to ASCII";
  EXPECT_EQ(ToShiftJis("a\x1B[1m"), "a\x1B[1m");
  EXPECT_EQ(ToShiftJis("\xB0\xA1 \x8E\xB1", kCharsetEucJp), "\x88\x9F \xB1");
  EXPECT_EQ(ToShiftJis("\x88\x9F", kCharsetShiftJis), "\x88\x9F");
  EXPECT_EQ(ToShiftJis("abc", kCharsetLatin1), "");
}

TEST(JapaneseText, AgreesWithPythonsCodecs) {
  ToolFolder tools;
  // Encodes 84 rows of 94 cells, a line for each row. Cells that EUC or Shift-JIS lacks are
  // dropped first, so each codec gets the same characters.
  auto allCharacters = [&](const std::string& codec) {
    return tools.Run(
        "python3 -c \"\nimport sys\n"
        "for row in range(0x21, 0x75):\n"
        "    line = b''.join(bytes([row + 128, cell + 128]) for cell in range(0x21, 0x7f))\n"
        "    text = line.decode('euc_jp', 'ignore').encode('shift_jis', 'ignore').decode('shift_jis')\n"
        "    sys.stdout.buffer.write((text + chr(13)).encode('" +
            codec + "'))\n\"",
        "");
  };
  std::string shiftJis = allCharacters("shift_jis");
  // Without this, empty output on both sides would pass as agreement. The limit asks for over
  // 6,400 two-byte characters.
  ASSERT_GT(shiftJis.size(), 13000u);
  EXPECT_EQ(ToJis(shiftJis), allCharacters("iso2022_jp"));
  EXPECT_EQ(ToShiftJis(allCharacters("iso2022_jp")), shiftJis);
  EXPECT_EQ(ToShiftJis(allCharacters("euc_jp"), kCharsetEucJp), shiftJis);
}

TEST(JapaneseText, DetectsOnlyWhatTheLettersAskFor) {
  struct Case {
    std::string_view letters, text;
    int found;
  };
  // E0 A1 fits both EUC and Shift-JIS: with S alone it is settled at once, with ES the pair 88 9F
  // behind it has to decide.
  const Case cases[] = {
      {"J", "", 1},
      {"J", "abc\x1B(B", 1},
      {"J", "a\x1B$B$\"", 26},
      {"j", "\x1B$@$\"", 26},
      {"J", "\xE9\x1B$B", 0},
      {"", "abc", 0},
      {"ES", "\x88\x9F", 28},
      {"ES", "\xF0\xA1", 27},
      {"ES", "\xB0\xA1", 0},
      {"E", "\xB0\xA1", 27},
      {"S", "\xE0\xA1\xE0\xA1", 28},
      {"ES", "\xE0\xA1\x88\x9F", 28},
      {"J", "a\x1B$", 1},
      {"ES", "a\x88", 0},
  };
  for (const Case& c : cases) {
    ByteStreamOnMemory text(c.text);
    EXPECT_EQ(DetectJapaneseEncoding(text, c.letters), c.found) << c.letters << ' ' << c.text;
  }
  ByteStreamOnMemory text("\x1B$B");
  EXPECT_EQ(DetectJapaneseEncoding(text), 26) << "JIS is looked for as delivered";
}

}  // namespace
}  // namespace lark
