#pragma once

#include "convert/core/errors.h"

namespace lark {

// Runs an attempt to decode what a stranger sent. False when the data isn't what it claims to be, which must
// not cost the rest of the message. Read errors and a cancel pass.
template <typename Attempt>
bool TryDecoding(Attempt attempt) {
  try {
    attempt();
    return true;
  } catch (const vello_stream_no_data&) {
  } catch (const vello_failure& failure) {
    if (failure.number == kMacCancelled) throw;
  }
  return false;
}

}  // namespace lark
