/*
 * Builds the text of a field by taking its template apart line by line and replacing the lines
 * that name something. A header value wins over the built-in words, and what is left of the stream
 * stays there for the caller.
 */
#include "convert/desktopmsg/field_template.h"

#include <algorithm>

#include "convert/core/date_record.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

// Lines end in CR, or in CR LF when the form comes from the form editor.
std::string_view TakeLine(std::string_view& text) {
  // Without a CR, find gives npos and the line is all that remains.
  const size_t end = std::min(text.find('\r'), text.size());
  const std::string_view line = text.substr(0, end);
  text.remove_prefix(std::min(end + 1, text.size()));
  if (text.starts_with('\n')) text.remove_prefix(1);
  return line;
}

void AppendBody(ByteStream& body, size_t limit, std::string& value) {
  // The limit counts from what the value holds already, so header lines before the body don't
  // shorten it.
  const size_t mostSize = value.size() + limit;
  while (value.size() < mostSize && !body.AtEnd()) value += body.TakeBlock(mostSize - value.size());
}

}  // namespace

std::string ExpandFieldTemplate(const HeaderValueTable* table, std::string_view fieldTemplate,
                                ByteStream* body) {
  static const HeaderValueTable kNoHeader;
  const HeaderValueTable& headerValues = table ? *table : kNoHeader;
  std::string value;
  bool bodyTaken = false;
  while (!fieldTemplate.empty()) {
    const std::string_view line = TakeLine(fieldTemplate);
    const std::string key = LowerCase(line);
    // The table is asked first, so a message's own "date" or "body" field hides the built-in
    // meaning.
    if (auto entry = headerValues.find(key); entry != headerValues.end()) {
      value += entry->second;
    } else if (key == "date") {
      value += DateRecord().SetNow().ToText();
      continue;  // alone of all lines it doesn't end its line
    } else if (key == "body" && body) {
      // One byte less leaves room for the CR below: 27699 + 1 = 27700.
      AppendBody(*body, kMaxBodySize - 1, value);
      bodyTaken = true;
    } else {
      value += line;
    }
    value += '\r';
  }
  if (body && !bodyTaken) AppendBody(*body, kMaxBodySize, value);
  return value;
}

}  // namespace lark
