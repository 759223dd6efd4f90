/*
 * Pins down the packed form byte by byte: how runs join, what fits and what a failed call leaves
 * behind, then the conversions to and from Macintosh strings. Packed returns the raw bytes of a
 * CharsetString, and ToMac packs a single run and converts it. Tests that need a capacity other
 * than 256 put a CharsetText over a buffer of their own, which has to start with a 0 before the
 * first append.
 */
#include "convert/coders/charset_text.h"

#include <gtest/gtest.h>

#include <string>

#include "convert/core/errors.h"

namespace lark {
namespace {

using std::string_literals::operator""s;

// The closing 0 is included, so the expected values are std::string literals that end in \0.
std::string Packed(const CharsetString& text) { return std::string(text.Text().Packed()); }

Str255 ToMac(std::string_view text, uint8_t charsetCode) {
  CharsetString packed;
  packed.AssignText(text, charsetCode);
  return packed.Text().ToMacString();
}

TEST(CharsetText, JoinsNeighboursOfOneCharset) {
  CharsetString text;
  text.Text().AppendRun("abc", 1);
  text.Text().AppendRun("de", 1);
  text.Text().AppendRun("\xE9", 2);
  text.Text().AppendRun("lost", 0);
  // The literal is split because abcde would be read as further digits of \x05. Seven bytes, three
  // bytes and the closing 0 make 11.
  EXPECT_EQ(Packed(text),
            "\x01\x05"
            "abcde\x02\x01\xE9\0"s);
  EXPECT_EQ(text.Text().TotalSize(), 11u);
}

TEST(CharsetText, ARunHoldsAtMost255Bytes) {
  // 200 + 55 is just 255 and joins, 258 bytes in all; with 56 a second run begins, which makes
  // 261.
  for (size_t added : {55u, 56u}) {
    uint8_t buffer[600];
    CharsetText text(buffer, sizeof buffer);
    text.Clear();
    text.AppendRun(std::string(200, 'a'), 1);
    text.AppendRun(std::string(added, 'b'), 1);
    EXPECT_EQ(text.FirstRun().Text().size(), added == 55 ? 255u : 200u);
    EXPECT_EQ(text.TotalSize(), 3 + 200 + added + (added == 55 ? 0 : 2));
  }
}

TEST(CharsetText, WhatDoesNotFitLeavesAValidText) {
  CharsetString full;
  full.AssignText(std::string(253, 'a'), 1);
  EXPECT_EQ(full.Text().TotalSize(), 256u);
  EXPECT_EQ(full.Text().RoomFor(1), 0u);
  EXPECT_THROW(full.AssignText(std::string(254, 'a'), 1), mac_error);
  EXPECT_TRUE(full.Text().IsEmpty());
  EXPECT_THROW(full.AssignText("a", 128), mac_error) << "would read as the length of an inline name";

  CharsetString three;
  for (uint8_t code : {1, 2, 3}) three.Text().AppendRun("xy", code);
  uint8_t small[12];
  CharsetText target(small, sizeof small);
  target.Clear();
  // Two runs of 4 bytes and the closing 0 take 9 of the 12; the third would bring it to 13.
  EXPECT_THROW(target.Append(three.Text()), mac_error);
  EXPECT_EQ(target.Packed(), "\x01\x02xy\x02\x02xy\0"s);
  EXPECT_THROW(target.Assign(three.Text()), mac_error);
  EXPECT_EQ(target.TotalSize(), 9u);
}

TEST(CharsetText, RoomIsWhatAppendRunTakes) {
  for (size_t last : {1u, 100u, 250u}) {
    // In this order: a full buffer, 2 bytes spare, which only a join can use, 3 spare, enough for
    // a new run of one byte, and two with more room.
    for (size_t capacity : {last + 3, last + 5, last + 6, last + 200, last + 400}) {
      for (uint8_t code : {1, 2}) {
        std::string buffer(capacity, '\0');
        CharsetText text(buffer.data(), buffer.size());
        // The buffer is all 0 and so already an empty text; it needs no Clear.
        text.AppendRun(std::string(last, 'a'), 1);
        size_t room = text.RoomFor(code);
        std::string before = buffer;
        EXPECT_THROW(text.AppendRun(std::string(room + 1, 'b'), code), mac_error);
        EXPECT_EQ(buffer, before);
        // In another charset even an empty text needs two bytes of head, which a full buffer
        // lacks.
        if (room == 0) continue;
        EXPECT_NO_THROW(text.AppendRun(std::string(room, 'b'), code));
      }
    }
  }
}

TEST(CharsetText, AnInlineCharsetNameBecomesItsCode) {
  // 0xF6 is 246, and 256 - 246 gives the 10 bytes of the name. With code, length, one byte of text
  // and the closing 0 the whole takes 14.
  const std::string packed = "\xF6iso-8859-1\x01\xE9\0"s;
  ConstCharsetText text(packed);
  EXPECT_EQ(text.FirstRun().CharsetCode(), 2);
  EXPECT_EQ(text.TotalSize(), packed.size());
  CharsetString copy;
  copy.Text().Append(text);
  EXPECT_EQ(Packed(copy), "\x02\x01\xE9\0"s);
  EXPECT_EQ(text.ToMacString(), "\x8E");
}

TEST(CharsetText, ConvertsToTheMacintoshSetRunByRun) {
  EXPECT_EQ(ToMac("Caf\xE9", 2), "Caf\x8E");
  EXPECT_EQ(ToMac("Caf\xE9", 1), "Caf\x8E") << "text labelled us-ascii is read as Latin-1";
  EXPECT_EQ(ToMac("\x80\x81", 12), "\x80\x81");
  EXPECT_EQ(ToMac("\x1B$B$\"\x1B(B", 25), "\x82\xA0");

  CharsetString text;
  text.Text().AppendRun("Re: ", 1);
  text.Text().AppendRun("\xE9\xE9", 3);
  EXPECT_EQ(text.Text().ToMacString(), "Re: (?)") << "no table for iso-8859-2";
}

TEST(CharsetText, AMacintoshStringThatOverflowsIsNeverCut) {
  uint8_t buffer[600];
  CharsetText text(buffer, sizeof buffer);
  text.Clear();
  text.AppendRun(std::string(250, 'a'), 1);
  text.AppendRun("1234567890", 25);
  EXPECT_EQ(text.ToMacString(), std::string(250, 'a') + "(?)");
  // The 253 bytes so far and these 3 make 256, and a us-ascii run isn't replaced by the mark.
  text.AppendRun("123", 1);
  EXPECT_THROW(text.ToMacString(), vello_failure);
}

TEST(CharsetText, ConvertsFromTheMacintoshSet) {
  struct Case {
    const char* what;
    std::string mac;
    uint8_t asked;
    std::string packed;
  };
  const Case cases[] = {
      {"empty", "", 2, "\0"s},
      {"table", "Caf\x8E", 2, "\x02\x04"s + "Caf\xE9\0"s},
      {"plain ASCII needs no charset", "Cafe", 25, "\x01\x04"s + "Cafe\0"s},
      {"Japanese", "\x82\xA0", 25, "\x19\x08\x1B$B$\"\x1B(B\0"s},
      {"no table: the bytes stay", "a\x8E", 5, "\x05\x02"s + "a\x8E\0"s},
      {"a sign that the charset lacks is left out", "a\xA5", 22, "\x01\x01"s + "a\0"s},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    CharsetString text;
    text.FromMacString(Str255(c.mac), c.asked);
    EXPECT_EQ(Packed(text), c.packed);
  }

  CharsetString text;
  text.AssignText("old", 1);
  // 254 bytes fit a Str255 but not a run of at most 253. The old text is cleared before that
  // shows.
  EXPECT_THROW(text.FromMacString(Str255(std::string(254, 'a')), 2), mac_error);
  EXPECT_TRUE(text.Text().IsEmpty());
}

}  // namespace
}  // namespace lark
