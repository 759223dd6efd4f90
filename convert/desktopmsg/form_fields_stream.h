#pragma once

#include "convert/core/byte_stream.h"
#include "convert/desktopmsg/form_field_cursor.h"

namespace lark {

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
