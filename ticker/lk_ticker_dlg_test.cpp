/*
 * Drives a whole ticker through commands, notices, mouse and key events, and checks what shows and
 * what is stored. What the ticker should find when it starts has to be written before Open, which
 * makes the window and waits for its strip to move. Commands are sent and have done their work by
 * the next line, while notices are posted and need the message loop to run first. The ticker's
 * parts are found by class, the buttons of its dialogs by text.
 */
#include "ticker/lk_ticker_dlg.h"

#include <QCheckBox>
#include <QColorDialog>
#include <QFontDialog>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPushButton>
#include <QScreen>
#include <QSlider>
#include <QWindow>

#include "platform/desktop/desktop.h"
#include "platform/desktop/desktop_test_support.h"
#include "platform/message_box_test_support.h"
#include "platform/settings.h"
#include "ticker/ticker_test_support.h"

namespace lark {
namespace {

using std::chrono::milliseconds;

class CLkTickerDlgTest : public TickerTest {
 protected:
  // Spent in full only when a test is about to fail, so it can be generous to slow machines.
  static constexpr milliseconds kPatience{30000};

  // Serves messages until it is so.
  static bool PumpUntil(const std::function<bool()>& isSo) {
    const auto end = std::chrono::steady_clock::now() + kPatience;
    // The condition is looked at before any message is served: if it holds already, the queue
    // stays untouched.
    while (!isSo()) {
      if (std::chrono::steady_clock::now() >= end) return false;
      while (std::optional<Message> message = PeekMessage(Peek::kRemove)) DispatchMessage(*message);
      // The short limit lets the condition be looked at again even if no message arrives.
      WaitMessage(milliseconds(10));
    }
    return true;
  }

  // Returns with the ticker shown and its first list on the strip; later waits can then be for
  // changes.
  void Open() {
    ticker_.emplace();
    ticker_->show();
    EXPECT_TRUE(PumpUntil([this] { return Strip().IsMoving(); })) << "the first list";
  }

  // Finds the window by its class rather than through ticker_, so it also works when TickerMain
  // owns the ticker.
  static void Choose(TickerCommand command) {
    const WindowHandle window = FindWindow("LkTickerDlg", "");
    SendMessage(window, kWmCommand, static_cast<uint32_t>(command), 0);
  }
  // Only queues the notice. Nothing has changed when this returns; follow it with PumpUntil or a
  // run of the loop.
  static void Notify(uint32_t notice) {
    PostMessage(FindWindow(kTickerWindowClass, kTickerWindowTitle), kNoticeMessage, notice, 0);
  }
  // Takes one message off the queue, whatever it is, so a second call asks about the next one. Any
  // other message in front of the quit gives false.
  static bool IsQuitting() {
    const std::optional<Message> message = PeekMessage(Peek::kRemove);
    return message && message->message == kWmQuit;
  }

  // Looks at direct children only, so what lies deeper within the strip or a dialog isn't found.
  // The cast sorts them by their C++ class.
  template <class Widget>
  std::vector<Widget*> Parts() {
    std::vector<Widget*> parts;
    for (QWidget* widget : ticker_->findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
      if (auto* part = dynamic_cast<Widget*>(widget)) parts.push_back(part);
    }
    return parts;
  }
  // at() throws when there is no such part, which fails the test instead of reading past the end.
  LkScroll& Strip() { return *Parts<LkScroll>().at(0); }
  LtPreferences& Preferences() { return *Parts<LtPreferences>().at(0); }
  // Compares without the mnemonic's mark: a button made as "&Font" is found as "Font". Searches
  // all levels below the dialog, and throws if nothing fits.
  template <class Button>
  Button& Find(QWidget& dialog, const char* text) {
    for (Button* button : dialog.findChildren<Button*>()) {
      if (button->text().remove('&') == text) return *button;
    }
    throw std::runtime_error(std::string("no button ") + text);
  }

  void Mouse(QEvent::Type type, QPoint point) {
    // Qt reports the buttons still held after the event, so a release comes with none.
    const bool isDown = type != QEvent::MouseButtonRelease;
    QMouseEvent event(type, point, ticker_->mapToGlobal(point), Qt::LeftButton,
                      isDown ? Qt::LeftButton : Qt::NoButton, Qt::NoModifier);
    QApplication::sendEvent(&*ticker_, &event);
  }

  // The order matters: members are destroyed from the last to the first, so the ticker goes before
  // the desktop and the application reference.
  QApplication& application_ = OffscreenApplication();
  Desktop desktop_;
  // Optional, as some tests leave the making to TickerMain and one destroys it early to see what
  // is stored.
  std::optional<CLkTickerDlg> ticker_;
};

// Goes through the ways back: a notice, the menu's command, a notice after the window manager has
// minimized it, and new mail.
TEST_F(CLkTickerDlgTest, HidesAndComesBack) {
  Open();
  Choose(TickerCommand::kShowOrHide);
  EXPECT_FALSE(ticker_->isVisible());
  Notify(kShowTicker);
  EXPECT_TRUE(PumpUntil([this] { return ticker_->isVisible(); }));
  Choose(TickerCommand::kMinimize);
  EXPECT_FALSE(ticker_->isVisible());
  Choose(TickerCommand::kShowOrHide);
  EXPECT_TRUE(ticker_->isVisible());
  Choose(TickerCommand::kPreferences);
  ticker_->setWindowState(Qt::WindowMinimized);  // as a window manager does, with the dialogs
  Preferences().setWindowState(Qt::WindowMinimized);
  Notify(kShowTicker);
  EXPECT_TRUE(PumpUntil([this] { return !ticker_->isMinimized(); }));
  EXPECT_FALSE(Preferences().isMinimized());
  // The dialog must still belong to the ticker's window after both were restored, or it could end
  // up behind it.
  EXPECT_EQ(Preferences().windowHandle()->transientParent(), ticker_->windowHandle());
  Choose(TickerCommand::kMinimize);
  relay_.LogIn("ann");
  WriteIndex("ann\\LKMail\\Inbox", Index({{"Lunch?"}}));
  EXPECT_TRUE(PumpUntil([this] { return ticker_->isVisible(); })) << "there is news";
}

// The list shrinks from two items to one. It changes, but brings nothing new, so a ticker hidden
// by command stays hidden.
TEST_F(CLkTickerDlgTest, StaysHiddenWhileNothingIsNew) {
  relay_.LogIn("ann");
  WriteIndex("ann\\LKMail\\Inbox", Index({{"Lunch?"}, {"Minutes"}}));
  Open();
  Choose(TickerCommand::kPreferences);
  Find<QCheckBox>(Preferences(), "Hide LK Pro Scrollbell When Nothing To Display").click();
  Choose(TickerCommand::kShowOrHide);
  // The strip's picture tells when the next list has come. Without that wait the last check would
  // pass before the ticker had anything to react to.
  const QImage before = Strip().grab().toImage();
  WriteIndex("ann\\LKMail\\Inbox", Index({{"Minutes"}}));
  Preferences().accept();
  EXPECT_TRUE(PumpUntil([&] { return Strip().grab().toImage() != before; })) << "the next list";
  EXPECT_FALSE(ticker_->isVisible());
}

TEST_F(CLkTickerDlgTest, OpensItsMenuWhereTheMouseIs) {
  Open();
  const QPoint corner(100, 200);  // which Qt doesn't always know
  // With the event's global point this puts the window's corner at (100, 200), whatever pos()
  // says; the menu must open at that corner plus the ticker's height.
  const QPoint button(5, ticker_->height() / 2);
  QMouseEvent press(QEvent::MouseButtonPress, button, corner + button, Qt::LeftButton, Qt::LeftButton,
                    Qt::NoModifier);
  QApplication::sendEvent(&*ticker_, &press);
  // Stops here if there is no menu, since the next line uses the pointer.
  ASSERT_TRUE(QApplication::activePopupWidget());
  EXPECT_EQ(QApplication::activePopupWidget()->pos(), corner + QPoint(0, ticker_->height()));
  QApplication::activePopupWidget()->close();
}

// Each check takes its quit message off the queue, so the next one can't pass on a leftover.
// Return is tried last, and must leave no quit behind.
TEST_F(CLkTickerDlgTest, EndsWhenItIsAskedTo) {
  Open();
  Notify(kRelayCloses);
  EXPECT_EQ(desktop_.Run(), 0) << "the relay has ended";
  Choose(TickerCommand::kClose);
  EXPECT_TRUE(IsQuitting());
  ticker_->close();
  EXPECT_TRUE(IsQuitting());
  QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
  QApplication::sendEvent(&*ticker_, &escape);
  EXPECT_TRUE(IsQuitting());
  QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
  QApplication::sendEvent(&*ticker_, &enter);
  EXPECT_FALSE(IsQuitting());
}

TEST_F(CLkTickerDlgTest, AQuitEndsItAlsoWhilePreferencesAreOpen) {
  // TickerMain returns only at the end, so the steps are queued beforehand and served by its own
  // loop: open the preferences, post the closing notice, remove this helper window.
  PostMessage(CreateMessageWindow("", "",
                                  [](WindowHandle window, uint32_t, uint32_t, uint32_t) -> uint32_t {
                                    Choose(TickerCommand::kPreferences);
                                    Notify(kRelayCloses);
                                    return DestroyWindow(window);
                                  }),
              kWmUser, 0, 0);
  EXPECT_EQ(TickerMain(desktop_), 0);
}

TEST_F(CLkTickerDlgTest, CancelledPreferencesLeaveEverythingAsItWas) {
  Open();
  const QImage before = ticker_->grab().toImage();
  Choose(TickerCommand::kPreferences);
  LtPreferences& preferences = Preferences();
  Choose(TickerCommand::kPreferences);
  EXPECT_EQ(Parts<LtPreferences>().size(), 1u) << "it is open already";

  // Scripted before the click, because the font dialog opens and ends within it.
  ScriptedDialogs dialogs;
  dialogs.Expect([](QDialog& dialog) {
    QFont font("Arial");
    font.setPixelSize(50);
    dynamic_cast<QFontDialog&>(dialog).setCurrentFont(font);
    dialog.accept();
  });
  Find<QPushButton>(preferences, "Font").click();
  EXPECT_GT(ticker_->height(), 50) << "the font shows at once";
  Find<QCheckBox>(preferences, "Return Receipts").click();
  preferences.findChild<QSlider*>()->setValue(100);
  preferences.reject();
  EXPECT_EQ(ticker_->height(), before.height());
  LtPrefData stored;
  // Load answers false while any setting of its list is missing, which shows that no full save
  // took place.
  EXPECT_FALSE(stored.Load()) << "nothing was saved";
}

TEST_F(CLkTickerDlgTest, AcceptedPreferencesAreSavedAndScannedFor) {
  relay_.LogIn("ann");
  WriteIndex("ann\\LKMail\\Inbox", Index({{"Read", "Lee|Ann", 3, true}}));
  Open();
  Choose(TickerCommand::kPreferences);
  LtPreferences& preferences = Preferences();
  ScriptedDialogs dialogs;
  dialogs.Expect([](QDialog& dialog) {
    dynamic_cast<QColorDialog&>(dialog).setCurrentColor(QColor(1, 2, 3));
    dialog.accept();
  });
  Find<QPushButton>(preferences, "Colour...").click();
  Find<QRadioButton>(preferences, "Unread Messages Only").click();
  EXPECT_FALSE(Find<QRadioButton>(preferences, "All Messages").isChecked());
  Find<QCheckBox>(preferences, "Hide LK Pro Scrollbell When Nothing To Display").click();
  // Position 90 is stored as a pause of 100 - 90 = 10 milliseconds.
  preferences.findChild<QSlider*>()->setValue(90);
  preferences.accept();

  LtPrefData stored;
  EXPECT_TRUE(stored.Load());
  EXPECT_EQ(stored.display,
            (DisplaySettings{.allMessages = false, .unreadOnly = true, .hideWhenEmpty = true}));
  EXPECT_EQ(stored.scrollSpeed, 10);
  // Red 1, green 2 and blue 3 are stored with blue highest: 0x00030201.
  EXPECT_EQ(stored.textColour, 0x00030201u);
  EXPECT_TRUE(PumpUntil([this] { return !ticker_->isVisible(); })) << "nothing is unread";
}

TEST_F(CLkTickerDlgTest, RemembersWhereItWasDraggedAndHowWideItIs) {
  Open();
  LtPrefData stored;
  Mouse(QEvent::MouseButtonPress, {45, 5});
  Mouse(QEvent::MouseButtonRelease, {45, 5});
  // Load leaves a field alone when its setting is missing, so a -1 that survives proves that the
  // click wrote nothing.
  stored.left = -1;
  stored.Load();
  EXPECT_EQ(stored.left, -1) << "a click doesn't move it";

  const QPoint before = ticker_->pos();
  Mouse(QEvent::MouseButtonPress, {45, 5});
  Mouse(QEvent::MouseMove, {55, 25});
  // The window has moved by (10, 20) beneath the mouse, so the point (55, 25) within it is (45, 5)
  // again.
  Mouse(QEvent::MouseButtonRelease, {45, 5});
  EXPECT_EQ(ticker_->pos(), before + QPoint(10, 20));
  ticker_->resize(333, ticker_->height());
  // Destroyed at once, without serving the loop: the new width must be stored by then.
  ticker_.reset();
  stored.Load();
  EXPECT_EQ(QPoint(stored.left, stored.top), before + QPoint(10, 20));
  EXPECT_EQ(stored.width, 333);
}

TEST_F(CLkTickerDlgTest, ComesBackFromAScreenThatIsGone) {
  LtPrefData stored;
  // Far to the right and above any usual screen.
  stored.SavePosition(9000, -700);
  Open();
  EXPECT_TRUE(QGuiApplication::primaryScreen()->availableGeometry().contains(ticker_->geometry()));
}

// The strip holds a picture of all that it shows: one as wide as that would fill the memory.
TEST_F(CLkTickerDlgTest, IsNoWiderThanTheScreensWhateverItsSettingsSay) {
  LtPrefData().SaveWidth(1'000'000);
  // Made but not shown: the limit holds from the start.
  ticker_.emplace();
  EXPECT_EQ(ticker_->width(), ticker_->screen()->virtualSize().width());
}

TEST_F(CLkTickerDlgTest, SaysThatTheClientIsMissing) {
  // Points the client's install path at the test's own home, where there is none to run.
  WriteRegistryText(RegistryRoot::kUsers, kLoginLarkspireKey.Text(), kLoginInstallPathValue.Text(),
                    home_.Path());
  Open();
  ScriptedBoxes boxes;
  boxes.Expect("\"Can't run Larkspire Pro\"", kAnswerOk);
  Mouse(QEvent::MouseButtonPress, {25, 12});
  Mouse(QEvent::MouseButtonRelease, {25, 12});
  // A double click asks for it once.
  Mouse(QEvent::MouseButtonDblClick, {25, 12});
  Mouse(QEvent::MouseButtonRelease, {25, 12});
}

TEST_F(CLkTickerDlgTest, ASecondTickerShowsTheFirst) {
  // Open doesn't go through TickerMain, so the mutex that marks a running ticker is made by hand.
  const auto first = NamedMutex::Create("LARKMARQUEE20_MUTEX", true);
  Open();
  ticker_->hide();
  EXPECT_EQ(TickerMain(desktop_), 0);
  EXPECT_TRUE(PumpUntil([this] { return ticker_->isVisible(); }));
}

}  // namespace
}  // namespace lark
