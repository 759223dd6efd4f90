#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

namespace lark {

// Mutexes, events and shared blocks that processes of one user find by name. An object exists while any
// process holds it, and survives a killed holder. Create answers null when the object can't be had.

enum class WaitResult { kSignalled, kAbandoned, kTimeOut, kFailed };

// Recursive for the thread that owns it. When an owner dies, the next wait takes the mutex and answers
// kAbandoned.
class NamedMutex {
 public:
  // With `owned`, a mutex that is new belongs to the caller at once.
  static std::unique_ptr<NamedMutex> Create(std::string_view name, bool owned = false);
  // Gives the mutex back if the calling thread owns it and holds no other object for it.
  virtual ~NamedMutex() = default;
  // Another holder had made it before.
  virtual bool Existed() const = 0;
  virtual WaitResult Wait(std::chrono::milliseconds limit) = 0;
  // False when another thread, or nobody, owns it.
  virtual bool Release() = 0;
};

// An auto-reset event lets one waiter through for each Set; a manual one lets all through until Reset.
class NamedEvent {
 public:
  // An event that exists keeps its kind.
  static std::unique_ptr<NamedEvent> Create(std::string_view name, bool manualReset = false);
  virtual ~NamedEvent() = default;
  virtual bool Existed() const = 0;
  virtual WaitResult Wait(std::chrono::milliseconds limit) = 0;
  virtual bool Set() = 0;
  virtual bool Reset() = 0;
};

// Filled with zeros when it is new; otherwise the contents that are there. A block that exists must be at
// least as large as asked.
class SharedBlock {
 public:
  static std::unique_ptr<SharedBlock> Create(std::string_view name, size_t size);
  virtual ~SharedBlock() = default;
  virtual bool Existed() const = 0;
  virtual std::span<uint8_t> Bytes() = 0;
};

}  // namespace lark
