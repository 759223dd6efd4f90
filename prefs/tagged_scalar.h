#pragma once

#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/p_string.h"
#include "prefs/tagged_value.h"

namespace lark {

// Between native values and the scalars of tagged values. A value of another type than asked for throws
// data_coercion_fail, except where a comment says more. An empty value reads as 0 or as the empty text.

// The scalar of a number in as many bytes as the type has: 'bool' 1, 'shor' 2, 'long' and 'magn' 4.
// Numbers of other types keep the width of T.
template <std::integral T>
TaggedValue MakeTaggedInteger(T number, TagCode type);

// The number that a scalar holds. The widths of 'bool', 'shor', 'long' and 'magn' adapt to T, a 'long' read
// as 16 bits loses its upper half; any other width must be that of T. One byte takes 'true' and 'fals' too.
template <std::integral T>
T ReadTaggedInteger(const TaggedValue& value);

inline uint8_t ReadTaggedInt8(const TaggedValue& value) { return ReadTaggedInteger<uint8_t>(value); }
inline int16_t ReadTaggedInt16(const TaggedValue& value) { return ReadTaggedInteger<int16_t>(value); }
inline int32_t ReadTaggedInt32(const TaggedValue& value) { return ReadTaggedInteger<int32_t>(value); }

// Copies a scalar's bytes as they are stored; they must be exactly as many as asked for. An empty value fills
// with zeros.
void GetTaggedBytes(void* destination, size_t length, const TaggedValue& value);

TaggedValue StringToTaggedText(std::string_view text);
// Takes 'TEXT', and the text inside styled text.
std::string TaggedValueToString(const TaggedValue& value);

TaggedValue PStringToTaggedValue(const PString& text);
// Takes 'TEXT', and 'STR ' with its length byte; a type that holds no text throws win_error -1, more than 255
// characters pascal_length_error.
void TaggedValueToPString(const TaggedValue& value, PString& out);
PString TaggedValueToPString(const TaggedValue& value);

namespace tagged_detail {
TaggedValue MakeInteger(int64_t number, size_t width, TagCode type);
int64_t ReadInteger(const TaggedValue& value, size_t width);
}  // namespace tagged_detail

template <std::integral T>
TaggedValue MakeTaggedInteger(T number, TagCode type) {
  return tagged_detail::MakeInteger(static_cast<int64_t>(number), sizeof(T), type);
}

template <std::integral T>
T ReadTaggedInteger(const TaggedValue& value) {
  return static_cast<T>(tagged_detail::ReadInteger(value, sizeof(T)));
}

}  // namespace lark
