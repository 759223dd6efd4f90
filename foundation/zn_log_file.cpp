#include "foundation/zn_log_file.h"

#include "foundation/intl_date_time.h"
#include "platform/paths.h"

namespace lark {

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
  for (size_t length; (length = text.find(kLineEnd)) != text.npos;) {
    *this << text.substr(0, length) << "<CR><LF>";
    text.remove_prefix(length + kLineEnd.size());
  }
  *this << text << '\n';
  Close();
  return true;
}

}  // namespace lark
