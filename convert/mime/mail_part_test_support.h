#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "convert/core/crlf_converter.h"
#include "convert/core/file_stream.h"
#include "convert/core/vello_file.h"
#include "convert/header/header_parser.h"
#include "convert/mime/mail_part.h"
#include "testing/temporary_home.h"

namespace lark {

// A received message in a file, read into its part tree the way the inbound conversion does it. Line ends may
// be given as LF; the file has CR LF.
class ReceivedMessage {
 public:
  explicit ReceivedMessage(std::string_view text) {
    std::string raw;
    for (char c : text) c == '\n' ? raw.append("\r\n") : raw.append(1, c);
    file_ = VELLO_File(home_.Write("message.qim", raw));
    file_.Open(EngineOpen::kRead);
    stream_ = std::make_unique<FileStream>(file_);
    SkipPastHeader(*stream_);
    auto headerText =
        std::make_unique<CRLFConverter>(stream_->MakeSubStream(0, stream_->Tell()), LineEnd::kCr);
    auto header = ParseMailHeader(std::move(headerText), HeaderMode::kFields);
    if (header->DescribesBody()) {
      root.ReadContentParams(*header, *stream_, textPart);
    } else {
      root.DecodeLeaf(*stream_, kCharsetLatin1);
    }
  }

  CMailPart root;
  CurrentTextPart textPart;

 private:
  TemporaryHome home_;
  VELLO_File file_;
  std::unique_ptr<FileStream> stream_;
};

// Each part as "depth.index type/subtype 'name' [body]", the leaves of a multipart indented below it. Line
// ends show as |.
inline std::string DescribeParts(CMailPart& part, size_t indent = 0) {
  std::string line = std::string(indent, ' ') + std::to_string(part.depth) + "." +
                     std::to_string(part.index) + " " + part.type + "/" + part.subtype;
  if (!part.name.empty()) line += " '" + part.name + "'";
  if (part.decodedStream) {
    line += " [";
    for (char c : part.decodedStream->ReadToEnd()) {
      if (c != '\n') line += c == '\r' ? '|' : c;
    }
    line += "]";
    part.decodedStream->Reset();
  }
  line += "\n";
  for (auto& child : part.children) line += DescribeParts(*child, indent + 1);
  return line;
}

}  // namespace lark
