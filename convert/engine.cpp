/*
 * Runs a conversion between an internet message file and a stored message file, in either
 * direction, and turns its outcome into a number. Both entry points hand their work to
 * RunConversion, which keeps a Conversion alive around it and lets no exception out. Each
 * direction opens its source before its destination, converts, and counts as finished only once
 * the destination has closed without an error.
 */
#include "convert/engine.h"

#include <algorithm>
#include <iterator>
#include <string_view>

#include "convert/core/errors.h"
#include "convert/core/file_stream.h"
#include "convert/inbound/internet_to_larkspire.h"
#include "convert/outbound/larkspire_to_internet.h"

namespace lark {
namespace {

// Answers what the entry points report: 0, or the number of the failure that ended the conversion.
int32_t RunConversion(const ConversionParams& params, const std::function<void()>& convert) {
  // The Conversion is made inside the try, so a failure to begin one is reported like a failure
  // during it.
  try {
    Conversion conversion(params);
    convert();
    return 0;
  } catch (const mac_error& error) {
    return error.number;
  } catch (...) {
    return kMacFailure;
  }
}

// POP3 ends a message with a line that holds a single dot. It isn't part of the message.
void LeaveOutEndOfData(FileStream& message) {
  constexpr std::string_view kEndOfData = "\r\n.\r\n";
  constexpr int64_t kLastLine = 3;
  const int64_t length = message.Available();
  message.PeekBlock();  // from here on a short message lies in the stream's buffer
  char end[kEndOfData.size()];
  const int64_t endSize = std::min(length, std::ssize(end));
  message.SetRange(length - endSize, endSize);
  const bool hasEndOfData = std::string_view(end, message.Read(end, sizeof end)) == kEndOfData;
  // The mark includes the line end before the dot, but only the last three bytes go: "a\r\n.\r\n"
  // keeps its first 3 of 6. Setting the range also takes the stream back to the start for the
  // converter.
  message.SetRange(0, hasEndOfData ? length - kLastLine : length);
}

void RunInboundConversion(const ConversionParams& params) {
  VELLO_File source(params.internetMessagePath);
  VELLO_File destination(params.desktopMessagePath);
  source.Open(EngineOpen::kRead);
  FileStream message(source);
  LeaveOutEndOfData(message);
  destination.Open(EngineOpen::kReadWrite);

  InternetToLarkspire converter(message, destination, Str255(params.supportFolder), params.defaultCharset);
  const bool undecoded = params.conversionMode == ConversionParams::kWriteUndecoded;
  const DirectoryRecord record = undecoded ? converter.WriteUndecodableMessage() : converter.Convert();
  destination.Flush();
  // Data may still fail to reach the disk at this point, so the result of Close decides too.
  if (!destination.Close()) throw mac_error(kMacInputOutput);
  // Comes last, so that a failed conversion leaves the caller's record alone. A shorter buffer
  // gets only the beginning.
  std::copy_n(record.Bytes().begin(), std::min(record.Bytes().size(), params.directoryRecord.size()),
              params.directoryRecord.begin());
}

}  // namespace

int32_t ConvertInbound(const ConversionParams& params) {
  return RunConversion(params, [&params] { RunInboundConversion(params); });
}

namespace {

constexpr std::string_view kGenerator = "Larkspire Pro 2.0.2 (Windows32)";

void RunOutboundConversion(const ConversionParams& params, const OutboundFlags& flags,
                           const OutboundOptions& options) {
  VELLO_File source(params.desktopMessagePath);
  VELLO_File destination(params.internetMessagePath);
  source.Open(EngineOpen::kRead);
  // The converter takes over the stream, but the stream reads from source, which therefore has to
  // outlive the call.
  auto message = std::make_unique<FileStream>(source);
  destination.Open(EngineOpen::kReadWrite);
  LarkspireToInternet().Convert(std::move(message), destination, flags, options, kGenerator);
  destination.Flush();
  if (!destination.Close()) throw mac_error(kMacInputOutput);
}

}  // namespace

int32_t ConvertOutbound(const ConversionParams& params, const OutboundFlags* flags,
                        const OutboundOptions* options) {
  return RunConversion(params, [&] {
    RunOutboundConversion(params, flags ? *flags : OutboundFlags(), options ? *options : OutboundOptions());
  });
}

}  // namespace lark
