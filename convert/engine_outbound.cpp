/*
 * Converts a stored message file into an internet message file. Null flags or options become
 * default ones, and the work runs inside RunConversion, so that a throw from it reaches the caller
 * as a number.
 */
#include "convert/core/errors.h"
#include "convert/core/file_stream.h"
#include "convert/engine.h"
#include "convert/engine_result.h"
#include "convert/outbound/larkspire_to_internet.h"

namespace lark {
namespace {

constexpr std::string_view kGenerator = "Larkspire Pro 2.0.2 (Windows32)";

void RunOutboundConversion(const ConversionParams& params, const OutboundFlags& flags,
                           const OutboundOptions& options) {
  VELLO_File source(params.desktopMessagePath);
  VELLO_File destination(params.internetMessagePath);
  // A missing message must fail here, before opening the destination can create a file.
  source.Open(EngineOpen::kRead);
  auto message = std::make_unique<FileStream>(source);
  destination.Open(EngineOpen::kReadWrite);
  LarkspireToInternet().Convert(std::move(message), destination, flags, options, kGenerator);
  // A failed close is thrown, or the caller would get 0.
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
