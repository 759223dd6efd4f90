#pragma once

#include <QPointer>
#include <QTimer>
#include <QWidget>
#include <cstdint>
#include <optional>

#include "platform/desktop/desktop.h"
#include "platform/desktop/popup_menu.h"
#include "ticker/lk_scroll.h"
#include "ticker/lt_pref_data.h"
#include "ticker/lt_preferences.h"
#include "ticker/scan_thread.h"

namespace lark {

// Commands of the menu, as they come to the ticker's window.
enum class TickerCommand : uint32_t {
  kAbout = 16,
  kPreferences = 256,
  kShowOrHide = 257,
  kOpenClient = 1124,
  kSize = 0xF000,
  kMove = 0xF010,
  kMinimize = kScMinimize,
  kClose = kScClose,
  kRestore = kScRestore,
};

// The ticker: a low window without a frame, above all others. At its left is a panel with a menu and the
// client's picture, by which it is moved; the rest is the strip. Its right edge makes it longer or shorter.
//
// Settings are saved when they change; those that can't be stored hold until the program ends. It ends by
// PostQuitMessage.
class CLkTickerDlg : public QWidget {
 public:
  CLkTickerDlg();
  ~CLkTickerDlg() override;

  void setVisible(bool isWanted) override;

 protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void closeEvent(QCloseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent*) override {}  // the first click has done it all
  void leaveEvent(QEvent* event) override;

 private:
  enum class Button { kNone, kMenu, kClient };
  struct Drag {
    QPoint start;  // within the window
    bool hasMoved = false;
  };

  uint32_t WindowProc(uint32_t message, uint32_t wParam, uint32_t lParam);
  uint32_t HiddenWindowProc(uint32_t request);
  void OnCommand(TickerCommand command);
  void OnList();

  void FillMenu();
  void UpdateShowHideItem();
  void ShowPopupMenu(QPoint place);

  void LayoutStrip();
  // Pace, font and colour.
  void ApplyLook(const LtPrefData& settings);
  void SaveWidth();

  void RunPreferences();
  void OnPreferencesAccepted(const DisplaySettings& before);
  void StartClient();

  QRect ButtonRect(Button button) const;
  Button ButtonAt(QPoint point) const;
  void Highlight(Button hovered, Button pressed);
  void DrawButton(QPainter& painter, Button button) const;

  LtPrefData settings_;
  LkScroll strip_{this};
  WindowHandle window_;        // takes commands, and news from the scan
  WindowHandle hiddenWindow_;  // for other programs
  PopupMenu menu_;
  QPointer<LtPreferences> preferences_;
  QTimer widthTimer_;
  Button hovered_ = Button::kNone;
  Button pressed_ = Button::kNone;
  std::optional<Drag> drag_;
  bool hadList_ = false;
  std::optional<ScanThread> scan_;
};

// Runs the ticker until it ends, and answers the exit code. A ticker that runs already is shown instead.
int TickerMain(Desktop& desktop);

}  // namespace lark
