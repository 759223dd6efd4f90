/*
 * Builds a form with every kind of element for tests that save, load or draw one. Elements are
 * created with their bounds, handed over to the document and then changed through a reference, so
 * that their setters work on an object that already belongs to a form. The picture comes from a
 * bitmap drawn on the spot in the test's temporary folder.
 */
#pragma once

#include <QImage>
#include <memory>
#include <utility>

#include "formeditor/checkbox.h"
#include "formeditor/edit_text.h"
#include "formeditor/forms_doc.h"
#include "formeditor/picture.h"
#include "formeditor/shapes.h"
#include "formeditor/static_text.h"
#include "platform/desktop/desktop_test_support.h"
#include "platform/paths.h"
#include "testing/temporary_home.h"

namespace lark {

// The reference is taken before the document becomes the owner. It is good only while the form
// keeps the object, so the form must have room for one more.
template <typename Class>
Class& Add(CLKFormsDoc& form, const QRect& bounds) {
  auto object = std::make_unique<Class>(form, bounds);
  Class& added = *object;
  form.AddObject(std::move(object));
  return added;
}

// A picture file with a frame and a diagonal, so that every displaced pixel shows.
inline QString WritePicture(const TemporaryHome& home, const QSize& size) {
  QImage image(size, QImage::Format_RGB32);
  for (int y = 0; y < size.height(); ++y) {
    for (int x = 0; x < size.width(); ++x) {
      // In a picture of 30 by 20 the diagonal ends at (19, 19), in the bottom row but not in the
      // corner.
      const bool isBlack = x == 0 || y == 0 || x == size.width() - 1 || y == size.height() - 1 || x == y;
      image.setPixel(x, y, isBlack ? qRgb(0, 0, 0) : qRgb(255, 255, 255));
    }
  }
  // The name is fixed, so a second picture in the same home replaces the first.
  const QString path = QString::fromStdString(HostPath(home.Path("picture.bmp")));
  image.save(path);
  return path;
}

// Elements of every kind, with values that differ from those of new ones.
inline void FillWithEveryKind(CLKFormsDoc& form, const TemporaryHome& home) {
  auto& subject = Add<CEditText>(form, {80, 40, 380, 22});
  subject.GetTextStyle()->SetBold(true);
  auto& body = Add<CEditText>(form, {20, 180, 440, 160});
  body.SetText("First line\r\nsecond line");
  // Only the body gets a scroll bar; the subject has to stay without one.
  body.SetScrollBar(true, true);
  auto& label = Add<CStaticText>(form, {20, 42, 55, 20});
  label.SetText("Subject:");
  label.GetTextStyle()->SetAlignment(TextAlignment::kRight);
  auto& title = Add<CStaticText>(form, {20, 6, 440, 28});
  title.SetText("Caf\xE9 order");
  title.GetTextStyle()->SetFaceName("Times New Roman");
  title.GetTextStyle()->SetPointSize(16);
  title.GetTextStyle()->SetItalic(true);
  title.GetTextStyle()->SetUnderline(true);
  title.GetTextStyle()->SetAlignment(TextAlignment::kCenter);
  auto& date = Add<CEditText>(form, {320, 76, 140, 20});
  date.SetFieldKind(FieldKind::kDate);
  date.SetText("<Date>");
  auto& checkbox = Add<CCheckbox>(form, {20, 76, 140, 18});
  checkbox.SetLabel("Urgent");
  checkbox.SetChecked(true);
  Add<CLineShape>(form, {20, 104, 440, 8}).SetLineWidth(3);
  // Taller than wide, unlike the line before it, so both directions occur. It also keeps the line
  // width that it was created with.
  Add<CLineShape>(form, {300, 116, 8, 56});
  Add<CRectangleShape>(form, {20, 116, 60, 50}).SetLineWidth(1);
  Add<CRoundRectangleShape>(form, {100, 116, 60, 50});
  Add<CEllipseShape>(form, {180, 116, 80, 50}).SetLineWidth(4);
  Add<CPicture>(form, {330, 120, 0, 0}).LoadBitmap(WritePicture(home, {30, 20}));
}

}  // namespace lark
