#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "convert/core/file_stream.h"
#include "convert/core/line_tools.h"
#include "convert/header/mail_header.h"
#include "convert/mime/mail_part.h"

namespace lark {

// Reads the MIME structure of a message in one pass over its file.
//
// A part ends at the next delimiter line of any multipart around it: one that forgets to close itself doesn't
// swallow what follows it.
class PartTreeReader {
 public:
  // `enclosing` counts the messages around this one.
  PartTreeReader(FileStream& message, CurrentTextPart& textPart, int enclosing = 0,
                 bool ignoresNativeCopy = false)
      : message_(message),
        textPart_(textPart),
        enclosing_(enclosing),
        ignoresNativeCopy_(ignoresNativeCopy) {}

  // Reads the body that begins where the message stands, and passes over the delimiter line behind it.
  void ReadEntity(CMailPart& part, const MailHeader& header);

 private:
  void ReadContentFields(CMailPart& part, const MailHeader& header);
  bool ParseMultipartBody(CMailPart& part);
  std::unique_ptr<CMailPart> ReadBodyPart(const CMailPart& parent);
  std::unique_ptr<MailHeader> ReadPartHeader();
  bool IsAtDelimiter();
  void SetBody(CMailPart& part, int64_t start);
  std::unique_ptr<ByteStream> DecodeBody(CMailPart& part, int64_t start);
  void SplitDigest(CMailPart& part, const std::string& boundary, int64_t start);
  bool EnclosesFiles(const CMailPart& part, int64_t start) const;

  void FindDelimiter();

  FileStream& message_;
  CurrentTextPart& textPart_;
  const int enclosing_;
  const bool ignoresNativeCopy_;
  std::vector<std::string> boundaries_;  // of the multiparts around the present place
  BoundaryLine delimiter_;               // where the last search for one ended
  size_t partCount_ = 0;
};

}  // namespace lark
