#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "convert/core/byte_filter.h"

namespace lark {

// Quoted-printable has two forms: the body of a part, and the "Q" form of header encoded words, where an
// underscore stands for a blank.
enum class QuotedPrintable { kBody = 0, kWord = 1 };

// Writes lines of at most about 76 characters that end in CR, broken behind a blank or a sign where there is
// one. In a header word a break closes the word, folds the line and opens another word; the first opening and
// the last "?=" are the caller's, but count towards the 75 characters that a word may have.
class QPEncoder : public ByteFilter {
 public:
  explicit QPEncoder(std::unique_ptr<ByteStream> source);

  static std::unique_ptr<QPEncoder> QPEncoderForWord(std::unique_ptr<ByteStream> source,
                                                     std::string_view charsetName);

  void Reset() override;

 protected:
  bool Convert(OutputBlock& out) override;

 private:
  QPEncoder(std::unique_ptr<ByteStream> source, QuotedPrintable form, std::string lineBreak);

  bool ReadAhead();
  void EncodeStretch(OutputBlock& out);
  char* BreakLine(char* at, char* to);
  char* EncodeLineEnd(const char*& from, char* to);

  const QuotedPrintable form_;
  const std::string lineBreak_;
  const int longestLine_;  // of the encoded text alone
  std::string input_;  // read from the source, and encoded up to `next_`
  size_t next_ = 0;
  int column_ = 0;  // characters on the present line
};

// Decodes what it can and reports nothing: a malformed escape gives some byte. Lines may end in CR or CR LF,
// and keep that end.
class QPDecoder : public ByteFilter {
 public:
  QPDecoder(std::unique_ptr<ByteStream> source, QuotedPrintable form)
      : ByteFilter(std::move(source)), form_(form) {}

 protected:
  bool Convert(OutputBlock& out) override;

 private:
  size_t DecodeBlock(std::string_view in, OutputBlock& out) const;
  void DecodeEscape(OutputBlock& out);

  const QuotedPrintable form_;
};

}  // namespace lark
