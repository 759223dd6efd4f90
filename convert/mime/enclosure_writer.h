#pragma once

#include <cstddef>
#include <cstdint>

#include "convert/core/byte_stream.h"
#include "convert/core/four_char_code.h"
#include "convert/core/mac_file_stream.h"
#include "convert/core/str255.h"

namespace lark {

// What a stored message keeps about a file that is enclosed in it.
struct EnclosureInfo {
  Str255 name;
  FourCharCode fileType = kUnknownCode;
  FourCharCode creator = kUnknownCode;
  uint16_t finderFlags = 0;
  int64_t creationTime = 0;      // Unix seconds
  int64_t modificationTime = 0;  // Unix seconds
  bool isMessageBody = false;    // holds text of the message itself
};

// Where the files of a received message go: the writer of the stored message.
class EnclosureWriter {
 public:
  virtual ~EnclosureWriter() = default;

  // Reads each fork to its end; null is an empty fork. A failure leaves the message as it was before.
  virtual void AddEnclosure(const EnclosureInfo& info, ByteStream* dataFork, ByteStream* resourceFork) = 0;
  // Reads the data fork of the file and then its resource fork.
  virtual void AddMacFileEnclosure(const EnclosureInfo& info, MacFileStream& file) = 0;

  virtual size_t EnclosureCount() const = 0;
  // The message reports that another one couldn't be delivered.
  virtual void MarkFailedDelivery() = 0;
};

}  // namespace lark
