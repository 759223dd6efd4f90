#pragma once

#include <cstddef>
#include <list>

namespace lark {

// Item pointers in order, with one cursor. Items are found by their address and never deleted; a null item is
// refused. An item may be in the list more than once.
class S_List {
 public:
  S_List() = default;
  S_List(const S_List&) = delete;
  S_List& operator=(const S_List&) = delete;

  // All insertions answer whether the item was taken, and leave the cursor where it is.
  bool Append(void* item);
  // Next to the first place of `reference`; at the end when it isn't in the list.
  bool InsertAfter(void* item, const void* reference);
  bool InsertBefore(void* item, const void* reference);
  // Next to the cursor's item; at the end without a cursor.
  bool InsertAfterCurrent(void* item) { return InsertAfter(item, Current()); }
  bool InsertBeforeCurrent(void* item) { return InsertBefore(item, Current()); }

  // Takes out the first place that holds the item. A cursor there moves on to the next item.
  bool Remove(const void* item);
  void RemoveAll();

  // The cursor's item; null without a cursor.
  void* Current() const { return cursor_ == items_.end() ? nullptr : *cursor_; }
  void* First();
  // From no cursor to the first item; from the last item to no cursor.
  void* Next();

  size_t Count() const { return items_.size(); }
  const std::list<void*>& Items() const { return items_; }

 private:
  std::list<void*>::iterator Find(const void* item);

  std::list<void*> items_;
  std::list<void*>::iterator cursor_ = items_.end();
};

}  // namespace lark
