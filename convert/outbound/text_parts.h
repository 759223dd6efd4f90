#pragma once

#include <memory>
#include <string>

#include "convert/core/byte_stream.h"
#include "convert/core/conversion_params.h"
#include "convert/core/vello_file.h"
#include "convert/desktopmsg/read_lk_remote.h"
#include "convert/header/mail_header.h"
#include "convert/mime/message_envelope.h"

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

// The text of an outgoing message: plain, and as alternatives to that the styled text as HTML and a copy of
// the stored message, where the options ask for them and the message has them.
class MessageText {
 public:
  // The reader must outlive the object. Text that is all ASCII is labelled so, whatever charset the options
  // name.
  MessageText(ReadLKRemote& reader, const MessageEnvelope& envelope, const OutboundOptions& options);

  bool HasAlternatives() const { return styledText_ || sendsNative_; }

  // Completes the header, which may be that of the whole message, and writes it and the text. The boundary is
  // used only with alternatives.
  void Write(VELLO_File& file, MailHeader& header, const std::string& boundary);

 private:
  std::unique_ptr<ByteStream> OpenPlainBody();
  void WritePlain(VELLO_File& file, MailHeader& header);

  ReadLKRemote& reader_;
  OutboundOptions options_;
  const bool sendsNative_;
  std::unique_ptr<ByteStream> styledText_;
};

}  // namespace lark
