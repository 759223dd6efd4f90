#include "convert/coders/byte_converter.h"

#include <utility>

#include "convert/coders/charset_registry.h"

namespace lark {
namespace {

constexpr size_t kBlockSize = 4096;

}  // namespace

const ByteTable& ConversionTableToMac(uint8_t charsetCode) {
  return ByteTable::ByteTableFromResource(CharsetNameFromCode(charsetCode), "Apple");
}

const ByteTable& ConversionTableFromMac(uint8_t charsetCode) {
  return ByteTable::ByteTableFromResource("Apple", CharsetNameFromCode(charsetCode));
}

ByteConverter::ByteConverter(std::unique_ptr<ByteStream> source, const ByteTable& table, Unmapped unmapped)
    : ByteFilter(std::move(source)), table_(table), unmapped_(unmapped) {}

bool ByteConverter::Convert(OutputBlock& out) {
  std::string_view in = Source().TakeBlock(kBlockSize);
  char* to = out.Room(in.size());
  const bool drop = unmapped_ == Unmapped::kDrop;
  for (uint8_t byte : in) {
    *to = static_cast<char>(table_[byte]);
    to += !(drop && *to == 0);
  }
  out.Advance(to);
  return !in.empty();
}

}  // namespace lark
