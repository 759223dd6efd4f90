#include "platform/dialup.h"

#include <utility>

namespace lark {
namespace {

std::optional<DialupLibrary>& Library() {
  static std::optional<DialupLibrary> library;
  return library;
}

}  // namespace

std::optional<DialupLibrary> LoadDialupLibrary() { return Library(); }

void SetDialupLibrary(std::optional<DialupLibrary> library) { Library() = std::move(library); }

}  // namespace lark
