/*
 * Keeps numbered desktop entries as text files, with no index beside them: the folder and its
 * files are read again for each question. Numbers lists the files that fit the naming scheme, and
 * Find and FirstFreeNumber build on it. Write turns a Windows-1252 name into escaped UTF-8, and
 * Name undoes both in reverse order.
 */
#include "platform/desktop_entries.h"

#include <algorithm>
#include <charconv>

#include "platform/files.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

// The leading line break keeps "GenericName=" from matching, and in Write it ends the header line.
constexpr std::string_view kNameKey = "\nName=";

struct Escape {
  char character;
  char letter;
};

constexpr Escape kEscapes[] = {{'\\', '\\'}, {'\n', 'n'}, {'\r', 'r'}, {'\t', 't'}, {' ', 's'}};

// A value reads back the same, and can't start another line.
std::string Escaped(std::string_view value) {
  // Two blanks at the start become "\s" and a plain blank, which no longer comes first.
  std::string text;
  for (const char c : value) {
    const auto escape = std::find_if(std::begin(kEscapes), std::end(kEscapes),
                                     [c](const Escape& one) { return one.character == c; });
    // Blanks count only at the start.
    if (escape == std::end(kEscapes) || (c == ' ' && !text.empty())) {
      text += c;
    } else {
      text += {'\\', escape->letter};
    }
  }
  return text;
}

std::string Unescaped(std::string_view text) {
  std::string value;
  for (size_t i = 0; i < text.size(); ++i) {
    const auto escape = std::find_if(std::begin(kEscapes), std::end(kEscapes), [&](const Escape& one) {
      return text[i] == '\\' && i + 1 < text.size() && text[i + 1] == one.letter;
    });
    value += escape == std::end(kEscapes) ? text[i] : escape->character;
    // The letter is used up with its backslash, so two backslashes and an n read as one backslash
    // and an n, not as a line break.
    if (escape != std::end(kEscapes)) ++i;
  }
  return value;
}

}  // namespace

std::vector<int> DesktopEntries::Numbers() const {
  std::vector<int> numbers;
  for (const FileInfo& file :
       FindFiles(folder_ + "\\" + start_ + "*" + end_).value_or(std::vector<FileInfo>{})) {
    int number = 0;
    std::from_chars(file.name.data() + start_.size(), file.name.data() + file.name.size(), number);
    // Building the name again drops strays: a file numbered "01" parses as 1, whose name has no
    // zero.
    if (file.name == FileName(number)) numbers.push_back(number);
  }
  std::sort(numbers.begin(), numbers.end());
  return numbers;
}

int DesktopEntries::FirstFreeNumber() const {
  int free = 1;
  // Needs ascending numbers: with 1, 2 and 4, free goes to 3 and stays.
  for (const int number : Numbers()) free += number == free;
  return free;
}

std::string DesktopEntries::Name(int number) const {
  const std::string text = ReadWholeFile(Path(number)).value_or("");
  const size_t key = text.find(kNameKey);
  if (key == text.npos) return "";
  const size_t start = key + kNameKey.size();
  // On a last line without a break, npos makes the count run to the end of the text.
  return Utf8ToWindows(Unescaped(std::string_view(text).substr(start, text.find('\n', start) - start)));
}

std::optional<int> DesktopEntries::Find(std::string_view name) const {
  for (const int number : Numbers()) {
    if (UpperCase(Name(number)) == UpperCase(name)) return number;
  }
  return std::nullopt;
}

bool DesktopEntries::Write(int number, std::string_view name, const Keys& keys) const {
  std::string text = "[Desktop Entry]" + std::string(kNameKey) + Escaped(WindowsToUtf8(name)) + "\n";
  for (const auto& [key, value] : keys) text += std::string(key) + "=" + Escaped(value) + "\n";
  return WriteWholeFile(Path(number), text) == FileError::kNone;
}

void DesktopEntries::Delete(int number) const { DeleteFile(Path(number)); }

}  // namespace lark
