#pragma once

#include <QTextOption>
#include <string>

#include "formeditor/base_object.h"
#include "formeditor/text_style_manager.h"
#include "platform/desktop/display_text.h"

namespace lark {

// A form's text as Qt shows it: with one character at the end of each line.
inline QString FieldText(std::string_view formText) {
  return DisplayText(formText).replace("\r\n", "\n").replace('\r', '\n');
}

// An element that shows a text in a font of its own. Lines end in CR LF.
class TextObject : public CBaseObject {
 public:
  // Files hold the length in one byte.
  static constexpr size_t kMaxTextLength = 255;

  const std::string& GetText() const { return text_; }
  virtual void SetText(std::string text);

  CTextStyleManager* GetTextStyle() override { return &style_; }

  // Where the text stands: a live control for it belongs here.
  virtual QRect GetTextRect() const { return GetBounds(); }

  void Serialize(QDataStream& stream) const override;
  void Deserialize(QDataStream& stream) override;

 protected:
  TextObject(CLKFormsDoc& document, ObjectType type, const QSize& minSize, TrackerBorder trackerBorder,
             std::string text);
  TextObject(const TextObject& source);

  // Draws the text from the top of its rectangle on, cut where that ends.
  void DrawText(QPainter& painter, DrawTarget target, QTextOption::WrapMode wrapMode) const;

  void WriteStyle(BigEndianWriter& file) const;
  void ReadStyle(BigEndianReader& file);

 private:
  std::string text_;
  CTextStyleManager style_;
};

}  // namespace lark
