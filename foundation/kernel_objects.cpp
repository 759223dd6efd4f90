#include "foundation/kernel_objects.h"

#include <algorithm>

#include "platform/paths.h"

namespace lark {
namespace {

constexpr std::chrono::milliseconds kAtOnce{0};

}  // namespace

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

SharedText::SharedText(std::string_view name, size_t size)
    : memory_(name, size), mutex_(name), event_(name, false) {}

bool SharedText::Write(std::string_view text) {
  if (!mutex_.Wait(kAtOnce)) return false;
  CopyStringBounded(memory_.Bytes(), text);
  mutex_.Release();
  return event_.Set();
}

std::optional<std::string> SharedText::Read() {
  if (!mutex_.Wait(kAtOnce)) return std::nullopt;
  const std::span<const uint8_t> bytes = memory_.Bytes();
  std::string contents(bytes.begin(), bytes.end());
  mutex_.Release();
  return contents;
}

std::string GetSpecialFolderPath(int folderId) {
  return folderId == kApplicationDataFolder ? GetApplicationDataFolder() : std::string();
}

}  // namespace lark
