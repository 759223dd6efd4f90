#pragma once

#include <memory>
#include <optional>
#include <string>

#include "convert/core/byte_filter.h"
#include "convert/core/file_stream.h"
#include "convert/core/line_tools.h"
#include "convert/core/str255.h"

namespace lark {

// Writes a file as uuencoded text with its begin and end lines. Lines end in CR.
class UUEncoder : public ByteFilter {
 public:
  // mac_error -1 for a name of more than 53 bytes.
  UUEncoder(std::unique_ptr<ByteStream> source, const Str255& name);

  void Reset() override;

 protected:
  bool Convert(OutputBlock& out) override;

 private:
  std::string beginLine_;
  bool begun_ = false;
};

// Reads a uuencoded block from its begin line on; lines before that are skipped. Lines end in CR, or CR LF.
// Line ends, blanks at the end of a line that were lost on the way do no harm.
class UUDecoder : public ByteFilter {
 public:
  // vello_stream_no_data when there is no whole begin line.
  explicit UUDecoder(std::unique_ptr<ByteStream> source);

  const Str255& Name() const { return name_; }

  void Reset() override;

 protected:
  bool Convert(OutputBlock& out) override;

 private:
  void ReadBeginLine();
  bool TakeLine(std::string_view& line);

  Str255 name_;
  std::string gathered_;  // a line that the source gives in pieces
};

// Searches forward in a text for a uuencoded block, from the "b" of its begin line to behind the "end". The
// stream is then left behind the empty lines that follow; without a block, somewhere further on.
std::optional<EncodedBlock> FindUUEncodeBegin(FileStream& text);

}  // namespace lark
