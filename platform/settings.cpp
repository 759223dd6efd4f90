/*
 * Reads and writes single settings in INI files, and keeps the registry as sections of one such
 * file. Each read loads the whole file into an IniText, which finds the line of a key. A write
 * does the same under a lock on the folder, changes or inserts that line and writes all lines
 * back. The registry functions turn root and key into a section name and then take the same path.
 */
#include "platform/settings.h"

#include <algorithm>
#include <charconv>
#include <vector>

#include "platform/files.h"
#include "platform/folder_lock.h"
#include "platform/paths.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

constexpr std::string_view kBlanks = " \t\r\n";
constexpr std::string_view kRegistryFile = "REGISTRY.INI";

std::string_view Trimmed(std::string_view text) {
  const size_t first = text.find_first_not_of(kBlanks);
  if (first == std::string_view::npos) return {};
  return text.substr(first, text.find_last_not_of(kBlanks) - first + 1);
}

bool SameName(std::string_view a, std::string_view b) {
  return UpperCase(Trimmed(a)) == UpperCase(Trimmed(b));
}

bool IsQuoted(std::string_view text) { return text.size() >= 2 && text.front() == '"' && text.back() == '"'; }

// Reading trims blanks and removes outer quotes, so a value that has either at its ends needs a
// further pair around it to survive.
bool NeedsQuotes(std::string_view value) { return Trimmed(value).size() != value.size() || IsQuoted(value); }

std::string Quoted(std::string_view value) {
  return NeedsQuotes(value) ? '"' + std::string(value) + '"' : std::string(value);
}

// Leaves two texts in quotes, such as the words of a command, as they are.
std::string_view Unquoted(std::string_view value) {
  if (!IsQuoted(value)) return value;
  const std::string_view inner = value.substr(1, value.size() - 2);
  // The outer quotes go if none are inside, or if the inner text would itself have been given
  // quotes. So ""a"" gives "a", while "a" "b" stays whole, because its inner text a" "b needs
  // none.
  return inner.find('"') == inner.npos || NeedsQuotes(inner) ? inner : value;
}

// Users write these files too, with editors that know UTF-8 alone.
std::string InWindowsText(std::string_view line) {
  // A line counts as UTF-8 if it comes back unchanged from the conversion both ways; otherwise its
  // bytes are taken as Windows-1252 already. Deciding line by line lets one file hold both.
  const std::string text = Utf8ToWindows(line);
  return WindowsToUtf8(text) == line ? text : std::string(line);
}

// The lines of an INI file, each with its line end.
class IniText {
 public:
  explicit IniText(std::string_view text) : lineEnd_(text.find("\r\n") != text.npos ? "\r\n" : "\n") {
    constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";
    if (text.starts_with(kUtf8Mark)) {
      lines_.emplace_back(kUtf8Mark);  // apart from the first line, which then reads like any other
      text.remove_prefix(kUtf8Mark.size());
    }
    while (!text.empty()) {
      // Without a line break, find gives npos and the minimum picks the last character, so the
      // rest becomes a line without an end.
      const size_t length = std::min(text.find('\n'), text.size() - 1) + 1;
      lines_.emplace_back(text.substr(0, length));
      text.remove_prefix(length);
    }
  }

  std::optional<std::string> Get(std::string_view section, std::string_view key) const {
    const Place place = Find(section, key);
    if (!place.hasKey) return std::nullopt;
    const std::string text = InWindowsText(lines_[place.line]);
    const std::string_view line = text;
    return std::string(Unquoted(Trimmed(line.substr(line.find('=') + 1))));
  }

  void Set(std::string_view section, std::string_view key, std::string_view value) {
    const Place place = Find(section, key);
    const std::string line = std::string(key) + "=" + Quoted(value) + lineEnd_;
    if (place.hasKey) {
      // The whole line is replaced, so the key takes on the caller's spelling.
      lines_[place.line] = line;
      return;
    }
    // A last line without an end would otherwise run together with the new one.
    if (place.line > 0 && !lines_[place.line - 1].ends_with('\n')) lines_[place.line - 1] += lineEnd_;
    auto at = lines_.begin() + static_cast<ptrdiff_t>(place.line);
    // insert makes the old iterator invalid; the new one points at the header, and the setting
    // goes behind it.
    if (!place.hasSection) at = lines_.insert(at, "[" + std::string(section) + "]" + lineEnd_) + 1;
    lines_.insert(at, line);
  }

  std::string Text() const {
    std::string text;
    for (const std::string& line : lines_) text += line;
    return text;
  }

 private:
  // The line of a key, or the one before which it belongs: behind the last setting of its section.
  struct Place {
    size_t line;
    bool hasSection;
    bool hasKey;
  };

  // The first section of that name counts, and in it the first matching key. For a new key, end
  // stays behind the last line that isn't blank: in "[one]", "key=old", "", "[two]" it is 2, so
  // the blank line still separates the sections.
  Place Find(std::string_view section, std::string_view key) const {
    bool isInside = false;
    size_t end = 0;
    for (size_t i = 0; i < lines_.size(); i++) {
      const std::string text = InWindowsText(lines_[i]);
      const std::string_view line = Trimmed(text);
      if (line.starts_with('[')) {
        if (isInside) break;
        // For "[one]" the bracket is at 4, which gives 3 characters; without one, the rest of the
        // line is the name.
        isInside = SameName(line.substr(1, line.find(']') - 1), section);
      } else if (isInside && !line.starts_with(';') && line.find('=') != line.npos &&
                 SameName(line.substr(0, line.find('=')), key)) {
        return {i, true, true};
      }
      if (isInside && !line.empty()) end = i + 1;
    }
    // The header itself sets end to at least 1, so 0 means that the section wasn't found.
    return end > 0 ? Place{end, true, false} : Place{lines_.size(), false, false};
  }

  std::string lineEnd_;
  std::vector<std::string> lines_;
};

std::string SettingsPath(std::string_view file) {
  return file.find('\\') == file.npos ? GetWindowsDirectory() + "\\" + std::string(file) : std::string(file);
}

std::optional<std::string> ReadSetting(std::string_view section, std::string_view key,
                                       std::string_view file) {
  std::optional<std::string> text = ReadWholeFile(SettingsPath(file));
  return text ? IniText(*text).Get(section, key) : std::nullopt;
}

bool ReadsBackTheSame(std::string_view section, std::string_view key, std::string_view value) {
  // The length is given because the text holds a zero character, at which it would otherwise end.
  constexpr std::string_view kLineBreaks("\r\n\0", 3);
  return section.find_first_of(kLineBreaks) == section.npos && section.find(']') == section.npos &&
         key.find_first_of(kLineBreaks) == key.npos && key.find('=') == key.npos &&
         !Trimmed(key).starts_with('[') && !Trimmed(key).starts_with(';') &&
         value.find_first_of(kLineBreaks) == value.npos;
}

std::string RegistrySection(RegistryRoot root, std::string_view key) {
  // In the order of RegistryRoot, whose value is the index.
  constexpr std::string_view kRoots[] = {"HKEY_CURRENT_USER", "HKEY_USERS", "HKEY_LOCAL_MACHINE"};
  return std::string(kRoots[static_cast<size_t>(root)]) + "\\" + std::string(key);
}

}  // namespace

std::string GetPrivateProfileString(std::string_view section, std::string_view key, std::string_view fallback,
                                    std::string_view file) {
  return ReadSetting(section, key, file).value_or(std::string(fallback));
}

int GetPrivateProfileInt(std::string_view section, std::string_view key, int fallback,
                         std::string_view file) {
  const std::string text = GetPrivateProfileString(section, key, "", file);
  // An empty value counts as a missing one. Text without a leading number gives 0, and "12x" gives
  // 12.
  if (text.empty()) return fallback;
  int number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

bool WritePrivateProfileString(std::string_view section, std::string_view key, std::string_view value,
                               std::string_view file) {
  if (!ReadsBackTheSame(section, key, value)) return false;
  const std::string path = SettingsPath(file);
  // Held from reading to writing, so that no change made by another writer in between is lost.
  FolderLock lock(path.substr(0, path.rfind('\\') + 1));
  std::optional<std::string> old = ReadWholeFile(path);
  // A file that is there but can't be read must not be replaced by one with a single setting.
  if (!old && DoesPathExist(path)) return false;
  IniText text(old.value_or(""));
  if (text.Get(section, key) == value) return true;
  text.Set(section, key, value);
  return WriteWholeFile(path, text.Text()) == FileError::kNone;
}

std::string GetProfileString(std::string_view section, std::string_view key, std::string_view fallback) {
  return GetPrivateProfileString(section, key, fallback, "WIN.INI");
}

int GetProfileInt(std::string_view section, std::string_view key, int fallback) {
  return GetPrivateProfileInt(section, key, fallback, "WIN.INI");
}

std::optional<std::string> ReadRegistryText(RegistryRoot root, std::string_view key, std::string_view value) {
  return ReadSetting(RegistrySection(root, key), value, kRegistryFile);
}

std::optional<uint32_t> ReadRegistryNumber(RegistryRoot root, std::string_view key, std::string_view value) {
  const std::optional<std::string> text = ReadRegistryText(root, key, value);
  if (!text) return std::nullopt;
  uint32_t number = 0;
  const char* end = text->data() + text->size();
  const auto parsed = std::from_chars(text->data(), end, number);
  // Stricter than GetPrivateProfileInt: "12x", "-1" and numbers beyond 32 bits give nullopt.
  if (parsed.ec != std::errc() || parsed.ptr != end) return std::nullopt;
  return number;
}

bool WriteRegistryText(RegistryRoot root, std::string_view key, std::string_view value,
                       std::string_view text) {
  return WritePrivateProfileString(RegistrySection(root, key), value, text, kRegistryFile);
}

bool WriteRegistryNumber(RegistryRoot root, std::string_view key, std::string_view value, uint32_t number) {
  return WriteRegistryText(root, key, value, std::to_string(number));
}

}  // namespace lark
