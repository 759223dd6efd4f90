/*
 * Checks the serialized form of tagged values, changes through references, the refusal of damaged
 * bytes and the conversion of scalars to numbers, texts and an address. Many cases start from one
 * record of 38 bytes, which exists twice: written out as kExample and built by Example().
 * Comparing the two ties writing to fixed bytes, while Attached() feeds bytes to the reading side.
 * Some changed values are attached again, so that their bytes must be sound too.
 */
#include "prefs/tagged_value.h"

#include <gtest/gtest.h>

#include <random>

#include "prefs/tagged_address.h"
#include "prefs/tagged_scalar.h"

namespace lark {
namespace {

using namespace std::string_literals;

// An 8-byte header with the count 2, two 4-byte keys, then the items in the order of the keys: the
// text at byte 16, the number at byte 26. The s suffix keeps the zeros inside; a plain C string
// would end at the first one.
const std::string kExample =
    "\xA9\x00\x00\x02reco"
    "addrenco"
    "\x05\x00\x00\x02TEXTab"
    "\x30\x00\x00\x04long\x00\x00\x00\x05"s;

// Adds the fields against the order of their keys, so that matching kExample shows that a field
// goes to its sorted place and not to the end.
TaggedValue Example() {
  TaggedValue record = TaggedValue::MakeRecord();
  record.GetField("enco"_tag) = MakeTaggedInteger(int32_t{5}, "long"_tag);
  record.GetField("addr"_tag) = StringToTaggedText("ab");
  return record;
}

TaggedValue Attached(std::string_view bytes) {
  TaggedValue value;
  value.Attach(bytes);
  return value;
}

TEST(TaggedValue, WritesTheBytesThatTheClientReads) {
  EXPECT_EQ(Example().Data(), kExample);
  EXPECT_EQ(TaggedValue::MakeRecord().Data(), "\xA9\x00\x00\x00reco"s);
  EXPECT_EQ(TaggedValue::MakeList().Data(), "\x7C\x00\x00\x00list"s);
  EXPECT_EQ(Attached(kExample).Data(), kExample);
}

TEST(TaggedValue, AssigningToAReferenceRewritesTheContainer) {
  TaggedValue record = Attached(kExample);
  const TaggedValue copy = record;

  record.GetField("zzzz"_tag) = MakeTaggedInteger(int32_t{7}, "long"_tag);
  // The 8 bytes of the header and three keys of 4 make 20.
  EXPECT_EQ(record.Data().substr(0, 20), "\xA9\x00\x00\x03recoaddrencozzzz"s);
  record.GetField("addr"_tag) = StringToTaggedText("abcdef");
  EXPECT_EQ(ReadTaggedInt32(record.GetItem(1)), 5);
  EXPECT_EQ(ReadTaggedInt32(record.GetField("zzzz"_tag)), 7);

  record.GetField("enco"_tag) = EmptyTaggedValue;
  record.GetField("none"_tag) = EmptyTaggedValue;
  EXPECT_EQ(record.Count(), 2u);
  EXPECT_FALSE(record.HasField("enco"_tag));
  EXPECT_EQ(TaggedValueToString(record.GetField("addr"_tag)), "abcdef");
  EXPECT_EQ(Attached(record.Data()).Count(), 2u);

  EXPECT_EQ(copy.Data(), kExample);
}

TEST(TaggedValue, ReferencesReachThroughSeveralLevels) {
  TaggedValue outer = TaggedValue::MakeRecord();
  outer.GetField("list"_tag) = TaggedValue::MakeList();
  outer.GetField("tail"_tag) = StringToTaggedText("end");
  {
    // Initialized straight from the returned value, without a copy, so list is still a reference
    // and its changes reach outer.
    TaggedValue list = outer.GetField("list"_tag);
    for (int i = 0; i < 3; ++i) list.AppendItem(Example());
    // The value is the container itself: a copy of its three items becomes item 0, and the count
    // goes to 4.
    list.InsertItem(0, list);
    // GetItem gives a temporary here, which the second reference must keep as its parent, or the
    // assignment below couldn't travel up through list to outer.
    TaggedValue inner = list.GetItem(2).GetField("addr"_tag);
    // Puts the whole tree into a part of itself. What goes in is outer as it was before, with its
    // list of 4.
    inner = outer;
  }
  const TaggedValue read = Attached(outer.Data());
  const TaggedValue list = read.GetField("list"_tag);
  ASSERT_EQ(list.Count(), 4u);
  EXPECT_EQ(list.GetItem(0).Count(), 3u);
  EXPECT_EQ(list.GetItem(2).GetField("addr"_tag).GetField("list"_tag).Count(), 4u);
  EXPECT_EQ(list.GetItem(3).Data(), kExample);
  EXPECT_EQ(TaggedValueToString(read.GetField("tail"_tag)), "end");
}

TEST(TaggedValue, AnOldReferenceCannotDamageItsContainer) {
  TaggedValue record = Example();
  TaggedValue old = record.GetField("enco"_tag);
  record.GetField("addr"_tag) = StringToTaggedText("a longer address");
  // The text grew from 2 to 16 characters and moved enco from byte 26 to 40, so the place that the
  // old reference knows now belongs to other bytes.
  EXPECT_THROW(old = StringToTaggedText("x"), data_corrupt);
  EXPECT_EQ(ReadTaggedInt32(old), 5);
  EXPECT_EQ(ReadTaggedInt32(record.GetField("enco"_tag)), 5);
}

TEST(TaggedValue, AnEmptyValueReadsAsNothing) {
  TaggedValue empty = Attached("");
  EXPECT_EQ(empty.TypeCode(), "null"_tag);
  EXPECT_EQ(empty.Count() + empty.DataLength() + empty.SerializedSize(), 0u);
  EXPECT_EQ(ReadTaggedInt32(empty), 0);
  EXPECT_EQ(TaggedValueToString(empty), "");
  EXPECT_TRUE(empty.GetField("addr"_tag).IsEmpty());
  EXPECT_TRUE(Example().GetItem(2).IsEmpty());
  TaggedValue list = TaggedValue::MakeList();
  EXPECT_THROW(list.AppendItem(empty), assert_error);
  EXPECT_THROW(list.InsertItem(1, Example()), assert_error);
}

// Gives depth - 1 lists of one item each around an empty one, 8 bytes a level; a depth of 1 is the
// empty list alone.
std::string NestedLists(int depth) {
  std::string bytes;
  for (int i = 1; i < depth; ++i) bytes += "\x7C\x00\x00\x01list"s;
  return bytes + "\x7C\x00\x00\x00list"s;
}

TEST(TaggedValue, RefusesDamagedBytes) {
  std::string wrongSum = kExample;
  // Byte 26 is the first of the inner number's header. The record's own header stays sound, so
  // only a check of the items can find this.
  wrongSum[26] ^= 1;
  std::string bothKinds = kExample;
  bothKinds[0] |= 0x40;
  const struct {
    const char* what;
    std::string bytes;
  } cases[] = {
      {"one byte short", kExample.substr(0, 37)},
      {"one byte more", kExample + "x"},
      {"checksum of an inner value", wrongSum},
      {"both kinds", bothKinds},
      {"not even a header", "\xA9\x00\x00"s},
      {"more items than bytes", "\xA9\xFF\xFF\xFFrecoaddr"s},
      {"longer than the rest", "\x05\xFF\xFF\xFFTEXTab"s},
      {"nested without end", NestedLists(100000)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TaggedValue value = Example();
    EXPECT_THROW(value.Attach(c.bytes), data_corrupt);
    EXPECT_EQ(value.Data(), kExample);
  }
  // The limit itself is still accepted; the count is that of the outermost list.
  EXPECT_EQ(Attached(NestedLists(TaggedValue::kMaxDepth)).Count(), 1u);
}

void ReadEverything(const TaggedValue& value) {
  for (size_t i = 0; i < value.Count(); ++i) ReadEverything(value.GetItem(i));
  TaggedAddress address;
  try {
    address.ReadFrom(value);
  } catch (const data_error&) {
  }
}

TEST(TaggedValue, SurvivesRandomDamage) {
  // The fixed seed gives the same damage in every run, so a failure can be repeated.
  std::mt19937 random(1);
  TaggedValue list = TaggedValue::MakeList();
  for (int i = 0; i < 4; ++i) list.AppendItem(Example());
  const std::string sound(list.Data());
  for (int round = 0; round < 20000; ++round) {
    std::string bytes = sound;
    // Rounds in which Attach finds the damage end there with data_corrupt; the others go on to
    // read and change the value.
    for (int hits = 0; hits < 3; ++hits) bytes[random() % bytes.size()] = static_cast<char>(random());
    try {
      TaggedValue value = Attached(bytes);
      ReadEverything(value);
      value.GetItem(1) = Example();
      EXPECT_EQ(Attached(value.Data()).Data(), value.Data());
    } catch (const data_corrupt&) {
    } catch (const assert_error&) {  // no second item to replace
    }
  }
}

TEST(TaggedScalar, AdaptsTheWidthOfNumbers) {
  const auto read = [](const TaggedValue& value, int width) -> int64_t {
    if (width == 1) return ReadTaggedInt8(value);
    if (width == 2) return ReadTaggedInt16(value);
    if (width == 4) return ReadTaggedInt32(value);
    return ReadTaggedInteger<int64_t>(value);
  };
  // A number read into fewer bits keeps its low ones, 0x10005 giving 5, but a bool only keeps
  // whether it was zero: 256 gives 1, though its low byte is 0. For true and fals the type
  // decides, whatever the data.
  const struct {
    const char* what;
    TaggedValue value;
    int width;
    int64_t result;
  } cases[] = {
      {"shor as 32 bits", MakeTaggedInteger(int32_t{-2}, "shor"_tag), 4, -2},
      {"long as 16 bits", MakeTaggedInteger(int32_t{0x10005}, "long"_tag), 2, 5},
      {"long of a 16-bit number", MakeTaggedInteger(int16_t{-3}, "long"_tag), 4, -3},
      {"bool as 32 bits", MakeTaggedInteger(int32_t{256}, "bool"_tag), 4, 1},
      {"true", TaggedValue::MakeScalar("", "true"_tag), 1, 1},
      {"fals", TaggedValue::MakeScalar("x", "fals"_tag), 1, 0},
      {"eight bytes", MakeTaggedInteger(int64_t{-1}, "comp"_tag), 8, -1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(read(c.value, c.width), c.result);
  }
  EXPECT_EQ(MakeTaggedInteger(int32_t{1}, "bool"_tag).DataLength(), 1u);
  EXPECT_THROW(ReadTaggedInt8(MakeTaggedInteger(int32_t{1}, "long"_tag)), data_coercion_fail);
  EXPECT_THROW(ReadTaggedInt32(Example()), data_coercion_fail);
  EXPECT_THROW(ReadTaggedInt32(StringToTaggedText("ten bytes!")), data_coercion_fail);
}

TEST(TaggedScalar, ReadsTexts) {
  TaggedValue styled = TaggedValue::MakeRecord("STXT"_tag);
  styled.GetField("ktxt"_tag) = StringToTaggedText("hi");
  EXPECT_EQ(TaggedValueToString(styled), "hi");
  EXPECT_THROW(TaggedValueToString(MakeTaggedInteger(1, "long"_tag)), data_coercion_fail);

  // The first byte is the length: 2 takes "ab" out of three characters. The literal is split
  // because \x would take the letters behind it as more hex digits.
  EXPECT_EQ(TaggedValueToPString(TaggedValue::MakeScalar("\x02"
                                                         "abc",
                                                         "STR "_tag)),
            "ab");
  // A length of 9 with only two characters behind it gives the two that are there.
  EXPECT_EQ(TaggedValueToPString(TaggedValue::MakeScalar("\x09"
                                                         "ab",
                                                         "STR "_tag)),
            "ab");
  EXPECT_EQ(TaggedValueToPString(TaggedValue::MakeScalar("", "STR "_tag)), "");
  EXPECT_THROW(TaggedValueToPString(StringToTaggedText(std::string(256, 'a'))), pascal_length_error);
  EXPECT_THROW(TaggedValueToPString(MakeTaggedInteger(1, "long"_tag)), win_error);
}

TEST(TaggedAddress, TakesItsFieldsFromARecord) {
  TaggedAddress address;
  address.ReadFrom(Example());
  EXPECT_EQ(address.address, "ab");
  EXPECT_EQ(address.encoding, 5);
  EXPECT_EQ(address.itemId, -1);
  EXPECT_FALSE(address.watt);
}

}  // namespace
}  // namespace lark
