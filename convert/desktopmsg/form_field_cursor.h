#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "convert/core/byte_stream.h"
#include "convert/desktopmsg/lk_form.h"

namespace lark {

// Turns a filled-in form into plain text. Static texts, edit texts and checkboxes are placed on a grid of
// character cells as they lie on the form; the text is that grid in reading order, with a CR for each row.
// The body, which is the last edit text, isn't part of it.
class FormFieldCursor {
 public:
  explicit FormFieldCursor(const LKForm& form);

  // True for a form whose only text is a subject and a body, or that has less than that.
  bool IsEmpty() const { return records_.empty(); }

  // Ordinals count from 1. Values for fields that aren't there are ignored, an empty one leaves the default
  // text.
  void SetCheckboxValue(int ordinal, int16_t value);
  void SetEditValue(int ordinal, std::string_view value);

  // The next character of the text; 0 at its end.
  uint8_t Next();
  void Rewind();

 private:
  // One text in its box of cells. Rows and columns count from 1.
  struct FormFieldRecord {
    int row = 0;
    int column = 0;
    int rows = 0;
    int columns = 0;
    uint16_t type = 0;
    int ordinal = 0;  // among the form's edit texts or checkboxes
    std::string text;
  };

  // A character and the record that it belongs to.
  struct Cell {
    std::tuple<int, int, size_t> Place() const { return {row, column, record}; }

    uint16_t row;
    uint16_t column;
    uint16_t record;
    uint8_t character;
  };

  void BuildTable(const LKForm& form);
  void PlaceTexts();
  void PlaceText(size_t index);
  const Cell* FindNextCell() const;
  void Advance();
  uint8_t TakePending();

  std::vector<FormFieldRecord> records_;
  int lastRow_ = 0;

  std::vector<Cell> cells_;  // in reading order, then by record; made when the first character is asked for
  bool placed_ = false;

  int cursorRow_ = 1;
  int cursorColumn_ = 1;
  size_t currentRecord_ = 0;
  int pendingLineEnds_ = 0;
  int pendingBlanks_ = 0;
  uint8_t pendingChar_ = 0;
};

// Reads the text of a form through its cursor, which stays the caller's.
class FormFieldsStream : public ByteStream {
 public:
  explicit FormFieldsStream(FormFieldCursor& cursor) : cursor_(cursor) {}

  void Reset() override {
    DropWindow();
    cursor_.Rewind();
  }

 protected:
  bool Refill() override {
    character_ = static_cast<char>(cursor_.Next());
    if (character_ == 0) return false;
    SetWindow(&character_, 1);
    return true;
  }

 private:
  FormFieldCursor& cursor_;
  char character_ = 0;
};

}  // namespace lark
