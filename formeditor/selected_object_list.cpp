/*
 * Reads and changes the text style of all selected elements together. The getters go through
 * GetCommon, which gives a value if the elements agree on it, and the setters through SetAll,
 * which passes over elements without a text style.
 */
#include "formeditor/selected_object_list.h"

#include <functional>

#include "formeditor/forms_doc.h"
#include "formeditor/mapped_font_manager.h"

namespace lark {
namespace {

// The value of `get` that all elements share; none when they differ or one has no text style.
template <typename Get, typename Equals = std::equal_to<>>
auto GetCommon(const CSelectedObjectList& objects, Get get, Equals equals = {}) {
  using Value = std::decay_t<std::invoke_result_t<Get, const CTextStyleManager&>>;
  std::optional<Value> common;
  for (CBaseObject* object : objects) {
    const CTextStyleManager* style = object->GetTextStyle();
    // The first element supplies the value and the others are measured against it: sizes 200, 200
    // and 240 end at the third with none. The empty optional is spelled out because both returns
    // must have the same type for auto.
    if (!style || (common && !equals(*common, get(*style)))) return std::optional<Value>();
    if (!common) common = get(*style);
  }
  return common;
}

template <typename Set>
void SetAll(const CSelectedObjectList& objects, Set set) {
  // Without elements there is no head object to reach the document through.
  if (objects.IsEmpty()) return;
  for (CBaseObject* object : objects) {
    if (CTextStyleManager* style = object->GetTextStyle()) set(*style);
  }
  // Once is enough for the whole list, as long as its elements belong to one document.
  objects.GetHeadObject()->GetDocument().SetModifiedFlag();
}

}  // namespace

bool CSelectedObjectList::AllHaveTextStyle() const {
  // all_of is true for an empty list, hence the first test.
  return !IsEmpty() && std::ranges::all_of(objects_, &CBaseObject::HasTextStyle);
}

std::optional<std::string> CSelectedObjectList::GetCommonFaceName() const {
  return GetCommon(*this, std::mem_fn(&CTextStyleManager::GetFaceName), AreSameFaces);
}

std::optional<int> CSelectedObjectList::GetCommonSizeTwips() const {
  return GetCommon(*this, std::mem_fn(&CTextStyleManager::GetSizeTwips));
}

std::optional<TextAlignment> CSelectedObjectList::GetCommonAlignment() const {
  return GetCommon(*this, std::mem_fn(&CTextStyleManager::GetAlignment));
}

void CSelectedObjectList::SetFaceName(std::string_view face) {
  SetAll(*this, [face](CTextStyleManager& style) { style.SetFaceName(face); });
}

void CSelectedObjectList::SetSizeTwips(int twips) {
  SetAll(*this, [twips](CTextStyleManager& style) { style.SetSizeTwips(twips); });
}

}  // namespace lark
