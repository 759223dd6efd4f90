#pragma once

#include <chrono>
#include <string>

#include "foundation/lk_timer.h"
#include "foundation/zn_file.h"

namespace lark {

// A file that other programs may hold for a moment. OpenPath tries again every half second, about 30 seconds
// long, and serves the program's messages meanwhile: any command may run inside it. Open makes one attempt,
// as with every ZnFile. A file that doesn't exist is not waited for.
class ZnFileRetryOpen : public ZnFile {
 public:
  using ZnFile::ZnFile;
  ~ZnFileRetryOpen() override;

  // Without the process's LkTimer there is one attempt. A pending quit ends the wait.
  bool OpenPath(std::string_view path, int mode) override;

 private:
  void RemoveTimerItem();

  LkTimerItem* timerItem_ = nullptr;
};

}  // namespace lark
