#pragma once

#include <cstdint>
#include <string_view>

#include "convert/core/conversion_params.h"
#include "convert/header/mail_header.h"
#include "convert/mime/message_envelope.h"

namespace lark {

// Fills a new header with everything that a stored message says about itself; the fields that describe the
// body follow later. Names and the subject are written in the given charset, which the envelope's names have
// already. `generator` is the text of the X-Mailer field.
void WriteRfc822Header(MailHeader& header, const MessageEnvelope& envelope, const OutboundFlags& flags,
                       uint8_t charset, std::string_view generator);

// Adds a field from its text: for the kinds that hold addresses "Ann Lee <ann@example.org>", which joins the
// addresses that the last field of the kind has, and for DispositionField any text. Other kinds add nothing.
// vello_failure {1, 'StrE'} when a part of the address passes 255 bytes.
void SetHeaderFieldFromText(MailHeader& header, HeaderNodeKind kind, std::string_view text);

}  // namespace lark
