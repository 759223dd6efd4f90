/*
 * Keeps the font and alignment of one text element and turns them into what Qt needs for painting.
 * The setters go through Change, which tells the element when a value really differs; Deserialize
 * fills the members directly and tells nobody. A substitute for a missing face is chosen only when
 * a font is made, so face_ keeps the name it was given.
 */
#include "formeditor/text_style_manager.h"

#include <algorithm>

#include "formeditor/base_object.h"
#include "formeditor/form_texts.h"
#include "formeditor/form_units.h"
#include "formeditor/mapped_font_manager.h"
#include "platform/desktop/display_text.h"

namespace lark {
namespace {

constexpr uint16_t kNumberOfArial = 21;

// Where these faces are missing, what Qt would take for them runs wide: labels would lose words.
struct Substitute {
  std::string_view face;
  std::string_view shown;
};
constexpr Substitute kSubstitutes[] = {{"MS Sans Serif", "Arial"},
                                       {"System", "Arial"},
                                       {"MS Serif", "Times New Roman"},
                                       {"Garamond", "Times New Roman"}};

// A face is replaced only if it is listed and not installed: "System" becomes "Arial" where it is
// missing and stays "System" where it exists. Otherwise the result is a view of the argument,
// which has to outlive it.
std::string_view ShownFace(std::string_view face) {
  for (const Substitute& row : kSubstitutes) {
    if (AreSameFaces(row.face, face) && !IsFontInstalled(face)) return row.shown;
  }
  return face;
}

}  // namespace

QFont MakeFormFont(const std::string& face, int points) {
  QFont font;
  // With an empty name the font keeps Qt's default family.
  if (!face.empty()) font.setFamilies({DisplayText(ShownFace(face))});
  // The size is set in pixels because one pixel of the font is one form unit here, whatever the
  // resolution of the device. Qt takes no pixel size below 1, hence the lower limit.
  font.setPixelSize(std::max(MulDiv(points, kFormUnitsPerInch, kPointsPerInch), 1));
  // Otherwise letters are moved to whole pixels of the screen, and lines break elsewhere than on paper.
  font.setHintingPreference(QFont::PreferNoHinting);
  return font;
}

CTextStyleManager::CTextStyleManager(CBaseObject& element)
    : element_(element), face_(LoadString(FormString::kDefaultFace)), points_(kDefaultPointSize) {}

// Everything is copied but the element: each style reports to the one it was made for.
CTextStyleManager::CTextStyleManager(CBaseObject& element, const CTextStyleManager& source)
    : element_(element),
      face_(source.face_),
      points_(source.points_),
      isBold_(source.isBold_),
      isItalic_(source.isItalic_),
      isUnderline_(source.isUnderline_),
      alignment_(source.alignment_) {}

// Setting a value that is already there must not mark the form modified. The template can stand
// here because its uses are all in this file.
template <typename T>
void CTextStyleManager::Change(T& member, T value) {
  if (member == value) return;
  member = std::move(value);
  element_.Changed();
}

void CTextStyleManager::SetFaceName(std::string_view face) { Change(face_, std::string(face)); }
// Sizes out of range are moved to the nearest limit: 0 becomes 1 and 5000 becomes 1638.
void CTextStyleManager::SetPointSize(int points) { Change(points_, std::clamp(points, 1, kMaxPointSize)); }
void CTextStyleManager::SetBold(bool isBold) { Change(isBold_, isBold); }
void CTextStyleManager::SetItalic(bool isItalic) { Change(isItalic_, isItalic); }
void CTextStyleManager::SetUnderline(bool isUnderline) { Change(isUnderline_, isUnderline); }
void CTextStyleManager::SetAlignment(TextAlignment alignment) { Change(alignment_, alignment); }

QFont CTextStyleManager::GetFont() const {
  QFont font = MakeFormFont(face_, points_);
  font.setBold(isBold_);
  font.setItalic(isItalic_);
  font.setUnderline(isUnderline_);
  return font;
}

// An alignment of 5 from a file ends in the default and is drawn left, while alignment_ itself
// keeps the 5.
Qt::Alignment CTextStyleManager::GetQtAlignment() const {
  switch (alignment_) {
    case TextAlignment::kCenter:
      return Qt::AlignHCenter;
    case TextAlignment::kRight:
      return Qt::AlignRight;
    default:
      return Qt::AlignLeft;
  }
}

uint16_t CTextStyleManager::GetFontNumber() const {
  return CMappedFontManager::NumberForFaceName(face_).value_or(kNumberOfArial);
}

void CTextStyleManager::SetFontByNumber(uint16_t number, uint16_t storedSize) {
  // A number without a face gives an empty name, for which MakeFormFont sets no family.
  SetFaceName(CMappedFontManager::FaceNameForNumber(number, storedSize).value_or(std::string_view()));
}

void CTextStyleManager::Serialize(QDataStream& stream) const {
  // Deserialize reads the same fields in the same order and widths; a change here needs the same
  // change there.
  stream << QByteArray::fromStdString(face_) << qint32{points_} << isBold_ << isItalic_ << isUnderline_
         << static_cast<qint8>(alignment_);
}

void CTextStyleManager::Deserialize(QDataStream& stream) {
  QByteArray face;
  qint32 points = 0;
  qint8 alignment = 0;
  stream >> face >> points >> isBold_ >> isItalic_ >> isUnderline_ >> alignment;
  // SetPointSize would clamp a bad size; here it marks the stream as corrupt instead, so the
  // caller has to look at the stream's status afterwards.
  if (points < 1 || points > kMaxPointSize) stream.setStatus(QDataStream::ReadCorruptData);
  face_ = face.toStdString();
  points_ = points;
  alignment_ = static_cast<TextAlignment>(alignment);
}

}  // namespace lark
