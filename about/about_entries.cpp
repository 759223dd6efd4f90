/*
 * Cuts the list into pairs of views, two bars at a time; the views point into the caller's text,
 * which must outlive them.
 */
#include "about/about_entries.h"

namespace lark {

std::vector<AboutEntry> SplitEntries(std::string_view list) {
  constexpr char kBar = '|';
  std::vector<AboutEntry> entries;
  for (;;) {
    const size_t textEnd = list.find(kBar);
    if (textEnd == std::string_view::npos) return entries;
    const size_t detailEnd = list.find(kBar, textEnd + 1);
    if (detailEnd == std::string_view::npos) return entries;
    entries.push_back({list.substr(0, textEnd), list.substr(textEnd + 1, detailEnd - textEnd - 1)});
    // "A|x|B" gives the pair A and x; the rest, "B", has no bar and ends the loop.
    list.remove_prefix(detailEnd + 1);
  }
}

}  // namespace lark
