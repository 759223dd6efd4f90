#pragma once

#include <cstddef>
#include <memory>
#include <string_view>

#include "convert/core/byte_stream.h"
#include "convert/core/file_stream.h"
#include "convert/header/mail_header.h"

namespace lark {

enum class HeaderMode {
  kFields,  // every known field in its own shape, without the Received fields
  kRaw,     // every field but Date as an extension field: its name in lower case, and its value as text
};

// Reads the header that the source begins with. Lines end with CR; the header ends at its empty line or with
// the source. A field that breaks the grammar is left out without touching its neighbours; only a read error
// reaches the caller.
std::unique_ptr<MailHeader> ParseMailHeader(std::unique_ptr<ByteStream> source, HeaderMode mode);

// Whether a field begins with the line.
bool IsFieldLine(std::string_view line);
// How much of a text up to its first empty line is the header. Some mailers end that with a line of blanks,
// or with nothing at all: the text behind the last field belongs to the body.
size_t HeaderSize(std::string_view text);
// From the start of a message to its body.
void SkipPastHeader(FileStream& message);

}  // namespace lark
