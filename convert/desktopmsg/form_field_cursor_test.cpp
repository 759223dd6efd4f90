/*
 * Checks how a form becomes plain text on the grid of cells. The forms are built as blocks of
 * bytes and parsed by LKForm, so the expected texts also depend on its parsing and character
 * translation. Most checks read a whole form through a stream; the first one also fills in values
 * and reads the text twice.
 */
#include "convert/desktopmsg/form_field_cursor.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "convert/desktopmsg/message_test_support.h"

namespace lark {
namespace {

constexpr TestItem kSubjectField{.type = FormItem::kEditText, .top = 900, .bottom = 900};
// As the last edit text of a form this one is left out of the text, so its place never shows.
constexpr TestItem kBodyField{.type = FormItem::kEditText, .top = 900, .bottom = 900};

std::string TextOf(const std::string& block) {
  FormFieldCursor cursor{LKForm(block)};
  return FormFieldsStream(cursor).ReadToEnd();
}

constexpr TestItem Static(std::string_view text, int16_t top, int16_t left, int16_t bottom, int16_t right) {
  return {.type = FormItem::kStaticText,
          .text = text,
          .top = top,
          .left = left,
          .bottom = bottom,
          .right = right};
}

TEST(FormFieldCursor, ShowsAFilledInForm) {
  // The field at left 66 begins in column (66 + 3) / 6 + 1 = 12, which leaves three blanks behind
  // the eight characters of "Subject:". The top 129 lies 29 below the first row, and (29 + 10) /
  // 20 = 1 row further down.
  const LKForm form(FormBlock({Static("Subject:", 100, 0, 120, 60),
                               {FormItem::kEditText, "", false, 100, 66, 120, 186},
                               {FormItem::kCheckbox, "Urgent", false, 129, 0, 149, 90},
                               Static("No:", 129, 120, 149, 150),
                               {FormItem::kEditText, "n/a", false, 129, 156, 149, 216},
                               {FormItem::kEditText, "the body", true, 160, 0, 400, 480}}));
  FormFieldCursor cursor(form);
  cursor.SetEditValue(1, "Order 12");
  cursor.SetEditValue(2, "");  // keeps the default text
  // Edit text 3 is the body and there is no second checkbox, so neither value finds a record.
  cursor.SetEditValue(3, "the body isn't shown here");
  cursor.SetCheckboxValue(1, 1);
  cursor.SetCheckboxValue(2, 1);
  FormFieldsStream stream(cursor);
  const std::string text = "Subject:   Order 12\r[X]Urgent           No:   n/a\r";
  EXPECT_EQ(stream.ReadToEnd(), text);
  EXPECT_EQ(cursor.Next(), 0) << "the end stays the end";
  // Reset takes the cursor back to the start but keeps the values that were set.
  stream.Reset();
  EXPECT_EQ(stream.ReadToEnd(), text);
}

TEST(FormFieldCursor, NeedsMoreThanSubjectAndBody) {
  const TestItem label = Static("a", 0, 0, 20, 60);
  // The body doesn't count, so one text remains here and also in the next form; more than one is
  // needed. A label with a body passes because the only edit text counts as a field until there
  // are two.
  EXPECT_EQ(TextOf(FormBlock({kSubjectField, kBodyField})), "");
  EXPECT_EQ(TextOf(FormBlock({label})), "");
  EXPECT_EQ(TextOf(FormBlock({label, kBodyField})), "a\r");
}

TEST(FormFieldCursor, PlacesTextsInCells) {
  struct Case {
    const char* what;
    TestItem first;
    TestItem second;
    std::string_view text;
  };
  // The tops 8 and 9 lie on either side of the limit for the same row, 29 and 30 on either side of
  // the step from one row to two. The lefts 2 and 3 do the same for columns 1 and 2. In the pair
  // case, byte C9 becomes 83 in Macintosh text, which makes a Shift-JIS pair with 41.
  const Case cases[] = {
      {"hardly lower", Static("a", 0, 0, 20, 60), Static("b", 8, 60, 28, 120), "a         b\r"},
      {"next row", Static("a", 0, 0, 20, 60), Static("b", 9, 60, 29, 120), "a\r          b\r"},
      {"still the next row", Static("a", 0, 0, 20, 60), Static("b", 29, 0, 49, 60), "a\rb\r"},
      {"a row between", Static("a", 0, 0, 20, 60), Static("b", 30, 0, 50, 60), "a\r\rb\r"},
      {"column by half cells", Static("a", 0, 2, 20, 60), Static("b", 20, 3, 40, 60), "a\r b\r"},
      {"left of the form", Static("a", 0, -30, 20, 60), Static("b", 20, 0, 40, 60), "a\rb\r"},
      {"too small to show", Static("a", 0, 0, 8, 60), Static("b", 0, 0, 20, 1), "\r"},
      {"flows through its box", Static("ab\rcdef", 0, 0, 40, 12), Static("x", 0, 12, 20, 18), "abx\rcd\r"},
      {"tab and line feed", Static("a\tb\nc", 0, 0, 20, 60), Static("", 0, 0, 20, 60), "a b c\r"},
      {"a pair stays together", Static("a\xC9\x41z", 0, 0, 60, 12), Static("", 0, 0, 20, 60),
       "a\r\x83\x41\rz\r"},
      {"first in table order shows", Static("a", 0, 0, 20, 60), Static("bcd", 0, 0, 20, 60), "acd\r"},
      {"a field goes on", Static("abc", 0, 0, 20, 60), Static("xyz", 4, 6, 24, 66), "abcz\r"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    // The body field brings the count above one, so that the form isn't taken for empty.
    EXPECT_EQ(TextOf(FormBlock({c.first, c.second, kBodyField})), c.text);
  }
}

TEST(FormFieldCursor, ComesToAnEndWithWideAndHighForms) {
  // Extreme rectangles must neither overflow nor keep the cursor from its end. The second box has
  // a right side left of its left one, so it gets no cells. The third is (26767 + 4) / 6 = 4461
  // columns wide and holds its 250 characters in one row.
  const std::string text =
      TextOf(FormBlock({Static("a", -32768, 0, 32767, 32767), Static("b", 32767, 32767, 32767, -32768),
                        Static(std::string(250, 'c'), 32000, 6000, 32700, 32767), kBodyField}));
  EXPECT_EQ(std::ranges::count(text, 'c'), 250);
}

}  // namespace
}  // namespace lark
