/*
 * Checks how forms look by painting them into images, which are compared pixel by pixel or by the
 * area that isn't white. Several tests paint a form, change or reopen it and paint again, so that
 * a difference, or the lack of one, proves the point. Paint can enlarge the page as a printer
 * would, and InkOf divides the scale out again, so results for screen and paper compare in form
 * units. Each test gets a new fixture and so begins with a new form.
 */
#include <gtest/gtest.h>

#include "formeditor/base_ole_obj.h"
#include "formeditor/form_test_support.h"

namespace lark {
namespace {

constexpr QRect kPage(0, 0, 200, 100);

class DrawingTest : public testing::Test {
 protected:
  QImage Paint(DrawTarget target, double scale = 1) const {
    // At a scale of 5 the page of 200 by 100 units becomes an image of 1000 by 500 pixels.
    QImage image((QSizeF(kPage.size()) * scale).toSize(), QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.scale(scale, scale);
    form_.DrawObjects(painter, target, kPage, {});
    return image;
  }

  // What isn't white, in form units.
  static QRectF InkOf(const QImage& image) {
    // Begins empty, so a page that is all white gives a rectangle without size.
    QRect ink;
    for (int y = 0; y < image.height(); ++y) {
      for (int x = 0; x < image.width(); ++x) {
        if (image.pixel(x, y) != qRgb(255, 255, 255)) ink |= QRect(x, y, 1, 1);
      }
    }
    // Found from the width, so callers needn't pass it: 1000 pixels for 200 units make 5.
    const double scale = double(image.width()) / kPage.width();
    return {ink.x() / scale, ink.y() / scale, ink.width() / scale, ink.height() / scale};
  }

  // Declared before form_, so that the application exists when the form is made.
  QApplication& application_ = OffscreenApplication();
  CLKFormsDoc form_;
};

TEST_F(DrawingTest, OutlinesLieInsideTheBounds) {
  const QRect bounds(20, 10, 60, 40);
  struct Case {
    std::unique_ptr<CShape> shape;
    QRectF ink;
  };
  // The outlines of closed shapes reach all edges of their bounds. A line is only as thick as its
  // line width, here 5 of 8 units, and lies at the top or the left.
  Case cases[] = {
      {std::make_unique<CRectangleShape>(form_, bounds), bounds},
      {std::make_unique<CRoundRectangleShape>(form_, bounds), bounds},
      {std::make_unique<CEllipseShape>(form_, bounds), bounds},
      {std::make_unique<CLineShape>(form_, QRect(20, 10, 60, 8)), {20, 10, 60, 5}},
      {std::make_unique<CLineShape>(form_, QRect(20, 10, 8, 60)), {20, 10, 5, 60}},
  };
  for (Case& c : cases) {
    SCOPED_TRACE(c.shape->GetClassName());
    c.shape->SetLineWidth(5);
    CBaseObject* const shape = form_.AddObject(std::move(c.shape));
    EXPECT_EQ(InkOf(Paint(DrawTarget::kScreen)), c.ink);
    EXPECT_EQ(InkOf(Paint(DrawTarget::kPaper, 5)), c.ink);
    // Taken out again, so that the next shape is alone on the page.
    form_.RemoveObject(shape);
  }
}

TEST_F(DrawingTest, LabelsCanBeReadOnAPicture) {
  const QRect labels[] = {{20, 10, 100, 20}, {20, 40, 100, 20}};
  Add<CStaticText>(form_, labels[0]);
  Add<CCheckbox>(form_, labels[1]);
  const QImage onPage = Paint(DrawTarget::kScreen);
  CRectangleShape& black = Add<CRectangleShape>(form_, kPage);
  // An outline as thick as the page is high leaves no gap inside, so the whole page turns black.
  black.SetLineWidth(kPage.height());
  form_.MoveToBack(&black);
  const QImage onBlack = Paint(DrawTarget::kScreen);
  // This point lies outside both labels and shows that the ground really is black.
  EXPECT_EQ(onBlack.pixelColor(10, 10), Qt::black);
  for (const QRect& bounds : labels) EXPECT_EQ(onBlack.copy(bounds), onPage.copy(bounds));
}

// What is seen already moves along when the page scrolls, and only the rest is painted.
TEST_F(DrawingTest, TheBorderOfASelectedFieldScrollsWithThePage) {
  const ObjectTracker tracker = Add<CEditText>(form_, {20, 20, 100, 40}).GetTracker();
  const auto paintAt = [&](const QPoint& corner) {
    QImage image(kPage.size(), QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.translate(corner);
    tracker.Draw(painter);
    painter.end();
    // Cuts the same part of the form out of each image. The field ends at (120, 60), so 130 by 70
    // units leave room for what the tracker draws outside of it.
    return image.copy(QRect(corner, QSize(130, 70)));
  };
  // A pattern counted from the corner of the image instead of the form could come out differently
  // after this shift.
  EXPECT_EQ(paintAt({3, 1}), paintAt({0, 0}));
}

TEST_F(DrawingTest, ClosedShapesHideWhatLiesUnderThem) {
  Add<CStaticText>(form_, {20, 20, 60, 20}).SetText("hidden");
  CBaseObject* const shape = &Add<CRectangleShape>(form_, {10, 10, 100, 60});
  const QImage covered = Paint(DrawTarget::kScreen);
  form_.MoveToBack(shape);
  EXPECT_NE(Paint(DrawTarget::kScreen), covered);
  // With the rectangle at the back, the last element of the list is the text in front. Once it is
  // gone, the page must look as it did when the text was covered.
  form_.RemoveObject(form_.GetObjects().back().get());
  EXPECT_EQ(Paint(DrawTarget::kScreen), covered);
}

TEST_F(DrawingTest, TextsBreakTheirLinesOnPaperAsOnTheScreen) {
  CEditText& text = Add<CEditText>(form_, {0, 0, 120, 90});
  text.SetText("Several words that need more than one line\r\nand one more");
  const QImage withText = Paint(DrawTarget::kScreen);
  text.SetText("");
  EXPECT_NE(withText, Paint(DrawTarget::kScreen));

  CStaticText& label = Add<CStaticText>(form_, {10, 5, 120, 90});
  label.SetText("Several words that need more than one line");
  // The box of the field would count as ink, so the field goes before anything is measured.
  form_.RemoveObject(&text);
  const QRectF screen = InkOf(Paint(DrawTarget::kScreen));
  const QRectF paper = InkOf(Paint(DrawTarget::kPaper, 6.25));
  EXPECT_GT(screen.height(), 20) << "more than one line";
  // Ink is measured in whole pixels, which are coarser on the screen than at 6.25 pixels a unit,
  // so the edges need only agree roughly.
  EXPECT_NEAR(paper.right(), screen.right(), 1.5);
  EXPECT_NEAR(paper.bottom(), screen.bottom(), 1.5);
}

TEST_F(DrawingTest, AFieldShowsAllOfAWordThatIsLongerThanItsLine) {
  CEditText& field = Add<CEditText>(form_, {0, 0, 60, 60});
  for (const DrawTarget target : {DrawTarget::kScreen, DrawTarget::kPaper}) {
    field.SetText("xxxxxxxxxxxxxxxx");
    const QImage cut = Paint(target);
    // If the end of the word were cut off at the edge, two more letters would change nothing.
    field.SetText("xxxxxxxxxxxxxxxxxx");
    EXPECT_NE(Paint(target), cut);
  }
}

TEST_F(DrawingTest, TextsKeepTheirColumns) {
  // Both lines end with a bar after a tab, so the right edge of the ink tells where the tab put
  // it.
  Add<CStaticText>(form_, {0, 0, 190, 40}).SetText("|\t|\r\nwide\t|");
  EXPECT_NEAR(InkOf(Paint(DrawTarget::kScreen)).right(), 82, 2);
  EXPECT_NEAR(InkOf(Paint(DrawTarget::kPaper, 5)).right(), 82, 2);
}

TEST_F(DrawingTest, PaperShowsAnEmptyFormWithItsTextsAtTheLeft) {
  CCheckbox& checkbox = Add<CCheckbox>(form_, {0, 0, 100, 20});
  CStaticText& label = Add<CStaticText>(form_, {0, 40, 190, 20});
  label.SetText("Caption");
  EXPECT_EQ(Paint(DrawTarget::kPaper), Paint(DrawTarget::kScreen));
  const QImage plain = Paint(DrawTarget::kPaper);

  checkbox.SetChecked(true);
  const QImage ticked = Paint(DrawTarget::kScreen);
  EXPECT_NE(ticked, plain);
  label.GetTextStyle()->SetAlignment(TextAlignment::kRight);
  // Compared with the ticked page, so that only the alignment can make the difference.
  EXPECT_NE(Paint(DrawTarget::kScreen), ticked);
  EXPECT_EQ(Paint(DrawTarget::kPaper), plain);
}

TEST_F(DrawingTest, PicturesAreStretchedIntoTheirBounds) {
  const TemporaryHome home;
  CPicture& picture = Add<CPicture>(form_, {10, 10, 0, 0});
  ASSERT_TRUE(picture.LoadBitmap(WritePicture(home, {20, 10})));
  // Loading has given the picture its own size, though its bounds began empty.
  EXPECT_EQ(InkOf(Paint(DrawTarget::kScreen)), QRectF(10, 10, 20, 10));
  picture.MoveTo({10, 10, 80, 60});
  EXPECT_EQ(InkOf(Paint(DrawTarget::kScreen)), QRectF(10, 10, 80, 60));
}

TEST_F(DrawingTest, PicturesComeBackAsTheyWere) {
  const TemporaryHome home;
  struct Case {
    QSize file;
    QSize onForm;
  };
  // The pairs cover pictures at their own size, stretched, and shrunk in one or both directions.
  const Case cases[] = {{{10, 10}, {10, 10}}, {{30, 20}, {30, 20}}, {{32, 32}, {20, 20}},
                        {{12, 8}, {90, 50}},  {{40, 10}, {40, 10}}, {{40, 10}, {20, 10}}};
  Add<CEditText>(form_, {0, 70, 40, 20});
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << c.file.width() << " " << c.onForm.width());
    CPicture& picture = Add<CPicture>(form_, {10, 10, 0, 0});
    ASSERT_TRUE(picture.LoadBitmap(WritePicture(home, c.file)));
    picture.MoveTo({{10, 10}, c.onForm});
    const QImage before = Paint(DrawTarget::kScreen);
    // The file is opened into the same form, so the reference to the picture isn't used from here
    // on.
    ASSERT_TRUE(form_.DoSave(home.Path("form.frm")) && form_.OnOpenDocument(home.Path("form.frm")));
    EXPECT_EQ(Paint(DrawTarget::kScreen), before);
    while (form_.GetObjects().size() > 1) form_.RemoveObject(form_.GetObjects().front().get());
  }
}

TEST_F(DrawingTest, APastedPictureShowsAsItIsStored) {
  const TemporaryHome home;
  Add<CEditText>(form_, {0, 70, 40, 20});
  QImage colours(40, 30, QImage::Format_RGB32);
  for (int x = 0; x < colours.width(); ++x) {
    // The colours stay within a byte: 39 * 6 = 234 and 29 * 8 = 232.
    for (int y = 0; y < colours.height(); ++y) colours.setPixel(x, y, qRgb(x * 6, y * 8, 120));
  }
  CBaseObject* const picture = form_.AddObject(std::make_unique<CBaseOleObj>(form_, QPoint(10, 10), colours));
  // From 40 by 30 to 60 by 20: wider and lower at once, so both kinds of scaling are stored.
  picture->MoveTo({10, 10, 60, 20});
  const QImage before = Paint(DrawTarget::kScreen);
  ASSERT_TRUE(form_.DoSave(home.Path("form.frm")) && form_.OnOpenDocument(home.Path("form.frm")));
  EXPECT_EQ(Paint(DrawTarget::kScreen), before);
}

TEST_F(DrawingTest, NothingVanishesUnderTheTilesOfAPicture) {
  const TemporaryHome home;
  Add<CStaticText>(form_, {60, 10, 100, 20});   // beside the picture
  Add<CEditText>(form_, {10, 52, 100, 16});     // below
  Add<CRectangleShape>(form_, {6, 6, 48, 38});  // around it
  ASSERT_TRUE(Add<CPicture>(form_, {10, 10, 0, 0}).LoadBitmap(WritePicture(home, {33, 30})));
  QImage white(40, 10, QImage::Format_RGB32);
  white.fill(Qt::white);
  // Reaches from (118, 50) to (157, 59), so the label added next, at (160, 60), begins just past
  // its corner.
  form_.AddObject(std::make_unique<CBaseOleObj>(form_, QPoint(118, 50), white));
  Add<CStaticText>(form_, {160, 60, 40, 20});
  form_.MoveToBack(form_.GetObjects().back().get());
  const QImage before = Paint(DrawTarget::kScreen);
  ASSERT_TRUE(form_.DoSave(home.Path("form.frm")) && form_.OnOpenDocument(home.Path("form.frm")));
  EXPECT_EQ(Paint(DrawTarget::kScreen), before);
  // A white tile over the blank part of a label wouldn't be seen in the image, so these points ask
  // which element is hit there.
  for (const QPoint& onLabel : {QPoint(65, 15), QPoint(165, 65)}) {
    EXPECT_EQ(form_.ObjectAt(onLabel, {})->GetTypeCode(), ObjectType::kStaticText) << onLabel.x();
  }
}

}  // namespace
}  // namespace lark
