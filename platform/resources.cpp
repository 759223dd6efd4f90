/*
 * Keeps two tables, one of texts by number and one of byte blocks by type and name. Constructing a
 * StringTable or ByteBlocks fills them, and the objects themselves hold nothing. The tables store
 * views, so lookups depend on the registered data staying in place.
 */
#include "platform/resources.h"

#include <map>
#include <stdexcept>
#include <utility>

#include "platform/text_tables.h"

namespace lark {
namespace {

using BlockKey = std::pair<std::string, std::string>;

// Both are filled before main starts, by objects of many files, so each is made at its first use.
std::map<uint32_t, std::string_view>& Texts() {
  static std::map<uint32_t, std::string_view> texts;
  return texts;
}

std::map<BlockKey, std::span<const uint8_t>>& Blocks() {
  static std::map<BlockKey, std::span<const uint8_t>> blocks;
  return blocks;
}

// Folds the case of the name alone; a type must match exactly.
BlockKey KeyOf(std::string_view type, std::string_view name) { return {std::string(type), UpperCase(name)}; }

}  // namespace

StringTable::StringTable(std::initializer_list<NumberedText> texts) {
  for (const NumberedText& text : texts) {
    // emplace changes nothing when the number is taken, so the first text stays.
    const bool isNew = Texts().emplace(text.id, text.text).second;
    if (!isNew) throw std::logic_error("two texts have the number " + std::to_string(text.id));
  }
}

ByteBlocks::ByteBlocks(std::initializer_list<NamedBytes> blocks) {
  // Of two blocks with the same key, the first stays.
  for (const NamedBytes& block : blocks) Blocks().emplace(KeyOf(block.type, block.name), block.bytes);
}

std::string LoadString(uint32_t id) {
  auto found = Texts().find(id);
  return found == Texts().end() ? std::string() : std::string(found->second);
}

std::optional<std::span<const uint8_t>> FindResource(std::string_view type, std::string_view name) {
  auto found = Blocks().find(KeyOf(type, name));
  if (found == Blocks().end()) return std::nullopt;
  return found->second;
}

}  // namespace lark
