#include "prefs/tagged_scalar.h"

#include <algorithm>
#include <cstring>

namespace lark {
namespace {

// Bytes in which the stored form keeps numbers of a type that come in 2 or 4 bytes.
size_t StoredWidth(size_t width, TagCode type) {
  if (width != 2 && width != 4) return width;
  if (type == "bool"_tag) return 1;
  if (type == "shor"_tag) return 2;
  if (type == "long"_tag || type == "magn"_tag) return 4;
  return width;
}

}  // namespace

TaggedValue tagged_detail::MakeInteger(int64_t number, size_t width, TagCode type) {
  if (type == "bool"_tag && (width == 2 || width == 4)) number = number != 0;
  std::string bytes(StoredWidth(width, type), '\0');
  for (size_t i = bytes.size(); i > 0; --i, number >>= 8) bytes[i - 1] = static_cast<char>(number);
  return TaggedValue::MakeScalar(bytes, type);
}

int64_t tagged_detail::ReadInteger(const TaggedValue& value, size_t width) {
  if (value.IsEmpty()) return 0;
  const std::string_view bytes = value.ScalarData();
  if (bytes.size() > 8) throw data_coercion_fail("number of more than 8 bytes");
  uint64_t number = 0;
  for (const char byte : bytes) number = number << 8 | static_cast<uint8_t>(byte);

  const TagCode type = value.TypeCode();
  if (width == 1 && type == "true"_tag) return 1;
  if (width == 1 && type == "fals"_tag) return 0;
  if (width == 2 || width == 4) {
    if (type == "bool"_tag) return static_cast<uint8_t>(number);
    if (width == 2 && (type == "long"_tag || type == "magn"_tag)) return static_cast<int16_t>(number);
    if (width == 4 && type == "shor"_tag) return static_cast<int16_t>(number);
  }
  if (bytes.size() != width) throw data_coercion_fail("number of another width");
  return static_cast<int64_t>(number);
}

void GetTaggedBytes(void* destination, size_t length, const TaggedValue& value) {
  if (value.IsEmpty()) {
    std::memset(destination, 0, length);
    return;
  }
  const std::string_view bytes = value.ScalarData();
  if (bytes.size() != length) throw data_coercion_fail("value of another length");
  std::copy(bytes.begin(), bytes.end(), static_cast<char*>(destination));
}

TaggedValue StringToTaggedText(std::string_view text) { return TaggedValue::MakeScalar(text, "TEXT"_tag); }

std::string TaggedValueToString(const TaggedValue& value) {
  const TagCode type = value.TypeCode();
  if (type == "null"_tag) return {};
  if (type == "TEXT"_tag) return std::string(value.ScalarData());
  if (type == "STXT"_tag) return TaggedValueToString(value.GetField("ktxt"_tag));
  throw data_coercion_fail("value without text");
}

TaggedValue PStringToTaggedValue(const PString& text) { return StringToTaggedText(text.View()); }

void TaggedValueToPString(const TaggedValue& value, PString& out) {
  const TagCode type = value.TypeCode();
  if (type == "null"_tag) {
    out = PString();
  } else if (type == "TEXT"_tag) {
    out.AssignCStr(value.ScalarData());
  } else if (type == "STR "_tag) {
    // The length byte is a stored number like any other: it must not reach past the data.
    const std::string_view stored = value.ScalarData();
    out.AssignCStr(stored.empty() ? stored : stored.substr(1, static_cast<uint8_t>(stored[0])));
  } else {
    throw win_error(-1);
  }
}

PString TaggedValueToPString(const TaggedValue& value) {
  PString text;
  TaggedValueToPString(value, text);
  return text;
}

}  // namespace lark
