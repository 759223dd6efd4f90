/*
 * Parses a form's block into items once, on construction, and answers searches from that list.
 * Items have no common length: the type picks a layout, and a text adds its own length, so each
 * item can only be found by walking over those before it. The block itself is kept as it came,
 * since the texts are copied before they are translated.
 */
#include "convert/desktopmsg/lk_form.h"

#include <optional>

#include "foundation/big_endian.h"
#include "foundation/trans_table.h"

namespace lark {
namespace {

constexpr size_t kItemCountAt = 8;
constexpr size_t kItemsAt = 10;
constexpr size_t kScrollBarAt = 18;

// How long an item is without its text, and where that text begins with its length.
struct ItemLayout {
  size_t size;
  size_t textAt;
};

// The type is the index. The sizes include the length byte of a text, and a textAt of 0 means that
// there is none.
constexpr ItemLayout kLayouts[] = {
    {10, 0},  // unknown types
    {19, 18}, {14, 0}, {138, 0}, {12, 0}, {21, 20}, {13, 12}, {14, 0},
};

// Takes the item off the start of `items`; nothing when it doesn't fit.
std::optional<FormItem> TakeItem(std::string_view& items) {
  if (items.size() < kLayouts[0].size) return std::nullopt;
  BigEndianReader reader(items);
  FormItem item;
  for (int16_t* side : {&item.top, &item.left, &item.bottom, &item.right}) {
    *side = static_cast<int16_t>(reader.Word());
  }
  item.type = reader.Word();

  // An unknown type takes only the 10 bytes of rectangle and type, so whatever follows it may be
  // read from the wrong place.
  const ItemLayout& layout = kLayouts[item.HasKnownType() ? item.type : 0];
  size_t size = layout.size;
  if (items.size() < size) return std::nullopt;
  if (layout.textAt != 0) {
    // Without the cast, a length above 127 could turn negative where char is signed.
    const auto length = static_cast<uint8_t>(items[layout.textAt]);
    size += length;
    if (items.size() < size) return std::nullopt;
    item.text = items.substr(layout.textAt + 1, length);
  }
  if (item.type == FormItem::kEditText) {
    reader.SkipTo(kScrollBarAt);
    item.hasScrollBar = reader.Word() == 1;
  }
  // Items begin at even offsets: a static text of 4 characters takes 23 bytes and a fill byte. The
  // last item may lack that byte, hence the min.
  items.remove_prefix(std::min(size + size % 2, items.size()));
  return item;
}

}  // namespace

bool FormItem::HasKnownType() const { return type > 0 && type < std::size(kLayouts); }

LKForm::LKForm(std::string block, uint8_t charset) : block_(std::move(block)) {
  if (block_.size() < kItemsAt) return;
  const bool isJapanese = charset == kCharsetIso2022Jp || charset == kCharsetJis0208;
  std::string_view items = std::string_view(block_).substr(kItemsAt);
  // The count is only an upper limit; the first item that doesn't fit ends the loop, and those
  // before it stay.
  for (int count = BigEndianReader(std::string_view(block_).substr(kItemCountAt)).Word(); count > 0;
       --count) {
    std::optional<FormItem> item = TakeItem(items);
    if (!item) return;
    if (!isJapanese) TransTable::Instance().Translate(item->text.data(), item->text.size());
    items_.push_back(std::move(*item));
  }
}

LKForm LKForm::LKFormFromStream(ByteStream& stream, uint8_t charset) {
  // Makes room for the largest block, then cuts it to what the stream gave.
  std::string block(kMaxBlockSize, '\0');
  block.resize(stream.Read(block.data(), block.size()));
  return LKForm(std::move(block), charset);
}

int LKForm::CountItems(uint16_t type) const {
  int count = 0;
  for (const FormItem& item : items_) {
    // The match comes before the check of the type, so the unknown item itself still counts.
    if (item.type == type) ++count;
    if (!item.HasKnownType()) break;
  }
  return count;
}

const FormItem* LKForm::FindItem(int ordinal, uint16_t type) const {
  for (const FormItem& item : items_) {
    // The ordinal goes down only at items of the wanted type. The pointer leads into items_ and is
    // good only as long as that list.
    if (item.type == type && --ordinal == 0) return &item;
    if (!item.HasKnownType()) break;
  }
  return nullptr;
}

}  // namespace lark
