#pragma once

#include <memory>
#include <string>

#include "convert/core/mac_file_stream.h"

namespace lark {

enum class AppleForm {
  kSingle = 0,        // the whole file
  kDoubleHeader = 1,  // the part of an AppleDouble pair that goes with the data fork
};

// Gives a Macintosh file in AppleSingle form. It can be read once.
class AppleSingleEncoder : public ByteStream {
 public:
  AppleSingleEncoder(std::unique_ptr<MacFileStream> file, AppleForm form);

  void Reset() override {}

 protected:
  bool Refill() override;

 private:
  std::string MakeHeader(AppleForm form) const;
  void SwitchToResourceFork();

  std::unique_ptr<MacFileStream> file_;
  std::string header_;
  bool onResourceFork_ = false;
};

}  // namespace lark
