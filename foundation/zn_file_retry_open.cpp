#include "foundation/zn_file_retry_open.h"

#include "foundation/message_pump.h"

namespace lark {
namespace {

using namespace std::chrono_literals;

constexpr auto kRetryInterval = 500ms;
constexpr int kMaxRetries = 60;

}  // namespace

ZnFileRetryOpen::~ZnFileRetryOpen() { RemoveTimerItem(); }

bool ZnFileRetryOpen::OpenPath(std::string_view path, int mode) {
  const std::string wanted(path);  // messages that come meanwhile may change what the text was borrowed from
  bool isOpen = ZnFile::OpenPath(wanted, mode);
  if (isOpen || !Exists()) return isOpen;
  LkTimer* timer = LkTimer::ForCurrentProcess();
  if (!timer || !timer->IsReady()) return false;

  // Also when a message that is served meanwhile throws.
  struct Remover {
    ZnFileRetryOpen& file;
    ~Remover() { file.RemoveTimerItem(); }
  } remover{*this};
  int retries = 0;
  timerItem_ = timer->AddItem(
      [&] {
        isOpen = ZnFile::OpenPath(wanted, mode);
        retries++;
      },
      kRetryInterval);
  while (!isOpen && retries < kMaxRetries) {
    const bool isQuitting = WaitAndPump(kRetryInterval);
    if (isQuitting) break;
  }
  return isOpen;
}

void ZnFileRetryOpen::RemoveTimerItem() {
  LkTimer* timer = LkTimer::ForCurrentProcess();
  if (timerItem_ && timer) timer->RemoveItem(timerItem_);
  timerItem_ = nullptr;
}

}  // namespace lark
