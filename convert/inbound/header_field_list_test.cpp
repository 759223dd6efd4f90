/*
 * Feeds header text through the real parser into MapHeaderFields and compares the whole table, so
 * a field too many fails as surely as one that is missing.
 */
#include "convert/inbound/header_field_list.h"

#include <gtest/gtest.h>

#include "convert/core/byte_buffer.h"
#include "convert/header/header_parser.h"

namespace lark {
namespace {

// Parses the same text once for each mode, as the conversion does. The added CR is the empty line
// that ends the header.
HeaderValueTable Fields(const std::string& header) {
  auto parse = [&header](HeaderMode mode) {
    return ParseMailHeader(std::make_unique<ByteBuffer>(header + "\r"), mode);
  };
  return MapHeaderFields(*parse(HeaderMode::kRaw), *parse(HeaderMode::kFields));
}

TEST(MapHeaderFields, KeepsWhatAFormMayShow) {
  const std::string longest(252, 'v');
  // Names come out in lower case, and the first "Received" wins. Quotes go only where they enclose
  // the whole value. A value of 252 bytes stays, one of 253 is left out.
  const HeaderValueTable expected = {
      {"subject", "Caf\x8E"},         {"from", "Ann <a@x>"},  {"received", "from one"},
      {"comments", "\"so\" he said"}, {"x-quoted", "plain"},  {"x-empty", ""},
      {"x-other", "(?) z"},           {"x-longest", longest}, {"date", "09-Dec-1998 08:05:00 -0330"},
  };
  EXPECT_EQ(Fields("SUBJECT: =?iso-8859-1?Q?Caf=E9?=\rFrom: Ann <a@x>\rReceived: from one\r"
                   "Received: from two\rComments: \"so\" he said\rX-Quoted: \"plain\"\rX-Empty:\rX-Other: "
                   "=?iso-8859-7?Q?a?= z\rX-Longest: " +
                   longest + "\rX-Longer: v" + longest + "\rDate: Wed, 9 Dec 1998 8:05 -0330\r"),
            expected);
}

TEST(MapHeaderFields, HasNoDateThatNobodyUnderstands) {
  // The raw "Date" field is skipped by its name, so its text doesn't slip into the table when the
  // parsed date fails.
  for (const char* date : {"9 Dec 1998 805 -0330", "9 Foo 1998 8:05 -0330", "yesterday"}) {
    EXPECT_EQ(Fields("Date: " + std::string(date) + "\rTo: a\r"), (HeaderValueTable{{"to", "a"}})) << date;
  }
  EXPECT_EQ(Fields(""), HeaderValueTable());
}

}  // namespace
}  // namespace lark
