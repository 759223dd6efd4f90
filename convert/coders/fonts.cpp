/*
 * Answers whether a face is usable from a fixed list, without asking the system, so the same text
 * gives the same answer on every machine.
 */
#include "convert/coders/fonts.h"

#include <algorithm>
#include <iterator>

#include "convert/coders/tag_scanner.h"

namespace lark {
namespace {

// Nothing refers to an entry by its position, so faces can be added or moved freely. A face that
// is missing here counts as not available, even if it is installed.
constexpr std::string_view kUsualFaces[] = {"Arial",
                                            "Arial Black",
                                            "Arial Narrow",
                                            "Book Antiqua",
                                            "Bookman Old Style",
                                            "Century Gothic",
                                            "Century Schoolbook",
                                            "Comic Sans MS",
                                            "Courier New",
                                            "Garamond",
                                            "Georgia",
                                            "Impact",
                                            "Lucida Console",
                                            "Lucida Sans Unicode",
                                            "MS Sans Serif",
                                            "MS Serif",
                                            "Symbol",
                                            "System",
                                            "Tahoma",
                                            "Times New Roman",
                                            "Trebuchet MS",
                                            "Verdana",
                                            "Wingdings"};

}  // namespace

// The search goes through the list until a whole name agrees: "arial black" is found, but "Arial
// Bold" is not, although "Arial" is listed. An empty name matches no entry and gives false.
bool FontAvailable(std::string_view face) {
  return std::any_of(std::begin(kUsualFaces), std::end(kUsualFaces),
                     [&](std::string_view usual) { return EqualNoCase(face, usual); });
}

}  // namespace lark
