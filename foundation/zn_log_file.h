#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "foundation/zn_file.h"

namespace lark {

// The protocol log "LKPOP.LOG" in the Windows directory. Users who want a log create an empty file of that
// name; the program fills it from its next start on. Each run starts the log anew.
class ZnLogFile : public ZnFile {
 public:
  ZnLogFile();

  // Whether the file was there at the first call.
  bool IsEnabled();

  // One line: date, time, prefix and text, whose line ends become "<CR><LF>". Callers ask IsEnabled before.
  // False when the file could not be opened; the entry is lost then.
  bool WriteEntry(std::string_view prefix, std::string_view text);

 private:
  std::optional<bool> isEnabled_;
  bool hasWritten_ = false;
};

// What a log stream does beside writing text: line ends, indents, time stamps and three marks that a sink may
// give a meaning. Something is written only while the current message's level is not above the threshold.
class LogSink {
 public:
  enum Control : uint32_t {
    kEndLine = 0,
    kStartLine = 1,  // the tag, then a tab for each step of the indent
    kIndent = 2,
    kOutdent = 3,
    kDate = 4,
    kTime = 5,
    // Set and clear each of the three marks.
    kSetFirstFlag = 6,
    kClearFirstFlag = 7,
    kSetSecondFlag = 8,
    kClearSecondFlag = 9,
    kSetThirdFlag = 10,
    kClearThirdFlag = 11,
  };

  virtual ~LogSink() = default;

  // Four characters that start every line of every sink; an empty tag is none.
  static void SetTag(const std::string& tag);

  void SetThreshold(uint8_t threshold) { threshold_ = threshold; }
  void SetLevel(uint8_t level) { level_ = level; }

  // Codes outside the list do nothing.
  void Apply(uint32_t control);

 protected:
  virtual void Write(const char* bytes, size_t count) = 0;
  virtual void EndLine() = 0;

  bool Flag(size_t index) const { return flags_[index]; }

 private:
  void WriteText(const std::string& text) { Write(text.data(), text.size()); }
  void ApplyToOutput(uint32_t control);

  uint8_t threshold_ = 0;
  uint8_t level_ = 0;
  int16_t indent_ = 0;
  bool flags_[3] = {};
};

}  // namespace lark
