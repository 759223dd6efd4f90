#include "platform/desktop/desktop.h"

#include <QApplication>
#include <QDialog>
#include <QEvent>
#include <QThread>
#include <utility>

#include "platform/desktop/dialogs.h"
#include "platform/message_queue.h"

namespace lark {

using std::chrono::milliseconds;

Desktop::Desktop() : notifier_(QueueDescriptor(), QSocketNotifier::Read) {
  QApplication::setQuitOnLastWindowClosed(false);
  alarm_.setSingleShot(true);
  alarm_.setTimerType(Qt::PreciseTimer);
  QObject::connect(&notifier_, &QSocketNotifier::activated, [this] { OnReadable(); });
  SetIdleWaiter([this](std::optional<milliseconds> limit) { RunQt(limit); });
  boxHandlerBefore_ = SetMessageBoxHandler(ShowMessageBox);
  if (boxHandlerBefore_) SetMessageBoxHandler(boxHandlerBefore_);
  SetMessageBeepHandler([](uint32_t) { QApplication::beep(); });
  qApp->installEventFilter(this);
}

Desktop::~Desktop() {
  SetMessageBeepHandler({});
  SetMessageBoxHandler(std::move(boxHandlerBefore_));
  SetIdleWaiter({});
}

int Desktop::Run() {
  QueueDescriptor();  // makes Qt hear of a quit that came while the program started
  isRunning_ = true;
  const int code = QApplication::exec();
  isRunning_ = false;
  // The quit that ended the loop is used up.
  const std::optional<Message> message = PeekMessage(Peek::kKeep);
  if (message && message->window == kNoWindow && message->message == kWmQuit) PeekMessage(Peek::kRemove);
  return code;
}

// A box, dialog or menu that opens runs a loop of its own. It must hear of a waiting quit too, and end.
bool Desktop::eventFilter(QObject* watched, QEvent* event) {
  if (event->type() == QEvent::Show) QueueDescriptor();
  return QObject::eventFilter(watched, event);
}

void Desktop::OnReadable() {
  // The message queue itself waits in RunQt: it looks for messages as soon as Qt returns to it.
  if (waitingAt_ == QThread::currentThread()->loopLevel()) return;
  // One at a time: Qt comes back for the next, and sees to the user in between.
  const std::optional<Message> next = PeekMessage(Peek::kKeep);
  if (!next) return;
  if (next->window == kNoWindow && next->message == kWmQuit) return OnQuit(next->wParam);
  if (const std::optional<Message> message = PeekMessage(Peek::kRemove)) DispatchMessage(*message);
}

// The quit stays in the queue, for the program's main loop.
void Desktop::OnQuit(uint32_t code) {
  while (QWidget* popup = QApplication::activePopupWidget()) popup->close();
  for (QWidget* window : QApplication::topLevelWidgets()) {
    QDialog* dialog = qobject_cast<QDialog*>(window);
    if (dialog && dialog->isModal() && dialog->isVisible()) dialog->done(QDialog::Rejected);
  }
  if (isRunning_) QCoreApplication::exit(static_cast<int>(code));
}

void Desktop::RunQt(std::optional<milliseconds> limit) {
  const std::optional<int> before = std::exchange(waitingAt_, QThread::currentThread()->loopLevel());
  if (limit == milliseconds(0)) {
    QCoreApplication::processEvents(QEventLoop::AllEvents);
  } else {
    if (limit) alarm_.start(*limit);
    QCoreApplication::processEvents(QEventLoop::AllEvents | QEventLoop::WaitForMoreEvents);
    alarm_.stop();
  }
  waitingAt_ = before;
}

}  // namespace lark
