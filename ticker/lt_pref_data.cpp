/*
 * Reads and writes the ticker's settings under one registry key of the current user, and converts
 * fonts and colours between their stored form and Qt's. Load and Save walk the same list in
 * EachNumber, one with kRead and the other with kWrite, so names and order can't drift apart. A
 * new object holds usable defaults, and loading replaces only the fields whose settings are found.
 */
#include "ticker/lt_pref_data.h"

#include <QApplication>
#include <QFontInfo>
#include <QFontMetrics>
#include <QScreen>
#include <QStyle>
#include <algorithm>
#include <optional>

#include "platform/desktop/display_text.h"
#include "platform/settings.h"

namespace lark {
namespace {

// Stored settings are found by this key and these names; changing one makes users' stored values
// count as missing.
constexpr const char* kKey = "Software\\Zenoby\\Larkspire\\larkmarquee\\Prefs";
constexpr const char* kFaceName = "Font-FaceName";
constexpr const char* kTextColour = "Font-Color";
constexpr size_t kLongestFaceName = 31;

// False when the setting is missing: the field stays as it was.
constexpr auto kRead = [](const char* name, auto& field) {
  constexpr uint32_t kMissing = static_cast<uint32_t>(-9999);
  // A stored -9999 counts as missing, just like a setting that isn't there.
  const std::optional<uint32_t> number = ReadRegistryNumber(RegistryRoot::kCurrentUser, kKey, name);
  if (!number || number == kMissing) return false;
  // The cast fits the number to the field: 0xFFFFFB50 becomes -1200 in an int32_t, 257 becomes 1
  // in a uint8_t, and anything but 0 is true in a bool.
  field = static_cast<std::remove_reference_t<decltype(field)>>(*number);
  return true;
};

// Negative numbers wrap to unsigned here, and kRead's cast turns them back.
constexpr auto kWrite = [](const char* name, const auto& field) {
  return WriteRegistryNumber(RegistryRoot::kCurrentUser, kKey, name, static_cast<uint32_t>(field));
};

// All numbers but place, width and colour, in their order, until `use` answers false. Add none: nobody has a
// new setting stored, so the reading would end there, and all users would lose their fonts and colours. Read
// new ones apart, as Load does with the place.
template <class Settings, class Use>
bool EachNumber(Settings& settings, const Use& use) {
  // Settings is const when Save walks the list and not when Load does; these references follow it.
  auto& display = settings.display;
  auto& font = settings.font;
  return use("Display All Messages", display.allMessages) && use("Display Unread Only", display.unreadOnly) &&
         use("Display RRs", display.returnReceipts) && use("Display Sub Accounts", display.subAccounts) &&
         use("Display Shared Mail Boxes", display.sharedMailBoxes) &&
         use("Hide When Empty", display.hideWhenEmpty) && use("Scroll Speed", settings.scrollSpeed) &&
         use("Scroll Amount", settings.scrollAmount) && use("Font-Height", font.height) &&
         use("Font-Width", font.width) && use("Font-Escape", font.escapement) &&
         use("Font-Orient", font.orientation) && use("Font-Weight", font.weight) &&
         use("Font-Italic", font.italic) && use("Font-Underline", font.underline) &&
         use("Font-StrikeOut", font.strikeOut) && use("Font-CharSet", font.charSet) &&
         use("Font-OutPrec", font.outPrecision) && use("Font-ClipPrec", font.clipPrecision) &&
         use("Font-Quality", font.quality) && use("Font-Pitch", font.pitchAndFamily);
}

// An empty name counts as missing, so Load then falls back to the built-in font.
bool ReadFaceName(std::string& faceName) {
  const std::string stored = ReadRegistryText(RegistryRoot::kCurrentUser, kKey, kFaceName).value_or("");
  if (stored.empty()) return false;
  faceName = stored.substr(0, kLongestFaceName);
  return true;
}

// Whatever the settings say, a letter stays between a speck and a screen's height.
constexpr int kSmallest = 4;
constexpr int kLargest = 200;

// Height 0 gives the built-in 16 pixels, and -21 gives 21. A positive height is that of a line:
// the font is measured at that size and scaled down. If 40 pixels give a line of 46, the answer is
// 40 * 40 / 46 = 34.
int PixelSizeOf(int32_t height, QFont font) {
  if (height == 0) return -LogFont().height;
  // Widened first, since the lowest int32_t has no positive counterpart.
  const int size = static_cast<int>(std::clamp<int64_t>(std::abs(int64_t{height}), kSmallest, kLargest));
  if (height < 0) return size;
  font.setPixelSize(size);
  return std::max(size * size / QFontMetrics(font).height(), kSmallest);
}

}  // namespace

QFont FontOf(const LogFont& font) {
  constexpr int kHeaviest = 1000;
  QFont result(DisplayText(font.faceName));
  // Weight 0 or less leaves Qt's own default; 1000 is the most that Qt takes.
  if (font.weight > 0) result.setWeight(static_cast<QFont::Weight>(std::min(font.weight, kHeaviest)));
  result.setItalic(font.italic != 0);
  result.setUnderline(font.underline != 0);
  result.setStrikeOut(font.strikeOut != 0);
  // Comes last, because a line's height is measured with the family and style set above.
  result.setPixelSize(PixelSizeOf(font.height, result));
  return result;
}

// Fields that QFont isn't asked for, such as charSet or quality, get their built-in values, not
// those of an earlier LogFont.
LogFont LogFontOf(const QFont& font) {
  LogFont result;
  // QFontInfo knows the pixels even of a font that was sized in points, where QFont::pixelSize()
  // is -1. Negative means the height of letters.
  result.height = -QFontInfo(font).pixelSize();
  result.weight = font.weight();
  result.italic = font.italic();
  result.underline = font.underline();
  result.strikeOut = font.strikeOut();
  result.faceName = Utf8ToWindows(font.family().toStdString()).substr(0, kLongestFaceName);
  return result;
}

QColor TextColourOf(uint32_t colour, const QPalette& palette) {
  const QColor chosen(colour & 0xFF, colour >> 8 & 0xFF, colour >> 16 & 0xFF);
  // Only exactly the same colour counts; one that is merely close stays.
  const bool isUnreadable = chosen.rgb() == palette.color(QPalette::Base).rgb();
  return colour == kDesktopTextColour || isUnreadable ? palette.color(QPalette::Text) : chosen;
}

// Transparency is dropped. The top byte stays 0, so no chosen colour can be mistaken for
// kDesktopTextColour.
uint32_t StoredColourOf(const QColor& colour) {
  return static_cast<uint32_t>(colour.blue() << 16 | colour.green() << 8 | colour.red());
}

// Without an application or a screen, the place and width fall back to 0. With a free area from
// (0, 30), a title bar of 24 and a screen of 1920, the ticker starts at (24, 54) and is 960 wide.
LtPrefData::LtPrefData() {
  const QScreen* screen = qGuiApp ? QGuiApplication::primaryScreen() : nullptr;
  const QPoint corner = screen ? screen->availableGeometry().topLeft() : QPoint();  // beside panels
  const int margin = qGuiApp ? QApplication::style()->pixelMetric(QStyle::PM_TitleBarHeight) : 0;
  left = corner.x() + margin;
  top = corner.y() + margin;
  width = screen ? screen->size().width() / 2 : 0;
}

bool LtPrefData::Load() {
  kRead("UpperLeftX", left);
  kRead("UpperLeftY", top);
  kRead("Width", width);
  const bool isComplete =
      EachNumber(*this, kRead) && ReadFaceName(font.faceName) && kRead(kTextColour, textColour);
  // A font read halfway would mix stored and built-in fields, so it is replaced whole. Other
  // fields read before the gap keep their stored values.
  if (!isComplete) font = LogFont();
  // A pause can't be negative; 0 is allowed.
  scrollSpeed = std::max(scrollSpeed, 0);
  return isComplete;
}

// The colour is written last and read last: a first save that breaks off leaves a gap, and Load
// notices it.
bool LtPrefData::Save() const {
  return EachNumber(*this, kWrite) && kWrite("UpperLeftX", left) && kWrite("UpperLeftY", top) &&
         kWrite("Width", width) &&
         WriteRegistryText(RegistryRoot::kCurrentUser, kKey, kFaceName, font.faceName) &&
         kWrite(kTextColour, textColour);
}

// The fields change even if storing fails, so the new place holds for as long as the object lives.
bool LtPrefData::SavePosition(int32_t newLeft, int32_t newTop) {
  left = newLeft;
  top = newTop;
  return kWrite("UpperLeftX", left) && kWrite("UpperLeftY", top);
}

bool LtPrefData::SaveWidth(int32_t newWidth) {
  width = newWidth;
  return kWrite("Width", width);
}

}  // namespace lark
