#include "convert/core/file_names.h"

#include <string>
#include <string_view>

namespace lark {
namespace {

std::string_view Cut(std::string_view text, size_t maximum) {
  return text.substr(0, ShiftJisCut(text, maximum));
}

}  // namespace

Str255 ShortenFileName(const Str255& fullName, size_t maximum) {
  std::string_view name = fullName.View();
  std::string_view trimmed = name.substr(0, name.find_last_not_of("\t\n\v\f\r ") + 1);
  if (trimmed.size() <= maximum) return Str255(trimmed);

  size_t dot = trimmed.rfind('.');
  std::string_view extension = dot == std::string_view::npos ? std::string_view() : name.substr(dot);
  if (maximum == 0 || extension.empty() || extension.size() == trimmed.size())
    return Str255(Cut(name, maximum));

  bool fits = extension.size() < maximum;
  std::string shortened(Cut(name, fits ? maximum - extension.size() : 1));
  shortened += fits ? extension : Cut(extension, maximum - 1);
  return Str255(shortened);
}

void StripColons(Str255& name) {
  std::string kept = name.Text();
  std::erase_if(kept, [](char c) { return c == ':' || c == '\0'; });
  name.AssignBytes(kept);
}

}  // namespace lark
