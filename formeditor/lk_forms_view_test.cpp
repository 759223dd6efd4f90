/*
 * Drives the view as a user does, with mouse, keys and commands, and checks the form, the
 * selection, the clipboard and the focus afterwards. Each case starts with two shapes and an empty
 * selection, and many go on from the state that their earlier steps left, so the order of steps
 * matters. Expected message boxes and dialogs are announced before the step that brings them up.
 * Coordinates are those of the form, except where events go straight to the page widget.
 */
#include "formeditor/lk_forms_view.h"

#include <QAbstractItemView>
#include <QClipboard>
#include <QLineEdit>
#include <QMimeData>
#include <QScrollBar>
#include <QSpinBox>

#include "formeditor/editor_test_support.h"
#include "formeditor/object_clipboard.h"

namespace lark {
namespace {

class FormsViewTest : public EditorTest {
 protected:
  // Both shapes are 80 by 60 and lie apart, back_ first in the form's list. The click on the empty
  // page at the end clears the selection.
  FormsViewTest() {
    back_ = &Draw(Command::kRectangleTool, {100, 100, 80, 60});
    front_ = &Draw(Command::kEllipseTool, {300, 100, 80, 60});
    Click({600, 600});
  }

  // Keeps the order of the selection, so comparisons with it also check in which order elements
  // were added.
  std::vector<CBaseObject*> Selected() {
    return {View().GetSelection().begin(), View().GetSelection().end()};
  }
  void SetGrid(int spacing) {
    // The handler has to be in place before the command, because the dialog runs until it is
    // answered. Each spin box gets the same spacing.
    ExpectDialog([=](QDialog& dialog) {
      for (QSpinBox* box : dialog.findChildren<QSpinBox*>()) box->setValue(spacing);
      dialog.accept();
    });
    Choose(Command::kGridSettings);
    // This command toggles snapping: a second call of SetGrid on the same form would turn it off
    // again.
    Choose(Command::kSnapToGrid);
  }

  using Objects = std::vector<CBaseObject*>;
  CBaseObject* back_;
  CBaseObject* front_;
};

TEST_F(FormsViewTest, TheMouseSelects) {
  EXPECT_EQ(Selected(), Objects());
  Click({110, 110});
  EXPECT_EQ(Selected(), Objects{back_});
  Click({310, 130}, Qt::ShiftModifier);
  EXPECT_EQ(Selected(), (Objects{back_, front_}));
  Click({110, 110}, Qt::ShiftModifier);
  EXPECT_EQ(Selected(), Objects{front_});
  // Shift adds to the selection: front_ was selected before and stays first, and back_ comes
  // behind it.
  Drag({50, 50}, {120, 120}, Qt::ShiftModifier);
  EXPECT_EQ(Selected(), (Objects{front_, back_})) << "whatever the frame meets";
  Drag({50, 50}, {120, 120});
  EXPECT_EQ(Selected(), Objects{back_});
  Click({50, 50});
  EXPECT_EQ(Selected(), Objects());
}

TEST_F(FormsViewTest, AFrameSelectsOnlyWhatItMeets) {
  // back_ begins at x = 100. A frame from 50 to 100 doesn't include that column, one to 101 does,
  // so a single pixel decides.
  Drag({50, 50}, {100, 110});
  EXPECT_EQ(Selected(), Objects()) << "it ends at the element's edge";
  Drag({50, 50}, {101, 110});
  EXPECT_EQ(Selected(), Objects{back_});
  Drag({101, 110}, {50, 50});
  EXPECT_EQ(Selected(), Objects{back_}) << "in whichever direction it is drawn";
  Add<CPicture>(Form(), {500, 500, 32, 32});
  Click({510, 510});
  EXPECT_EQ(Selected(), Objects()) << "where a picture shows nothing, a click is one on the page";
}

TEST_F(FormsViewTest, TheMouseMovesSizesAndCopies) {
  Drag({110, 110}, {120, 125});
  EXPECT_EQ(back_->GetBounds(), QRect(110, 115, 80, 60));
  // The lower right corner is at (190, 175) and the handle reaches beyond it. The corner goes to
  // the pointer rather than by the distance of the drag: 203 - 110 = 93 wide and 188 - 115 = 73
  // high.
  Drag({193, 178}, {203, 188});
  EXPECT_EQ(back_->GetBounds(), QRect(110, 115, 93, 73)) << "by its lower right handle";
  Click({310, 130}, Qt::ShiftModifier);
  // The drag starts on back_ without Shift. As back_ is selected already, front_ stays selected
  // too and both move by 10.
  Drag({120, 125}, {130, 125});
  EXPECT_EQ(back_->GetBounds().topLeft(), QPoint(120, 115));
  EXPECT_EQ(front_->GetBounds().topLeft(), QPoint(310, 100)) << "all that is selected moves";

  // With Ctrl the originals stay and copies of both go 200 down. The copy of back_ is the third
  // object, at 115 + 200 = 315.
  Drag({130, 125}, {130, 325}, Qt::ControlModifier);
  EXPECT_EQ(back_->GetBounds().topLeft(), QPoint(120, 115));
  ASSERT_EQ(Form().GetObjects().size(), 4u);
  EXPECT_EQ(Form().GetObjects()[2]->GetBounds(), QRect(120, 315, 93, 73));
  Click({130, 325}, Qt::ControlModifier);
  EXPECT_EQ(Form().GetObjects().size(), 4u) << "a click alone copies nothing";
}

TEST_F(FormsViewTest, ADragEndsWhenTheButtonWasLetGoElsewhere) {
  QWidget* const page = View().widget();
  QTest::mousePress(page, Qt::LeftButton, {}, QPoint(130, 130));
  const QPoint away(200, 200);
  // The release never reached the page, so the first sign of it is a move that reports no button.
  // Such a move has to end the drag instead of moving the element.
  QMouseEvent move(QEvent::MouseMove, away, page->mapToGlobal(away), Qt::NoButton, Qt::NoButton, {});
  QApplication::sendEvent(page, &move);
  EXPECT_EQ(back_->GetBounds().topLeft(), QPoint(100, 100));
}

TEST_F(FormsViewTest, CopiesBeyondTheLimitsAreDropped) {
  // Leaves room for exactly one more object, while two are going to be copied.
  while (Form().GetObjects().size() < CLKFormsDoc::kMaxObjects - 1)
    Add<CRectangleShape>(Form(), {500, 500, 20, 20});
  Click({110, 110});
  Click({310, 130}, Qt::ShiftModifier);
  boxes_.Expect("maximum number of items", kAnswerOk);
  Drag({110, 110}, {110, 310}, Qt::ControlModifier);
  EXPECT_EQ(Form().GetObjects().size(), CLKFormsDoc::kMaxObjects);
  // The one copy that fitted is selected, and neither of the originals.
  EXPECT_EQ(Selected(), Objects{Form().GetObjects().back().get()});
  boxes_.Expect("maximum number of items", kAnswerOk);
  Choose(Command::kLineTool);
  Drag({10, 10}, {100, 10});
  EXPECT_EQ(Form().GetObjects().size(), CLKFormsDoc::kMaxObjects);
  EXPECT_TRUE(IsChecked(Command::kSelectionTool));
  // Now nothing fits. The originals are unselected all the same, which leaves the selection empty.
  boxes_.Expect("maximum number of items", kAnswerOk);
  Drag({110, 110}, {110, 310}, Qt::ControlModifier);
  EXPECT_EQ(Selected(), Objects());
  EXPECT_FALSE(IsEnabled(Command::kCut)) << "an empty selection would take the place of what was copied";
}

TEST_F(FormsViewTest, WhatMovesSnapsToTheGrid) {
  SetGrid(16);
  Click({110, 110});
  EXPECT_EQ(back_->GetBounds().topLeft(), QPoint(100, 100)) << "a click is no move";
  // The corner would come to (106, 109), and the nearest multiples of 16 are 112 and 112. The size
  // stays as it is.
  Drag({110, 110}, {116, 119});
  EXPECT_EQ(back_->GetBounds(), QRect(112, 112, 80, 60));
  // Only the dragged edges snap: right goes from 204 to 208 and bottom from 190 to 192, which
  // gives 208 - 112 = 96 and 192 - 112 = 80.
  Drag({195, 175}, {204, 190});
  EXPECT_EQ(back_->GetBounds(), QRect(112, 112, 96, 80));
  // 9 is nearer to 16 than to 0. 8 lies in the middle and goes down to 0.
  EXPECT_EQ(Draw(Command::kRectangleTool, {9, 8, 30, 30}).GetBounds(), QRect(16, 0, 30, 30));
}

TEST_F(FormsViewTest, KeysAndCommandsMoveAndOrderWhatIsSelected) {
  // Without a selection the key must do nothing; the positions checked below would show it.
  Press(Qt::Key_Up);
  EXPECT_FALSE(IsEnabled(Command::kMoveUp));
  Click({110, 110});
  Press(Qt::Key_Up);
  Press(Qt::Key_Left);
  EXPECT_EQ(back_->GetBounds().topLeft(), QPoint(99, 99));
  // The end of the list is the front, so back_ becomes the last object, and the next key puts it
  // behind front_ again.
  Press(Qt::Key_F, Qt::ControlModifier | Qt::ShiftModifier);
  EXPECT_EQ(Form().GetObjects().back().get(), back_);
  Press(Qt::Key_B, Qt::ControlModifier);
  EXPECT_EQ(Form().GetObjects().back().get(), front_);
  Press(Qt::Key_Delete, Qt::ControlModifier);
  EXPECT_EQ(Form().GetObjects().size(), 1u);
}

TEST_F(FormsViewTest, TheMenuKeyIsForWhatIsSelected) {
  bool isForObject = false;
  QObject::connect(&View(), &CLKFormsView::ContextMenuWanted,
                   [&](const QPoint&, bool isOnObject) { isForObject = isOnObject; });
  Click({110, 110});
  // Points on the page widget lie 16 further right and down than those on the form. This one is
  // over front_ while back_ is selected, so a menu that went by the position would change the
  // selection.
  const QPoint onAnother = front_->GetBounds().center() + QPoint(16, 16);
  QContextMenuEvent key(QContextMenuEvent::Keyboard, onAnother, View().widget()->mapToGlobal(onAnother));
  QApplication::sendEvent(View().widget(), &key);
  EXPECT_TRUE(isForObject);
  EXPECT_EQ(Selected(), Objects{back_});
  const QWindow* menu = QApplication::activePopupWidget()->windowHandle();
  EXPECT_EQ(menu->transientParent(), Frame().windowHandle()) << "Wayland places it by this window";
}

TEST_F(FormsViewTest, CopiesGoToOtherFormsStepByStep) {
  Click({110, 110});
  Press(Qt::Key_C, Qt::ControlModifier);
  Press(Qt::Key_V, Qt::ControlModifier);
  Press(Qt::Key_V, Qt::ControlModifier);
  // The copied element stays at (100, 100), and each paste lies 8 further than the one before.
  EXPECT_EQ(Form().GetObjects()[2]->GetBounds().topLeft(), QPoint(108, 108));
  EXPECT_EQ(Form().GetObjects()[3]->GetBounds().topLeft(), QPoint(116, 116));
  // The last paste is selected, so this cuts the element at (116, 116). A cut sets the offset back
  // to 0.
  Press(Qt::Key_X, Qt::ControlModifier);
  EXPECT_EQ(Form().GetObjects().size(), 3u);
  Press(Qt::Key_V, Qt::ControlModifier);
  EXPECT_EQ(Form().GetObjects()[3]->GetBounds().topLeft(), QPoint(116, 116)) << "back where it was";
  // The view of the new form has an offset of its own, which starts at 0, so the element keeps its
  // place.
  Choose(Command::kFileNew);
  Press(Qt::Key_V, Qt::ControlModifier);
  ASSERT_EQ(Form().GetObjects().size(), 1u);
  EXPECT_EQ(Form().GetObjects()[0]->GetBounds(), QRect(116, 116, 80, 60));
}

TEST_F(FormsViewTest, AClipboardThatCantBeUsedChangesNothing) {
  const auto put = [](const QByteArray& bytes) {
    auto* clip = new QMimeData;
    clip->setData(kFormObjectsFormat, bytes);
    QApplication::clipboard()->setMimeData(clip);
  };
  Click({110, 110});
  // These bytes have the right format name but no readable content, so the paste ends with a
  // message before anything is added.
  put("damaged");
  boxes_.Expect("can't be used", kAnswerOk);
  Choose(Command::kPaste);

  CLKFormsDoc many;
  std::vector<CBaseObject*> boxes;
  // As many checkboxes as a form may have. With the one drawn below, the paste is one too many and
  // is refused as a whole: two shapes and one box remain.
  for (size_t i = 0; i < CLKFormsDoc::kMaxCheckboxes; ++i)
    boxes.push_back(&Add<CCheckbox>(many, {0, 0, 50, 20}));
  put(SerializeObjects(CSelectedObjectList(boxes)));
  Draw(Command::kCheckboxTool, {100, 300, 100, 20});
  boxes_.Expect("would exceed one or more", kAnswerOk);
  Choose(Command::kPaste);
  EXPECT_EQ(Form().GetObjects().size(), 3u);
}

TEST_F(FormsViewTest, AClickWaitsForNoProgramThatHoldsTheClipboard) {
  // Static, because the member function of a local class can't use an ordinary local variable.
  static int questions = 0;
  struct SlowClip : QMimeData {
    QStringList formats() const override {
      ++questions;
      return {"text/plain"};
    }
  };
  QApplication::clipboard()->setMimeData(new SlowClip);
  // Putting the clip there may have asked for its formats already; only questions during the click
  // count.
  questions = 0;
  Click({110, 110});
  EXPECT_EQ(questions, 0);
}

TEST_F(FormsViewTest, PicturesOfOtherProgramsComeToTheVisibleCorner) {
  QImage picture(30, 20, QImage::Format_RGB32);
  picture.fill(Qt::red);
  QApplication::clipboard()->setImage(picture);
  Choose(Command::kPaste);
  EXPECT_EQ(Form().GetObjects().back()->GetBounds(), QRect(10, 10, 30, 20));
  // With the clipboard empty, the image found there afterwards can only come from the copy. It is
  // converted because its pixel format may differ from that of the original.
  QApplication::clipboard()->clear();
  Choose(Command::kCopy);
  EXPECT_EQ(QApplication::clipboard()->image().convertToFormat(picture.format()), picture);
}

TEST_F(FormsViewTest, AFieldTakesItsTextWhereItStands) {
  auto& field = dynamic_cast<CEditText&>(Draw(Command::kEditTextTool, {100, 300, 200, 40}));
  // The field is still selected from being drawn, so one click is enough to open its text.
  Click({150, 310});
  Type("two words");
  Press(Qt::Key_Left);
  // The caret stands before the last letter, which this deletes. On an element the same keys would
  // remove the whole field.
  Press(Qt::Key_Delete, Qt::ControlModifier);
  EXPECT_EQ(field.GetText(), "two word") << "keys work on the text, not on the element";
  Press(Qt::Key_A, Qt::ControlModifier);
  Choose(Command::kCut);
  EXPECT_EQ(field.GetText(), "");
  // More than a field holds: the surplus is dropped while typing, and Return adds nothing to a
  // full text.
  Type(std::string(300, 'x').c_str());
  Press(Qt::Key_Return);
  EXPECT_EQ(field.GetText().size(), CEditText::kMaxTextLength);
  QApplication::clipboard()->setText(QString("\u03b1\u00e9\n"));
  Press(Qt::Key_A, Qt::ControlModifier);
  Press(Qt::Key_V, Qt::ControlModifier);
  EXPECT_EQ(field.GetText(), "\xE9\r\n") << "Greek can't be stored";

  Click({110, 110});
  // The text is closed now, so the key moves the rectangle by one and must not scroll the page as
  // well.
  Press(Qt::Key_Down);
  EXPECT_EQ(back_->GetBounds().top(), 101);
  EXPECT_EQ(View().verticalScrollBar()->value(), 0);
}

TEST_F(FormsViewTest, WhatIsPastedPushesNothingOutOfAField) {
  auto& field = dynamic_cast<CEditText&>(Draw(Command::kEditTextTool, {100, 300, 200, 40}));
  // 5 + 5 + 240 = 250 characters. The paste has room for five: 1, 2, the two of the line end, and
  // 3.
  const std::string before = "one\r\ntwo\r\n" + std::string(240, 'x');
  field.SetText(before);
  Click({150, 310});
  Press(Qt::Key_Home, Qt::ControlModifier);
  QApplication::clipboard()->setText("12\n3456");
  Press(Qt::Key_V, Qt::ControlModifier);
  EXPECT_EQ(field.GetText(), "12\r\n3" + before) << "as much as fits";
  // Frees one place, so of the two letters typed next only the 4 gets in.
  Press(Qt::Key_Backspace);
  Type("45");
  EXPECT_EQ(field.GetText(), "12\r\n4" + before) << "the caret stands behind it";
}

TEST_F(FormsViewTest, ATextStaysInPlaceWhileItIsWritten) {
  Draw(Command::kEditTextTool, {100, 300, 140, 60});
  Click({150, 310});
  const auto* text = dynamic_cast<QPlainTextEdit*>(QApplication::focusWidget());
  ASSERT_TRUE(text);
  // The letters need more than one line in a field of this width. The scroll bar is checked after
  // each key, since a shift sideways could be gone again by the end.
  for (const char letter : std::string("a b c d e f g h i j k l m n o p q r s t u v w x y z a b c d")) {
    QTest::keyClick(QApplication::focusWidget(), letter);
    EXPECT_EQ(text->horizontalScrollBar()->value(), 0) << letter;
  }
}

TEST_F(FormsViewTest, ABoxIsTickedByTheSecondClickButNotByADoubleClick) {
  auto& box = dynamic_cast<CCheckbox&>(Draw(Command::kCheckboxTool, {100, 300, 200, 20}));
  // Drawing has selected the box. Without this click the next one would tick it at once.
  Click({600, 600});
  Click({110, 310});
  EXPECT_FALSE(box.IsChecked());
  Click({110, 310});
  EXPECT_TRUE(box.IsChecked());
  // Serves as the first half of the double click: it unticks the box, and the double click takes
  // that back, so the box is ticked in the end.
  Click({110, 310});
  QTest::mouseDClick(View().widget(), Qt::LeftButton, {}, QPoint(126, 326));
  EXPECT_TRUE(box.IsChecked());
  EXPECT_TRUE(Frame().GetPropertiesWindow()->isVisible());
}

TEST_F(FormsViewTest, StylesFollowWhatTheSelectionHasInCommon) {
  auto& first = Add<CStaticText>(Form(), {100, 300, 100, 20});
  auto& second = Add<CStaticText>(Form(), {100, 340, 100, 20});
  first.GetTextStyle()->SetBold(true);
  Click({110, 310});
  EXPECT_TRUE(IsChecked(Command::kBold));
  Click({110, 350}, Qt::ShiftModifier);
  EXPECT_FALSE(IsChecked(Command::kBold));
  // Only one of the two is bold, so the first command makes both bold, and the second makes both
  // plain.
  Choose(Command::kBold);
  EXPECT_TRUE(first.GetTextStyle()->IsBold() && second.GetTextStyle()->IsBold());
  Choose(Command::kBold);
  EXPECT_FALSE(first.GetTextStyle()->IsBold() || second.GetTextStyle()->IsBold());
  Choose(Command::kAlignRight);
  EXPECT_EQ(second.GetTextStyle()->GetAlignment(), TextAlignment::kRight);
  EXPECT_TRUE(IsChecked(Command::kAlignRight));
  Form().SetModifiedFlag(false);
  Choose(Command::kAlignRight);
  EXPECT_TRUE(IsChecked(Command::kAlignRight));
  EXPECT_TRUE(Form().IsModified()) << "even though nothing changed";
  Click({110, 110}, Qt::ShiftModifier);
  EXPECT_FALSE(IsEnabled(Command::kBold)) << "a rectangle has no letters";
}

TEST_F(FormsViewTest, FaceAndSizeAreTypedIntoTheStyleBar) {
  auto& text = Add<CStaticText>(Form(), {100, 300, 100, 20});
  Click({110, 310});
  const QList<CLocalComboBox*> boxes = Frame().findChildren<CLocalComboBox*>();
  ASSERT_EQ(boxes.size(), 2);
  // Replaces the whole text of a box key by key, as a user would, and leaves it with the given
  // key.
  const auto type = [this](CLocalComboBox* box, const char* typed, Qt::Key end = Qt::Key_Return) {
    box->lineEdit()->setFocus();
    box->lineEdit()->selectAll();
    Press(Qt::Key_Backspace);
    Type(typed);
    Press(end);
  };
  // The beginning of a name is completed to a face from the list. An empty name, left with Tab,
  // changes nothing.
  type(boxes[0], "tim");
  EXPECT_EQ(text.GetTextStyle()->GetFaceName(), "Times New Roman");
  type(boxes[0], "", Qt::Key_Tab);
  EXPECT_EQ(text.GetTextStyle()->GetFaceName(), "Times New Roman");

  // The fraction is dropped, and the box then shows the size that the text really has.
  type(boxes[1], "12.5");
  EXPECT_EQ(text.GetTextStyle()->GetPointSize(), 12);
  EXPECT_EQ(boxes[1]->currentText(), "12");
  // Sizes out of range and input that is no plain number bring different messages. 1e9 and inf are
  // here because common number parsers accept them.
  for (const auto& [typed, message] : {std::pair("0.5", "must be between"),
                                       {"1639", "must be between"},
                                       {"1e9", "not a valid number"},
                                       {"inf", "not a valid number"}}) {
    SCOPED_TRACE(typed);
    boxes_.Expect(message, kAnswerOk);
    type(boxes[1], typed);
  }
  boxes_.Expect("must be between", kAnswerOk);
  type(boxes[1], "9999", Qt::Key_Down);
  EXPECT_EQ(boxes[1]->currentText(), "12") << "a refused size doesn't stay when its list is asked for";
  boxes[0]->setFocus();
  Click({110, 110});
  EXPECT_EQ(Selected(), Objects{&text}) << "the click only leaves the bar";
  EXPECT_TRUE(View().widget()->hasFocus());
  // Keeps the former handler, which is put back below. This one takes the focus from the window
  // while the message is shown, so the refused size has to go without the usual change of focus.
  const MessageBoxHandler script = SetMessageBoxHandler([](MessageBoxRequest&) {
    QApplication::setActiveWindow(nullptr);  // the desktop gives the focus back a little later
    return kAnswerOk;
  });
  type(boxes[1], "9999");
  EXPECT_EQ(boxes[1]->currentText(), "12") << "a refused size doesn't stay";
  QApplication::setActiveWindow(&Frame());
  boxes[1]->lineEdit()->setFocus();
  Type("abc");
  Click({110, 110});
  EXPECT_EQ(Selected(), Objects{&text}) << "nor does it after a message about the size";
  SetMessageBoxHandler(script);
  QApplication::setActiveWindow(&Frame());
  boxes[0]->setFocus();
  // The press that leaves the bar may come from any button. Having used it up here, the next left
  // click selects as usual.
  QTest::mouseClick(View().widget(), Qt::RightButton, {}, QPoint(700, 700));
  Click({310, 130});
  EXPECT_EQ(Selected(), Objects{front_}) << "the other button had left the bar";
  Click({110, 310});
  type(boxes[1], "99", Qt::Key_Escape);
  EXPECT_EQ(text.GetTextStyle()->GetPointSize(), 12);
  Press(Qt::Key_Down);
  EXPECT_EQ(text.GetBounds().top(), 301) << "the page has the keys again";
}

TEST_F(FormsViewTest, TheFormHasTheFocusAgainWhenAListCloses) {
  const CTextStyleManager& style = *Add<CStaticText>(Form(), {100, 300, 100, 20}).GetTextStyle();
  Click({110, 310});
  for (CLocalComboBox* box : Frame().findChildren<CLocalComboBox*>()) {
    const QString before = box->currentText();
    const auto openList = [box] {
      // Five pixels from the right edge is the arrow that opens the list.
      QTest::mouseClick(box, Qt::LeftButton, {}, {box->width() - 5, box->height() / 2});
      EXPECT_TRUE(box->view()->isVisible());
    };
    box->setFocus();
    box->lineEdit()->selectAll();
    Type("20");
    openList();
    QTest::keyClick(box->view(), Qt::Key_Escape);
    EXPECT_TRUE(View().widget()->hasFocus());
    EXPECT_EQ(box->currentText(), before) << "what was typed is dropped";
    openList();
    box->view()->window()->close();  // as Wayland does after a click on the desktop
    EXPECT_TRUE(View().widget()->hasFocus());
    openList();
    // Picks the last entry of each list, which explains the face and the size expected at the end.
    QTest::keyClick(box->view(), Qt::Key_End);
    QTest::keyClick(box->view(), Qt::Key_Return);
    EXPECT_TRUE(View().widget()->hasFocus());
  }
  EXPECT_EQ(style.GetFaceName(), "Times New Roman");
  EXPECT_EQ(style.GetPointSize(), 72);
}

TEST_F(FormsViewTest, ASizeCanBeTypedWithAPauseInAnotherProgram) {
  Choose(Command::kFileNew);
  CBaseObject& text = Draw(Command::kStaticTextTool, {100, 300, 100, 20});
  CLocalComboBox* const size = Frame().findChildren<CLocalComboBox*>()[1];
  size->setFocus();
  size->lineEdit()->selectAll();
  Type("3");
  QApplication::setActiveWindow(nullptr);
  // Leaving the program and coming back must neither apply nor drop the 3 that is half of the
  // input. Only then does the 0 make it 30.
  for (const QEvent::Type type : {QEvent::ApplicationDeactivate, QEvent::ApplicationActivate}) {
    QEvent event(type);
    QApplication::sendEvent(qApp, &event);
  }
  QApplication::setActiveWindow(&Frame());
  Type("0");
  Press(Qt::Key_Return);
  EXPECT_EQ(text.GetTextStyle()->GetPointSize(), 30);
  EXPECT_TRUE(View().widget()->hasFocus());
}

TEST_F(FormsViewTest, TheStyleBarGivesTheFocusToNoOtherForm) {
  // A second form is open now, whose page could get the focus by mistake. The view is remembered
  // to notice a change.
  Choose(Command::kFileNew);
  auto& text = Add<CStaticText>(Form(), {100, 300, 100, 20});
  Add<CRectangleShape>(Form(), {100, 100, 100, 20});
  const CLKFormsView* const view = &View();
  const QList<CLocalComboBox*> boxes = Frame().findChildren<CLocalComboBox*>();
  Click({110, 310});
  boxes[1]->setFocus();
  Press(Qt::Key_Tab);
  EXPECT_TRUE(boxes[0]->hasFocus());
  // The box that has the focus becomes disabled, and Qt then looks for another widget to pass it
  // to. It has to be the page of this form.
  Choose(Command::kSelectAll);
  EXPECT_FALSE(boxes[0]->isEnabled()) << "a rectangle has no letters";
  EXPECT_EQ(&View(), view);
  EXPECT_TRUE(View().widget()->hasFocus());

  Click({500, 500});
  Click({110, 310});
  EXPECT_EQ(Selected(), Objects{&text});
  boxes[1]->setFocus();
  // Hiding the bar takes the focus from its box in the same way.
  Frame().findChild<CStyleBar*>()->hide();
  EXPECT_EQ(&View(), view);
  EXPECT_TRUE(View().widget()->hasFocus());
}

TEST_F(FormsViewTest, PropertiesChangeTheElementThatTheyShowAndNoOther) {
  Choose(Command::kProperties);
  CPropertySheetFrame& window = *Frame().GetPropertiesWindow();
  // Looks up the page at each call, because another selection brings another page.
  const auto pageText = [&] { return dynamic_cast<QLabel&>(*window.Sheet().currentWidget()).text(); };
  EXPECT_EQ(pageText(), "Nothing selected");
  EXPECT_FALSE(IsEnabled(Command::kProperties));
  Click({110, 110});
  EXPECT_EQ(window.windowTitle(), "Shape Properties");
  window.Sheet().currentWidget()->findChild<QSpinBox*>()->setValue(5);
  EXPECT_EQ(dynamic_cast<CShape*>(back_)->GetLineWidth(), 5);
  EXPECT_EQ(dynamic_cast<CShape*>(front_)->GetLineWidth(), 2);

  window.Sheet().setCurrentIndex(1);
  Click({310, 130});
  EXPECT_EQ(window.Sheet().currentIndex(), 1) << "the user wants to see places";
  Drag({310, 130}, {320, 130});
  QSpinBox* const top = window.Sheet().currentWidget()->findChild<QSpinBox*>();
  EXPECT_EQ(top->value(), 100);
  // The lower edge stays at 160: with the top at 90 the height grows from 60 to 70.
  top->setValue(90);
  EXPECT_EQ(front_->GetBounds(), QRect(310, 90, 80, 70));
  Form().SetModifiedFlag(false);
  top->setFocus();
  top->selectAll();
  // 170 lies below the lower edge at 160. The box leaves the number alone while it is typed, and
  // after Return shows where the element really is.
  QTest::keyClicks(top, "170");
  EXPECT_EQ(top->value(), 170) << "on the way to it, 1 and 17 were no reason to meddle";
  QTest::keyClick(top, Qt::Key_Return);
  EXPECT_EQ(top->value(), front_->GetBounds().top());
  EXPECT_EQ(back_->GetBounds(), QRect(100, 100, 80, 60));

  Choose(Command::kSelectAll);
  EXPECT_EQ(pageText(), "More than one item selected");
  Choose(Command::kDelete);
  EXPECT_EQ(pageText(), "Nothing selected");
  window.close();
  EXPECT_TRUE(IsEnabled(Command::kProperties));
}

TEST_F(FormsViewTest, ThePropertiesComeBackWhereTheUserHasPutThem) {
  Choose(Command::kProperties);
  CPropertySheetFrame& window = *Frame().GetPropertiesWindow();
  const QPoint centre = window.pos();
  // Moves the native window, as the user's desktop would. The widget learns of it later, hence the
  // wait before its position is read.
  window.windowHandle()->setPosition(window.windowHandle()->position() + QPoint(50, 30));
  ASSERT_TRUE(QTest::qWaitFor([&] { return window.pos() != centre; }, kPatience));
  const QPoint place = window.pos();
  window.close();
  Choose(Command::kProperties);
  EXPECT_EQ(window.pos(), place);
}

TEST_F(FormsViewTest, ALabelGetsItsTextRightAfterADoubleClick) {
  auto& label = dynamic_cast<CStaticText&>(Draw(Command::kStaticTextTool, {100, 300, 200, 20}));
  QTest::mouseDClick(View().widget(), Qt::LeftButton, {}, QPoint(130, 326));
  // Typing goes to whatever has the focus, so the properties window must be active first. No
  // further click is needed to reach the text.
  ASSERT_TRUE(QTest::qWaitFor([&] { return QApplication::activeWindow() == Frame().GetPropertiesWindow(); },
                              kPatience));
  Type("Subject:");
  EXPECT_EQ(label.GetText(), "Subject:");
}

TEST_F(FormsViewTest, AFieldsKindAndScrollBarAreProperties) {
  const auto draw = [&](int top, int height) -> CEditText& {
    return dynamic_cast<CEditText&>(Draw(Command::kEditTextTool, {100, top, 200, height}));
  };
  // A field gets the scroll bar by itself when it is at least 65 high and no other field has it.
  // 64 is just too low.
  EXPECT_FALSE(draw(200, 64).HasScrollBar()) << "too low for a long text";
  CEditText& body = draw(300, 65);
  EXPECT_TRUE(body.HasScrollBar());
  CEditText& date = draw(420, 65);
  EXPECT_FALSE(date.HasScrollBar()) << "one field has it already";
  Choose(Command::kProperties);
  QWidget& page = *Frame().GetPropertiesWindow()->Sheet().currentWidget();
  QCheckBox& scrollBar = *page.findChild<QCheckBox*>();
  // The scroll bar would have to be taken from body. After the answer no, it stays there and the
  // tick goes away.
  boxes_.Expect("Do you want this item to have the scroll bar", kAnswerNo);
  scrollBar.click();
  EXPECT_FALSE(scrollBar.isChecked());
  EXPECT_TRUE(body.HasScrollBar());
  // The first kind is the date. It gives the field a fixed text and rules out the scroll bar.
  page.findChildren<QRadioButton*>().front()->click();
  EXPECT_EQ(date.GetText(), "<Date>");
  EXPECT_EQ(date.UpdateFieldKind(), FieldKind::kDate);
  EXPECT_FALSE(scrollBar.isEnabled());
}

}  // namespace
}  // namespace lark
