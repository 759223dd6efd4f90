/*
 * Names the exception types, picks out the error numbers that concern files, and turns numbers
 * into exceptions. what() gives the type's name without the number.
 */
#include "convert/core/errors.h"

#include <algorithm>

namespace lark {

const char* mac_error::what() const noexcept { return "mac_error"; }
const char* vello_failure::what() const noexcept { return "vello_failure"; }
const char* vello_stream_no_data::what() const noexcept { return "vello_stream_no_data"; }

bool IsFileFailure(int32_t number) {
  constexpr int32_t kFileFailures[] = {kMacDiskFull,     kMacInputOutput,    kMacFileNotFound, kMacFileLocked,
                                       kMacWriteRefused, kMacFolderNotFound, kMacFileExists};
  return std::ranges::count(kFileFailures, number) != 0;
}

// Zero passes through, so this can wrap a call that returns a status; other numbers throw,
// whatever their sign.
int32_t ThrowMacError(int32_t number) {
  if (number != 0) throw mac_error(number);
  return 0;
}

void ThrowTextTooLong() { throw vello_failure(kMacTextTooLong, FourChars("StrE")); }
void ThrowStreamDamaged() { throw vello_failure(kMacFailure, FourChars("Strm")); }

}  // namespace lark
