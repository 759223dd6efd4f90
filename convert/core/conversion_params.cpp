/*
 * Makes the parameters of the running conversion reachable from code that isn't handed them. The
 * constructor enters the object in a thread-local pointer and the destructor clears it, so each
 * thread sees just its own conversion. The free functions read through that pointer and fall back
 * to default parameters.
 */
#include "convert/core/conversion_params.h"

#include <utility>

#include "convert/core/errors.h"
#include "platform/clock.h"

namespace lark {
namespace {

thread_local Conversion* runningConversion = nullptr;

const ConversionParams& RunningParams() {
  static const ConversionParams none;
  return runningConversion ? runningConversion->Params() : none;
}

}  // namespace

Conversion::Conversion(ConversionParams params) : params_(std::move(params)) {
  // Thrown before the pointer is touched. The destructor doesn't run for an object whose
  // constructor threw, so the first conversion stays entered.
  if (runningConversion) throw mac_error(kMacFailure);
  runningConversion = this;
}

Conversion::~Conversion() { runningConversion = nullptr; }

bool Conversion::Poll() {
  constexpr uint32_t kPause = 250;
  if (!params_.progressCallback || inCallback_) return true;
  if (lastCallback_ && GetTickCount() - *lastCallback_ <= kPause) return true;

  // Its destructor runs after the callback has returned or thrown, so the flag is cleared either
  // way and the pause starts at the end.
  struct CallbackScope {
    explicit CallbackScope(Conversion& c) : conversion(c) { conversion.inCallback_ = true; }
    ~CallbackScope() {
      conversion.inCallback_ = false;
      conversion.lastCallback_ = GetTickCount();
    }
    Conversion& conversion;
  } scope(*this);
  return params_.progressCallback();
}

std::string GetWorkFolder() { return RunningParams().workFolder; }
std::string GetSupportFolder() { return RunningParams().supportFolder; }
bool GetLargeMessageFlag() { return RunningParams().largeMessage; }
uint32_t GetMessageSize() { return RunningParams().messageSize; }
std::string GetUniqueId() { return RunningParams().uniqueId; }

bool FontAvailable(std::string_view face) {
  const auto& isInstalled = RunningParams().fontAvailable;
  return isInstalled && isInstalled(face);
}

bool PollProgress() { return !runningConversion || runningConversion->Poll(); }

}  // namespace lark
