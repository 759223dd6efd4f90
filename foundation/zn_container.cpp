/*
 * Keeps the item list and its cursor in step. The end of the list doubles as "no cursor" and as
 * "not found", so an absent reference makes an insertion land at the end. Insertions don't disturb
 * the cursor, as list iterators stay valid.
 */
#include "foundation/zn_container.h"

#include <algorithm>
#include <iterator>

namespace lark {

std::list<void*>::iterator S_List::Find(const void* item) {
  return std::find(items_.begin(), items_.end(), item);
}

bool S_List::Append(void* item) {
  if (!item) return false;
  items_.push_back(item);
  return true;
}

bool S_List::InsertAfter(void* item, const void* reference) {
  if (!item) return false;
  auto place = Find(reference);
  // The end itself can't be stepped past, so only a found place moves on by one.
  items_.insert(place == items_.end() ? place : std::next(place), item);
  return true;
}

bool S_List::InsertBefore(void* item, const void* reference) {
  if (!item) return false;
  items_.insert(Find(reference), item);
  return true;
}

bool S_List::Remove(const void* item) {
  auto place = Find(item);
  if (place == items_.end()) return false;
  // Asked before the erase, which makes an iterator to the erased place invalid.
  const bool isCursor = place == cursor_;
  auto next = items_.erase(place);
  if (isCursor) cursor_ = next;
  return true;
}

void S_List::RemoveAll() {
  items_.clear();
  cursor_ = items_.end();
}

void* S_List::First() {
  cursor_ = items_.begin();
  return Current();
}

void* S_List::Next() {
  cursor_ = cursor_ == items_.end() ? items_.begin() : std::next(cursor_);
  return Current();
}

}  // namespace lark
