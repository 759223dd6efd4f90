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
