#pragma once

#include <cstdint>
#include <memory>

#include "convert/core/byte_stream.h"
#include "convert/core/char_ports.h"
#include "convert/core/vello_file.h"
#include "convert/desktopmsg/directory_record.h"
#include "convert/desktopmsg/field_template.h"
#include "convert/desktopmsg/lk_form.h"
#include "convert/mime/mail_part.h"
#include "convert/mime/message_envelope.h"

namespace lark {

// The text of a received message: all its text parts as one RTF document.
class BodyDocument {
 public:
  // Takes the text parts out of the tree. What stays there are files.
  BodyDocument(CMailPart& parts, uint8_t defaultCharset);

  // The highest charset code of all text parts but foreign ones, at least the default one.
  uint8_t Charset() const { return charset_; }
  // Whether a part came as HTML or text/enriched.
  bool IsStyled() const { return isStyled_; }

  std::unique_ptr<ByteStream> OpenRtf() { return text_.Open(); }
  // The same without its formatting, in the Macintosh set.
  std::unique_ptr<ByteStream> OpenPlainText();

  // The message in the desktop client's own format that came along; null when there is none.
  ByteStream* NativeMessage() const { return nativeMessage_.get(); }

 private:
  ScratchText text_;
  uint8_t charset_;
  bool isStyled_ = false;
  std::unique_ptr<ByteStream> nativeMessage_;
};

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
  std::string_view mappingPath = {};  // of the table of their kinds, which comes with the tree
  ByteStream* received = nullptr;     // the whole message, should it have more files than fit
};

// Writes the message to the open, empty file and answers its record for the mailbox index. A body that the
// form can't hold is enclosed as a whole. On a failure the file holds a part of the message.
DirectoryRecord WriteDesktopMessage(VELLO_File& output, const DesktopMessageParts& message);

}  // namespace lark
