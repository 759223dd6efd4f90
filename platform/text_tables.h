#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace lark {

// Texts are bytes. Programs keep them in Windows-1252, the engine and stored records in Macintosh Roman.
// These tables serve every translation between the two sets, and to UTF-8, which only file names and the
// display use.

// The byte of the other set. A character without a counterpart has a partner by convention, so the two tables
// are each other's inverse and a text survives the way there and back.
extern const std::array<uint8_t, 256> kWindowsToMac;
extern const std::array<uint8_t, 256> kMacToWindows;

std::string MacToWindows(std::string_view text);
std::string WindowsToUtf8(std::string_view text);
std::string MacToUtf8(std::string_view text);
std::string Utf8Character(uint32_t number);

// Characters that Windows-1252 lacks become a question mark, as do bytes that are no UTF-8.
std::string Utf8ToWindows(std::string_view utf8);

// Letters of Windows-1252, whatever the locale of the process says.
uint8_t ToUpper(uint8_t letter);
uint8_t ToLower(uint8_t letter);
std::string UpperCase(std::string_view text);
std::string LowerCase(std::string_view text);
void CharUpperBuff(char* text, size_t length);
void CharLowerBuff(char* text, size_t length);

// One total order for all texts of the system, by byte value: below 0, 0 or above 0. Case counts.
int CompareText(std::string_view a, std::string_view b);

// Equality without regard to case and to accents ("Müller" equals "MULLER").
bool StringEqualsNoCase(std::string_view a, std::string_view b);

// Number of the code page that texts are in: 1252, or 932 when "codepage" in SYSTEM.INI says so.
int AnsiCodePage();

}  // namespace lark
