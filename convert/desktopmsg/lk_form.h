#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "convert/coders/charset_registry.h"
#include "convert/core/byte_stream.h"

namespace lark {

struct FormItem {
  enum Type : uint16_t {
    kStaticText = 1,
    kShape = 2,
    kPictureTile = 3,
    kTwoByteRecord = 4,
    kEditText = 5,
    kCheckbox = 6,
    kLine = 7,
  };

  bool HasKnownType() const;

  // The rectangle, in units of the form.
  int16_t top = 0;
  int16_t left = 0;
  int16_t bottom = 0;
  int16_t right = 0;
  uint16_t type = 0;
  bool hasScrollBar = false;  // of an edit text
  // Static text, default text of an edit text, or label of a checkbox. The block holds it as the form editor
  // does, in Windows-1252; here it is Macintosh text, like the values that a message has for the fields.
  // Japanese text is Shift-JIS in both.
  std::string text;
};

// The form in which a message was composed and is shown. It travels inside the message as a block of bytes
// that is passed on unchanged.
//
// The first edit text holds the subject, the last one the body. A block may be damaged or come from a
// stranger: the items end where one of them doesn't fit into it.
class LKForm {
 public:
  static constexpr size_t kMaxBlockSize = 32767;

  LKForm() = default;
  explicit LKForm(std::string block, uint8_t charset = kCharsetLatin1);
  // Reads the block from the stream, at most 32767 bytes.
  static LKForm LKFormFromStream(ByteStream& stream, uint8_t charset = kCharsetLatin1);

  const std::string& Block() const { return block_; }
  const std::vector<FormItem>& Items() const { return items_; }

  // Both end behind the first item of an unknown type. The ordinal counts from 1; null when there is no such
  // item.
  int CountItems(uint16_t type) const;
  const FormItem* FindItem(int ordinal, uint16_t type) const;

 private:
  std::string block_;
  std::vector<FormItem> items_;
};

}  // namespace lark
