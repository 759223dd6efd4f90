/*
 * Writes protocol entries to a log file and turns the control codes of a log stream into output.
 * An entry opens the file, writes one line and closes it, so nothing stays open between entries.
 * In a sink, indents and flags follow their codes at any level, while the other codes must pass
 * the threshold first. The tag is one variable that all sinks share.
 */
#include "foundation/zn_log_file.h"

#include <algorithm>

#include "foundation/mac_date.h"
#include "platform/paths.h"

namespace lark {
namespace {

std::string lineTag;

}  // namespace

ZnLogFile::ZnLogFile() : ZnFile(GetWindowsDirectory() + "\\LKPOP.LOG") {}

bool ZnLogFile::IsEnabled() {
  if (!isEnabled_) isEnabled_ = Exists();
  return *isEnabled_;
}

bool ZnLogFile::WriteEntry(std::string_view prefix, std::string_view text) {
  const int mode = kOpenWrite | (hasWritten_ ? kOpenAppend : kOpenTruncate);
  hasWritten_ = true;
  if (!Open(mode)) return false;

  constexpr std::string_view kLineEnd = "\r\n";
  const IntlDateTime now(GetLocalTime());
  *this << now.DateText() << ' ' << now.TimeText() << ' ' << prefix;
  // "a\r\nb" gives "a<CR><LF>" in the first pass and leaves "b" for the line below the loop.
  for (size_t length; (length = text.find(kLineEnd)) != text.npos;) {
    *this << text.substr(0, length) << "<CR><LF>";
    text.remove_prefix(length + kLineEnd.size());
  }
  *this << text << '\n';
  Close();
  return true;
}

void LogSink::SetTag(const std::string& tag) { lineTag = tag; }

void LogSink::Apply(uint32_t control) {
  if (control == kIndent) {
    indent_++;
  } else if (control == kOutdent) {
    indent_--;
  } else if (control >= kSetFirstFlag && control <= kClearThirdFlag) {
    // From 6 on, even codes set and odd ones clear: code 9 gives index 3 / 2 = 1 and remainder 1,
    // so the second flag becomes false.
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
      // More outdents than indents make the indent negative; without the clamp the cast would ask
      // for a huge string.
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
