/*
 * Checks that copied elements arrive unchanged in another form and that damaged bytes are refused.
 * The fixture fills a form, adds a loaded picture and an OLE image and selects everything; both
 * tests serialize that selection. Sameness is judged from outside, by the painted image and the
 * saved file.
 */
#include "formeditor/object_clipboard.h"

#include <gtest/gtest.h>

#include <random>

#include "formeditor/base_ole_obj.h"
#include "formeditor/form_test_support.h"
#include "platform/message_box_test_support.h"

namespace lark {
namespace {

class ObjectClipboardTest : public testing::Test {
 protected:
  ObjectClipboardTest() {
    FillWithEveryKind(form_, home_);
    Add<CPicture>(form_, {0, 400, 0, 0}).LoadBitmap(WritePicture(home_, {50, 40}));
    QImage picture(20, 10, QImage::Format_ARGB32);
    picture.fill(Qt::red);
    form_.AddObject(std::make_unique<CBaseOleObj>(form_, QPoint(60, 400), picture));
    for (const auto& object : form_.GetObjects()) all_.Add(object.get());
  }

  static QImage Paint(const CLKFormsDoc& form) {
    QImage image(500, 450, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    form.DrawObjects(painter, DrawTarget::kScreen, image.rect(), {});
    return image;
  }

  // The order matters: the application is there before the members that follow, and all_, which is
  // given bare pointers to the elements of form_, is destroyed before it.
  QApplication& application_ = OffscreenApplication();
  TemporaryHome home_;
  ScriptedBoxes boxes_;
  CLKFormsDoc form_;
  CSelectedObjectList all_;
};

TEST_F(ObjectClipboardTest, CarriesEveryKindOfElementToAnotherForm) {
  CLKFormsDoc other;
  auto objects = DeserializeObjects(SerializeObjects(all_), other);
  ASSERT_TRUE(objects);
  other.AddObjects(std::move(*objects));
  EXPECT_EQ(Paint(other), Paint(form_));
  ASSERT_TRUE(other.GetBodyField());
  ASSERT_TRUE(form_.DoSave(home_.Path("1.frm")) && other.DoSave(home_.Path("2.frm")));
  EXPECT_EQ(home_.Read("2.frm"), home_.Read("1.frm"));

  // The copies are made for the very form that holds the originals, then destroyed without joining
  // it. That must not cost the form its own body field.
  objects = DeserializeObjects(SerializeObjects(all_), form_);
  ASSERT_TRUE(objects);
  objects.reset();
  EXPECT_TRUE(form_.GetBodyField()) << "the scroll bar stays where it is";
}

TEST_F(ObjectClipboardTest, RefusesDamageWhole) {
  const QByteArray whole = SerializeObjects(all_);
  CLKFormsDoc other;
  // Starts at 0, where even the count is missing, and cuts the bytes at each later place too.
  for (int length = 0; length < whole.size(); ++length) {
    EXPECT_FALSE(DeserializeObjects(whole.first(length), other)) << length;
  }
  EXPECT_FALSE(DeserializeObjects(whole + '\0', other));
  // The first four letters read as a count, the other four as the length of a name that has no
  // bytes left.
  EXPECT_FALSE(DeserializeObjects("anything", other));
  EXPECT_EQ(other.GetObjects().size(), 0u);

  // Damage that still reads as elements gives odd ones: painting them must be safe.
  std::mt19937 random(1);
  int odd = 0;
  for (int i = 0; i < 300; ++i) {
    QByteArray damaged = whole;
    damaged[random() % damaged.size()] = static_cast<char>(random());
    CLKFormsDoc form;
    auto objects = DeserializeObjects(damaged, form);
    if (!objects) continue;
    form.AddObjects(std::move(*objects));
    Paint(form);
    ++odd;
  }
  // Without this the loop would also pass if it refused every damaged copy and painted nothing.
  EXPECT_GT(odd, 0);
}

}  // namespace
}  // namespace lark
