/*
 * Stores a message that POP3 delivered as a desktop message and fills the caller's directory
 * record. The source is opened and its end-of-data line cut off before the destination is opened;
 * the record is handed over only after the destination has closed.
 */
#include <algorithm>
#include <iterator>
#include <string_view>

#include "convert/core/errors.h"
#include "convert/core/file_stream.h"
#include "convert/engine.h"
#include "convert/engine_result.h"
#include "convert/inbound/internet_to_larkspire.h"

namespace lark {
namespace {

// POP3 ends a message with a line that holds a single dot. It isn't part of the message.
void LeaveOutEndOfData(FileStream& message) {
  constexpr std::string_view kEndOfData = "\r\n.\r\n";
  constexpr int64_t kLastLine = 3;
  const int64_t length = message.Available();
  char end[kEndOfData.size()];
  // A message shorter than the five bytes of the mark is read from its start. It can't match, and
  // its range stays whole.
  message.SetRange(std::max<int64_t>(length - std::ssize(end), 0), FileStream::kToEnd);
  const bool hasEndOfData = std::string_view(end, message.Read(end, sizeof end)) == kEndOfData;
  message.SetRange(0, hasEndOfData ? length - kLastLine : length);
}

void RunInboundConversion(const ConversionParams& params) {
  // Both objects are made before either file is opened, so a path that can't be taken is refused
  // before anything is touched.
  VELLO_File source(params.internetMessagePath);
  VELLO_File destination(params.desktopMessagePath);
  source.Open(EngineOpen::kRead);
  FileStream message(source);
  LeaveOutEndOfData(message);
  destination.Open(EngineOpen::kReadWrite);

  InternetToLarkspire converter(message, destination, Str255(params.supportFolder), params.defaultCharset);
  const bool undecoded = params.conversionMode == ConversionParams::kWriteUndecoded;
  const DirectoryRecord record = undecoded ? converter.WriteUndecodableMessage() : converter.Convert();
  // Closing by hand is what makes a late write error visible; a destructor couldn't report it.
  if (!destination.Close()) throw mac_error(kMacInputOutput);
  std::copy_n(record.Bytes().begin(), std::min(record.Bytes().size(), params.directoryRecord.size()),
              params.directoryRecord.begin());
}

}  // namespace

int32_t ConvertInbound(const ConversionParams& params) {
  return RunConversion(params, [&params] { RunInboundConversion(params); });
}

}  // namespace lark
