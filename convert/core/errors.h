#pragma once

#include <cstdint>
#include <exception>

#include "convert/core/four_char_code.h"

namespace lark {

// Error numbers of the engine, in the manner of the Macintosh file system. A conversion ends with one of
// them.
enum MacErrorNumber : int32_t {
  kMacTextTooLong = 1,
  kMacFailure = -1,
  kMacCancelled = -6,
  kMacDiskFull = -34,
  kMacInputOutput = -36,
  kMacEndOfFile = -39,
  kMacPositionBeforeStart = -40,
  kMacFileNotFound = -43,
  kMacFileLocked = -45,
  kMacWriteRefused = -61,
  kMacMemoryFull = -108,  // also a byte table that doesn't exist
  kMacFolderNotFound = -120,
  kMacFileExists = -1301,
};

// Whether a conversion failed because a file can't be used, and not for anything in the message.
bool IsFileFailure(int32_t number);

// Every failure inside the engine. The entry points alone turn it into their result; all code in between lets
// it pass.
class mac_error : public std::exception {
 public:
  explicit mac_error(int32_t errorNumber) : number(errorNumber) {}
  const char* what() const noexcept override;

  const int32_t number;
};

// A failure of the engine's own making; the code tells which component gave up.
class vello_failure : public mac_error {
 public:
  vello_failure(int32_t errorNumber, FourCharCode component) : mac_error(errorNumber), code(component) {}
  const char* what() const noexcept override;

  const FourCharCode code;
};

// A stream has no more bytes. Not a failure, and the only thing that ends a stream.
class vello_stream_no_data : public std::exception {
 public:
  const char* what() const noexcept override;
};

// Passes a status on: 0 returns 0, every other number is thrown as mac_error.
int32_t ThrowMacError(int32_t number);

// {1, 'StrE'}: a text doesn't fit its length-prefixed string or field.
[[noreturn]] void ThrowTextTooLong();
// {-1, 'Strm'}: a stream ended inside a value of fixed size, or holds no valid data.
[[noreturn]] void ThrowStreamDamaged();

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
