#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

class QWidget;

namespace lark {

// Where the About library finds the pictures of the program that calls it: answers the bytes of picture
// `number`, in any format that Qt reads, and their count; null when there is none.
using AboutPictures = const uint8_t* (*)(uint32_t number, size_t* size);

// The library's export "ShowAnyAbout". It shows dialog 102, 103 or 104 over `parent` (null: in the middle of
// the screen) and returns when the user has closed it. Texts are Windows-1252; the entries read
// "text|detail|text|detail|". The four texts without a name are reserved and null.
using ShowAnyAboutFunction = void (*)(uint32_t dialog, uint32_t framedPicture, uint32_t plainPicture,
                                      AboutPictures pictures, QWidget* parent, const char* version,
                                      const char*, const char*, const char* entries, const char*,
                                      const char*);

// What a program passes to the library, and where it finds it.
struct AboutBox {
  std::string library;     // file name, such as "LARKCREDITS.DLL"
  std::string exportName;  // a ShowAnyAboutFunction
  uint32_t framedPicture;  // numbers among the program's resources, type "BITMAP"
  uint32_t plainPicture;
  std::string version;
  std::string entries;
  std::string installFolder = {};  // where the library may lie besides the program's own folder
};

// Shows the program's About box and returns when it is closed. Nothing happens when the library or its export
// is missing, or without a screen to show it on.
void ShowAboutFromLibrary(const AboutBox& about, QWidget* parent = nullptr);

}  // namespace lark
