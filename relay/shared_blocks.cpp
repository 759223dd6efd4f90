#include "relay/shared_blocks.h"

#include "prefs/data_folders.h"
#include "prefs/tagged_scalar.h"

namespace lark {
namespace {

constexpr std::chrono::milliseconds kNoWait{0};

uint32_t LittleEndianLong(std::string_view bytes) {
  uint32_t number = 0;
  for (size_t i = 4; i-- > 0;) number = number << 8 | static_cast<uint8_t>(bytes[i]);
  return number;
}

}  // namespace

SharedText::SharedText(std::string_view name, size_t size)
    : memory_(name, size), mutex_(name), event_(name, false) {}

bool SharedText::Write(std::string_view text) {
  if (!mutex_.Wait(kNoWait)) return false;
  CopyStringBounded(memory_.Bytes(), text);
  mutex_.Release();
  return event_.Set();
}

std::optional<std::string> SharedText::Read() {
  if (!mutex_.Wait(kNoWait)) return std::nullopt;
  const std::span<const uint8_t> bytes = memory_.Bytes();
  std::string contents(bytes.begin(), bytes.end());
  mutex_.Release();
  return contents;
}

std::optional<SelectionList> ReadSelection(SharedText& block) {
  constexpr size_t kLengthSize = 4;
  const std::optional<std::string> contents = block.Read();
  if (!contents || contents->size() < kLengthSize) return std::nullopt;
  const std::string_view record = std::string_view(*contents).substr(kLengthSize);
  const uint32_t length = LittleEndianLong(*contents);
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

std::optional<std::string> ReadUserName(SharedText& block) {
  constexpr size_t kLongestName = 255;
  std::optional<std::string> name = block.Read();
  if (!name) return std::nullopt;
  name->resize(std::min(name->find('\0'), name->size()));
  if (name->size() > kLongestName || !IsPlainFolderName(*name)) return std::nullopt;
  return name;
}

}  // namespace lark
