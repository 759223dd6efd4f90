#pragma once

#include <memory>

#include "convert/core/byte_stream.h"
#include "convert/core/outbound_options.h"
#include "convert/core/vello_file.h"
#include "convert/desktopmsg/read_lk_remote.h"
#include "convert/header/mail_header.h"

namespace lark {

// What is filled in on the form of a stored message, as plain text in the Macintosh set. Such a stream must
// be gone before the next one is opened, and before the reader.
std::unique_ptr<ByteStream> OpenFormText(ReadLKRemote& reader);
// The text of the message itself; with `formFields`, that of its form stands in front.
std::unique_ptr<ByteStream> OpenBodyText(ReadLKRemote& reader, bool formFields);

// Reads on to the first byte beyond ASCII, or to the end.
bool IsSevenBitText(ByteStream& text);

// The forms in which the text of a message may go out, each a whole body part. The options have values that
// can be sent.

// Completes the header that it is given: the text may be all that a message has.
void WriteTextPlainPart(VELLO_File& file, std::unique_ptr<ByteStream> body, const OutboundOptions& options,
                        MailHeader& header);
// The form's text stands in front. The body takes the place of a styled text that isn't RTF.
void WriteTextHtmlPart(VELLO_File& file, std::unique_ptr<ByteStream> formText,
                       std::unique_ptr<ByteStream> body, std::unique_ptr<ByteStream> styledText,
                       const OutboundOptions& options);
// The stored message itself, for other users of the desktop client.
void WriteNativePart(VELLO_File& file, std::unique_ptr<ByteStream> storedMessage);

}  // namespace lark
