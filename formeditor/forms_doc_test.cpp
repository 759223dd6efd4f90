/*
 * Checks CLKFormsDoc in memory: how many elements it takes, which one lies on top at a point,
 * which changes it reports, and what page size it has when no printer answers. The tests share no
 * state, since the fixture makes a new form for each. Signals are caught by lambdas that record
 * their arguments, and expected message boxes are announced beforehand.
 */
#include "formeditor/forms_doc.h"

#include <gtest/gtest.h>

#include <QPrinterInfo>
#include <chrono>
#include <cstdlib>

#include "formeditor/form_test_support.h"
#include "platform/message_box_test_support.h"
#include "testing/scripted_server.h"

namespace lark {
namespace {

class FormsDocTest : public testing::Test {
 protected:
  QApplication& application_ = OffscreenApplication();
  TemporaryHome home_;
  ScriptedBoxes boxes_;
  CLKFormsDoc form_;
};

TEST_F(FormsDocTest, LimitsWhatAUserAdds) {
  CEditText* const field = &Add<CEditText>(form_, {});
  for (size_t i = 1; i < CLKFormsDoc::kMaxEditTexts; ++i) Add<CEditText>(form_, {});
  // The class is passed as a type_identity value so that it can be deduced; a template lambda
  // can't simply be called with a type in angle brackets.
  const auto addOne = [&]<typename Class>(std::type_identity<Class>) {
    return form_.AddObject(std::make_unique<Class>(form_, QRect())) != nullptr;
  };
  boxes_.Expect("maximum number of items", kAnswerOk);
  EXPECT_FALSE(addOne(std::type_identity<CEditText>()));
  form_.RemoveObject(field);
  EXPECT_TRUE(addOne(std::type_identity<CEditText>()));

  CLKFormsDoc::ObjectList checkboxes;
  for (size_t i = 0; i < 27; ++i) checkboxes.push_back(std::make_unique<CCheckbox>(form_, QRect()));
  EXPECT_FALSE(form_.HasRoomFor(checkboxes));
  boxes_.Expect("maximum number of items", kAnswerOk);
  // Of the 27, the 25 that fit are added and one box tells of the rest. Limits count by kind: the
  // full set of checkboxes leaves room for 50 lines.
  EXPECT_EQ(form_.AddObjects(std::move(checkboxes)).size(), 25u);

  for (int i = 0; i < 50; ++i) EXPECT_TRUE(addOne(std::type_identity<CLineShape>()));
  boxes_.Expect("maximum number of items", kAnswerOk);
  EXPECT_FALSE(addOne(std::type_identity<CLineShape>()));
}

TEST_F(FormsDocTest, FindsTheTopmostElement) {
  CBaseObject* const back = &Add<CRectangleShape>(form_, {10, 10, 50, 50});
  CBaseObject* const middle = &Add<CRectangleShape>(form_, {20, 20, 50, 50});
  CBaseObject* const front = &Add<CRectangleShape>(form_, {30, 30, 50, 50});
  const QPoint shared(40, 40);
  const auto top = [&] { return form_.ObjectAt(shared, {}); };
  EXPECT_EQ(top(), front);
  // From back to front the order is now back, front, middle. MoveToFront makes it front, middle,
  // back; MoveToBack then gives back, front, middle, and MoveForward back, middle, front.
  form_.MoveBackward(front);
  EXPECT_EQ(top(), middle);
  form_.MoveToFront(back);
  EXPECT_EQ(top(), back);
  form_.MoveToBack(back);
  form_.MoveForward(front);
  EXPECT_EQ(top(), front);
  form_.SetModifiedFlag(false);
  form_.MoveForward(front);
  EXPECT_TRUE(form_.IsModified()) << "even though it is in front already";

  // Two units left of the back shape, whose edge is at 10, and half-way down its side (10 + 25).
  // Only a selected shape has a handle there.
  const QPoint besides(8, 35);
  EXPECT_EQ(form_.ObjectAt(besides, {}), nullptr);
  EXPECT_EQ(form_.ObjectAt(besides, CSelectedObjectList({back})), back) << "by its handle";
}

TEST_F(FormsDocTest, TellsWhatChanges) {
  CRectangleShape& shape = Add<CRectangleShape>(form_, {10, 10, 50, 50});
  form_.SetModifiedFlag(false);
  QRect area;
  int changes = 0;
  QObject::connect(&form_, &CLKFormsDoc::ObjectChanged, [&](CBaseObject* object, const QRect& changed) {
    EXPECT_EQ(object, &shape);
    area = changed;
    ++changes;
  });
  shape.MoveTo(shape.GetBounds());
  shape.SetLineWidth(shape.GetLineWidth());
  EXPECT_FALSE(form_.IsModified());
  EXPECT_EQ(changes, 0);

  shape.MoveTo({100, 10, 50, 50});
  EXPECT_TRUE(form_.IsModified());
  EXPECT_EQ(changes, 1);
  EXPECT_TRUE(area.contains(QRect(10, 10, 140, 50))) << "the old place and the new one";
  shape.SetLineWidth(5);
  EXPECT_EQ(changes, 2);

  CBaseObject* removed = nullptr;
  QObject::connect(&form_, &CLKFormsDoc::ObjectRemoved, [&](CBaseObject* object) { removed = object; });
  // The form hands over ownership. Without keeping the result, the shape would be gone before the
  // calls below use it.
  const std::unique_ptr<CBaseObject> taken = form_.RemoveObject(&shape);
  EXPECT_EQ(removed, taken.get());
  shape.SetLineWidth(6);
  EXPECT_EQ(changes, 2) << "it belongs to no form";
}

TEST_F(FormsDocTest, HasALetterPageWithoutAPrinter) {
  if (!QPrinterInfo::defaultPrinter().isNull()) GTEST_SKIP() << "there is a printer";
  EXPECT_EQ(form_.GetPageSize(), QSize(850, 1100));
}

TEST_F(FormsDocTest, WaitsOnlyAMomentForAPrintServerThatSaysNothing) {
  ScriptedServer server([](ServerTalk& talk) { talk.StaySilent(); });
  setenv("CUPS_SERVER", ("127.0.0.1:" + std::to_string(server.Port())).c_str(), 1);
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < 3; ++i) EXPECT_EQ(CLKFormsDoc().GetPageSize(), QSize(850, 1100));
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
  // Makes sure that the silent server was really asked; otherwise the time limit would prove
  // nothing.
  EXPECT_GE(server.Connections(), 1);
  unsetenv("CUPS_SERVER");
}

}  // namespace
}  // namespace lark
