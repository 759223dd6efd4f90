#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <tuple>
#include <type_traits>
#include <vector>

#include "foundation/p_string.h"
#include "prefs/tagged_value.h"

namespace lark {

// How preference records become tagged records and back.
//
// A record is a plain struct whose members start with their defaults. Its Fields() is the one list of what is
// stored: a row for each field with its key and its member. The member's type says how the field is stored:
//
//   bool 'bool', uint8_t and int32_t 'long', int16_t 'shor', PString and std::string 'TEXT',
//   a std::array a block of raw bytes, another record 'reco', a std::vector of records 'list',
//   a map from numbers to texts a 'list' of pairs, a TaggedValue itself
//
// A record may also have
//   - kMarkKey: a stored record without this field counts as missing and gives the defaults as a whole
//   - Complete(tagged): what remains to be settled after the fields were read

enum class FieldUse {
  kPlain,
  kScrambled,  // a password: clear in memory, scrambled in the store
  kReadOnly,   // never written
};

template <class Record, class Member>
struct PrefField {
  TagCode key;
  Member Record::*member;
  FieldUse use = FieldUse::kPlain;
};

template <class Record>
concept PrefRecord = requires {
  Record::Fields();
};

template <PrefRecord Record>
TaggedValue ToTagged(const Record& record);

// A field that isn't stored leaves a number as it is and makes a text, block or list empty. A value of the
// wrong type throws data_coercion_fail, or win_error -1 where a text is due.
template <PrefRecord Record>
void FromTagged(Record& record, const TaggedValue& tagged);

// Password texts in the stores. The same operation scrambles and unscrambles. The client reads them too, so
// both must know the same key text: the setting "PasswordKey" beside the installation path, or the default.
void ScramblePassword(PString& text);

TaggedValue FieldToTagged(bool flag);
TaggedValue FieldToTagged(uint8_t code);
TaggedValue FieldToTagged(int16_t number);
TaggedValue FieldToTagged(int32_t number);
TaggedValue FieldToTagged(const PString& text);
TaggedValue FieldToTagged(const std::string& text);
TaggedValue FieldToTagged(const std::map<int32_t, std::string>& names);
inline TaggedValue FieldToTagged(const TaggedValue& value) { return value; }

void FieldFromTagged(bool& flag, const TaggedValue& value);
void FieldFromTagged(uint8_t& code, const TaggedValue& value);
void FieldFromTagged(int16_t& number, const TaggedValue& value);
void FieldFromTagged(int32_t& number, const TaggedValue& value);
void FieldFromTagged(PString& text, const TaggedValue& value);
void FieldFromTagged(std::string& text, const TaggedValue& value);
void FieldFromTagged(std::map<int32_t, std::string>& names, const TaggedValue& value);
inline void FieldFromTagged(TaggedValue& field, const TaggedValue& value) { field = value; }

template <size_t size>
TaggedValue FieldToTagged(const std::array<uint8_t, size>& block) {
  return TaggedValue::MakeScalar({reinterpret_cast<const char*>(block.data()), size}, "????"_tag);
}

// Only a block of the right length counts.
template <size_t size>
void FieldFromTagged(std::array<uint8_t, size>& block, const TaggedValue& value) {
  block = {};
  if (value.DataLength() == size) std::ranges::copy(value.ScalarData(), block.begin());
}

template <PrefRecord Record>
TaggedValue FieldToTagged(const Record& record) {
  return ToTagged(record);
}

template <PrefRecord Record>
void FieldFromTagged(Record& record, const TaggedValue& value) {
  FromTagged(record, value);
}

template <PrefRecord Record>
TaggedValue FieldToTagged(const std::vector<Record>& records) {
  TaggedValue list = TaggedValue::MakeList();
  for (const Record& record : records) list.AppendItem(ToTagged(record));
  return list;
}

// The items are read over one another: a number missing in one has the value of the item before it.
template <PrefRecord Record>
void FieldFromTagged(std::vector<Record>& records, const TaggedValue& list) {
  records.clear();
  Record record;
  for (size_t i = 0; i < list.Count(); ++i) {
    FromTagged(record, list.GetItem(i));
    records.push_back(record);
  }
}

template <class Record, class Member>
void WriteField(TaggedValue& tagged, const Record& record, const PrefField<Record, Member>& field) {
  if (field.use == FieldUse::kReadOnly) return;
  if constexpr (std::is_same_v<Member, PString>) {
    if (field.use == FieldUse::kScrambled) {
      PString scrambled = record.*field.member;
      ScramblePassword(scrambled);
      tagged.GetField(field.key) = FieldToTagged(scrambled);
      return;
    }
  }
  tagged.GetField(field.key) = FieldToTagged(record.*field.member);
}

template <class Record, class Member>
void ReadField(Record& record, const TaggedValue& tagged, const PrefField<Record, Member>& field) {
  FieldFromTagged(record.*field.member, tagged.GetField(field.key));
  if constexpr (std::is_same_v<Member, PString>) {
    if (field.use == FieldUse::kScrambled) ScramblePassword(record.*field.member);
  }
}

template <PrefRecord Record>
TaggedValue ToTagged(const Record& record) {
  TaggedValue tagged = TaggedValue::MakeRecord();
  std::apply([&](const auto&... fields) { (WriteField(tagged, record, fields), ...); }, Record::Fields());
  return tagged;
}

template <PrefRecord Record>
void FromTagged(Record& record, const TaggedValue& tagged) {
  if constexpr (requires { Record::kMarkKey; }) {
    if (!tagged.HasField(Record::kMarkKey)) {
      record = Record();
      return;
    }
  }
  std::apply([&](const auto&... fields) { (ReadField(record, tagged, fields), ...); }, Record::Fields());
  if constexpr (requires { record.Complete(tagged); }) record.Complete(tagged);
}

}  // namespace lark
