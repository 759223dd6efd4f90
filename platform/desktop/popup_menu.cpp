#include "platform/desktop/popup_menu.h"

#include <QCursor>

#include "platform/desktop/display_text.h"

namespace lark {
namespace {

PopupMenu::Chooser& ChooserInPlaceOfUser() {
  static PopupMenu::Chooser chooser;
  return chooser;
}

}  // namespace

void PopupMenu::Append(uint32_t command, std::string_view text) {
  menu_.addAction(DisplayText(text))->setData(command);
}

void PopupMenu::AppendSeparator() { menu_.addSeparator()->setData(0u); }

void PopupMenu::Modify(uint32_t command, std::string_view text, bool isEnabled) {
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

void PopupMenu::Track(WindowHandle window) {
  SendMessage(window, kWmInitMenuPopup, 0, 0);
  const Chooser chooser = ChooserInPlaceOfUser();
  const uint32_t command = chooser ? chooser(*this) : LetUserChoose();
  if (command != 0 && IsEnabled(command)) PostMessage(window, kWmCommand, command, 0);
}

uint32_t PopupMenu::LetUserChoose() {
  const QAction* item = menu_.exec(QCursor::pos());
  return item ? item->data().toUInt() : 0;
}

void PopupMenu::SetChooser(Chooser chooser) { ChooserInPlaceOfUser() = std::move(chooser); }

QAction* PopupMenu::Find(uint32_t command) const {
  for (QAction* item : menu_.actions()) {
    if (!item->isSeparator() && item->data().toUInt() == command) return item;
  }
  return nullptr;
}

}  // namespace lark
