#pragma once

#include <cstdint>
#include <optional>

#include "convert/core/file_stream.h"
#include "convert/core/str255.h"
#include "convert/core/vello_file.h"
#include "convert/desktopmsg/directory_record.h"
#include "convert/desktopmsg/field_template.h"

namespace lark {

// Turns one received Internet message into a stored desktop message. No mail gets lost on the way: either a
// message is written, or a failure is thrown.
class InternetToLarkspire {
 public:
  // The input is the message as POP3 delivered it and stands at its start. The output is open and empty. The
  // folder holds "Content.map" and the form files. Text that doesn't tell its charset is in the default one.
  InternetToLarkspire(FileStream& input, VELLO_File& output, const Str255& resourceFolder,
                      uint8_t defaultCharset)
      : input_(input), output_(output), resourceFolder_(resourceFolder), defaultCharset_(defaultCharset) {}

  // Both answer the record for the mailbox index, and are called once.

  // A message that was understood but can't be written as it should is stored undecoded. After any other
  // failure the output is still empty; only on a full disk it may hold a part of the message.
  DirectoryRecord Convert();
  // Stores the whole received file, as it came, as the text of a message.
  DirectoryRecord WriteUndecodableMessage();

 private:
  DirectoryRecord ConvertDecoded();

  FileStream& input_;
  VELLO_File& output_;
  const Str255 resourceFolder_;
  const uint8_t defaultCharset_;

  // What is known of the message by the time that it is written.
  bool isWriting_ = false;
  bool hasNativeCopy_ = false;  // in the desktop client's own format, beside other parts
  bool ignoresNativeCopy_ = false;
  uint8_t bodyCharset_ = defaultCharset_;
  std::optional<HeaderValueTable> headerValues_;
};

}  // namespace lark
