#pragma once

#include <QMenu>
#include <cstdint>
#include <functional>
#include <string_view>

#include "platform/windows.h"

namespace lark {

// A menu whose items are commands. Texts are as in resources: "&" marks the key, a tab parts off the
// shortcut.
class PopupMenu {
 public:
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

  // Sends WM_INITMENUPOPUP to the window, shows the menu at the mouse and serves messages until the user has
  // chosen or closed it. The choice is posted to the window as WM_COMMAND.
  void Track(WindowHandle window);

  // Who chooses instead of the user: answers a command, or 0 for none. For tests.
  using Chooser = std::function<uint32_t(const PopupMenu&)>;
  static void SetChooser(Chooser chooser);

 private:
  QAction* Find(uint32_t command) const;
  uint32_t LetUserChoose();

  QMenu menu_;
};

}  // namespace lark
