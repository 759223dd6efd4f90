#pragma once

#include <cstdint>

#include "platform/desktop/popup_menu.h"

namespace lark {

// Commands of the menu, as they come to the main window.
enum class MenuCommand : uint32_t {
  kOpenClientByKey = 101,
  kAcknowledge = 102,
  kAbout = 103,
  kUserInformation = 104,
  kWorkOnline = 105,  // or offline
  kCheckMail = 106,
  kSendMail = 107,
  kOpenTicker = 108,
  kClose = 109,
  kOpenClient = 110,
};

// What "Work Online" stands for at the moment.
enum class OnlineMenuState : uint8_t {
  kOffline,
  kOnline,
  kOnlineTransfer,
  kOfflineTransfer,
  kStopping,
};

// What the menu offers depends on this.
struct MenuConditions {
  OnlineMenuState online = OnlineMenuState::kOffline;
  bool isLoggedIn = false;
  bool isOnHold = false;
  bool isBusy = false;
  bool isClientThere = false;
  bool isErrorBoxShown = false;
  bool isAboutOpen = false;
};

// The menu of the picture in the notification area. It needs a screen.
class TrayMenu {
 public:
  // The choice comes to the window.
  explicit TrayMenu(WindowHandle window);

  void UpdateMenuItems(const MenuConditions& conditions);

  PopupMenu& Menu() { return menu_; }

 private:
  PopupMenu menu_;
};

}  // namespace lark
