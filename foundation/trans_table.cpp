#include "foundation/trans_table.h"

#include <algorithm>

#include "platform/resources.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

constexpr size_t kFirstByte = 0x7F;
constexpr size_t kTableSize = 129;

}  // namespace

ZnCountry& ZnCountry::Instance() {
  static ZnCountry country;
  return country;
}

bool ZnCountry::IsSingleByte() {
  constexpr int kJapanese = 932;
  if (!isSingleByte_) isSingleByte_ = AnsiCodePage() != kJapanese;
  return *isSingleByte_;
}

const TransTable& TransTable::Instance() {
  static const TransTable table;
  return table;
}

TransTable::TransTable() : windowsToMac_(kWindowsToMac) {
  // Stored keys have the DEL byte this way.
  windowsToMac_[kFirstByte] = 0xFE;
  // The resource has two tables for the bytes from 0x7F; the first goes the other way.
  const auto own = FindResource("TRANSTABLE", "TransTable_ANSI");
  if (!own || own->size() < 2 * kTableSize) return;
  std::copy_n(own->begin() + kTableSize, kTableSize, windowsToMac_.begin() + kFirstByte);
}

char* TransTable::Translate(char* buffer, size_t length) const {
  if (!ZnCountry::Instance().IsSingleByte()) return buffer;
  std::transform(buffer, buffer + length, buffer,
                 [this](char c) { return static_cast<char>(windowsToMac_[static_cast<uint8_t>(c)]); });
  return buffer;
}

}  // namespace lark
