#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "convert/core/conversion_params.h"
#include "convert/core/file_stream.h"
#include "convert/core/vello_file.h"

namespace lark {

// Turns one stored message into an RFC 822 message with MIME.
//
// The text goes out as plain text, and beside that as HTML and as a copy of the stored message where the
// options ask for them; enclosures follow as parts of their own. Lines end in CR LF and leading dots are
// doubled, so the file is sent as it is.
class LarkspireToInternet {
 public:
  LarkspireToInternet();

  // To be called once. `source` reads the whole stored message, `destination` is open and empty. What a
  // recipient asks for but SMTP can't carry is replaced by the nearest that it can. Every failure is thrown,
  // and leaves the destination as far as it was written.
  void Convert(std::unique_ptr<FileStream> source, VELLO_File& destination, const OutboundFlags& flags,
               const OutboundOptions& wanted, std::string_view generator);

  // A boundary that the message doesn't have yet. None begins another one: readers may take a delimiter line
  // for that of the shorter name.
  std::string NextBoundary();

 private:
  std::string boundaryPrefix_;
  int boundaryCounter_ = 1;
};

}  // namespace lark
