#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "convert/core/byte_stream.h"

namespace lark {

// The header fields of a received message that its form may show: names in lower case, texts in the Macintosh
// set.
using HeaderValueTable = std::map<std::string, std::string, std::less<>>;

// How much of a body fits into its edit text.
inline constexpr size_t kMaxBodySize = 27700;

// The value of an edit text, made from its default text. Each line of that is the name of a header field,
// "date", "body" or plain text; letter case counts only in plain text. The stream is left behind what was
// taken of it.
//
// Without a line "body" the body follows the last line. Without a table or a body the lines that ask for them
// are plain text.
std::string ExpandFieldTemplate(const HeaderValueTable* table, std::string_view fieldTemplate,
                                ByteStream* body);

}  // namespace lark
