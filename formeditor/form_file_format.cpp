/*
 * Reads and writes the parts of a form file that are shared by its elements: the header with the
 * title, rectangles and short texts. Titles pass through a conversion between Windows-1252 and
 * code page 850 that keeps one byte per character, so lengths stay the same in both directions.
 * Readers and writers have to agree on the order of the fields, as nothing in the file names them.
 */
#include "formeditor/form_file_format.h"

#include "formeditor/form_units.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

constexpr std::string_view kCreator = "MLTM";
constexpr uint16_t kVersion = 220;
constexpr size_t kTitleAt = FrmHeader::kTitleTextAt - 1;  // its length byte
// 44 - 10 = 34 bytes: the length and 33 for text, so a title of 32 characters leaves a zero after
// it.
constexpr size_t kTitleFieldSize = FrmHeader::kSize - kTitleAt;

constexpr size_t kFirstForeignByte = 0x80;

// The characters from 0x80 on, in Windows-1252.
const std::string& UpperHalfOfOemSet() {
  // The place in this string is the OEM code minus 0x80, so no character may be left out or moved,
  // not even those that Windows-1252 lacks.
  static const std::string characters = Utf8ToWindows(
      "ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒ"
      "áíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐"
      "└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈıÍÎÏ┘┌█▄¦Ì▀"
      "ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00AD±‗¾¶§÷¸°¨·¹³²■\u00A0");
  return characters;
}

// Typographic quotes and dashes, in Windows-1252, and what the OEM set has in their place.
constexpr std::string_view kTypographic = "\x82\x8B\x91\x92\x9B\x84\x93\x94\x96\x97";
// Runs parallel to kTypographic: 0x92 is at place 3 there and becomes the apostrophe at place 3
// here.
constexpr std::string_view kPlain = "'''''\"\"\"--";

std::string UntilZero(std::string_view text) { return std::string(text.substr(0, text.find('\0'))); }

}  // namespace

std::string AnsiToOem(std::string_view text) {
  std::string result(text);
  for (char& c : result) {
    if (static_cast<uint8_t>(c) < kFirstForeignByte) continue;
    const size_t mark = kTypographic.find(c);
    if (mark != kTypographic.npos) {
      c = kPlain[mark];
      continue;
    }
    const size_t place = UpperHalfOfOemSet().find(c);
    // For example, 0xE9 is found at place 2 and becomes 0x82.
    c = place == std::string::npos ? '?' : static_cast<char>(kFirstForeignByte + place);
  }
  return result;
}

std::string OemToAnsi(std::string_view text) {
  std::string result(text);
  for (char& c : result) {
    const auto code = static_cast<uint8_t>(c);
    if (code >= kFirstForeignByte) c = UpperHalfOfOemSet()[code - kFirstForeignByte];
  }
  return result;
}

void FrmHeader::SetFileType(FormKind kind) {
  constexpr std::string_view kFileTypes[] = {"Lfrm", "Lrpl", "Lsnd"};
  const auto index = static_cast<size_t>(kind);
  // A negative kind turns into a huge index, so this one comparison refuses it too.
  if (index < std::size(kFileTypes)) fileType_ = kFileTypes[index];
}

FrmHeader FrmHeader::Read(BigEndianReader& file) {
  file.Skip(kTitleAt);
  const size_t length = file.Byte();
  const std::string_view field = file.Text(kTitleFieldSize - 1);
  FrmHeader header;
  // A length beyond the field leaves the title empty. The type isn't taken over either: the result
  // keeps "Lfrm", whatever the file says.
  if (length <= field.size()) header.title_ = OemToAnsi(UntilZero(field.substr(0, length)));
  return header;
}

void FrmHeader::Write(BigEndianWriter& file) const {
  file.Text(fileType_);
  file.Text(kCreator);
  file.Word(kVersion);
  file.PascalText(AnsiToOem(title_), kTitleFieldSize);
}

void WriteFrmRect(BigEndianWriter& file, const QRect& rectangle) {
  for (int edge : {rectangle.top(), rectangle.left(), BottomEdge(rectangle), RightEdge(rectangle)}) {
    file.Word(static_cast<uint16_t>(edge));
  }
}

QRect ReadFrmRect(BigEndianReader& file) {
  // Read one by one, since the order in which C++ evaluates arguments isn't fixed. The signed type
  // brings back negative edges: 65531 is -5.
  const auto top = static_cast<int16_t>(file.Word());
  const auto left = static_cast<int16_t>(file.Word());
  const auto bottom = static_cast<int16_t>(file.Word());
  const auto right = static_cast<int16_t>(file.Word());
  return RectOfEdges(left, top, right, bottom);
}

void WriteFrmText(BigEndianWriter& file, std::string_view text, size_t maxLength) {
  text = text.substr(0, maxLength);
  file.Byte(static_cast<uint8_t>(text.size()));
  file.Text(text);
  // The length byte counts too: "ab" takes 1 + 2 bytes and needs the zero, "abc" takes 4 and
  // doesn't.
  if (text.size() % 2 == 0) file.Byte(0);
}

std::string ReadFrmText(BigEndianReader& file) {
  const size_t length = file.Byte();
  const std::string_view text = file.Text(length);
  if (length % 2 == 0 && file.Left() > 0) file.Skip(1);
  return UntilZero(text);
}

}  // namespace lark
