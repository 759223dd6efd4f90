#pragma once

#include <memory>

#include "convert/core/byte_stream.h"
#include "convert/header/mail_header.h"
#include "convert/header/mail_lexer.h"

namespace lark {

enum class HeaderMode {
  kFields,  // every known field in its own shape, without the Received fields
  kRaw,     // every field but Date as an extension field: its name in lower case, and its value as text
};

// Reads the header that the source begins with. Lines end with CR; the header ends at its empty line or with
// the source. A field that breaks the grammar is left out without touching its neighbours; only a read error
// reaches the caller.
std::unique_ptr<MailHeader> ParseMailHeader(std::unique_ptr<ByteStream> source, HeaderMode mode);

void ParseHeaderFields(MailLexer& lexer, MailHeader& header, HeaderMode mode);

// Reads one field from its name on. The new node isn't attached yet; kNoNode for a field that is left out.
NodeId ParseHeaderField(MailLexer& lexer, SyntaxTree& tree, HeaderMode mode);

}  // namespace lark
