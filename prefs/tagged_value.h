#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/errors.h"

namespace lark {

// Four characters that name a type or a field, the first one highest: "addr"_tag.
enum class TagCode : uint32_t {};

consteval TagCode operator""_tag(const char* text, size_t length) {
  if (length != 4) throw "a tag has four characters";
  uint32_t code = 0;
  for (size_t i = 0; i < 4; ++i) code = code << 8 | static_cast<unsigned char>(text[i]);
  return TagCode{code};
}

// A tree of typed values, held as the one big-endian byte string that files and shared memory carry:
// scalars of bytes, lists, and records whose fields have four-character keys.
//
// Copies share their bytes until one of them changes. GetItem and GetField of a container that may change
// give a reference into it: assigning to the reference rewrites the container, and assigning an empty value
// removes the item. A reference must not outlive its container and is good for one change at a time: after
// any other change of the container, fetch it again (an assignment through an old one throws data_corrupt).
// A copy of a reference stands alone and changes nothing but itself.
//
//   TaggedValue record = TaggedValue::MakeRecord();
//   record.GetField("addr"_tag) = StringToTaggedText("ann@example.com");
class TaggedValue {
 public:
  // Sizes that the stored header can hold, of a scalar's data and of a container's items.
  static constexpr size_t kMaxSize = 0xFFFFFF;
  // Containers nested deeper than this are taken for damage.
  static constexpr int kMaxDepth = 64;

  TaggedValue() = default;
  TaggedValue(const TaggedValue& source);
  TaggedValue& operator=(const TaggedValue& source);
  ~TaggedValue() = default;

  static TaggedValue MakeScalar(std::string_view data, TagCode type);
  static TaggedValue MakeList(TagCode type = "list"_tag);
  static TaggedValue MakeRecord(TagCode type = "reco"_tag);

  // Takes a copy of serialized bytes; none make the value empty. Bytes that aren't exactly one sound value
  // throw data_corrupt and change nothing.
  void Attach(std::string_view bytes);

  bool IsEmpty() const { return position_ == kNowhere; }
  TagCode TypeCode() const;   // 'null' when empty
  size_t DataLength() const;  // of a scalar; else 0
  size_t Count() const;       // items of a list or record; else 0
  bool IsList() const;
  bool IsRecord() const;

  // The serialized bytes, good for Attach. They stay where they are until this value changes or ends.
  std::string_view Data() const;
  size_t SerializedSize() const { return Data().size(); }

  // A scalar's bytes without the header. A container throws data_coercion_fail; an empty value has none.
  std::string_view ScalarData() const;

  // By position, in lists and records (whose items stand in the order of their keys). Beyond the last one, an
  // empty value.
  TaggedValue GetItem(size_t index) &;
  TaggedValue GetItem(size_t index) &&;
  TaggedValue GetItem(size_t index) const&;

  // By key, in records only. The reference to a field that isn't there is empty; assigning to it adds the
  // field.
  TaggedValue GetField(TagCode key) &;
  TaggedValue GetField(TagCode key) &&;
  TaggedValue GetField(TagCode key) const&;
  bool HasField(TagCode key) const;

  // Put a copy of the value into a list; anything but a list stays as it is. An empty value or an index above
  // the count throws assert_error.
  void InsertItem(size_t index, const TaggedValue& value);
  void AppendItem(const TaggedValue& value) { InsertItem(Count(), value); }

 private:
  struct Header;
  static constexpr size_t kNowhere = SIZE_MAX;

  // The container that a reference writes its changes to. It isn't owned when it is a variable of the caller,
  // and owned when it was a temporary reference itself, as in record.GetField(a).GetField(b).
  using Parent = std::shared_ptr<TaggedValue>;

  TaggedValue(std::shared_ptr<std::string> buffer, size_t position, Parent parent = nullptr,
              uint32_t slot = 0)
      : buffer_(std::move(buffer)), position_(position), parent_(std::move(parent)), slot_(slot) {}

  static TaggedValue ItemOf(Parent container, size_t index);
  static TaggedValue FieldOf(Parent container, TagCode key);
  Parent Borrow() { return Parent(Parent(), this); }
  Parent Keep();

  static TaggedValue Make(uint8_t kind, TagCode type, std::string_view data);
  static Header ReadHeader(std::string_view bytes, size_t position);
  static size_t NextTaggedValue(std::string_view bytes, size_t position, int depth = 0);

  Header OwnHeader() const;
  uint32_t KeyAt(size_t index) const;
  size_t LowerBoundKey(uint32_t key) const;
  const std::vector<size_t>& ItemStarts() const;
  size_t ItemPosition(size_t index) const { return position_ + ItemStarts()[index]; }

  void Reserve(size_t more);
  void AssignIntoParent(const TaggedValue& source);
  void Insert(size_t index, uint32_t key, std::string_view item);
  void Remove(size_t index);
  void SetCount(size_t count);
  void ForgetStartsAbove();

  std::shared_ptr<std::string> buffer_;  // shared by copies, and by references with their container
  size_t position_ = kNowhere;           // of the header in the buffer

  Parent parent_;      // of a reference
  uint32_t slot_ = 0;  // its index in a list, its key in a record

  // Where the items start, counted from position_, and where the last one ends; empty when not known.
  mutable std::vector<size_t> starts_;
};

// Stands wherever no value exists.
extern const TaggedValue EmptyTaggedValue;

}  // namespace lark
