/*
 * Builds the menu once from a table and afterwards only adapts it. UpdateMenuItems gives the
 * online entry its text and enables or disables each entry in the table. Conditions aren't
 * remembered between updates, so the caller has to pass the whole state each time.
 */
#include "relay/tray_menu.h"

#include "relay/relay_texts.h"

namespace lark {
namespace {

struct Item {
  MenuCommand command;
  RelayText text;
  bool endsGroup = false;
};
// The order here is the order in the menu, with a separator after an entry that ends a group.
// Updates go through the same table, so a command that isn't in it, such as kOpenClientByKey, is
// left alone.
constexpr Item kItems[] = {
    {MenuCommand::kOpenClient, RelayText::kMenuOpenClient},
    {MenuCommand::kOpenTicker, RelayText::kMenuOpenTicker, true},
    {MenuCommand::kClose, RelayText::kMenuClose, true},
    {MenuCommand::kAcknowledge, RelayText::kMenuAcknowledge},
    {MenuCommand::kUserInformation, RelayText::kMenuUserInformation},
    {MenuCommand::kCheckMail, RelayText::kMenuCheckMail},
    {MenuCommand::kSendMail, RelayText::kMenuSendMail},
    {MenuCommand::kWorkOnline, RelayText::kMenuWorkOnline, true},
    {MenuCommand::kAbout, RelayText::kMenuAbout},
};

RelayText OnlineText(OnlineMenuState state) {
  switch (state) {
    case OnlineMenuState::kOnline:
    case OnlineMenuState::kOnlineTransfer:
      return RelayText::kMenuWorkOffline;
    case OnlineMenuState::kStopping:
      return RelayText::kMenuCancel;
    // A transfer while offline doesn't count as being online, so this entry still offers to go
    // online.
    default:
      return RelayText::kMenuWorkOnline;
  }
}

bool IsOffered(MenuCommand command, const MenuConditions& conditions) {
  if (conditions.isErrorBoxShown) return false;
  const bool canWork = conditions.isLoggedIn && !conditions.isOnHold;
  switch (command) {
    case MenuCommand::kClose:
      // Closing needs no login, but the client must be gone and no stop may be under way.
      return !conditions.isClientThere && conditions.online != OnlineMenuState::kStopping;
    case MenuCommand::kOpenClient:
    case MenuCommand::kWorkOnline:
      // Being busy doesn't matter here, since the online entry carries the text for cancelling
      // while a transfer stops.
      return canWork;
    case MenuCommand::kAcknowledge:
    case MenuCommand::kUserInformation:
    case MenuCommand::kCheckMail:
    case MenuCommand::kSendMail:
      return canWork && !conditions.isBusy;
    case MenuCommand::kAbout:
      return !conditions.isAboutOpen;
    // Of the entries in the table only kOpenTicker gets here, so just an error box can disable it.
    default:
      return true;
  }
}

}  // namespace

TrayMenu::TrayMenu(WindowHandle window) : menu_(window) {
  for (const Item& item : kItems) {
    menu_.Append(static_cast<uint32_t>(item.command), LoadString(item.text));
    if (item.endsGroup) menu_.AppendSeparator();
  }
}

void TrayMenu::UpdateMenuItems(const MenuConditions& conditions) {
  menu_.Modify(static_cast<uint32_t>(MenuCommand::kWorkOnline), LoadString(OnlineText(conditions.online)),
               true);
  for (const Item& item : kItems) {
    menu_.Enable(static_cast<uint32_t>(item.command), IsOffered(item.command, conditions));
  }
}

}  // namespace lark
