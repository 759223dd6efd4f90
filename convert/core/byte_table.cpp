/*
 * Provides tables that translate one byte to another, either computed from a rule or copied from
 * data in the program. Stored tables are found by a name that is joined, put in upper case and
 * looked up in a cache first; only a miss loads the resource.
 */
#include "convert/core/byte_table.h"

#include <algorithm>
#include <map>
#include <string>
#include <utility>

#include "convert/core/errors.h"
#include "convert/core/str255.h"
#include "platform/resources.h"
#include "platform/text_tables.h"

namespace lark {

std::string LoadResourceToMemHandle(FourCharCode type, std::string_view name) {
  std::string resourceName;
  for (char c : name) {
    // "ISO-646.SE" becomes "ISO646SE". Letter case is left as it is, so the caller has to bring it
    // into the form of the stored names.
    if (c != '-' && c != '.') resourceName.push_back(c == ' ' ? '_' : c);
  }
  auto bytes = FindResource(FourCharText(type), resourceName);
  return bytes ? std::string(bytes->begin(), bytes->end()) : std::string();
}

namespace {

uint8_t Image(BuiltInTable table, uint8_t byte) {
  switch (table) {
    case BuiltInTable::kStripEightBit:
      return byte < 0x80 ? byte : 0;
    case BuiltInTable::kBlankToUnderscore:
      return byte == ' ' ? '_' : byte;
    case BuiltInTable::kUpperCase:
      return ToUpper(byte);
    case BuiltInTable::kLowerCase:
      return ToLower(byte);
    case BuiltInTable::kIdentity:
      break;
  }
  return byte;
}

ByteTable MakeTable(BuiltInTable table) {
  std::array<uint8_t, 256> images;
  for (size_t byte = 0; byte < images.size(); ++byte) images[byte] = Image(table, static_cast<uint8_t>(byte));
  return ByteTable(images);
}

}  // namespace

ByteTable::ByteTable() {
  for (size_t byte = 0; byte < images_.size(); ++byte) images_[byte] = static_cast<uint8_t>(byte);
}

const ByteTable& ByteTable::ByteTableBuiltIn(BuiltInTable table) {
  // The index is the value of the enum, so the order matters. No enumerator has the value 2; an
  // identity table fills that place.
  static const std::array<ByteTable, 6> tables = {
      MakeTable(BuiltInTable::kStripEightBit), MakeTable(BuiltInTable::kBlankToUnderscore), ByteTable(),
      MakeTable(BuiltInTable::kUpperCase),     MakeTable(BuiltInTable::kLowerCase),         ByteTable()};
  return tables[static_cast<size_t>(table)];
}

const ByteTable& ByteTable::ByteTableFromResource(std::string_view namePart1, std::string_view namePart2,
                                                  FourCharCode type) {
  // A map never moves its entries, which keeps returned references valid while others are added.
  static std::map<std::pair<FourCharCode, std::string>, ByteTable> cache;

  Str255 name(namePart1);
  name.Append(namePart2);
  name.Translate(ByteTableBuiltIn(BuiltInTable::kUpperCase), false);
  // The key still has its hyphens and full stops, so two spellings that differ in them get an
  // entry each with the same bytes.
  auto key = std::make_pair(type, name.Text());
  if (auto known = cache.find(key); known != cache.end()) return known->second;

  std::string stored = LoadResourceToMemHandle(type, name.View());
  std::array<uint8_t, 256> images;
  // A missing block comes back empty and fails here like one that is too short. Nothing is cached
  // then, so the next call searches again. Of a longer block the first 256 bytes count.
  if (stored.size() < images.size()) throw mac_error(kMacMemoryFull);
  std::copy_n(stored.begin(), images.size(), images.begin());
  return cache.emplace(std::move(key), images).first->second;
}

}  // namespace lark
