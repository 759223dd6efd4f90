#pragma once

#include <cstdint>
#include <functional>
#include <optional>

#include "foundation/kernel_objects.h"
#include "foundation/program_messages.h"
#include "mailproto/lk_communicator.h"
#include "prefs/account_desc.h"

namespace lark {

// The relay's side of its link with the desktop client: a hidden window where commands arrive, and messages
// to the client's own hidden window. That one is looked up each time, so a client may come and go.
class BackgrndLkComm : public LkCommunicator {
 public:
  // Answers a command with the number that its sender gets.
  using CommandHandler = std::function<uint32_t(RelayCommand command, uint32_t argument)>;

  explicit BackgrndLkComm(CommandHandler onCommand);
  ~BackgrndLkComm() override;
  BackgrndLkComm(const BackgrndLkComm&) = delete;
  BackgrndLkComm& operator=(const BackgrndLkComm&) = delete;

  // False when the window could not be made: then no command ever comes.
  bool IsReady() const { return window_ != kNoWindow; }

  bool ClientWindowExists() const;

  bool PostIfClientPresent(ClientCommand command);

  // Tells the client that the relay is there. True when its user is to be logged in.
  bool AttachClient();

  // Reports progress.
  void PostToClient(uint16_t code, uint16_t first, uint16_t second);

  // Brings the client's main window before the user. False without a client.
  bool RaiseClientWindow();

  static bool StartClient();

  static void NotifyTickerClosing();

 private:
  uint32_t InterfaceWndProc(WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam);
  bool FindClientWindow();

  const CommandHandler onCommand_;
  WindowHandle window_ = kNoWindow;
};

// Through these the relay exchanges texts with the desktop client and the ticker, besides window messages.
struct SharedBlocks {
  SharedText selection{kSelectionBlock, kClientBlockSize};
  SharedText currentCheck{kCurrentCheckBlock, kClientBlockSize};
  SharedText loggedUser{kLoggedUserBlock, kClientBlockSize};
  SharedText tickerUser{kTickerUserBlock, kTickerBlockSize};
};

// What the client's user picked. None when the block can't be read or holds no list: that is not the same as
// an empty list, which picks everything.
std::optional<SelectionList> ReadSelection(SharedText& block);

}  // namespace lark
