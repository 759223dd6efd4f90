/*
 * Splits a server text at its colons, with defaults set first so that missing fields leave them
 * standing.
 */
#include "mailproto/lk_backgnd_data.h"

#include <cstdlib>

namespace lark {

void LkBackgndData::SetPopServer(std::string_view text) {
  ParseServerText(text, 110, popServer, popPort, &useApop);
}

bool ParseServerText(std::string_view text, uint16_t defaultPort, ZNString& host, uint16_t& port,
                     bool* flag) {
  const ZNString fields(text);
  port = defaultPort;
  if (flag) *flag = true;
  fields.GetField(host, 1, ':');
  ZNString field;
  for (size_t i = 2; fields.GetField(field, i, ':'); i++) {
    // Without the digit test "n" would set port 0. "ann@srv:995:n" gives port 995 and clears the
    // flag.
    const bool isPort = !field.empty() && field[0] >= '0' && field[0] <= '9';
    if (isPort) port = static_cast<uint16_t>(std::strtoul(field.c_str(), nullptr, 10));
    if (field == "n" && flag) *flag = false;
  }
  return !host.empty();
}

}  // namespace lark
