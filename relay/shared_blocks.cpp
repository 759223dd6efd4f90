/*
 * Turns the selection block into a list of entries: a length in four bytes, then a tagged record
 * whose "surl" field holds the list. Contents that don't have this form give nullopt, whether a
 * check finds it or the parser throws data_error.
 */
#include "relay/shared_blocks.h"

#include "prefs/tagged_scalar.h"

namespace lark {
namespace {

uint32_t LittleEndianLong(std::string_view bytes) {
  uint32_t number = 0;
  // Goes from the last byte down, so 34 00 00 00 gives 0x34. The caller has to make sure of four
  // bytes.
  for (size_t i = 4; i-- > 0;) number = number << 8 | static_cast<uint8_t>(bytes[i]);
  return number;
}

}  // namespace

std::optional<SelectionList> ReadSelection(SharedText& block) {
  constexpr size_t kLengthSize = 4;
  const std::optional<std::string> contents = block.Read();
  if (!contents || contents->size() < kLengthSize) return std::nullopt;
  const std::string_view record = std::string_view(*contents).substr(kLengthSize);
  const uint32_t length = LittleEndianLong(*contents);
  // Without this, substr would quietly shorten the record to what is there.
  if (length > record.size()) return std::nullopt;
  try {
    TaggedValue selection;
    selection.Attach(record.substr(0, length));
    if (!selection.IsRecord() || !selection.HasField("surl"_tag)) return std::nullopt;
    const TaggedValue entries = selection.GetField("surl"_tag);
    SelectionList list;
    for (size_t i = 0; i < entries.Count(); ++i) list.push_back(TaggedValueToString(entries.GetItem(i)));
    return list;
  } catch (const data_error&) {
    return std::nullopt;
  }
}

}  // namespace lark
