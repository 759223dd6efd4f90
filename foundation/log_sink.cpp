/*
 * Carries out the control codes of a log. Codes for indent and flags change the sink's state at
 * any level, while the rest produce output only when the level is within the threshold.
 */
#include "foundation/log_sink.h"

#include <algorithm>

#include "foundation/mac_date.h"

namespace lark {
namespace {

// Shared by all sinks of the process.
std::string lineTag;

}  // namespace

void LogSink::SetTag(const std::string& tag) { lineTag = tag; }

void LogSink::Apply(uint32_t control) {
  if (control == kIndent) {
    indent_++;
  } else if (control == kOutdent) {
    indent_--;
  } else if (control >= kSetFirstFlag && control <= kClearThirdFlag) {
    // Codes come in pairs, set before clear: offset 3 clears flag 1.
    flags_[(control - kSetFirstFlag) / 2] = (control - kSetFirstFlag) % 2 == 0;
  } else if (level_ <= threshold_) {
    ApplyToOutput(control);
  }
}

void LogSink::ApplyToOutput(uint32_t control) {
  switch (control) {
    case kEndLine:
      EndLine();
      break;
    case kStartLine:
      if (!lineTag.empty()) WriteText("{" + lineTag + "}");
      // The indent may fall below 0, which writes no tabs.
      WriteText(std::string(static_cast<size_t>(std::max<int>(indent_, 0)), '\t'));
      break;
    case kDate:
      WriteText(MacDateText(GetMacEpochTime(), DateStyle::kShort).ToStdString());
      break;
    case kTime:
      WriteText(MacTimeText(GetMacEpochTime(), true).ToStdString());
      break;
    default:
      break;
  }
}

}  // namespace lark
