#include "convert/desktopmsg/form_field_cursor.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "convert/core/str255.h"

namespace lark {
namespace {

// A cell is 6 units wide and 20 high.
constexpr int ColumnAt(int left) { return std::max((left + 3) / 6 + 1, 1); }
constexpr int ColumnsOf(const FormItem& item) { return (item.right - item.left + 4) / 6; }
constexpr int RowsOf(const FormItem& item) { return (item.bottom - item.top + 11) / 20; }
// Texts that are hardly lower than the first one of their row still belong to it.
constexpr int kSameRow = 8;
constexpr int RowsBetween(int distance) { return std::max((distance + 10) / 20, 1); }

constexpr std::string_view kEmptyBox = "[ ]";
constexpr size_t kCheckMarkAt = 1;

struct Field {
  const FormItem* item;
  int ordinal;
};

// The texts of the form but its body. A form of a single text is no form to show.
std::vector<Field> CollectFields(const LKForm& form) {
  std::vector<Field> fields;
  int editTexts = 0;
  int checkboxes = 0;
  for (const FormItem& item : form.Items()) {
    if (item.type == FormItem::kStaticText) fields.push_back({&item, 0});
    if (item.type == FormItem::kEditText) fields.push_back({&item, ++editTexts});
    if (item.type == FormItem::kCheckbox) fields.push_back({&item, ++checkboxes});
  }
  const size_t count = fields.size() - (editTexts >= 2 ? 1 : 0);
  if (count <= 1) return {};
  std::erase_if(fields, [editTexts](const Field& field) {
    return field.item->type == FormItem::kEditText && field.ordinal == editTexts;
  });
  return fields;
}

// Where fields lie over each other the first one shows, so the order of those at the same place matters too:
// it is the one that these exchanges leave.
void SortItemsByPosition(std::vector<Field>& fields) {
  auto position = [](const Field& field) { return std::tuple(field.item->top, field.item->left); };
  for (size_t i = 0; i < fields.size(); ++i) {
    for (size_t k = i + 1; k < fields.size(); ++k) {
      if (position(fields[k]) < position(fields[i])) std::swap(fields[i], fields[k]);
    }
  }
}

}  // namespace

FormFieldCursor::FormFieldCursor(const LKForm& form) { BuildTable(form); }

void FormFieldCursor::BuildTable(const LKForm& form) {
  std::vector<Field> fields = CollectFields(form);
  if (fields.empty()) return;
  SortItemsByPosition(fields);

  int row = 1;
  int rowTop = fields.front().item->top;
  for (const auto& [item, ordinal] : fields) {
    if (item->top - rowTop > kSameRow) {
      row += RowsBetween(item->top - rowTop);
      rowTop = item->top;
    }
    std::string text = item->text;
    if (item->type == FormItem::kCheckbox) text.insert(0, kEmptyBox);
    records_.push_back(
        {row, ColumnAt(item->left), RowsOf(*item), ColumnsOf(*item), item->type, ordinal, std::move(text)});
    lastRow_ = std::max(lastRow_, row + RowsOf(*item) - 1);
  }
}

void FormFieldCursor::SetCheckboxValue(int ordinal, int16_t value) {
  constexpr int16_t kChecked = 1;
  if (value != kChecked) return;
  for (FormFieldRecord& record : records_) {
    if (record.type == FormItem::kCheckbox && record.ordinal == ordinal) record.text[kCheckMarkAt] = 'X';
  }
  placed_ = false;
}

void FormFieldCursor::SetEditValue(int ordinal, std::string_view value) {
  if (value.empty()) return;
  for (FormFieldRecord& record : records_) {
    if (record.type == FormItem::kEditText && record.ordinal == ordinal) record.text = value;
  }
  placed_ = false;
}

void FormFieldCursor::PlaceTexts() {
  if (std::exchange(placed_, true)) return;
  cells_.clear();
  for (size_t i = 0; i < records_.size(); ++i) PlaceText(i);
  std::ranges::sort(cells_, {}, &Cell::Place);
}

// One character a cell, without regard to words. A pair of bytes that makes one character isn't torn apart.
void FormFieldCursor::PlaceText(size_t index) {
  const FormFieldRecord& record = records_[index];
  const int endRow = record.row + record.rows;
  const int endColumn = record.column + record.columns;
  if (record.columns <= 0) return;

  int row = record.row;
  int column = record.column;  // of the next character
  bool isTrail = false;
  for (size_t i = 0; i < record.text.size() && row < endRow; ++i) {
    const auto byte = static_cast<uint8_t>(record.text[i]);
    const bool isLead = !isTrail && i + 1 < record.text.size() &&
                        IsShiftJisPair(byte, static_cast<uint8_t>(record.text[i + 1]));
    isTrail = isLead;
    if (byte == '\r') {
      ++row;
      column = record.column;
      continue;
    }
    if (column >= endColumn || (isLead && column == endColumn - 1)) {
      ++row;
      column = record.column;
    }
    if (row >= endRow) return;
    const uint8_t shown = byte == '\t' || byte == '\n' ? ' ' : byte;
    if (shown != 0) {
      cells_.push_back(
          {static_cast<uint16_t>(row), static_cast<uint16_t>(column), static_cast<uint16_t>(index), shown});
    }
    ++column;
  }
}

// The field that gave the last character goes on as long as it can; then comes whatever is next on the grid.
const FormFieldCursor::Cell* FormFieldCursor::FindNextCell() const {
  auto from = [this](size_t record) {
    const std::tuple place(cursorRow_, cursorColumn_, record);
    return std::ranges::lower_bound(cells_, place, {}, &Cell::Place);
  };
  auto cell = from(currentRecord_);
  if (cell != cells_.end() && cell->Place() == std::tuple(cursorRow_, cursorColumn_, currentRecord_))
    return &*cell;
  cell = from(0);
  return cell == cells_.end() ? nullptr : &*cell;
}

uint8_t FormFieldCursor::Next() {
  if (IsEmpty()) return 0;
  if (pendingLineEnds_ == 0 && pendingBlanks_ == 0 && pendingChar_ == 0) Advance();
  return TakePending();
}

void FormFieldCursor::Advance() {
  PlaceTexts();
  const Cell* cell = FindNextCell();
  const int row = cell ? cell->row : std::max(lastRow_ + 1, cursorRow_);
  const int column = cell ? cell->column : 1;
  pendingLineEnds_ = row - cursorRow_;
  pendingBlanks_ = cell ? column - (row == cursorRow_ ? cursorColumn_ : 1) : 0;
  pendingChar_ = cell ? cell->character : 0;
  if (cell) currentRecord_ = cell->record;
  cursorRow_ = row;
  cursorColumn_ = column + 1;
}

uint8_t FormFieldCursor::TakePending() {
  if (pendingLineEnds_ > 0) {
    --pendingLineEnds_;
    return '\r';
  }
  if (pendingBlanks_ > 0) {
    --pendingBlanks_;
    return ' ';
  }
  return std::exchange(pendingChar_, uint8_t{0});
}

void FormFieldCursor::Rewind() {
  cursorRow_ = 1;
  cursorColumn_ = 1;
  currentRecord_ = 0;
  pendingLineEnds_ = 0;
  pendingBlanks_ = 0;
  pendingChar_ = 0;
}

}  // namespace lark
