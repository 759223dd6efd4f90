#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desktop_entries.h"
#include "platform/folder_lock.h"

namespace lark {

// Groups of programs in the user's application menu, as files that every desktop reads: a menu of its own for
// each group, which takes the items that bear the group's category. While an object lives, the groups belong
// to it; others wait.
//
// Groups and items have numbers, and names that are found without regard to case.
class MenuGroups {
 public:
  struct Item {
    std::string name;
    std::vector<std::string> command;  // the program and its arguments, in UTF-8
    std::string workingFolder;
    std::string icon;
  };

  MenuGroups();

  // False when the user has no place for menus.
  bool AreThere() const { return lock_.IsHeld(); }

  std::vector<std::string> Names() const;
  std::optional<int> Find(std::string_view name) const { return groups_.Find(name); }
  // A group that is there stays as it is.
  bool Create(std::string_view name);
  // With all its items.
  void Delete(int group);

  std::optional<int> FindItem(int group, std::string_view name) const { return Items(group).Find(name); }
  // An item of the same name is replaced. Otherwise the new one takes `place` if nobody has it.
  bool AddItem(int group, const Item& item, std::optional<int> place);
  void DeleteItem(int group, int item) { Items(group).Delete(item); }

 private:
  DesktopEntries Items(int group) const;

  const std::string menuFolder_;
  const FolderLock lock_;
  const DesktopEntries groups_;
};

}  // namespace lark
