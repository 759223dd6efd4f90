/*
 * Finds the text for an entry. Text asks FindTranslation, which walks the records of the source
 * file's resource, and falls back to the default, then to an empty text. Format puts its values
 * into a copy of what Text gives.
 */
#include "foundation/r_text.h"

#include <algorithm>

#include "platform/resources.h"

namespace lark {
namespace {

constexpr std::string_view kPathMark = "PATH:";

void ReplaceFirst(std::string& text, std::string_view mark, std::string_view replacement) {
  const size_t found = text.find(mark);
  if (found != std::string::npos) text.replace(found, mark.size(), replacement);
}

}  // namespace

const char* RText::Text() const {
  const char* translation = FindTranslation();
  if (translation) return translation;
  return default_ ? default_ : "";
}

std::string RText::Format(std::string_view first, std::string_view second) const {
  std::string text = Text();
  ReplaceFirst(text, "{1}", first);
  ReplaceFirst(text, "{2}", second);
  return text;
}

// The resource is a row of records: a little-endian line number in two bytes, the text, a 0. Line 0 ends it.
const char* RText::FindTranslation() const {
  if (file_.empty() || line_ == 0) return nullptr;
  const auto resource = FindResource("RTEXTDATA", RTextResourceName(file_));
  if (!resource) return nullptr;
  auto rest = *resource;
  // A record needs at least three bytes: two for the number and the 0 that ends its text.
  while (rest.size() > 2) {
    const int32_t line = rest[0] | rest[1] << 8;
    rest = rest.subspan(2);
    const auto end = std::find(rest.begin(), rest.end(), 0);
    // A text without its 0 is refused, because the pointer handed out goes into the resource
    // itself and is read up to a 0.
    if (line == 0 || end == rest.end()) return nullptr;
    const auto* text = reinterpret_cast<const char*>(rest.data());
    if (line == line_)
      return stripPath_ && std::string_view(text).starts_with(kPathMark) ? text + kPathMark.size() : text;
    rest = rest.subspan(static_cast<size_t>(end - rest.begin()) + 1);
  }
  return nullptr;
}

std::string RTextResourceName(std::string_view file) {
  // Without a backslash rfind gives npos, and npos + 1 is 0, so the whole name is taken.
  std::string name(file.substr(file.rfind('\\') + 1));
  // Without a dot npos is larger than the size, and min keeps the name at its full length.
  name.resize(std::min(name.rfind('.'), name.size()));
  std::replace(name.begin(), name.end(), '.', '_');
  return name;
}

}  // namespace lark
