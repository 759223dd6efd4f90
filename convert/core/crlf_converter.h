#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "convert/core/byte_filter.h"

namespace lark {

enum class LineEnd { kCr = 0, kLf = 1, kCrLf = 2 };

// The dot that SMTP and POP3 put before a line that begins with one.
enum class DotHandling {
  kNone = 0,
  kAdd = 1,     // in CR LF output only
  kRemove = 2,  // the first of two dots at the start of the text or after CR LF
};

// Gives every line of a text the same end, whichever it had: CR LF, a lone CR or a lone LF each end one line.
// A prefix, which holds no line ends itself, is put in front of every line of CR or CR LF output, but nothing
// is written after the last byte of the text.
class CRLFConverter : public ByteFilter {
 public:
  CRLFConverter(std::unique_ptr<ByteStream> source, LineEnd lineEnd, DotHandling dots = DotHandling::kNone,
                std::string linePrefix = {});

  void Reset() override;

 protected:
  bool Convert(OutputBlock& out) override;

 private:
  // What came last from the source. Only CR LF makes a line start here.
  enum class LineState { kCr, kLineStart, kFirstDot, kInLine };

  void WriteLineEnd(OutputBlock& out);
  // Takes one dot, or a run of bytes without line ends, and returns its length.
  size_t WriteText(OutputBlock& out, std::string_view in);

  LineEnd lineEnd_;
  DotHandling dots_;
  std::string linePrefix_;
  LineState input_ = LineState::kLineStart;
  bool atLineStart_ = true;  // of the output
};

// Takes out the dots that POP3 puts before lines that begin with one. Every other byte stays, which a
// CRLFConverter can't promise.
class DoubledDotRemover : public ByteFilter {
 public:
  explicit DoubledDotRemover(std::unique_ptr<ByteStream> source) : ByteFilter(std::move(source)) {}

  void Reset() override {
    lastBytes_ = kLineEnd;
    ByteFilter::Reset();
  }

 protected:
  bool Convert(OutputBlock& out) override {
    const std::string_view in = Source().TakeBlock();
    for (uint8_t byte : in) {
      const bool isSecondDot = byte == '.' && (lastBytes_ & 0xFFFFFF) == (kLineEnd << 8 | '.');
      if (!isSecondDot) out.Put(byte);
      lastBytes_ = lastBytes_ << 8 | byte;
    }
    return !in.empty();
  }

 private:
  static constexpr uint32_t kLineEnd = '\r' << 8 | '\n';

  uint32_t lastBytes_ = kLineEnd;
};

}  // namespace lark
