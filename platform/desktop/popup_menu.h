#pragma once

#include <QMenu>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/windows.h"

namespace lark {

// A menu whose items are commands. Whoever shows it, the window gets WM_INITMENUPOPUP before that, and then
// the choice as WM_COMMAND. Texts are as in resources: "&" marks the key, a tab parts off the shortcut.
class PopupMenu {
 public:
  explicit PopupMenu(WindowHandle window);

  void Append(uint32_t command, std::string_view text);
  void AppendSeparator();
  // Nothing happens when the menu lacks the command.
  void Modify(uint32_t command, std::string_view text, bool isEnabled);
  void Enable(uint32_t command, bool isEnabled);

  bool IsEnabled(uint32_t command) const;
  // Empty when the menu lacks the command.
  std::string Text(uint32_t command) const;
  // In order; 0 stands for a separator.
  std::vector<uint32_t> Commands() const;

  // To be shown.
  QMenu& Widget() { return menu_; }

 private:
  QAction* Find(uint32_t command) const;

  QMenu menu_;
};

}  // namespace lark
