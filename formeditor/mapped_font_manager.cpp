/*
 * Translates between the typeface numbers of form files and typeface names, with one small table
 * for both directions. A number that isn't in the table can still get a name through the stored
 * size, while an unlisted name gets no number.
 */
#include "formeditor/mapped_font_manager.h"

#include <QByteArrayView>
#include <algorithm>

namespace lark {
namespace {

struct FaceNumber {
  uint16_t number;
  std::string_view face;
};

// A face that occurs twice is written with its first number.
constexpr FaceNumber kFaceNumbers[] = {
    {0, "System"},    {22, "Courier New"},  {3, "Times New Roman"},
    {21, "Arial"},    {4, "MS Sans Serif"}, {2, "MS Serif"},
    {16, "Garamond"}, {23, "Symbol"},       {20, "Times New Roman"},
};

constexpr std::string_view kFaceOfCommonSizes = "Arial";
constexpr uint16_t kCommonSizes[] = {8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72};

}  // namespace

bool AreSameFaces(std::string_view a, std::string_view b) {
  return QByteArrayView(a).compare(QByteArrayView(b), Qt::CaseInsensitive) == 0;
}

std::optional<std::string_view> CMappedFontManager::FaceNameForNumber(uint16_t number, uint16_t storedSize) {
  const auto row = std::ranges::find(kFaceNumbers, number, &FaceNumber::number);
  if (row != std::end(kFaceNumbers)) return row->face;
  // Number 99 with size 12 gives "Arial"; with size 13 it gives nothing.
  if (std::ranges::count(kCommonSizes, storedSize) > 0) return kFaceOfCommonSizes;
  return std::nullopt;
}

std::optional<uint16_t> CMappedFontManager::NumberForFaceName(std::string_view face) {
  // The first match wins, so the order of the rows counts: 20 reads as "Times New Roman", which is
  // written back as 3.
  const auto row = std::ranges::find_if(
      kFaceNumbers, [face](const FaceNumber& entry) { return AreSameFaces(entry.face, face); });
  if (row == std::end(kFaceNumbers)) return std::nullopt;
  return row->number;
}

}  // namespace lark
