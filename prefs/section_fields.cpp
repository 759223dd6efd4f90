#include "prefs/section_fields.h"

#include "platform/settings.h"
#include "prefs/data_folders.h"
#include "prefs/tagged_scalar.h"

namespace lark {
namespace {

std::string PasswordKey() {
  const auto key = ReadRegistryText(RegistryRoot::kUsers, kLoginLarkspireKey.Text(), "PasswordKey");
  return key && !key->empty() ? *key : "Kx7#pR2&vL9*qT4";
}

}  // namespace

void ScramblePassword(PString& text) {
  const std::string key = PasswordKey();
  for (int i = 0; i < text.Length(); ++i) text.CharAt(i) ^= key[static_cast<size_t>(i) % key.size()];
}

TaggedValue FieldToTagged(bool flag) { return MakeTaggedInteger(flag, "bool"_tag); }
TaggedValue FieldToTagged(uint8_t code) { return MakeTaggedInteger(int32_t{code}, "long"_tag); }
TaggedValue FieldToTagged(int16_t number) { return MakeTaggedInteger(number, "shor"_tag); }
TaggedValue FieldToTagged(int32_t number) { return MakeTaggedInteger(number, "long"_tag); }
TaggedValue FieldToTagged(const PString& text) { return PStringToTaggedValue(text); }
TaggedValue FieldToTagged(const std::string& text) { return StringToTaggedText(text); }

TaggedValue FieldToTagged(const std::map<int32_t, std::string>& names) {
  TaggedValue list = TaggedValue::MakeList();
  for (const auto& [number, name] : names) {
    TaggedValue pair = TaggedValue::MakeList();
    pair.AppendItem(FieldToTagged(number));
    pair.AppendItem(FieldToTagged(name));
    list.AppendItem(pair);
  }
  return list;
}

void FieldFromTagged(bool& flag, const TaggedValue& value) {
  if (!value.IsEmpty()) flag = ReadTaggedInt8(value) != 0;
}

void FieldFromTagged(uint8_t& code, const TaggedValue& value) {
  if (!value.IsEmpty()) code = static_cast<uint8_t>(ReadTaggedInt32(value));
}

void FieldFromTagged(int16_t& number, const TaggedValue& value) {
  if (!value.IsEmpty()) number = ReadTaggedInt16(value);
}

void FieldFromTagged(int32_t& number, const TaggedValue& value) {
  if (!value.IsEmpty()) number = ReadTaggedInt32(value);
}

void FieldFromTagged(PString& text, const TaggedValue& value) { TaggedValueToPString(value, text); }
void FieldFromTagged(std::string& text, const TaggedValue& value) { text = TaggedValueToString(value); }

// A number that comes twice keeps its first name.
void FieldFromTagged(std::map<int32_t, std::string>& names, const TaggedValue& list) {
  names.clear();
  for (size_t i = 0; i < list.Count(); ++i) {
    const TaggedValue pair = list.GetItem(i);
    names.emplace(ReadTaggedInt32(pair.GetItem(0)), TaggedValueToString(pair.GetItem(1)));
  }
}

}  // namespace lark
