#pragma once

#include <string_view>
#include <vector>

namespace lark {

// One line of the notes menu, and the note that it shows.
struct AboutEntry {
  std::string_view text;
  std::string_view detail;
};

// Reads "text|detail|text|detail|". Either may be empty; a tail without both its bars is left out.
std::vector<AboutEntry> SplitEntries(std::string_view list);

}  // namespace lark
