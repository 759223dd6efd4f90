/*
 * Pairs a Qt widget with a message window that bears its title and show state. News flows both
 * ways: the event filter copies changes of the widget to the window, and OnMessage turns messages
 * to the window into calls on the widget. What Obey does to the widget comes back as events, so
 * the published state follows without a further step.
 */
#include "platform/desktop/window_presence.h"

#include <QApplication>
#include <QEvent>

#include "platform/text_tables.h"

namespace lark {

WindowPresence::WindowPresence(QWidget& widget, std::string_view className) : widget_(widget) {
  window_ = CreateMessageWindow(className, Utf8ToWindows(widget.windowTitle().toStdString()),
                                [this](WindowHandle, uint32_t message, uint32_t wParam, uint32_t lParam) {
                                  return OnMessage(message, wParam, lParam);
                                });
  // The filter sees just later changes, so the state at the start is published here.
  PublishShow(window_, CurrentShow());
  widget_.installEventFilter(this);
}

// The window's handler holds this object's address, so the window must go with it.
WindowPresence::~WindowPresence() { DestroyWindow(window_); }

bool WindowPresence::eventFilter(QObject* watched, QEvent* event) {
  if (event->type() == QEvent::WindowTitleChange) {
    SetWindowText(window_, Utf8ToWindows(widget_.windowTitle().toStdString()));
  }
  const bool mayChangeShow = event->type() == QEvent::Show || event->type() == QEvent::Hide ||
                             event->type() == QEvent::WindowStateChange;
  if (mayChangeShow) PublishShow(window_, CurrentShow());
  // The base class answers false, which lets the widget handle the event as usual.
  return QObject::eventFilter(watched, event);
}

uint32_t WindowPresence::OnMessage(uint32_t message, uint32_t wParam, uint32_t lParam) {
  switch (message) {
    case kWmActivate:
      ComeForward();
      return 0;
    case kWmClose:
      widget_.close();
      return 0;
    case kWmShowWindow:
      Obey(static_cast<Show>(wParam));
      return 0;
    default:
      return DefWindowProc(window_, message, wParam, lParam);
  }
}

void WindowPresence::ComeForward() {
  // Wayland lets no window raise itself, and doesn't tell whether it is minimized. One that is shown anew
  // comes to the front; but it would cover a dialog that is open above it.
  const bool isStuck = QGuiApplication::platformName().startsWith("wayland") && widget_.isVisible() &&
                       !widget_.isActiveWindow() && !QApplication::activeModalWidget();
  if (isStuck) {
    widget_.hide();
    widget_.show();
  }
  widget_.raise();
  widget_.activateWindow();
}

void WindowPresence::Obey(Show show) {
  // CurrentShow never answers kRestore; unmapped, it would match no case below.
  const Show wanted = show == Show::kRestore ? Show::kNormal : show;
  // A maximized window counts as kNormal, so a restore leaves it as it is.
  if (wanted == CurrentShow()) return;
  if (wanted == Show::kHide) widget_.hide();
  if (wanted == Show::kNormal) {
    widget_.setWindowState(widget_.windowState() & ~Qt::WindowMinimized);  // it may have been maximized
    widget_.show();
  }
  if (wanted == Show::kMinimize) widget_.showMinimized();
}

Show WindowPresence::CurrentShow() const {
  if (!widget_.isVisible()) return Show::kHide;
  return widget_.isMinimized() ? Show::kMinimize : Show::kNormal;
}

}  // namespace lark
