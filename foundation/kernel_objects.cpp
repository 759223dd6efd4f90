#include "foundation/kernel_objects.h"

#include <algorithm>

#include "platform/paths.h"

namespace lark {

TMutex::TMutex(std::string_view baseName) : mutex_(NamedMutex::Create(std::string(baseName) + ".Mutex")) {}

bool TMutex::Wait(std::chrono::milliseconds limit) {
  if (!mutex_) return false;
  const WaitResult result = mutex_->Wait(limit);
  if (result == WaitResult::kAbandoned) mutex_->Release();
  return result == WaitResult::kSignalled;
}

bool TMutex::Release() { return mutex_ && mutex_->Release(); }

TEvent::TEvent(std::string_view baseName, bool manualReset)
    : event_(NamedEvent::Create(std::string(baseName) + ".Event", manualReset)) {}

bool TEvent::Set() { return event_ && event_->Set(); }

bool TEvent::Reset() { return event_ && event_->Reset(); }

bool TEvent::Wait(std::chrono::milliseconds limit) {
  return event_ && event_->Wait(limit) == WaitResult::kSignalled;
}

TSharedMem::TSharedMem(std::string_view baseName, size_t size)
    : name_(baseName), block_(SharedBlock::Create(baseName, size)) {}

std::span<uint8_t> TSharedMem::Bytes() const { return block_ ? block_->Bytes() : std::span<uint8_t>(); }

bool CopyStringBounded(std::span<uint8_t> destination, std::string_view source) {
  if (destination.empty()) return false;
  const size_t length = std::min(source.size(), destination.size() - 1);
  std::copy_n(source.begin(), length, destination.begin());
  destination[length] = 0;
  return length == source.size();
}

std::string GetSpecialFolderPath(int folderId) {
  return folderId == kApplicationDataFolder ? GetApplicationDataFolder() : std::string();
}

}  // namespace lark
