#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/kernel_objects.h"
#include "foundation/program_messages.h"

namespace lark {

// The desktop client as the relay meets it: its windows, its answers, and the blocks of memory that both
// share. It answers while the thread that made it serves messages.
class DesktopClient {
 public:
  // What the relay has told: a code with its value, or a transfer's status.
  struct Notice {
    bool isStatus;
    uint32_t code;
    uint32_t value;
  };

  DesktopClient();
  ~DesktopClient();
  DesktopClient(const DesktopClient&) = delete;
  DesktopClient& operator=(const DesktopClient&) = delete;

  // Who is logged in to the client, by the name of his folder; empty for nobody. The relay takes him over
  // when it starts, or with RelayCommand::kLogIn.
  void SetUser(std::string_view userFolder);
  // Serves messages until the relay has asked who that is and logged him in.
  bool WaitForLogin(std::chrono::milliseconds limit) const;
  // Whether the client tells the relay who that is; one that hangs doesn't.
  void SetAnswersForUser(bool answers) { answersForUser_ = answers; }

  static bool IsRelayThere();
  // Waits until the relay has carried the command out; 0 without a relay.
  static uint32_t Ask(RelayCommand command, uint32_t value = 0);
  // Only leaves the command. False without a relay.
  static bool Tell(RelayCommand command, uint32_t value = 0);

  // Leaves a list such as {"0/inbox", "public/F1"} for the commands that work on selected entries.
  bool WriteSelection(const std::vector<std::string>& entries);
  // The account that the relay works for.
  std::string ReadCurrentCheck();
  // Has the relay try a login. `server` is such as "ann@127.0.0.1:1110". Answers a PopUserVerdict.
  static uint32_t VerifyPopUser(std::string_view account, std::string_view password, std::string_view server,
                                std::string_view dialUpEntry = {});

  const std::vector<Notice>& Notices() const { return notices_; }

  // Serves messages until the condition holds. False when the time ran out.
  static bool WaitUntil(const std::function<bool()>& condition, std::chrono::milliseconds limit);

 private:
  struct Block {
    Block(std::string_view name, size_t size) : memory(name, size), mutex(name), event(name, false) {}
    bool Write(std::string_view bytes);

    TSharedMem memory;
    TMutex mutex;
    TEvent event;
  };

  uint32_t OnMessage(WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam);
  uint32_t OnCommand(ClientCommand command, uint32_t value);

  std::string user_;
  bool answersForUser_ = true;
  bool wasAskedForUser_ = false;
  std::vector<Notice> notices_;
  Block selection_;
  Block currentCheck_;
  Block loggedUser_;
  WindowHandle interfaceWindow_;
  WindowHandle mainWindow_;
};

}  // namespace lark
