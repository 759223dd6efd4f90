#include "platform/menu_groups.h"

#include <algorithm>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

constexpr std::string_view kName = "larkgroups-";

// A folder of the user's data that all programs share.
std::string DataFolder(std::string_view name) {
  const std::string folder = GetApplicationDataFolder() + "\\" + std::string(name);
  CreateDirectory(folder);
  return folder;
}

std::string MenuName(int group) { return std::string(kName) + std::to_string(group); }

// "@" stands for the group's menu name. The applications menu takes the group in beside its own parts.
constexpr std::string_view kMenuText =
    R"(<!DOCTYPE Menu PUBLIC "-//freedesktop//DTD Menu 1.0//EN"
 "http://www.freedesktop.org/standards/menu-spec/1.0/menu.dtd">
<Menu>
  <Name>Applications</Name>
  <Menu>
    <Name>@</Name>
    <DefaultAppDirs/>
    <DefaultDirectoryDirs/>
    <Directory>@.directory</Directory>
    <Include><Category>X-@</Category></Include>
  </Menu>
</Menu>
)";

std::string MenuText(int group) {
  std::string text;
  for (const char c : kMenuText) text += c == '@' ? MenuName(group) : std::string(1, c);
  return text;
}

// Every word in quotes, so that nothing in it has a meaning of its own.
std::string ExecLine(const std::vector<std::string>& command) {
  constexpr std::string_view kSpecial = "\"`$\\";
  std::string line;
  for (const std::string& word : command) {
    line += line.empty() ? "\"" : " \"";
    for (const char c : word) {
      if (kSpecial.find(c) != kSpecial.npos) line += '\\';
      if (c == '%') line += '%';
      line += c;
    }
    line += '"';
  }
  return line;
}

// A name without a folder is one of the desktop's own pictures. There a program's picture has the program's
// name: it serves an item without an icon, or with one that lies in a program file.
std::string IconName(const MenuGroups::Item& item) {
  if (item.icon.empty() || LowerCase(item.icon).ends_with(".exe")) {
    const std::string& program = item.command.front();
    return program.substr(program.rfind('/') + 1);
  }
  return item.icon.find_first_of("\\/") == item.icon.npos ? WindowsToUtf8(item.icon) : HostPath(item.icon);
}

}  // namespace

MenuGroups::MenuGroups()
    : menuFolder_(GetMenuFolder()),
      lock_(menuFolder_),
      groups_(DataFolder("desktop-directories"), std::string(kName), ".directory") {}

DesktopEntries MenuGroups::Items(int group) const {
  return {DataFolder("applications"), MenuName(group) + "-", ".desktop"};
}

std::vector<std::string> MenuGroups::Names() const {
  std::vector<std::string> names;
  for (const int group : groups_.Numbers()) names.push_back(groups_.Name(group));
  std::erase(names, "");  // of damaged groups
  return names;
}

// A group exists while it has its name: that comes last, and goes before the menu does.
bool MenuGroups::Create(std::string_view name) {
  if (Find(name)) return true;
  const int group = groups_.FirstFreeNumber();
  const std::string menu = menuFolder_ + "\\" + MenuName(group) + ".menu";
  return WriteWholeFile(menu, MenuText(group)) == FileError::kNone &&
         groups_.Write(group, name, {{"Type", "Directory"}});
}

void MenuGroups::Delete(int group) {
  const DesktopEntries items = Items(group);
  for (const int item : items.Numbers()) items.Delete(item);
  groups_.Delete(group);
  DeleteFile(menuFolder_ + "\\" + MenuName(group) + ".menu");
}

bool MenuGroups::AddItem(int group, const Item& item, std::optional<int> place) {
  const DesktopEntries items = Items(group);
  const std::vector<int> taken = items.Numbers();
  const bool isPlaceFree = place && std::find(taken.begin(), taken.end(), *place) == taken.end();
  const int number = items.Find(item.name).value_or(isPlaceFree ? *place : items.FirstFreeNumber());

  DesktopEntries::Keys keys{{"Type", "Application"},
                            {"Categories", "X-" + MenuName(group) + ";"},
                            {"Exec", ExecLine(item.command)},
                            {"Icon", IconName(item)}};
  if (!item.workingFolder.empty()) keys.emplace_back("Path", HostPath(item.workingFolder));
  return items.Write(number, item.name, keys);
}

}  // namespace lark
