#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "convert/core/byte_stream.h"
#include "convert/core/crlf_converter.h"
#include "convert/core/str255.h"
#include "convert/core/vello_file.h"
#include "convert/header/mail_header.h"

namespace lark {

// What every part of an outgoing message consists of, written to the present position of the file.

void SetMultipart(MailHeader& header, std::string_view subtype, const std::string& boundary);

// Names the file that a part holds. A name beyond ASCII stands there with its charset, and once more without
// accents for programs that don't read that. With kCharsetMacAscii the second one keeps its bytes: the
// desktop client reads them. A Japanese name stands there only as it is stored, and other programs have to
// guess.
void SetFileName(MailHeader& header, const Str255& name, uint8_t headerCharset);

// The header with its empty line.
void WritePartHeader(VELLO_File& file, MailHeader& header, LineEnd lineEnd = LineEnd::kCrLf);

// Everything that the chain of coders gives. Dots are doubled exactly once on their way to the server, and
// that is here: the file is sent as it stands. Only text that can't have a dot in front goes without.
void WritePartBody(VELLO_File& file, std::unique_ptr<ByteStream> body, DotHandling dots,
                   LineEnd lineEnd = LineEnd::kCrLf);

}  // namespace lark
