/*
 * Runs the ticker: a frameless window with a panel for two buttons and for dragging, the moving
 * strip beside it and a narrow edge for sizing. Two message windows stand behind it. window_ gets
 * menu commands, tray clicks, the end of the session and the notice that scan_ has a list, which
 * OnList then hands to the strip; hiddenWindow_ gets requests to show the ticker or to end.
 * Closing the window, Escape and the menu's Close post a quit message instead of destroying
 * anything, so that TickerMain's loop returns and the destructor can save and clean up in order.
 */
#include "ticker/lk_ticker_dlg.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QScreen>
#include <QWindow>
#include <algorithm>

#include "foundation/program_messages.h"
#include "platform/desktop/dialogs.h"
#include "platform/message_box.h"
#include "platform/message_queue.h"
#include "platform/named_objects.h"
#include "platform/windows.h"
#include "prefs/data_folders.h"
#include "ticker/ticker_pictures.h"
#include "ticker/ticker_texts.h"

namespace lark {
namespace {

constexpr int kPanelWidth = 50;
constexpr int kEdgeWidth = 4;  // at the right, for sizing
constexpr int kBorder = 3;     // above and below the text
constexpr int kLeastHeight = 24;
constexpr std::chrono::milliseconds kSizingPause{500};

// Messages of the ticker's own window.
constexpr uint32_t kTrayMessage = kWmUser + 3;
constexpr uint32_t kListMessage = kWmUser + 4;

class CAboutDlg : public QDialog {
 public:
  explicit CAboutDlg(QWidget* parent) : QDialog(parent) {
    constexpr int kIconSize = 32;
    constexpr int kGap = 16;
    setWindowTitle("About LK Pro Scrollbell");
    // The widgets made here have no parent yet; the layout gives them the dialog as theirs, which
    // then deletes them.
    auto* icon = new QLabel;
    icon->setPixmap(TickerIcon().pixmap(QSize(kIconSize, kIconSize), devicePixelRatioF()));
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);

    auto* grid = new QGridLayout(this);
    grid->setHorizontalSpacing(kGap);
    grid->setVerticalSpacing(kGap);
    grid->addWidget(icon, 0, 0, Qt::AlignTop);
    grid->addWidget(new QLabel("LK Pro Scrollbell\n\nVersion: 2.0"), 0, 1, Qt::AlignTop);
    auto* notice = new QLabel(
        "Windows and menus are drawn by Qt, which may be used under the GNU Lesser General Public License, "
        "version 3.\n\nFor help, turn to whoever looks after your Larkspire Pro.");
    notice->setWordWrap(true);
    grid->addWidget(notice, 1, 1);
    grid->addWidget(buttons, 2, 0, 1, 2, Qt::AlignHCenter);
    grid->setSizeConstraint(QLayout::SetFixedSize);
  }
};

// Where the panel can be reached: the stored place may be on a screen that is gone.
QPoint OntoScreen(const QRect& window) {
  // Just the panel has to be in reach, for it holds the buttons and the place to drag. The strip
  // may hang over an edge, and then the stored place is kept as it is.
  const QRect panel(window.topLeft(), QSize(kPanelWidth, window.height()));
  if (QGuiApplication::screenAt(panel.center())) return window.topLeft();
  // How far the panel's middle is from the nearest point of a screen, 0 if it lies inside.
  const auto distance = [&](const QScreen* screen) {
    const QRect area = screen->availableGeometry();
    const QPoint nearest(std::clamp(panel.center().x(), area.left(), area.right()),
                         std::clamp(panel.center().y(), area.top(), area.bottom()));
    return (panel.center() - nearest).manhattanLength();
  };
  const QRect area = std::ranges::min(QGuiApplication::screens(), {}, distance)->availableGeometry();
  // QRect's right() is the last column inside, hence the 1. On a screen from 0 to 1919 a window
  // 600 wide, stored at 2500, goes to 1919 + 1 - 600 = 1320. For a window larger than the screen
  // the inner max keeps the upper bound from falling below the lower one, which std::clamp doesn't
  // allow; the window then begins at the screen's left or top edge.
  return {std::clamp(panel.left(), area.left(), std::max(area.left(), area.right() + 1 - window.width())),
          std::clamp(panel.top(), area.top(), std::max(area.top(), area.bottom() + 1 - window.height()))};
}

// Gives a minimized window to the window manager as a new one. Some would leave the old one minimized, or
// give it the focus while the user types elsewhere.
void ShowAnew(QWidget& window) {
  // The qualified call also passes by CLkTickerDlg::setVisible, which does nothing when a
  // minimized ticker is to be hidden.
  window.QWidget::setVisible(false);  // a dialog's own would end it
  window.setWindowState(Qt::WindowNoState);
  // Gives up the native window while the widget and its children stay; showing the widget makes a
  // new one.
  window.windowHandle()->destroy();
  window.QWidget::setVisible(true);
}

// Keeps a dialog from covering the ticker, on which the user sees at once what he changes.
void CentreOnScreen(QDialog& dialog) {
  // Goes by the size hint because the dialog hasn't been shown yet and its size isn't final.
  dialog.move(dialog.screen()->availableGeometry().center() - QRect({0, 0}, dialog.sizeHint()).center());
}

}  // namespace

CLkTickerDlg::CLkTickerDlg()
    : QWidget(nullptr, Qt::Tool | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint),
      window_(CreateMessageWindow("LkTickerDlg", "",
                                  [this](WindowHandle, uint32_t message, uint32_t wParam, uint32_t lParam) {
                                    return WindowProc(message, wParam, lParam);
                                  })),
      menu_(window_) {
  setWindowTitle("LK Pro Scrollbell");
  setAttribute(Qt::WA_ShowWithoutActivating);
  setAttribute(Qt::WA_OpaquePaintEvent);
  setMouseTracking(true);
  setMinimumWidth(kPanelWidth + kEdgeWidth);
  FillMenu();
  connect(&menu_.Widget(), &QMenu::aboutToHide, this, [this] { Highlight(Button::kNone, Button::kNone); });
  // paintEvent picks the panel's colour by whether the application is active, so a change needs a
  // repaint.
  connect(qApp, &QGuiApplication::applicationStateChanged, this, [this] { update(); });

  // The order counts: ApplyLook fixes the height by the loaded font, and OntoScreen needs the
  // final width and height to find a place.
  settings_.Load();
  ApplyLook(settings_);
  resize(std::min(settings_.width, screen()->virtualSize().width()), height());
  move(OntoScreen({settings_.left, settings_.top, width(), height()}));

  widthTimer_.setSingleShot(true);
  connect(&widthTimer_, &QTimer::timeout, this, [this] { SaveWidth(); });
  // A second start of the program finds this window by its class and posts kNoticeMessage to it,
  // as TickerMain shows.
  hiddenWindow_ =
      CreateMessageWindow(kTickerWindowClass, kTickerWindowTitle,
                          [this](WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam) {
                            return message == kNoticeMessage ? HiddenWindowProc(wParam)
                                                             : DefWindowProc(window, message, wParam, lParam);
                          });
  SendSessionEndTo(window_);
  // The callback just posts, and holds the window's handle instead of this object. So the list is
  // taken in WindowProc, by the message loop, wherever the callback itself runs. Both need
  // window_, which is why the scan starts after it and ends before it.
  scan_.emplace(settings_.display, [window = window_] { PostMessage(window, kListMessage, 0, 0); });
}

CLkTickerDlg::~CLkTickerDlg() {
  // The dialog goes first, since it holds a callback into this object, and then the scan, which
  // posts to window_. A width still waiting for its pause is saved before the windows go.
  delete preferences_;
  scan_.reset();
  if (widthTimer_.isActive()) SaveWidth();
  DestroyWindow(hiddenWindow_);
  DestroyWindow(window_);
}

// What a window manager has minimized counts as hidden, though Qt calls it visible.
void CLkTickerDlg::setVisible(bool isWanted) {
  // show() and hide() come through here as well, so a list with news or a second start of the
  // program also brings back a minimized ticker.
  if (!isMinimized()) return QWidget::setVisible(isWanted);
  if (!isWanted) return;
  // Some window managers leave Qt in the dark about where the window is.
  if (pos().isNull()) move(OntoScreen({settings_.left, settings_.top, width(), height()}));
  ShowAnew(*this);
  for (QDialog* dialog : findChildren<QDialog*>()) {
    if (dialog->isVisible()) ShowAnew(*dialog);  // it went with the ticker, and belongs to its old window
  }
}

uint32_t CLkTickerDlg::WindowProc(uint32_t message, uint32_t wParam, uint32_t lParam) {
  switch (message) {
    // Comes when the menu is about to open, so the text fits the ticker's state at that moment.
    case kWmInitMenuPopup:
      UpdateShowHideItem();
      return 0;
    case kWmCommand:
      OnCommand(static_cast<TickerCommand>(wParam));
      return 0;
    case kTrayMessage:
      // For the tray's message lParam holds the mouse message; others than the right button's
      // release are ignored.
      if (lParam == kWmRightButtonUp) ShowPopupMenu(QCursor::pos());
      return 0;
    case kListMessage:
      OnList();
      return 0;
    case kWmEndSession:
      PostQuitMessage(0);
      return 0;
    default:
      return DefWindowProc(window_, message, wParam, lParam);
  }
}

// Runs for kNoticeMessage, whose wParam is the request. Other requests do nothing.
uint32_t CLkTickerDlg::HiddenWindowProc(uint32_t request) {
  if (request == kShowTicker) show();
  if (request == kRelayCloses) PostQuitMessage(0);
  return 0;
}

void CLkTickerDlg::OnCommand(TickerCommand command) {
  switch (command) {
    case TickerCommand::kAbout: {
      CAboutDlg about(this);
      CentreOnScreen(about);
      RunDialog(about);
      return;
    }
    case TickerCommand::kPreferences:
      return RunPreferences();
    case TickerCommand::kShowOrHide:
      return setVisible(!isVisible());
    case TickerCommand::kMinimize:  // nothing on the desktop would bring it back
      return hide();
    case TickerCommand::kOpenClient:
      return StartClient();
    case TickerCommand::kClose:
      return PostQuitMessage(0);
    default:
      return;
  }
}

// An empty list hides the ticker only when it isn't the first; one with something new shows it.
void CLkTickerDlg::OnList() {
  std::optional<LtViewList> list = scan_->TakeList();
  // Without a list the strip stays as it is, and the next list can still count as the first.
  if (!list) return;
  const bool hasNews = strip_.SetItems(std::move(*list));
  // Noted before the early return below, so that a first list with news counts too.
  const bool isFirst = !std::exchange(hadList_, true);
  // Mail that was merely read or deleted isn't news, so it doesn't bring back a ticker that the
  // user has hidden.
  if (hasNews) return show();
  if (!isFirst && strip_.IsEmpty() && settings_.display.hideWhenEmpty) hide();
}

void CLkTickerDlg::FillMenu() {
  // The command's number is the item's id, which comes back to WindowProc as the wParam of
  // kWmCommand.
  const auto append = [this](TickerCommand command, std::string_view text, bool isEnabled = true) {
    menu_.Append(static_cast<uint32_t>(command), text);
    menu_.Enable(static_cast<uint32_t>(command), isEnabled);
  };
  append(TickerCommand::kRestore, "&Restore", false);
  append(TickerCommand::kMove, "&Move", false);
  append(TickerCommand::kSize, "&Size", false);
  append(TickerCommand::kMinimize, "Mi&nimize");
  menu_.AppendSeparator();
  append(TickerCommand::kClose, "&Close\tAlt+F4");
  append(TickerCommand::kShowOrHide, LoadString(TickerText::kMenuHide));
  menu_.AppendSeparator();
  append(TickerCommand::kAbout, LoadString(TickerText::kMenuAbout));
  append(TickerCommand::kPreferences, LoadString(TickerText::kMenuPreferences));
}

void CLkTickerDlg::UpdateShowHideItem() {
  menu_.Modify(static_cast<uint32_t>(TickerCommand::kShowOrHide),
               LoadString(isVisible() ? TickerText::kMenuHide : TickerText::kMenuShow), true);
}

void CLkTickerDlg::ShowPopupMenu(QPoint place) {
  activateWindow();
  menu_.Widget().popup(place);
}

void CLkTickerDlg::LayoutStrip() {
  setFixedHeight(std::max(strip_.LineHeight() + 2 * kBorder, kLeastHeight));
  strip_.setGeometry(kPanelWidth, 0, std::max(width() - kPanelWidth - kEdgeWidth, 0), height());
}

// Changes what is seen but not settings_, so the preferences can try out a look that is taken back
// later.
void CLkTickerDlg::ApplyLook(const LtPrefData& settings) {
  strip_.SetTextStyle(settings.font, settings.textColour);
  strip_.SetPace(settings.scrollAmount, std::chrono::milliseconds(settings.scrollSpeed));
  LayoutStrip();
}

void CLkTickerDlg::SaveWidth() {
  widthTimer_.stop();
  settings_.SaveWidth(width());
}

void CLkTickerDlg::RunPreferences() {
  // There is one dialog at a time. Asking again brings the open one to the front.
  if (preferences_) {
    preferences_->raise();
    return preferences_->activateWindow();
  }
  // The dialog calls back with settings to try out, and the ticker shows them while the dialog is
  // open.
  preferences_ = new LtPreferences(
      settings_, [this](const LtPrefData& settings) { ApplyLook(settings); }, this);
  preferences_->setAttribute(Qt::WA_DeleteOnClose);
  // Keeps a copy of the display settings from before the dialog, with which OnPreferencesAccepted
  // finds out whether the list has to be read anew.
  connect(preferences_, &QDialog::accepted, this,
          [this, before = settings_.display] { OnPreferencesAccepted(before); });
  // Comes after OK and Cancel alike: a look that was tried out and then cancelled gives way to
  // that of settings_.
  connect(preferences_, &QDialog::finished, this, [this] { ApplyLook(settings_); });
  CentreOnScreen(*preferences_);
  preferences_->show();
}

void CLkTickerDlg::OnPreferencesAccepted(const DisplaySettings& before) {
  settings_.Save();
  // Font, colour and pace don't affect which items are listed, so they need no new scan.
  if (settings_.display == before) return;
  scan_->Refresh(settings_.display);
  // An empty list may have hidden the ticker, which the new settings no longer want.
  if (!settings_.display.hideWhenEmpty) show();
}

void CLkTickerDlg::StartClient() {
  if (StartCompanion(LoadString(TickerText::kClientProgram))) return;
  MessageBox(kNoWindow, LoadString(TickerText::kCantRunClient), LoadString(TickerText::kBoxTitle),
             kBoxOk | kBoxIconExclamation | kBoxTaskModal);
}

// Both drawing and ButtonAt go by these places, so a click hits what is seen. The rest of the
// panel is for dragging.
QRect CLkTickerDlg::ButtonRect(Button button) const {
  const int left = button == Button::kMenu ? 2 : 20;
  return {left, (height() - kPictureSize) / 2, kPictureSize, kPictureSize};
}

CLkTickerDlg::Button CLkTickerDlg::ButtonAt(QPoint point) const {
  if (ButtonRect(Button::kMenu).contains(point)) return Button::kMenu;
  return ButtonRect(Button::kClient).contains(point) ? Button::kClient : Button::kNone;
}

// Called with each move of the mouse, so it repaints just when something differs, and just the
// panel.
void CLkTickerDlg::Highlight(Button hovered, Button pressed) {
  if (hovered == hovered_ && pressed == pressed_) return;
  hovered_ = hovered;
  pressed_ = pressed;
  update(0, 0, kPanelWidth, height());
}

void CLkTickerDlg::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  const bool isActive = QGuiApplication::applicationState() == Qt::ApplicationActive;
  const QColor colour = palette().color(QPalette::Highlight);
  const int grey = qGray(colour.rgb());
  painter.fillRect(rect(), isActive ? colour : QColor(grey, grey, grey));
  DrawButton(painter, Button::kMenu);
  DrawButton(painter, Button::kClient);
}

void CLkTickerDlg::DrawButton(QPainter& painter, Button button) const {
  const QRect place = ButtonRect(button);
  const QColor ink = palette().color(QPalette::HighlightedText);
  if (hovered_ == button) {
    QColor shade = ink;
    shade.setAlphaF(pressed_ == button ? 0.5F : 0.25F);
    painter.fillRect(place, shade);
  }
  DrawPicture(painter, place.topLeft(),
              button == Button::kMenu ? TickerPicture::kMenu : TickerPicture::kClient, ink);
}

void CLkTickerDlg::resizeEvent(QResizeEvent*) {
  LayoutStrip();
  // Each resize starts the pause anew, so dragging the edge saves the width once, half a second
  // after the last change.
  if (isVisible() && width() != settings_.width) widthTimer_.start(kSizingPause);
}

void CLkTickerDlg::closeEvent(QCloseEvent* event) {
  // The window stays until the message loop has ended; the destructor takes it down.
  event->ignore();
  PostQuitMessage(0);
}

void CLkTickerDlg::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Escape) return PostQuitMessage(0);
  QWidget::keyPressEvent(event);
}

void CLkTickerDlg::contextMenuEvent(QContextMenuEvent* event) { ShowPopupMenu(event->globalPos()); }

void CLkTickerDlg::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return;
  const QPoint point = event->position().toPoint();
  const Button button = ButtonAt(point);
  Highlight(button, button);
  // The global position less the point within the window is the window's corner. A press at (310,
  // 212) on the point (10, 12) of a window 24 high opens the menu at (300, 224), right below it.
  if (button == Button::kMenu) {
    // Some window managers leave Qt in the dark about where the window is.
    menu_.Widget().popup(event->globalPosition().toPoint() - point + QPoint(0, height()));
  } else if (point.x() >= width() - kEdgeWidth) {
    // From here the window manager does the sizing, and resizeEvent hears of the new widths.
    windowHandle()->startSystemResize(Qt::RightEdge);
  } else if (button == Button::kNone && point.x() < kPanelWidth) {
    // Keeps the point where the panel was taken hold of, which stays under the pointer during the
    // drag.
    drag_ = Drag{point};
  }
}

void CLkTickerDlg::mouseMoveEvent(QMouseEvent* event) {
  const QPoint point = event->position().toPoint();
  if (drag_) {
    // Until the pointer leaves its first point the press is a plain click. hasMoved stays false
    // and no position is saved.
    if (point == drag_->start) return;
    move(event->globalPosition().toPoint() - drag_->start);
    drag_->hasMoved = true;
    return;
  }
  // Comes without a button held as well, thanks to the mouse tracking, and so follows the pointer
  // from one button to the other.
  Highlight(ButtonAt(point), pressed_);
  setCursor(point.x() >= width() - kEdgeWidth ? Qt::SizeHorCursor : Qt::ArrowCursor);
}

void CLkTickerDlg::mouseReleaseEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return;
  const Button button = ButtonAt(event->position().toPoint());
  // A click counts when press and release are both on the button; sliding off before the release
  // cancels it. This has to be read before Highlight clears pressed_.
  const bool isClientWanted = pressed_ == Button::kClient && button == Button::kClient;
  const std::optional<Drag> drag = std::exchange(drag_, std::nullopt);
  Highlight(button, Button::kNone);
  if (isClientWanted) {
    StartClient();
  } else if (drag && drag->hasMoved) {
    settings_.SavePosition(x(), y());
  }
}

// The pressed button is kept, so coming back with the mouse button still down shows it as pressed
// again.
void CLkTickerDlg::leaveEvent(QEvent*) { Highlight(Button::kNone, pressed_); }

int TickerMain(Desktop& desktop) {
  // Lives longer than the ticker below, which is destroyed first, so another start is turned away
  // until this one's windows are gone. If no mutex could be made, the ticker runs all the same.
  const auto instance = NamedMutex::Create("LARKMARQUEE20_MUTEX", true);
  if (instance && instance->Existed()) {
    // Without the window the other one is about to start, or to end.
    const WindowHandle running = FindWindow(kTickerWindowClass, "");
    // The running ticker gets this in HiddenWindowProc and shows itself. When the message can't be
    // posted, the beep is the one sign the user gets.
    if (!PostMessage(running, kNoticeMessage, kShowTicker, 0)) MessageBeep(kBoxIconExclamation);
    return 0;
  }
  CLkTickerDlg ticker;
  // The ticker is seen before its first list has come, and OnList doesn't hide it if that list is
  // empty.
  ticker.show();
  return desktop.Run();
}

}  // namespace lark
