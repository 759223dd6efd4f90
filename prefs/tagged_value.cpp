#include "prefs/tagged_value.h"

#include "foundation/big_endian.h"

namespace lark {
namespace {

// Two top bits of a header's first byte; a scalar has neither.
constexpr uint8_t kListBit = 0x40;
constexpr uint8_t kRecordBit = 0x80;
constexpr uint8_t kKindBits = kListBit | kRecordBit;

constexpr size_t kHeaderSize = 8;
constexpr size_t kKeySize = 4;

uint32_t ReadLong(std::string_view bytes, size_t position) {
  return BigEndianReader(bytes.substr(position)).Long();
}

std::string LongBytes(uint32_t number) {
  BigEndianWriter bytes;
  bytes.Long(number);
  return bytes.Record();
}

uint8_t Checksum(uint32_t type) { return ((type >> 24) + (type >> 16) + (type >> 8) + type) & 0x3F; }

std::string HeaderBytes(uint8_t kind, size_t size, TagCode type) {
  if (size > TaggedValue::kMaxSize) throw assert_error();
  const auto code = static_cast<uint32_t>(type);
  const uint32_t kindAndSum = kind | Checksum(code);
  BigEndianWriter header;
  header.Long(kindAndSum << 24 | static_cast<uint32_t>(size));
  header.Long(code);
  return header.Record();
}

}  // namespace

constinit const TaggedValue EmptyTaggedValue;

struct TaggedValue::Header {
  uint8_t kind = 0;
  size_t size = 0;  // data bytes of a scalar, items of a container
  TagCode type = "null"_tag;

  bool IsContainer() const { return kind != 0; }
  // Header and key table: what stands before the data or the first item.
  size_t Length() const { return kHeaderSize + (kind == kRecordBit ? kKeySize * size : 0); }
};

TaggedValue::TaggedValue(const TaggedValue& source)
    : TaggedValue(source.IsEmpty() ? nullptr : source.buffer_, source.position_) {}

TaggedValue& TaggedValue::operator=(const TaggedValue& source) {
  if (&source == this) return *this;
  if (parent_) {
    AssignIntoParent(source);
  } else {
    buffer_ = source.IsEmpty() ? nullptr : source.buffer_;
    position_ = source.position_;
    starts_.clear();
  }
  return *this;
}

TaggedValue TaggedValue::Make(uint8_t kind, TagCode type, std::string_view data) {
  return {std::make_shared<std::string>(HeaderBytes(kind, data.size(), type).append(data)), 0};
}

TaggedValue TaggedValue::MakeScalar(std::string_view data, TagCode type) { return Make(0, type, data); }
TaggedValue TaggedValue::MakeList(TagCode type) { return Make(kListBit, type, {}); }
TaggedValue TaggedValue::MakeRecord(TagCode type) { return Make(kRecordBit, type, {}); }

void TaggedValue::Attach(std::string_view bytes) {
  if (bytes.empty()) {
    *this = TaggedValue();
    return;
  }
  if (NextTaggedValue(bytes, 0) != bytes.size()) throw data_corrupt("bytes behind a tagged value");
  *this = TaggedValue(std::make_shared<std::string>(bytes), 0);
}

TaggedValue::Header TaggedValue::ReadHeader(std::string_view bytes, size_t position) {
  if (position > bytes.size() || bytes.size() - position < kHeaderSize) {
    throw data_corrupt("tagged value ends early");
  }
  const uint32_t word = ReadLong(bytes, position);
  const uint32_t type = ReadLong(bytes, position + 4);
  const Header header{static_cast<uint8_t>(word >> 24 & kKindBits), word & kMaxSize, TagCode{type}};
  if ((word >> 24 & 0x3F) != Checksum(type)) throw data_corrupt("wrong checksum of a tagged value");
  if (header.kind == kKindBits) throw data_corrupt("tagged value of no known kind");
  return header;
}

// The position behind the value at `position`, all its items walked and checked.
size_t TaggedValue::NextTaggedValue(std::string_view bytes, size_t position, int depth) {
  const Header header = ReadHeader(bytes, position);
  const size_t length = header.Length() + (header.IsContainer() ? 0 : header.size);
  if (bytes.size() - position < length) throw data_corrupt("tagged value ends early");
  position += length;
  if (!header.IsContainer()) return position;

  if (depth == kMaxDepth) throw data_corrupt("tagged values nested too deep");
  for (size_t i = 0; i < header.size; ++i) position = NextTaggedValue(bytes, position, depth + 1);
  return position;
}

TaggedValue::Header TaggedValue::OwnHeader() const {
  return IsEmpty() ? Header{} : ReadHeader(*buffer_, position_);
}

TagCode TaggedValue::TypeCode() const { return OwnHeader().type; }

size_t TaggedValue::DataLength() const {
  const Header header = OwnHeader();
  return header.IsContainer() ? 0 : header.size;
}

size_t TaggedValue::Count() const {
  const Header header = OwnHeader();
  return header.IsContainer() ? header.size : 0;
}

bool TaggedValue::IsList() const { return OwnHeader().kind == kListBit; }
bool TaggedValue::IsRecord() const { return OwnHeader().kind == kRecordBit; }

std::string_view TaggedValue::Data() const {
  if (IsEmpty()) return {};
  const std::string_view bytes = *buffer_;
  return bytes.substr(position_, NextTaggedValue(bytes, position_) - position_);
}

std::string_view TaggedValue::ScalarData() const {
  if (IsEmpty()) return {};
  const Header header = OwnHeader();
  if (header.IsContainer()) throw data_coercion_fail("a list or record read as one value");
  return std::string_view(*buffer_).substr(position_ + kHeaderSize, header.size);
}

const std::vector<size_t>& TaggedValue::ItemStarts() const {
  if (!starts_.empty()) return starts_;
  const Header header = OwnHeader();
  std::vector<size_t> starts;
  starts.reserve(header.size + 1);
  size_t position = position_ + header.Length();
  for (size_t i = 0; i < header.size; ++i) {
    starts.push_back(position - position_);
    position = NextTaggedValue(*buffer_, position);
  }
  starts.push_back(position - position_);
  starts_ = std::move(starts);
  return starts_;
}

uint32_t TaggedValue::KeyAt(size_t index) const {
  return ReadLong(*buffer_, position_ + kHeaderSize + kKeySize * index);
}

// Place of the first key that isn't below the wanted one. Keys stand in the order of signed numbers.
size_t TaggedValue::LowerBoundKey(uint32_t key) const {
  size_t low = 0;
  size_t high = Count();
  while (low < high) {
    const size_t middle = (low + high) / 2;
    if (static_cast<int32_t>(KeyAt(middle)) < static_cast<int32_t>(key)) {
      low = middle + 1;
    } else {
      high = middle;
    }
  }
  return low;
}

bool TaggedValue::HasField(TagCode key) const {
  if (!IsRecord()) return false;
  const auto code = static_cast<uint32_t>(key);
  const size_t index = LowerBoundKey(code);
  return index < Count() && KeyAt(index) == code;
}

TaggedValue TaggedValue::GetItem(size_t index) const& {
  if (index >= Count()) return {};
  return {buffer_, ItemPosition(index)};
}

TaggedValue TaggedValue::GetField(TagCode key) const& {
  if (!HasField(key)) return {};
  return {buffer_, ItemPosition(LowerBoundKey(static_cast<uint32_t>(key)))};
}

TaggedValue TaggedValue::ItemOf(Parent container, size_t index) {
  if (index >= container->Count()) return {};
  const uint32_t slot = container->IsRecord() ? container->KeyAt(index) : static_cast<uint32_t>(index);
  const size_t position = container->ItemPosition(index);
  return {container->buffer_, position, std::move(container), slot};
}

TaggedValue TaggedValue::FieldOf(Parent container, TagCode key) {
  if (!container->IsRecord()) return {};
  const auto code = static_cast<uint32_t>(key);
  const size_t position =
      container->HasField(key) ? container->ItemPosition(container->LowerBoundKey(code)) : kNowhere;
  return {container->buffer_, position, std::move(container), code};
}

TaggedValue::Parent TaggedValue::Keep() {
  return Parent(
      new TaggedValue(std::move(buffer_), std::exchange(position_, kNowhere), std::move(parent_), slot_));
}

TaggedValue TaggedValue::GetItem(size_t index) & { return ItemOf(Borrow(), index); }
TaggedValue TaggedValue::GetField(TagCode key) & { return FieldOf(Borrow(), key); }

// A temporary value that is no reference ends with the statement: its item needn't write changes back to it.
TaggedValue TaggedValue::GetItem(size_t index) && {
  return parent_ ? ItemOf(Keep(), index) : std::as_const(*this).GetItem(index);
}

TaggedValue TaggedValue::GetField(TagCode key) && {
  return parent_ ? FieldOf(Keep(), key) : std::as_const(*this).GetField(key);
}

void TaggedValue::InsertItem(size_t index, const TaggedValue& value) {
  if (!IsList()) return;
  if (value.IsEmpty() || index > Count()) throw assert_error();
  const TaggedValue item = value;  // a share of its own: the bytes stay, even if they lie in this list
  const std::string_view bytes = item.Data();
  Reserve(bytes.size());
  Insert(index, 0, bytes);
}

void TaggedValue::AssignIntoParent(const TaggedValue& source) {
  const TaggedValue item = source;  // as above
  const std::string_view bytes = item.Data();
  Reserve(bytes.size() + kKeySize);
  const size_t index = parent_->IsRecord() ? parent_->LowerBoundKey(slot_) : slot_;
  if (index > parent_->Count()) throw assert_error();
  if (!IsEmpty()) {
    if (parent_->ItemPosition(index) != position_) throw data_corrupt("keys of a record out of order");
    parent_->Remove(index);
  }
  position_ = kNowhere;
  starts_.clear();
  if (item.IsEmpty()) return;
  parent_->Insert(index, slot_, bytes);
  position_ = parent_->ItemPosition(index);
}

// Before a change: moves this value and the containers above it to bytes that nobody else holds, and makes
// room for `more` of them, so that the change can't fail half-way.
void TaggedValue::Reserve(size_t more) {
  long holders = 0;
  TaggedValue* root = this;
  for (TaggedValue* value = this; value; value = value->parent_.get()) {
    if (value->buffer_ != buffer_) throw data_corrupt("reference into a tagged value that has changed");
    ++holders;
    root = value;
  }
  if (buffer_.use_count() == holders) {
    buffer_->reserve(buffer_->size() + more);
    return;
  }

  const std::string_view used = root->Data();
  const auto own = std::make_shared<std::string>();
  own->reserve(used.size() + more);
  own->append(used);
  const size_t start = root->position_;
  for (TaggedValue* value = this; value; value = value->parent_.get()) {
    value->buffer_ = own;
    if (!value->IsEmpty()) value->position_ -= start;
  }
}

void TaggedValue::SetCount(size_t count) {
  const Header header = OwnHeader();
  buffer_->replace(position_, kHeaderSize, HeaderBytes(header.kind, count, header.type));
}

// Sizes changed inside the containers above this one.
void TaggedValue::ForgetStartsAbove() {
  for (TaggedValue* value = parent_.get(); value; value = value->parent_.get()) value->starts_.clear();
}

void TaggedValue::Insert(size_t index, uint32_t key, std::string_view item) {
  const size_t itemPosition = ItemPosition(index);
  const size_t keySize = IsRecord() ? kKeySize : 0;
  SetCount(Count() + 1);
  buffer_->insert(itemPosition, item);
  if (keySize) buffer_->insert(position_ + kHeaderSize + kKeySize * index, LongBytes(key));

  starts_.insert(starts_.begin() + static_cast<ptrdiff_t>(index), starts_[index]);
  for (size_t i = 0; i < starts_.size(); ++i) starts_[i] += keySize + (i > index ? item.size() : 0);
  ForgetStartsAbove();
}

void TaggedValue::Remove(size_t index) {
  const size_t itemPosition = ItemPosition(index);
  const size_t itemSize = ItemPosition(index + 1) - itemPosition;
  const size_t keySize = IsRecord() ? kKeySize : 0;
  buffer_->erase(itemPosition, itemSize);
  if (keySize) buffer_->erase(position_ + kHeaderSize + kKeySize * index, kKeySize);
  SetCount(Count() - 1);

  starts_.erase(starts_.begin() + static_cast<ptrdiff_t>(index));
  for (size_t i = 0; i < starts_.size(); ++i) starts_[i] -= keySize + (i >= index ? itemSize : 0);
  ForgetStartsAbove();
}

}  // namespace lark
