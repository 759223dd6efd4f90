#pragma once

#include <cstddef>
#include <list>
#include <vector>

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

// A list of objects that may own them: an owning container deletes what it still holds when it goes. Remove
// always gives the item back to the caller.
//
//   for (T* item = list.First(); item; item = list.Next()) ...
//
// There is one cursor, and Remove moves it on to the next item: walks over the same container can't be
// nested, and a walk that may pump messages or remove items goes over a copy (Items).
template <typename T>
class ZN_Container {
 public:
  explicit ZN_Container(bool ownsItems = false) : ownsItems_(ownsItems) {}
  ~ZN_Container() { DeleteAll(); }
  ZN_Container(const ZN_Container&) = delete;
  ZN_Container& operator=(const ZN_Container&) = delete;

  void SetOwnsItems(bool ownsItems) { ownsItems_ = ownsItems; }

  T* Current() const { return static_cast<T*>(list_.Current()); }
  T* First() { return static_cast<T*>(list_.First()); }
  T* Next() { return static_cast<T*>(list_.Next()); }

  // Leaves the cursor on the item, or nowhere when it is absent.
  bool Contains(const T* item) {
    for (T* each = First(); each; each = Next()) {
      if (each == item) return true;
    }
    return false;
  }

  // As in S_List: whether the item was taken.
  bool Append(T* item) { return list_.Append(item); }
  bool InsertAfter(T* item, const T* reference) { return list_.InsertAfter(item, reference); }
  bool InsertBefore(T* item, const T* reference) { return list_.InsertBefore(item, reference); }
  bool InsertAfterCurrent(T* item) { return list_.InsertAfterCurrent(item); }
  bool InsertBeforeCurrent(T* item) { return list_.InsertBeforeCurrent(item); }

  bool Remove(const T* item) { return list_.Remove(item); }

  // Empties the container; the items are deleted only when it owns them.
  void DeleteAll() {
    while (T* item = ownsItems_ ? First() : nullptr) {
      list_.Remove(item);
      delete item;
    }
    list_.RemoveAll();
  }

  size_t Count() const { return list_.Count(); }

  std::vector<T*> Items() const {
    std::vector<T*> items;
    for (void* item : list_.Items()) items.push_back(static_cast<T*>(item));
    return items;
  }

 private:
  S_List list_;
  bool ownsItems_;
};

}  // namespace lark
