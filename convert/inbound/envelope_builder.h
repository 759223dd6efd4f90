#pragma once

#include "convert/desktopmsg/field_template.h"
#include "convert/header/mail_header.h"
#include "convert/mime/message_envelope.h"

namespace lark {

// What the body of a received message was. It tells how its sender likes to get mail.
struct BodyTraits {
  bool isNative = false;  // it came in the desktop client's own format
  bool isStyled = false;  // it came as HTML or text/enriched
};

// The envelope of a stored message, made from a received header. It is complete whatever the header lacks: a
// field that can't be read costs only itself, and a message always has a sender and a recipient.
MessageEnvelope BuildEnvelope(const MailHeader& header, BodyTraits body);

// The fields of a received header that a form may show. `rawHeader` is the header read in HeaderMode::kRaw,
// `header` the same one in HeaderMode::kFields; only its date is used, as "09-Dec-1998 13:05:07 -0500".
//
// Of several fields with one name the first counts. Values that don't fit a short string are left out.
HeaderValueTable MapHeaderFields(const MailHeader& rawHeader, const MailHeader& header);

}  // namespace lark
