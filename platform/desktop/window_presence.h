#pragma once

#include <QObject>
#include <QWidget>
#include <string_view>

#include "platform/windows.h"

namespace lark {

// Lets other programs find a window on the screen by class and title, see whether it is shown, and restore,
// raise or close it. It must not outlive the widget.
class WindowPresence : public QObject {
 public:
  WindowPresence(QWidget& widget, std::string_view className);
  ~WindowPresence() override;

  WindowHandle Handle() const { return window_; }

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  uint32_t OnMessage(uint32_t message, uint32_t wParam, uint32_t lParam);
  void ComeForward();
  void Obey(Show show);
  Show CurrentShow() const;

  QWidget& widget_;
  WindowHandle window_;
};

}  // namespace lark
