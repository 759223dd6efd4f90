/*
 * Checks the parsing of form blocks: that items are found across others of different lengths, that
 * a damaged block ends the list early without being changed, and that a stream is read only up to
 * the limit.
 */
#include "convert/desktopmsg/lk_form.h"

#include <gtest/gtest.h>

#include "convert/core/memory_stream.h"
#include "convert/desktopmsg/message_test_support.h"

namespace lark {
namespace {

// The layouts cover types 1 to 7.
constexpr uint16_t kUnknownType = 9;

TEST(LKForm, FindsItemsWhateverLiesBetweenThem) {
  // The texts have odd and even lengths, so a wrong fill byte would shift all that follows: "even"
  // makes 19 + 4 = 23 bytes and needs one, "odd" makes 13 + 3 = 16 and doesn't.
  const LKForm form(FormBlock({{.type = FormItem::kStaticText, .text = "even"},
                               {.type = FormItem::kEditText, .text = "a"},
                               {.type = FormItem::kCheckbox, .text = "odd"},
                               {.type = FormItem::kPictureTile},
                               {.type = FormItem::kEditText, .hasScrollBar = true},
                               {.type = FormItem::kShape},
                               {.type = FormItem::kTwoByteRecord},
                               {.type = FormItem::kLine},
                               {.type = FormItem::kCheckbox, .text = "last", .top = -5},
                               {.type = kUnknownType},
                               {.type = FormItem::kCheckbox, .text = "nobody knows where this begins"}}));
  EXPECT_EQ(form.CountItems(FormItem::kEditText), 2);
  EXPECT_EQ(form.CountItems(FormItem::kCheckbox), 2);
  EXPECT_EQ(form.CountItems(kUnknownType), 1);
  EXPECT_EQ(form.FindItem(1, FormItem::kEditText)->text, "a");
  EXPECT_TRUE(form.FindItem(2, FormItem::kEditText)->hasScrollBar);
  EXPECT_EQ(form.FindItem(2, FormItem::kCheckbox)->text, "last");
  EXPECT_EQ(form.FindItem(2, FormItem::kCheckbox)->top, -5);
  // The third checkbox lies behind the unknown item, where the search has stopped.
  EXPECT_EQ(form.FindItem(3, FormItem::kCheckbox), nullptr);
}

TEST(LKForm, EndsWhereItsBlockEnds) {
  const std::string whole = FormBlock(
      {{.type = FormItem::kStaticText, .text = "first"}, {.type = FormItem::kEditText, .text = "second"}});
  std::string longText = whole;
  // The head takes 10 bytes and the length stands 18 into the item. It now claims 255 characters,
  // more than the block has.
  longText[28] = '\xFF';  // the length of the first text
  std::string highCount = whole;
  // This is the high byte of the count, so the form now claims at least 256 items.
  highCount[8] = '\x01';
  struct Case {
    const char* what;
    std::string block;
    size_t items;
  };
  // The second item makes 21 + 6 = 27 bytes, an odd size. Cutting two bytes therefore reaches its
  // text even if a fill byte follows.
  const Case cases[] = {
      {"whole", whole, 2},
      {"count too high", highCount, 2},
      {"second item cut", whole.substr(0, whole.size() - 2), 1},
      {"text past the end", longText, 0},
      {"head alone", whole.substr(0, 10), 0},
      {"head cut", whole.substr(0, 9), 0},
      {"empty", "", 0},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(LKForm(c.block).Items().size(), c.items);
    EXPECT_EQ(LKForm(c.block).Block(), c.block);
  }
}

TEST(LKForm, TakesNoMoreOfAStreamThanAMessageCanHold) {
  const std::string bytes(40000, '\0');
  ByteStreamOnMemory stream(bytes);
  // The zeros give a count of 0, so only the size of the block matters here.
  EXPECT_EQ(LKForm::LKFormFromStream(stream).Block().size(), 32767u);
}

}  // namespace
}  // namespace lark
