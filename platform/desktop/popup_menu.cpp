/*
 * Shows a window's commands as a QMenu and reports back to that window. An action carries its
 * command number as data, which Find matches for the methods that change or read an item, and
 * which goes out with WM_COMMAND when the user picks it.
 */
#include "platform/desktop/popup_menu.h"

#include "platform/desktop/display_text.h"

namespace lark {

PopupMenu::PopupMenu(WindowHandle window) {
  QObject::connect(&menu_, &QMenu::aboutToShow, [window] { SendMessage(window, kWmInitMenuPopup, 0, 0); });
  QObject::connect(&menu_, &QMenu::triggered, [window](const QAction* item) {
    PostMessage(window, kWmCommand, item->data().toUInt(), 0);
  });
}

void PopupMenu::Append(uint32_t command, std::string_view text) {
  const size_t tab = text.find('\t');
  // Without a tab, substr takes the whole text. "Open\tCtrl+O" gives the label "Open" and the
  // shortcut Ctrl+O.
  QAction* item = menu_.addAction(DisplayText(text.substr(0, tab)));
  item->setData(command);
  if (tab != text.npos) item->setShortcut(DisplayText(text.substr(tab + 1)));
}

void PopupMenu::AppendSeparator() { menu_.addSeparator()->setData(0u); }

void PopupMenu::Modify(uint32_t command, std::string_view text, bool isEnabled) {
  // A shortcut from Append stays, as just the label is replaced.
  if (QAction* item = Find(command)) item->setText(DisplayText(text));
  Enable(command, isEnabled);
}

void PopupMenu::Enable(uint32_t command, bool isEnabled) {
  if (QAction* item = Find(command)) item->setEnabled(isEnabled);
}

bool PopupMenu::IsEnabled(uint32_t command) const {
  const QAction* item = Find(command);
  return item && item->isEnabled();
}

std::string PopupMenu::Text(uint32_t command) const {
  const QAction* item = Find(command);
  return item ? Utf8ToWindows(item->text().toStdString()) : "";
}

std::vector<uint32_t> PopupMenu::Commands() const {
  std::vector<uint32_t> commands;
  for (const QAction* item : menu_.actions()) commands.push_back(item->data().toUInt());
  return commands;
}

QAction* PopupMenu::Find(uint32_t command) const {
  for (QAction* item : menu_.actions()) {
    // Separators carry 0 too, so command 0 mustn't find one of them.
    if (!item->isSeparator() && item->data().toUInt() == command) return item;
  }
  return nullptr;
}

}  // namespace lark
