#pragma once

#include <QObject>
#include <QSocketNotifier>
#include <QTimer>
#include <chrono>
#include <optional>

#include "platform/message_box.h"

namespace lark {

// Joins Qt and the message queue of the main thread while it lives. Make it right after the QApplication.
//
// Whoever waits keeps the other side alive: GetMessage, WaitMessage and PeekMessage let Qt paint and take
// input; Qt's own loops (Run, an open box, dialog or menu) serve the thread's messages. Message boxes come to
// the screen, unless a test's script answers them already. A quit message ends open boxes, dialogs and menus,
// as if the user had closed them, and also those that open before the program has taken it.
//
// The program ends by PostQuitMessage; closing its last window doesn't end it.
class Desktop : private QObject {
 public:
  Desktop();
  ~Desktop() override;
  Desktop(const Desktop&) = delete;
  Desktop& operator=(const Desktop&) = delete;

  // A main loop for programs that have no GetMessage loop of their own. Answers the quit code.
  int Run();

 private:
  bool eventFilter(QObject* watched, QEvent* event) override;
  void OnReadable();
  void RunQt(std::optional<std::chrono::milliseconds> limit);
  void OnQuit(uint32_t code);

  QSocketNotifier notifier_;
  QTimer alarm_;
  // How deep Qt's loops are nested where the message queue waits.
  std::optional<int> waitingAt_;
  bool isRunning_ = false;
  MessageBoxHandler boxHandlerBefore_;
};

}  // namespace lark
