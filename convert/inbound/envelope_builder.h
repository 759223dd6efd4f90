#pragma once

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

}  // namespace lark
