#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "formeditor/base_object.h"
#include "formeditor/text_style_manager.h"

namespace lark {

// The selected elements of a view, in the order in which they were selected. They belong to the document.
class CSelectedObjectList {
 public:
  CSelectedObjectList() = default;
  explicit CSelectedObjectList(std::vector<CBaseObject*> objects) : objects_(std::move(objects)) {}

  bool IsEmpty() const { return objects_.empty(); }
  size_t GetCount() const { return objects_.size(); }
  auto begin() const { return objects_.begin(); }
  auto end() const { return objects_.end(); }
  // The one that was selected first; null when nothing is selected.
  CBaseObject* GetHeadObject() const { return objects_.empty() ? nullptr : objects_.front(); }

  bool Contains(const CBaseObject* object) const {
    return std::find(objects_.begin(), objects_.end(), object) != objects_.end();
  }
  void Add(CBaseObject* object) {
    if (!Contains(object)) objects_.push_back(object);
  }
  void Remove(const CBaseObject* object) { std::erase(objects_, object); }
  void Clear() { objects_.clear(); }

  // Whether there are any elements, and all have a font that can be chosen.
  bool AllHaveTextStyle() const;

  // What all elements have in common; none when they differ, or one has no text style, or nothing is
  // selected. Faces may differ in letter case: the first spelling counts.
  std::optional<std::string> GetCommonFaceName() const;
  std::optional<int> GetCommonSizeTwips() const;
  std::optional<TextAlignment> GetCommonAlignment() const;

  // For all elements that have a text style. Marks the form modified unless nothing is selected.
  void SetFaceName(std::string_view face);
  void SetSizeTwips(int twips);

 private:
  std::vector<CBaseObject*> objects_;
};

}  // namespace lark
