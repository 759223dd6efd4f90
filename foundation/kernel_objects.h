#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/named_objects.h"

namespace lark {

// The three objects that programs share by one base name: a block of memory, the mutex that guards it and the
// event that announces a change. Whoever comes first creates an object, the others open it. An object that
// could not be made answers false to everything.

class TMutex {
 public:
  explicit TMutex(std::string_view baseName);
  // True when the caller now owns the mutex. A mutex whose owner died is given back and answers false once:
  // what it guards may be half written.
  bool Wait(std::chrono::milliseconds limit);
  bool Release();

 private:
  std::unique_ptr<NamedMutex> mutex_;
};

class TEvent {
 public:
  TEvent(std::string_view baseName, bool manualReset);
  bool Set();
  bool Reset();
  bool Wait(std::chrono::milliseconds limit);

 private:
  std::unique_ptr<NamedEvent> event_;
};

class TSharedMem {
 public:
  TSharedMem(std::string_view baseName, size_t size);
  const std::string& Name() const { return name_; }
  // Empty when the block could not be made.
  std::span<uint8_t> Bytes() const;

 private:
  std::string name_;
  std::unique_ptr<SharedBlock> block_;
};

// Copies as much as fits in front of a terminating 0. True when all of it did.
bool CopyStringBounded(std::span<uint8_t> destination, std::string_view source);

// A block of shared memory with the mutex that guards it and the event that tells of new contents. Nobody
// ever waits for the mutex: while another program holds it, a write is left out, and the partner that waits
// for the event runs into its time-out.
class SharedText {
 public:
  SharedText(std::string_view name, size_t size);

  // Cuts what doesn't fit.
  bool Write(std::string_view text);
  // The whole block. None while another program holds it.
  std::optional<std::string> Read();

  TEvent& Event() { return event_; }

 private:
  TSharedMem memory_;
  TMutex mutex_;
  TEvent event_;
};

constexpr int kApplicationDataFolder = 26;
// Path of a special folder by its number; empty when the system doesn't know it.
std::string GetSpecialFolderPath(int folderId);

}  // namespace lark
