#pragma once

#include "convert/coders/rtf_body.h"
#include "convert/coders/rtf_tables.h"

namespace lark {

// What the readers of the text formats add to.
struct RtfDocument {
  RtfTables tables;
  RtfBody body;
};

}  // namespace lark
