#pragma once

#include <memory>
#include <string>

#include "convert/core/byte_filter.h"

namespace lark {

// The plain text of an RTF document: the text of its outermost group, with CR line ends and the quotation
// marks and dashes of Windows-1252. Nested groups are dropped whole, tables and pictures like formatted runs.
class RtfToPlainFilter : public ByteFilter {
 public:
  explicit RtfToPlainFilter(std::unique_ptr<ByteStream> source) : ByteFilter(std::move(source)) {}

  void Reset() override;

 protected:
  bool Convert(OutputBlock& out) override;

 private:
  void TakePlainText(OutputBlock& out);
  void ConvertEscape(OutputBlock& out);
  void SkipGroup();
  std::string ReadControlWord();

  bool atStart_ = true;  // before the document's opening brace
};

}  // namespace lark
