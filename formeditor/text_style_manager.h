#pragma once

#include <QDataStream>
#include <QFont>
#include <cstdint>
#include <string>
#include <string_view>

namespace lark {

class CBaseObject;

// The values are those of form files, which may hold others too: they look like kLeft.
enum class TextAlignment : int8_t { kLeft = 0, kCenter = 1, kRight = -1 };

inline constexpr int kTwipsPerPoint = 20;
inline constexpr int kDefaultPointSize = 10;
inline constexpr int kMaxPointSize = 1638;

// A font for painting in form units. Its letters keep their distances at every scale.
QFont MakeFormFont(const std::string& face, int points);

// Font and alignment of one text element: at first 10 point Arial, left. Every change marks the form modified
// and tells its views.
class CTextStyleManager {
 public:
  explicit CTextStyleManager(CBaseObject& element);
  // The same style for another element.
  CTextStyleManager(CBaseObject& element, const CTextStyleManager& source);
  CTextStyleManager(const CTextStyleManager&) = delete;
  CTextStyleManager& operator=(const CTextStyleManager&) = delete;

  const std::string& GetFaceName() const { return face_; }
  void SetFaceName(std::string_view face);

  // Whole points from 1 to kMaxPointSize; twentieths are cut off.
  int GetPointSize() const { return points_; }
  void SetPointSize(int points);
  int GetSizeTwips() const { return points_ * kTwipsPerPoint; }
  void SetSizeTwips(int twips) { SetPointSize(twips / kTwipsPerPoint); }

  bool IsBold() const { return isBold_; }
  void SetBold(bool isBold);
  bool IsItalic() const { return isItalic_; }
  void SetItalic(bool isItalic);
  bool IsUnderline() const { return isUnderline_; }
  void SetUnderline(bool isUnderline);

  TextAlignment GetAlignment() const { return alignment_; }
  void SetAlignment(TextAlignment alignment);

  // For painting and for live controls, in form units.
  QFont GetFont() const;
  Qt::Alignment GetQtAlignment() const;

  // The number for form files. A face without one is stored as Arial.
  uint16_t GetFontNumber() const;
  // The size only helps to find a face for an unknown number: see CMappedFontManager.
  void SetFontByNumber(uint16_t number, uint16_t storedSize);

  void Serialize(QDataStream& stream) const;
  void Deserialize(QDataStream& stream);

 private:
  template <typename T>
  void Change(T& member, T value);

  CBaseObject& element_;
  std::string face_;
  int points_;
  bool isBold_ = false;
  bool isItalic_ = false;
  bool isUnderline_ = false;
  TextAlignment alignment_ = TextAlignment::kLeft;
};

}  // namespace lark
