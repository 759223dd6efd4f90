#include "platform/dialup.h"

#include <utility>

#include "platform/phonebook.h"

namespace lark {
namespace {

struct Choice {
  bool isMade = false;
  std::optional<DialupLibrary> library;
};

Choice& ChosenLibrary() {
  static Choice choice;
  return choice;
}

}  // namespace

std::optional<DialupLibrary> LoadDialupLibrary() {
  if (ChosenLibrary().isMade) return ChosenLibrary().library;
  if (!Phonebook::Exists()) return std::nullopt;
  return Phonebook::Get().Library();
}

void SetDialupLibrary(std::optional<DialupLibrary> library) { ChosenLibrary() = {true, std::move(library)}; }

}  // namespace lark
