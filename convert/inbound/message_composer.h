#pragma once

#include <cstdint>

#include "convert/coders/content_mapping.h"
#include "convert/core/byte_stream.h"
#include "convert/core/vello_file.h"
#include "convert/desktopmsg/directory_record.h"
#include "convert/desktopmsg/field_template.h"
#include "convert/desktopmsg/lk_form.h"
#include "convert/mime/mail_part.h"
#include "convert/mime/message_envelope.h"

namespace lark {

// What a stored message is made of.
struct DesktopMessageParts {
  const MessageEnvelope& envelope;
  uint8_t charset;  // of the program's own texts

  const LKForm& form;
  const HeaderValueTable* headerValues = nullptr;
  ByteStream& body;                  // plain text in the Macintosh set
  ByteStream* styledText = nullptr;  // the same as RTF

  // The message as another desktop client sent it along. It takes the place of form and text; its styled text
  // came as HTML.
  ByteStream* nativeMessage = nullptr;
  ByteStream* htmlText = nullptr;
  uint8_t htmlCharset = 0;

  // These become enclosures: the received header, and every file that is left in the tree.
  ByteStream* headerText = nullptr;
  CMailPart* parts = nullptr;
  const ContentMapping* mapping = nullptr;  // comes with the tree
};

// Writes the message to the open, empty file and answers its record for the mailbox index. A body that the
// form can't hold is enclosed as a whole. On a failure the file holds a part of the message.
DirectoryRecord WriteDesktopMessage(VELLO_File& output, const DesktopMessageParts& message);

}  // namespace lark
