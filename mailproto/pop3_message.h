#pragma once

#include <cstdint>

#include "foundation/zn_file.h"
#include "foundation/zn_string.h"

namespace lark {

// The message that a POP3 session is downloading, from the request to its delivery.
struct Pop3Message {
  ZNString uid;  // the server's identifier; empty when none was asked for
  // Holds the message as the server sent it: CR LF lines, dots doubled, and the line "." at the end. It is
  // closed while the message is delivered.
  ZnFile file;
  bool newMailFiled = false;  // a delivery has filed an urgent message; stays for the whole session
  bool headersOnly = false;   // too large: only the header was fetched, the rest waits on the server
  int32_t serverSize = 0;     // bytes, as the server counts them; 0 when it didn't say
};

}  // namespace lark
