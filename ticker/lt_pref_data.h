#pragma once

#include <QColor>
#include <QFont>
#include <QPalette>
#include <cstdint>
#include <string>

namespace lark {

// Which mail the ticker shows.
struct DisplaySettings {
  bool allMessages = true;
  bool unreadOnly = false;
  bool returnReceipts = true;
  bool subAccounts = true;
  bool sharedMailBoxes = true;
  bool hideWhenEmpty = false;

  bool operator==(const DisplaySettings&) const = default;
};

// A font in the form in which the settings keep it. Fields that nothing here uses are carried unchanged.
struct LogFont {
  int32_t height = -16;  // below 0: of the letters in pixels; above 0: of a line
  int32_t width = 0;
  int32_t escapement = 0;
  int32_t orientation = 0;
  int32_t weight = 0;  // 400 is regular, 700 bold; 0 leaves it to the font
  uint8_t italic = 0;
  uint8_t underline = 0;
  uint8_t strikeOut = 0;
  uint8_t charSet = 1;  // any
  uint8_t outPrecision = 0;
  uint8_t clipPrecision = 0;
  uint8_t quality = 0;
  uint8_t pitchAndFamily = 0;
  std::string faceName = "Arial";  // at most 31 characters

  bool operator==(const LogFont&) const = default;
};
QFont FontOf(const LogFont& font);
LogFont LogFontOf(const QFont& font);

// A colour as 0x00bbggrr, or whatever colour the desktop gives texts.
constexpr uint32_t kDesktopTextColour = 0xFFFFFFFF;
// A colour that can't be told from the background gives way to the desktop's.
QColor TextColourOf(uint32_t colour, const QPalette& palette);
uint32_t StoredColourOf(const QColor& colour);

// The ticker's settings. Nothing is stored but by the three operations that save.
struct LtPrefData {
  // Where and how wide the ticker is depends on the screen, if there is one.
  LtPrefData();

  DisplaySettings display;
  int32_t scrollSpeed = 50;  // milliseconds from step to step
  int32_t scrollAmount = 1;  // pixels of a step
  int32_t left;
  int32_t top;
  int32_t width;
  LogFont font;
  uint32_t textColour = kDesktopTextColour;

  // Place and width count whenever they are stored. The rest counts up to the first setting that is missing;
  // then the answer is false, and the font the built-in one.
  bool Load();

  // All of these stop at the first setting that can't be written, and answer false.
  bool Save() const;
  bool SavePosition(int32_t newLeft, int32_t newTop);
  bool SaveWidth(int32_t newWidth);
};

}  // namespace lark
