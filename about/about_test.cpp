/*
 * Tests the box from outside, through the functions that the loaded library exports, and the
 * placing of dialogs by direct calls. Showing a box blocks until it closes, so UseBox starts a
 * timer first; the timer fires inside the box's own event loop, runs the checks there and presses
 * OK. Widgets are found by their object names, which the dialog must keep. Tests that need another
 * kind of application are marked DISABLED_ and named to PeerProcess by a partner test, because a
 * process has only one QApplication at a time.
 */
#include <gtest/gtest.h>

#include <QLabel>
#include <QMenu>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTimer>
#include <QToolButton>
#include <functional>

#include "about/dialog_placer.h"
#include "platform/desktop/about_library.h"
#include "platform/desktop/about_pictures.h"
#include "platform/desktop/desktop_test_support.h"
#include "platform/paths.h"
#include "platform/peer_process_test_support.h"
#include "platform/processes.h"
#include "platform/resources.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

using ShowAboutFunction = void (*)(uint32_t dialog, uint32_t framedPicture, uint32_t plainPicture,
                                   AboutPictures pictures, QWidget* parent, const char* version, const char*,
                                   const char*, const char* entries);

// Answers a two-coloured picture for 1 and 2, and none for other numbers.
const uint8_t* TestPictures(uint32_t number, size_t* size) {
  // PPM pictures as text, two points wide and one high: red and blue here, green and yellow below.
  // They are static because the caller reads the bytes after the return.
  static const std::string red = "P3 2 1 255 255 0 0  0 0 255\n";
  static const std::string green = "P3 2 1 255 0 255 0  255 255 0\n";
  if (number != 1 && number != 2) return nullptr;
  const std::string& file = number == 1 ? red : green;
  *size = file.size();
  return reinterpret_cast<const uint8_t*>(file.data());
}

class AboutTest : public testing::Test {
 protected:
  // The comma operator sets up the application before the library loads, within the one
  // initializer that a const member gets.
  AboutTest() : library_((OffscreenApplication(), LoadedLibrary::Load("LARKCREDITS.DLL"))) {}

  // An ASSERT can't be used in a constructor. When it fails here, the test body is skipped, so
  // Find never works on a null library.
  void SetUp() override { ASSERT_TRUE(library_); }

  template <typename Function>
  Function Find(const char* name) const {
    return reinterpret_cast<Function>(library_->Find(name));
  }

  // Runs `show`, and `use` on the box that it opens; then presses OK. False when no box came.
  static bool UseBox(const std::function<void()>& show, const std::function<void(QWidget&)>& use) {
    // The lambda below may hold these locals by reference because show() returns only after the
    // box has closed. If no box opens, show() returns at once, the timer dies with this function
    // and the answer stays false.
    bool wasOpen = false;
    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] {
      QWidget* box = QApplication::activeModalWidget();
      // The first ticks may come before the box is up; the next one tries again.
      if (!box) return;
      // Stopped before `use`, which could run events itself and would otherwise be entered a
      // second time.
      timer.stop();
      wasOpen = true;
      use(*box);
      box->findChild<QPushButton*>("ok")->click();
    });
    timer.start(5);
    show();
    return wasOpen;
  }

  bool UseBox(uint32_t dialog, const char* version, const char* entries,
              const std::function<void(QWidget&)>& use, QWidget* parent = nullptr) {
    const auto show = Find<ShowAnyAboutFunction>("ShowAnyAbout");
    return UseBox(
        [&] {
          // Picture 1 goes into the frame and picture 2 into the banner, so red and blue belong to
          // the emblem, green and yellow to the banner.
          show(dialog, 1, 2, TestPictures, parent, version, nullptr, nullptr, entries, nullptr, nullptr);
        },
        use);
  }

  static QString Text(const QWidget& box, const char* label) { return box.findChild<QLabel*>(label)->text(); }

  static QString Notes(const QWidget& box) { return box.findChild<QPlainTextEdit*>("notes")->toPlainText(); }

  static QList<QAction*> Entries(const QWidget& box) {
    return box.findChild<QToolButton*>("entries")->menu()->actions();
  }

  const std::unique_ptr<LoadedLibrary> library_;
};

TEST_F(AboutTest, ShowsTheNoteThatTheUserPicks) {
  // The bytes A9 and C4 are © and Ä in Windows-1252; as UTF-8 they would be broken, so this also
  // checks the conversion.
  EXPECT_TRUE(UseBox(104, "2.0 \xA9", "A|detail of A|B|detail of \xC4|", [](QWidget& box) {
    EXPECT_EQ(Text(box, "version"), "2.0 ©");
    EXPECT_EQ(Notes(box), "Click the drop-down list to display applicable copyright notes.");
    const QList<QAction*> entries = Entries(box);
    // A failed ASSERT leaves just this lambda. UseBox still presses OK, so the test can't hang on
    // an open box.
    ASSERT_EQ(entries.size(), 2);
    EXPECT_EQ(entries[0]->text(), "A");
    entries[1]->trigger();
    EXPECT_EQ(Notes(box), "detail of Ä");
  }));
}

TEST_F(AboutTest, ReadsEntriesByTheirBars) {
  struct Case {
    const char* list;
    QStringList texts;
  };
  // In the first case B has no bar after it and is dropped. In the last one both details are
  // empty, yet the entries stay. A null list counts as an empty one.
  const Case cases[] = {
      {"A|detail of A|B", {"A"}}, {"A|x", {}}, {"", {}}, {nullptr, {}}, {"|detail|", {""}},
      {"A||B||", {"A", "B"}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.list ? c.list : "null");
    EXPECT_TRUE(UseBox(103, nullptr, c.list, [&](QWidget& box) {
      QStringList texts;
      for (const QAction* entry : Entries(box)) texts += entry->text();
      EXPECT_EQ(texts, c.texts);
      EXPECT_EQ(Text(box, "version"), "");
    }));
  }
}

TEST_F(AboutTest, ChoosesTheLayoutByNumber) {
  const auto sizeOf = [this](uint32_t dialog) {
    QSize size;
    UseBox(dialog, "1", "", [&](QWidget& box) { size = box.size(); });
    return size;
  };
  // The widths are 294, 279 and 260 units. Points depend on the font of the machine, so the test
  // compares the order and not the numbers.
  const QSize size102 = sizeOf(102);
  EXPECT_GT(size102.width(), sizeOf(104).width());
  EXPECT_GT(sizeOf(104).width(), sizeOf(103).width());
  EXPECT_FALSE(UseBox(105, "1", "", [](QWidget&) {}));

  const auto showAbout = Find<ShowAboutFunction>("_ShowAbout");
  // 104 goes in and the size of 102 must come out, which proves that the first argument has no
  // effect.
  EXPECT_TRUE(UseBox([&] { showAbout(104, 1, 2, TestPictures, nullptr, "3.1", nullptr, nullptr, "A|a|"); },
                     [&](QWidget& box) {
                       EXPECT_EQ(box.size(), size102);
                       EXPECT_EQ(Text(box, "version"), "3.1");
                       EXPECT_EQ(Entries(box).size(), 1);
                     }));
}

// Counts the points of a colour in what the user sees.
int CountPoints(QWidget& box, QRgb colour) {
  // RGB32 gives every point full alpha, as qRgb does, so that whole values can be compared.
  const QImage picture = box.grab().toImage().convertToFormat(QImage::Format_RGB32);
  int count = 0;
  for (int y = 0; y < picture.height(); ++y) {
    for (int x = 0; x < picture.width(); ++x) count += picture.pixel(x, y) == colour;
  }
  return count;
}

TEST_F(AboutTest, FillsTheFramesWithTheWholePictures) {
  UseBox(104, "1", "", [](QWidget& box) {
    // The emblem is half red and half blue; a twentieth is allowed for a column that doesn't
    // divide evenly. Exact colours can be counted because pictures that grow aren't smoothed.
    const int red = CountPoints(box, qRgb(255, 0, 0));
    EXPECT_GT(red, 1000);
    EXPECT_NEAR(red, CountPoints(box, qRgb(0, 0, 255)), red / 20);
    // In units, half the banner is 279 * 43 / 2, about 6000, and half the emblem 52 * 48 / 2 =
    // 1248. That is 4.8 times as much, so a banner cut short or badly stretched fails.
    EXPECT_GT(CountPoints(box, qRgb(255, 255, 0)), 4 * red);
  });
}

TEST_F(AboutTest, LeavesAFrameEmptyWithoutItsPicture) {
  const auto show = Find<ShowAnyAboutFunction>("ShowAnyAbout");
  // TestPictures answers null for 8 and 9, and the second round passes no function at all. The box
  // must open both times.
  for (const AboutPictures pictures : {AboutPictures(TestPictures), AboutPictures(nullptr)}) {
    EXPECT_TRUE(
        UseBox([&] { show(104, 8, 9, pictures, nullptr, "1", nullptr, nullptr, "", nullptr, nullptr); },
               [](QWidget& box) { EXPECT_EQ(CountPoints(box, qRgb(255, 0, 0)), 0); }));
  }
}

TEST_F(AboutTest, StandsOverItsParentAndLeavesItAlone) {
  static constexpr int kFrame = 8;  // what the window manager may add
  QWidget parent;
  parent.setGeometry(40, 30, 700, 600);
  parent.show();
  UseBox(
      104, "1", "",
      [&](QWidget& box) {
        EXPECT_LE((box.geometry().center() - parent.frameGeometry().center()).manhattanLength(), kFrame);
      },
      &parent);
  EXPECT_TRUE(parent.isVisible());
  // The box was a child of the parent while it was open; nothing of it may be left behind.
  EXPECT_TRUE(parent.children().isEmpty());

  // Without a parent, the middle of the screen counts.
  UseBox(104, "1", "", [](QWidget& box) {
    EXPECT_LE((box.geometry().center() - box.screen()->geometry().center()).manhattanLength(), kFrame);
  });
}

// Where the desktop has two screens, beside each other.
class SecondScreenTest : public AboutTest {
 protected:
  // Runs before the constructor of AboutTest, so the first request for an application is the one
  // with two screens. The folder with the file lasts until the end of this function.
  static void SetUpTestSuite() {
    const TemporaryHome home;
    const std::string screens = home.Write("screens.json", R"({"screens": [
        {"name": "left", "x": 0, "y": 0, "width": 1000, "height": 800, "logicalDpi": 96, "dpr": 1},
        {"name": "right", "x": 1000, "y": 0, "width": 1000, "height": 800, "logicalDpi": 96, "dpr": 1}]})");
    OffscreenApplication("offscreen:configfile=" + HostPath(screens));
  }
};

TEST_F(SecondScreenTest, DISABLED_ShowsTheBoxThere) {
  QWidget parent;
  parent.setGeometry(1200, 100, 700, 600);
  parent.show();
  // The parent's middle is at 1550, so a box narrower than 700 starts right of 1200. Held to the
  // left screen, it would have to start below 1000.
  EXPECT_TRUE(UseBox(
      104, "1", "", [](QWidget& box) { EXPECT_GT(box.x(), 1200); }, &parent));
}

TEST(About, StaysOnTheScreenOfItsParent) {
  EXPECT_TRUE(PeerProcess("SecondScreenTest.DISABLED_ShowsTheBoxThere").WaitForEnd());
}

TEST_F(AboutTest, SurvivesTheEndOfItsParent) {
  const auto show = Find<ShowAnyAboutFunction>("ShowAnyAbout");
  QWidget* parent = new QWidget;
  // Fires while the box is open and deletes the box along with its parent. The call must still
  // return, and must not delete the box again.
  QTimer::singleShot(20, [&] { delete parent; });
  show(104, 1, 2, TestPictures, parent, "1", nullptr, nullptr, "", nullptr, nullptr);
  EXPECT_FALSE(QApplication::activeModalWidget());
}

// A client that isn't made with Qt has no QApplication.
TEST(PlainClient, DISABLED_ShowsTheBoxTwice) {
  // Static, because qAddPreRoutine takes a plain function pointer and its lambda can't capture
  // anything.
  static int closed = 0;
  qputenv("QT_QPA_PLATFORM", "offscreen");
  qputenv("LC_ALL", "C.UTF-8");
  // Qt runs this whenever an application object is made. Each of the two calls makes its own, so
  // each gets a timer that closes its box.
  qAddPreRoutine(
      [] { QTimer::singleShot(20, [] { closed += QApplication::activeModalWidget()->close(); }); });
  const auto library = LoadedLibrary::Load("LARKCREDITS.DLL");
  const auto show = reinterpret_cast<ShowAnyAboutFunction>(library->Find("ShowAnyAbout"));
  for (int i = 0; i < 2; ++i) show(104, 1, 2, nullptr, nullptr, "1", nullptr, nullptr, "", nullptr, nullptr);
  EXPECT_EQ(closed, 2);
  EXPECT_FALSE(QCoreApplication::instance());
  // A program starts in the "C" locale, and a QApplication takes the one from the environment,
  // here C.UTF-8. Seeing "C" again proves that the library put it back.
  EXPECT_STREQ(setlocale(LC_ALL, nullptr), "C");
}

TEST(About, ServesClientsWithoutAnApplication) {
  EXPECT_TRUE(PeerProcess("PlainClient.DISABLED_ShowsTheBoxTwice").WaitForEnd());
}

TEST(DialogPlacer, KeepsTheDialogOnTheScreen) {
  const QRect screen(0, 0, 1000, 800);
  struct Case {
    const char* what;
    QRect parent;
    QPoint place;
  };
  // In the first case 200 + (501 - 300) / 2 is 300. In the second (101 - 300) / 2 is -99, as
  // division rounds towards zero, so 400 becomes 301. The other two would give 950 and -250 across
  // and are held at 700 and 0.
  const Case cases[] = {
      {"in the middle", {200, 100, 501, 401}, {300, 150}},
      {"smaller than the dialog", {400, 300, 101, 101}, {301, 201}},
      {"past the right and lower edge", {900, 700, 400, 400}, {700, 500}},
      {"past the left and upper edge", {-300, -300, 400, 400}, {0, 0}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(PlaceOverParent({300, 300}, c.parent, screen), c.place);
  }
}

TEST_F(AboutTest, ShowsAProgramWithPicturesOfItsOwn) {
  AddAboutPictures({.framedPicture = 21,
                    .plainPicture = 22,
                    .emblem = AboutEmblem::kMail,
                    .name = "Test",
                    .purpose = "Tries the box"});
  AboutBox about{.library = "LARKCREDITS.DLL",
                 .exportName = "ShowAnyAbout",
                 .framedPicture = 21,
                 .plainPicture = 22,
                 .version = "7",
                 .entries = "A|a|"};
  EXPECT_TRUE(UseBox([&] { ShowAboutFromLibrary(about); },
                     [](QWidget& box) {
                       EXPECT_EQ(Text(box, "version"), "7");
                       EXPECT_GT(CountPoints(box, qRgb(0xea, 0xf4, 0xf9)), 1000);
                     }));
  // An unknown function and then an unknown library: both calls must return without a box.
  about.exportName = "ShowNothing";
  EXPECT_FALSE(UseBox([&] { ShowAboutFromLibrary(about); }, [](QWidget&) {}));
  about.library = "LARKNOTHING.DLL";
  EXPECT_FALSE(UseBox([&] { ShowAboutFromLibrary(about); }, [](QWidget&) {}));
}

}  // namespace
}  // namespace lark
