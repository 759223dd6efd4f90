/*
 * Checks the order of the menu's entries, then which of them are enabled and what the online entry
 * says under six sets of conditions. All cases update the same menu, so a state left over from the
 * case before would show.
 */
#include "relay/tray_menu.h"

#include <gtest/gtest.h>

#include "platform/desktop/desktop_test_support.h"

namespace lark {
namespace {

std::vector<uint32_t> Offered(const PopupMenu& menu) {
  std::vector<uint32_t> commands;
  for (const uint32_t command : menu.Commands()) {
    // Separators are listed as command 0 and can't be chosen.
    if (command != 0 && menu.IsEnabled(command)) commands.push_back(command);
  }
  return commands;
}

TEST(TrayMenu, OffersWhatCanBeDoneNow) {
  OffscreenApplication();
  TrayMenu menu(kNoWindow);
  // The zeros are the separators after 108, 109 and 105, the entries that end a group.
  EXPECT_EQ(menu.Menu().Commands(),
            (std::vector<uint32_t>{110, 108, 0, 109, 0, 102, 104, 106, 107, 105, 0, 103}));
  struct Case {
    const char* what;
    MenuConditions conditions;
    std::vector<uint32_t> offered;
    std::string online;  // text of command 105
  };
  using enum OnlineMenuState;
  // Conditions that aren't named are false. So "busy" also has no client there and offers 109,
  // while "stopping" withholds it because of the online state alone.
  const Case cases[] = {
      {"nobody there", {}, {108, 109, 103}, "&Work Online"},
      {"idle",
       {.online = kOnline, .isLoggedIn = true, .isClientThere = true},
       {110, 108, 102, 104, 106, 107, 105, 103},
       "&Work Offline"},
      {"on hold", {.isLoggedIn = true, .isOnHold = true, .isClientThere = true}, {108, 103}, "&Work Online"},
      {"busy",
       {.online = kOnlineTransfer, .isLoggedIn = true, .isBusy = true},
       {110, 108, 109, 105, 103},
       "&Work Offline"},
      {"stopping",
       {.online = kStopping, .isLoggedIn = true, .isBusy = true, .isAboutOpen = true},
       {110, 108, 105},
       "Immediately Cancel"},
      {"error box", {.online = kOnline, .isLoggedIn = true, .isErrorBoxShown = true}, {}, "&Work Offline"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    menu.UpdateMenuItems(c.conditions);
    EXPECT_EQ(Offered(menu.Menu()), c.offered);
    EXPECT_EQ(menu.Menu().Text(105), c.online);
  }
}

}  // namespace
}  // namespace lark
