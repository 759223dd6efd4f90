/*
 * Checks the strip by its pixels: the fixture grabs it as an image and compares this with an
 * earlier grab or with a second strip that shows a single item. The tests call Advance themselves,
 * and the fixture's pace of one step an hour keeps the timer out of it. The step of one pixel
 * matters, since StepsUntil could miss an item with larger ones.
 */
#include "ticker/lk_scroll.h"

#include <gtest/gtest.h>

#include "platform/desktop/desktop_test_support.h"

namespace lark {
namespace {

using std::chrono::milliseconds;

class LkScrollTest : public testing::Test {
 protected:
  LkScrollTest() {
    strip_.resize(400, 24);
    strip_.SetPace(1, milliseconds(3600000));
  }

  QImage Picture() { return strip_.grab().toImage(); }

  // Takes in the picture's cell, the gap and 42 pixels of the text, by which the items are told
  // apart.
  static constexpr int kBeginning = 60;

  // What a strip begins with that shows only this item.
  static QImage BeginningOf(const LtViewItem& item) {
    LkScroll strip(nullptr);
    strip.resize(400, 24);
    strip.SetItems({item});
    return strip.grab().toImage().copy(0, 0, kBeginning, 24);
  }

  // Answers after how many steps the item comes in from the right.
  int StepsUntil(const LtViewItem& item) {
    const QImage beginning = BeginningOf(item);
    int steps = 0;
    // Looks at columns 340 to 399. The result is 0 if the item stands there already and 2000 if it
    // didn't come, which is beyond the limits in the tests.
    while (Picture().copy(400 - kBeginning, 0, kBeginning, 24) != beginning && ++steps < 2000) {
      strip_.Advance();
    }
    return steps;
  }

  static LtViewList Mail() {
    return {{ItemKind::kSeparator, ""},
            LtViewItem(MailEntry{"Lunch?", "Ann Lee", 3, false}),
            LtViewItem(MailEntry{"Your order", "The shop", 1, true})};
  }

  // Stands before strip_ because a widget can't be made without an application.
  QApplication& application_ = OffscreenApplication();
  LkScroll strip_{nullptr};
};

TEST_F(LkScrollTest, TheBeltMovesPixelByPixelAndBeginsAgain) {
  strip_.SetItems(Mail());
  const QImage first = Picture();
  QImage before = first;
  int steps = 0;
  do {
    strip_.Advance();
    const QImage now = Picture();
    // Columns 0 to 398 must show what 1 to 399 showed before; the last column is new.
    ASSERT_EQ(now.copy(0, 0, 399, 24), before.copy(1, 0, 399, 24)) << "after step " << steps;
    before = now;
    ASSERT_LT(++steps, 2000);
  } while (before != first);
  // A blank strip would pass the comparison above and end the loop after one step.
  EXPECT_GT(steps, 100) << "one round";
}

TEST_F(LkScrollTest, GoesOnWhenNothingIsNew) {
  strip_.SetItems(Mail());
  const QImage start = Picture();
  strip_.Advance();
  strip_.SetItems(Mail());
  EXPECT_NE(Picture(), start);
}

TEST_F(LkScrollTest, NewMailComesInBehindWhatIsInView) {
  LtViewList items = Mail();
  // An item is at least 16 pixels wide, so a round takes more than 1600 steps. New mail that had
  // to wait for its turn would miss the limit of 400 below.
  for (int i = 0; i < 100; ++i) items.emplace_back(MailEntry{std::to_string(i), "Ann Lee", 3, false});
  EXPECT_TRUE(strip_.SetItems(items));
  for (int i = 0; i < 30; ++i) strip_.Advance();
  const QImage before = Picture();
  const LtViewItem first(MailEntry{"Now!", "Bob Ray", 3, false});
  const LtViewItem second(MailEntry{"Where are you?", "Cy Fox", 3, false});
  for (const LtViewItem& newMail : {first, second}) {
    items.push_back(newMail);
    EXPECT_TRUE(strip_.SetItems(items));
    EXPECT_EQ(Picture(), before) << "what is being read stays where it is";
  }
  EXPECT_LT(StepsUntil(first), 400);
  EXPECT_LT(StepsUntil(second), 400);
  EXPECT_LT(StepsUntil(items[5]), 400) << "the others go on";
}

TEST_F(LkScrollTest, MailThatWasReadOrDeletedIsNotNew) {
  LtViewList items = Mail();
  items.emplace_back(MailEntry{"Minutes", "Bob Ray", 3, false});
  strip_.SetItems(items);
  // The separator, 16 wide, is gone by then and the first mail begins at -14. Its envelope's cell
  // ends at 2, so columns 20 to 59 don't change when it is read.
  for (int i = 0; i < 30; ++i) strip_.Advance();
  const auto inView = [this] { return Picture().copy(20, 0, 40, 24); };  // without the first envelope
  const QImage before = inView();
  items[1].isRead = true;
  items.pop_back();
  EXPECT_FALSE(strip_.SetItems(items));
  EXPECT_EQ(inView(), before) << "the belt goes on";

  // This was the front of the belt, so the mail behind it moves to the left edge.
  items.erase(items.begin() + 1);
  EXPECT_FALSE(strip_.SetItems(items));
  EXPECT_EQ(Picture().copy(0, 0, kBeginning, 24), BeginningOf(items[1])) << "what is gone leaves at once";
}

TEST_F(LkScrollTest, TheSeparatorCanBeSeen) {
  strip_.SetItems({{ItemKind::kSeparator, ""}});
  const QImage picture = Picture();
  EXPECT_GT(std::abs(qGray(picture.pixel(0, 12)) - qGray(picture.pixel(8, 12))), 60);
}

TEST_F(LkScrollTest, OneLineFillsTheStrip) {
  strip_.SetItems({{ItemKind::kNotice, "Hi"}});
  const QImage picture = Picture();
  // Looks for the shift at which the picture repeats itself, which is the width of one copy.
  int width = 1;
  while (width < 200 && picture.copy(width, 0, 100, 24) != picture.copy(0, 0, 100, 24)) width++;
  EXPECT_LT(width, 100) << "it comes again right after itself";
}

TEST_F(LkScrollTest, RunsOnlyWhileThereIsSomethingToMove) {
  strip_.SetItems(Mail());
  EXPECT_FALSE(strip_.IsMoving()) << "hidden";
  strip_.show();
  EXPECT_TRUE(strip_.IsMoving());
  strip_.SetPace(0, milliseconds(50));
  EXPECT_FALSE(strip_.IsMoving()) << "no step";
  // Makes the strip move again, so that the stop below comes from the empty list and not from the
  // pace.
  strip_.SetPace(1, milliseconds(50));
  strip_.SetItems({});
  EXPECT_FALSE(strip_.IsMoving()) << "empty";
  strip_.SetItems(Mail());
  EXPECT_TRUE(strip_.IsMoving());
  strip_.hide();
  EXPECT_FALSE(strip_.IsMoving()) << "hidden again";
}

TEST_F(LkScrollTest, TextsCanBeReadWhateverTheirColour) {
  const auto hasInk = [&](uint32_t colour, QRgb ink) {
    strip_.SetTextStyle(LogFont(), colour);
    strip_.SetItems({{ItemKind::kNotice, "IIIIIIIIIIIIIIIIII"}});
    const QImage picture = Picture();
    // The text begins at 16 + 2 = 18, and row 12, halfway down, crosses the upright strokes of the
    // letters.
    for (int x = 18; x < 60; ++x) {
      if (picture.pixel(x, 12) == ink) return true;
    }
    return false;
  };
  const QPalette palette = strip_.palette();
  const uint32_t stored = StoredColourOf(palette.color(QPalette::Base));
  EXPECT_TRUE(hasInk(0x000000FF, qRgb(255, 0, 0)));
  EXPECT_TRUE(hasInk(kDesktopTextColour, palette.color(QPalette::Text).rgb()));
  EXPECT_TRUE(hasInk(stored, palette.color(QPalette::Text).rgb())) << "the background's own colour";
}

}  // namespace
}  // namespace lark
