#pragma once

#include <cstddef>

#include "convert/core/str255.h"

namespace lark {

// A file name of at most `maximum` bytes that keeps its extension where that is possible. White space at the
// end is dropped, Shift-JIS pairs aren't split.
Str255 ShortenFileName(const Str255& name, size_t maximum);

// Removes colons, which separate the folders of Macintosh paths, and NUL bytes.
void StripColons(Str255& name);

}  // namespace lark
