/*
 * Checks the elements of a form without an editor window: their sizes, handles, text styles,
 * pictures and the records they write. A test makes elements on the fixture's form, changes them
 * and compares what their getters return, or writes them and compares single fields of the record.
 * Round trips feed such a record, less its two-byte type, to a second element. Message boxes and
 * file dialogs are answered by scripts, which have to be set before the call that opens the
 * window.
 */
#include <gtest/gtest.h>

#include <QFileDialog>
#include <QLineEdit>

#include "formeditor/form_test_support.h"
#include "formeditor/form_units.h"
#include "formeditor/mapped_font_manager.h"
#include "platform/desktop/desktop_test_support.h"
#include "platform/message_box_test_support.h"

namespace lark {
namespace {

using std::string_view_literals::operator""sv;

// home_ is already built when the constructor's body runs, so its path can be used there.
class ElementsTest : public testing::Test {
 protected:
  // Qt's file dialog keeps its settings there.
  ElementsTest() { setenv("XDG_CONFIG_HOME", HostPath(home_.Path()).c_str(), 1); }

  // What the element writes, from its type on.
  static std::string RecordOf(CBaseObject& object) {
    // The eight bytes left out are four words with the edges of the element.
    BigEndianWriter file;
    object.Write(file);
    return file.Record().substr(8);
  }

  // Members are built in this order and destroyed in reverse: the application is there before the
  // form, and the form goes before the boxes and the temporary home.
  QApplication& application_ = OffscreenApplication();
  TemporaryHome home_;
  ScriptedBoxes boxes_;
  CLKFormsDoc form_;
};

TEST_F(ElementsTest, KeepTheirMinimumSize) {
  CRectangleShape shape(form_, {10, 10, 2, 2});
  EXPECT_EQ(shape.GetBounds(), QRect(10, 10, 4, 4));
  // The right edge, 20, lies left of the left one, 50. The edges aren't swapped: the left one
  // stays and the width becomes 4.
  shape.SetBounds(RectOfEdges(50, 10, 20, 40));
  EXPECT_EQ(shape.GetBounds(), QRect(50, 10, 4, 30));

  struct Case {
    Handle handle;
    QPoint point;
    QRect bounds;
  };
  const QRect start(100, 100, 50, 40);
  // A handle moves only its own edges, and an edge pulled past the opposite one stops 4 short of
  // it: kTop at y 200 stops at 140 - 4 = 136, and its x of 0 is ignored.
  const Case cases[] = {
      {Handle::kTopLeft, {90, 95}, RectOfEdges(90, 95, 150, 140)},
      {Handle::kTopRight, {90, 95}, RectOfEdges(100, 95, 104, 140)},
      {Handle::kBottomRight, {160, 170}, RectOfEdges(100, 100, 160, 170)},
      {Handle::kBottomLeft, {160, 95}, RectOfEdges(146, 100, 150, 104)},
      {Handle::kTop, {0, 200}, RectOfEdges(100, 136, 150, 140)},
      {Handle::kRight, {120, 0}, RectOfEdges(100, 100, 120, 140)},
      {Handle::kBottom, {0, 150}, RectOfEdges(100, 100, 150, 150)},
      {Handle::kLeft, {200, 0}, RectOfEdges(146, 100, 150, 140)},
      {Handle::kInside, {0, 0}, start},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(static_cast<int>(c.handle));
    // Back to the same rectangle, so that no case depends on the one before.
    shape.SetBounds(start);
    shape.MoveHandleTo(c.handle, c.point);
    EXPECT_EQ(shape.GetBounds(), c.bounds);
  }
}

TEST_F(ElementsTest, AreTakenHoldOfByTheirHandles) {
  const CRectangleShape shape(form_, {100, 100, 50, 40});
  const CEditText field(form_, {100, 100, 50, 40});
  // Three units above the top edge and beside the corner handle, so outside the bounds of both
  // elements.
  const QPoint betweenHandles(110, 97);
  // The numbers are cast to Handle, so the resize handles must have the lowest values, from 0 and
  // without a gap.
  for (int i = 0; i < kResizeHandles; ++i) {
    const QPoint middle = shape.GetTracker().GetHandleRect(Handle(i)).center();
    EXPECT_EQ(shape.GetTracker().HitTest(middle), Handle(i));
    EXPECT_FALSE(shape.GetBounds().contains(middle));
  }
  EXPECT_EQ(shape.GetTracker().HitTest({120, 120}), Handle::kInside);
  EXPECT_EQ(shape.GetTracker().HitTest(betweenHandles), Handle::kNone);
  EXPECT_EQ(field.GetTracker().HitTest(betweenHandles), Handle::kInside) << "its border moves it";
}

TEST_F(ElementsTest, LinesAreHorizontalOrVertical) {
  struct Case {
    QRect drawn;
    QRect bounds;
    bool isVertical;
  };
  // The longer side gives the direction, and equal sides give a horizontal line. The other side
  // becomes 8, whether 100 or 2 was drawn.
  const Case cases[] = {
      {{0, 0, 100, 100}, {0, 0, 100, 8}, false},
      {{0, 0, 5, 60}, {0, 0, 8, 60}, true},
      {{0, 0, 30, 2}, {0, 0, 30, 8}, false},
  };
  for (const Case& c : cases) {
    CLineShape line(form_, c.drawn);
    EXPECT_EQ(line.GetBounds(), c.bounds);
    EXPECT_EQ(line.IsVertical(), c.isVertical);
  }
}

TEST_F(ElementsTest, ShapesComeBackByTheirCornerValue) {
  struct Case {
    uint16_t corner;
    const char* className;
    uint16_t written;
  };
  // Values in between are rounded corners and are written as 16; from 100 on it is an ellipse,
  // written as 100. 0xFFFB is -5 as a signed word and counts as rounded, where 65531 would be far
  // beyond 250.
  const Case cases[] = {{0, "CRectangleShape", 0},
                        {50, "CRoundRectangleShape", 16},
                        {0xFFFB, "CRoundRectangleShape", 16},
                        {100, "CEllipseShape", 100},
                        {250, "CEllipseShape", 100}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.corner);
    BigEndianWriter payload;
    payload.Word(3);
    payload.Word(c.corner);
    BigEndianReader file(payload.Record());
    const std::unique_ptr<CClosedShape> shape = CClosedShape::FromRecord(form_, {0, 0, 20, 20}, file);
    EXPECT_STREQ(shape->GetClassName(), c.className);
    EXPECT_EQ(shape->GetLineWidth(), 3);
    // Type and line width take four bytes, and the corner value follows them.
    EXPECT_EQ(BigEndianReader(RecordOf(*shape).substr(4)).Word(), c.written);
  }
}

TEST_F(ElementsTest, TextsKeepTheirStyleInFormFiles) {
  struct Case {
    int points;
    const char* face;
    int storedSize;
    int storedFace;
    const char* faceAgain;
  };
  // The stored size is four thirds of the points, rounded down: 11 * 4 / 3 gives 14. Reading gives
  // 14 * 3 / 4 = 10.5, which becomes 11 again. A face without a number of its own is stored as 21
  // and comes back as Arial.
  const Case cases[] = {
      {12, "Times New Roman", 16, 3, "Times New Roman"},
      {10, "arial", 13, 21, "Arial"},
      {11, "Courier New", 14, 22, "Courier New"},
      {1638, "Comic Sans", 2184, 21, "Arial"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.face);
    CStaticText text(form_, {});
    text.GetTextStyle()->SetFaceName(c.face);
    // A point is 20 twips, so the 10 more are half a point. It is dropped before the size is
    // converted: 10.5 points would give 14, but 13 is stored.
    text.GetTextStyle()->SetSizeTwips(c.points * 20 + 10);
    text.GetTextStyle()->SetBold(true);
    text.GetTextStyle()->SetUnderline(true);
    text.GetTextStyle()->SetAlignment(TextAlignment::kRight);
    const std::string record = RecordOf(text);
    BigEndianReader fields(record);
    EXPECT_EQ(fields.Word(), 1);
    EXPECT_EQ(fields.Word(), 0xFFFF);
    EXPECT_EQ(fields.Word(), c.storedFace);
    EXPECT_EQ(fields.Word(), c.storedSize);
    EXPECT_EQ(fields.Word(), 0x0500);

    CStaticText again(form_, {});
    BigEndianReader file(std::string_view(record).substr(2));
    again.Read(file);
    EXPECT_EQ(again.GetTextStyle()->GetFaceName(), c.faceAgain);
    EXPECT_EQ(again.GetTextStyle()->GetPointSize(), c.points);
    // Writing what was read gives the same bytes, so a form doesn't change a little with each
    // save.
    EXPECT_EQ(RecordOf(again), record);
  }
  CStaticText text(form_, {});
  // The literal begins with a zero byte, so it needs the length that sv keeps. Its third word, the
  // size, is 0, which is read as 10 points.
  BigEndianReader withoutSize("\0\0\0\x15\0\0\0\0\0\0"sv);
  text.Read(withoutSize);
  EXPECT_EQ(text.GetTextStyle()->GetPointSize(), 10);
  // The same face number gives a name with 12 and none with 13, so a caller has to be ready for an
  // empty result.
  EXPECT_EQ(CMappedFontManager::FaceNameForNumber(7, 12), "Arial");
  EXPECT_EQ(CMappedFontManager::FaceNameForNumber(7, 13), std::nullopt);
}

TEST_F(ElementsTest, ShowAMissingFaceInOneThatIsAsNarrow) {
  for (const auto& [face, shown] : {std::pair("MS Sans Serif", "Arial"),
                                    {"system", "Arial"},
                                    {"MS Serif", "Times New Roman"},
                                    {"Garamond", "Times New Roman"},
                                    {"Comic Sans", "Comic Sans"}}) {
    CStaticText text(form_, {});
    text.GetTextStyle()->SetFaceName(face);
    // The expected family depends on the machine: a face that is installed is shown as it is, and
    // only a missing one is replaced.
    EXPECT_EQ(text.GetTextStyle()->GetFont().family(), IsFontInstalled(face) ? face : shown);
    EXPECT_EQ(text.GetTextStyle()->GetFaceName(), face) << "the form keeps its own";
  }
}

TEST_F(ElementsTest, StoreTextsInAnEvenFieldUpToTheirLimit) {
  struct Case {
    size_t length;
    size_t staticText;
    size_t editText;
  };
  // A field is a length byte and the text, filled up to an even size: 3 letters take 1 + 3 = 4
  // bytes, 4 letters take 5 and one to fill. Longer texts are cut to 255, which the length byte
  // can just hold.
  const Case cases[] = {{0, 2, 2}, {3, 4, 4}, {4, 6, 6}, {254, 256, 256}, {255, 256, 256}, {300, 256, 256}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.length);
    CStaticText label(form_, {});
    label.SetText(std::string(c.length, 'x'));
    EXPECT_EQ(RecordOf(label).size(), 10 + c.staticText);
    CEditText field(form_, {});
    field.SetText(std::string(c.length, 'x'));
    EXPECT_EQ(RecordOf(field).size(), 12 + c.editText);
    // Without an x the search returns npos, and adding 1 wraps it to 0, which is right for the
    // empty text.
    EXPECT_EQ(RecordOf(field).substr(13).find_last_of('x') + 1, std::min<size_t>(c.length, 255));
  }
}

TEST_F(ElementsTest, DateAndTimeFieldsHaveCodes) {
  struct Case {
    FieldKind kind;
    const char* text;
    const char* code;
    FieldKind kindAgain;
  };
  // A code is written only if the kind and the exact text agree; "<date>" is not enough. The kind
  // isn't stored apart from the code, so a date field with another text is a plain one when it
  // comes back.
  const Case cases[] = {
      {FieldKind::kDate, "<Date>", "^D", FieldKind::kDate},
      {FieldKind::kTime, "<Time>", "^T", FieldKind::kTime},
      {FieldKind::kDate, "<date>", "<date>", FieldKind::kPlain},
      {FieldKind::kDate, "today", "today", FieldKind::kPlain},
      {FieldKind::kPlain, "<Date>", "<Date>", FieldKind::kPlain},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.text);
    CEditText field(form_, {});
    field.SetFieldKind(c.kind);
    field.SetText(c.text);
    const std::string record = RecordOf(field);
    // Byte 12 is the length and cuts off the filling: "<Date>" takes 1 + 6 = 7 bytes in a field of
    // 8.
    EXPECT_EQ(BigEndianReader(std::string_view(record).substr(12))
                  .PascalText(record.size() - 12)
                  .substr(0, record[12]),
              c.code);
    CEditText again(form_, {});
    BigEndianReader file(std::string_view(record).substr(2));
    again.Read(file);
    EXPECT_EQ(again.UpdateFieldKind(), c.kindAgain);
    EXPECT_EQ(again.GetText(), c.text);
  }
}

TEST_F(ElementsTest, OneFieldHasTheScrollBar) {
  CEditText& first = Add<CEditText>(form_, {});
  CEditText& second = Add<CEditText>(form_, {});
  first.SetScrollBar(true, false);
  first.SetBounds({});
  // An empty rectangle shows the minimum, which for a field with a scroll bar is 32 by 28.
  EXPECT_EQ(first.GetBounds().size(), QSize(32, 28));
  EXPECT_EQ(form_.GetBodyField(), &first);
  EXPECT_EQ(form_.GetSubjectField(), &second);

  // With true as second argument no question is put, and the bar stays where it is while another
  // field has it.
  second.SetScrollBar(true, true);
  EXPECT_TRUE(first.HasScrollBar()) << "nobody was asked";
  boxes_.Expect("Only one edit text fields can have a scroll bar.", kAnswerNo);
  second.SetScrollBar(true, false);
  EXPECT_TRUE(first.HasScrollBar());
  boxes_.Expect("Only one edit text fields can have a scroll bar.", kAnswerYes);
  second.SetScrollBar(true, false);
  EXPECT_TRUE(second.HasScrollBar() && !first.HasScrollBar());

  // A copy that kept the bar would be a second field with one.
  const std::unique_ptr<CBaseObject> copy = second.Clone();
  EXPECT_FALSE(dynamic_cast<CEditText&>(*copy).HasScrollBar());
  form_.RemoveObject(&second);
  // Asked for silently, the bar is given only because no other field of the form has it any more.
  first.SetScrollBar(true, true);
  EXPECT_TRUE(first.HasScrollBar()) << "it is free again";
}

TEST_F(ElementsTest, PicturesAreStoredInTiles) {
  struct Case {
    QSize file;
    QSize onForm;
    int tiles;
  };
  // Tiles are 32 by 32 and cover the smaller of picture and bounds on each side: 64 by 64 shown in
  // 33 by 10 needs two across and one down, while a 32 by 32 picture in larger bounds still needs
  // one.
  const Case cases[] = {
      {{10, 10}, {10, 10}, 1}, {{32, 32}, {64, 64}, 1}, {{33, 32}, {33, 32}, 2},
      {{64, 64}, {64, 64}, 4}, {{64, 64}, {33, 10}, 2},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << c.file.width() << " " << c.onForm.width());
    CPicture picture(form_, {7, 5, 0, 0});
    ASSERT_TRUE(picture.LoadBitmap(WritePicture(home_, c.file)));
    EXPECT_EQ(picture.GetBounds(), QRect({7, 5}, c.file));
    // Has to come after loading, which sets the bounds to the picture's own size and keeps the
    // corner.
    picture.SetBounds({{7, 5}, c.onForm});
    EXPECT_EQ(picture.GetRecordCount(), c.tiles);
    BigEndianWriter file;
    picture.Write(file);
    // A record is 8 bytes of edges, 2 of type and 32 rows of 4 bytes: 138.
    EXPECT_EQ(file.Size(), static_cast<size_t>(c.tiles) * 138);
  }
}

TEST_F(ElementsTest, ATileIsWhiteWhereThePictureEnds) {
  CPicture picture(form_, {});
  ASSERT_TRUE(picture.LoadBitmap(WritePicture(home_, {33, 32})));
  BigEndianWriter file;
  picture.Write(file);
  BigEndianReader records(file.Record());
  records.Skip(10);
  // A set bit is black and the highest bit is the leftmost pixel. The first row is the frame,
  // black all along.
  EXPECT_EQ(records.Long(), 0xFFFFFFFF);
  EXPECT_EQ(records.Long(), 0xC0000000) << "frame and diagonal";
  records.SkipTo(138);
  // The second tile: its edges are 126 - 94 = 32 and 64 - 32 = 32 apart, though only one column of
  // the picture falls into it. The 3 is the type.
  const uint16_t place[] = {94, 32, 126, 64, 3};
  for (uint16_t field : place) EXPECT_EQ(records.Word(), field);
  // Column 32 of the picture is the frame's right side and takes the highest bit; the 31 columns
  // beyond the picture are white.
  for (int row = 0; row < 32; ++row) EXPECT_EQ(records.Long(), 0x80000000) << row;
}

TEST_F(ElementsTest, PicturesTakeTheNearerOfBlackAndWhite) {
  QImage image(4, 1, QImage::Format_ARGB32);
  image.setPixel(0, 0, qRgb(100, 100, 100));
  image.setPixel(1, 0, qRgb(160, 160, 160));
  // Black but fully transparent: it has to come out white, so the alpha counts and not just the
  // colour.
  image.setPixel(2, 0, qRgba(0, 0, 0, 0));
  image.setPixel(3, 0, qRgb(0, 0, 200));
  const QString path = QString::fromStdString(HostPath(home_.Path("grey.png")));
  ASSERT_TRUE(image.save(path));
  CPicture picture(form_, {});

  ScriptedDialogs dialogs;
  dialogs.Expect([](QDialog& dialog) { dialog.reject(); });
  EXPECT_FALSE(picture.LoadFromBitmapFile());
  // The file begins like a bitmap but holds no picture. Loading fails and leaves the image null.
  EXPECT_FALSE(picture.LoadBitmap(QString::fromStdString(HostPath(home_.Write("text.bmp", "BMnothing")))));
  EXPECT_TRUE(picture.GetImage().isNull());

  ASSERT_TRUE(picture.LoadBitmap(path));
  const QColor expected[] = {Qt::black, Qt::white, Qt::white, Qt::black};
  for (int x = 0; x < 4; ++x) EXPECT_EQ(picture.GetImage().pixelColor(x, 0), expected[x]) << x;
}

TEST_F(ElementsTest, PicturesAreLookedForWhereTheLastOneWas) {
  const QString path = WritePicture(home_, {10, 10});
  CPicture picture(form_, {});
  ScriptedDialogs dialogs;
  dialogs.Expect([&](QDialog& dialog) {
    // The path goes into the dialog's own line edit, so this needs Qt's dialog; a native one has
    // no such child.
    dialog.findChild<QLineEdit*>()->setText(path);
    dialog.accept();
  });
  EXPECT_TRUE(picture.LoadFromBitmapFile());
  QFileDialog().setDirectory(QDir::rootPath());  // what Qt itself remembers is gone when the editor ends
  dialogs.Expect([&](QDialog& dialog) {
    EXPECT_EQ(dynamic_cast<QFileDialog&>(dialog).directory(), QFileInfo(path).dir());
    dialog.reject();
  });
  EXPECT_FALSE(picture.LoadFromBitmapFile());
}

TEST_F(ElementsTest, ASelectionTellsWhatItsTextsHaveInCommon) {
  CStaticText& first = Add<CStaticText>(form_, {});
  CEditText& second = Add<CEditText>(form_, {});
  CLineShape& line = Add<CLineShape>(form_, {});
  second.GetTextStyle()->SetFaceName("ARIAL");
  second.GetTextStyle()->SetAlignment(TextAlignment::kRight);
  CSelectedObjectList texts({&first, &second});
  EXPECT_TRUE(texts.AllHaveTextStyle());
  // "ARIAL" and the default face count as the same, since case doesn't matter.
  EXPECT_EQ(texts.GetCommonFaceName(), "Arial");
  EXPECT_EQ(texts.GetCommonSizeTwips(), 200);
  EXPECT_EQ(texts.GetCommonAlignment(), std::nullopt);

  const CSelectedObjectList mixed({&first, &line});
  EXPECT_FALSE(mixed.AllHaveTextStyle() || mixed.GetCommonFaceName() || mixed.GetCommonSizeTwips());
  CSelectedObjectList none;
  // An empty selection has no text style in common, although no element speaks against it.
  EXPECT_FALSE(none.AllHaveTextStyle() || none.GetCommonFaceName());

  // Making and changing the elements may have set the flag, so it is cleared to show what the next
  // calls do.
  form_.SetModifiedFlag(false);
  none.SetSizeTwips(240);
  EXPECT_FALSE(form_.IsModified());
  // A line has no text size, yet setting one on it marks the form as modified; only the empty
  // selection leaves the flag alone.
  CSelectedObjectList({&line}).SetSizeTwips(240);
  EXPECT_TRUE(form_.IsModified());
  texts.SetSizeTwips(230);
  // 230 twips are 11.5 points, cut to 11, which is 220.
  EXPECT_EQ(texts.GetCommonSizeTwips(), 220) << "whole points";
}

}  // namespace
}  // namespace lark
