#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "convert/core/str255.h"

namespace lark {

// A header text may mix charsets. It is kept packed: runs of up to 255 bytes, each with its charset code in
// front (code, length, text), and a closing 0. A run may also carry the name of its charset in place of the
// code, as minus the name's length and the name.

// One run of a packed text, or its end.
//
//   for (CharsetRun run = text.FirstRun(); !run.IsEnd(); run.Next()) Use(run.CharsetCode(), run.Text());
class CharsetRun {
 public:
  explicit CharsetRun(const uint8_t* data) : data_(data) {}

  bool IsEnd() const { return *data_ == 0; }
  void Next() { data_ += StepSize(); }

  // 0 at the end, and for an inline name that nobody knows.
  uint8_t CharsetCode() const;
  std::string_view CharsetName() const;
  // Only on a run.
  std::string_view Text() const;

  // Bytes that the run takes; 0 at the end.
  size_t Size() const;
  size_t StepSize() const { return IsEnd() ? 1 : Size(); }

 private:
  size_t NameLength() const { return *data_ < 0x80 ? 0 : 0x100u - *data_; }

  const uint8_t* data_;
};

// Reads a packed text that lies with the caller.
class ConstCharsetText {
 public:
  explicit ConstCharsetText(const void* packed) : data_(static_cast<const uint8_t*>(packed)) {}
  explicit ConstCharsetText(std::string_view packed) : ConstCharsetText(packed.data()) {}

  CharsetRun FirstRun() const { return CharsetRun(data_); }
  bool IsEmpty() const { return *data_ == 0; }
  // With the closing 0.
  size_t TotalSize() const;
  // All of the packed form, TotalSize() bytes.
  std::string_view Packed() const { return {reinterpret_cast<const char*>(data_), TotalSize()}; }

  // The text in the Macintosh set. A run that can't be converted reads "(?)". vello_failure {1, 'StrE'} when
  // the result passes 255 bytes.
  Str255 ToMacString() const;

 private:
  const uint8_t* data_;
};

// Writes a packed text into a buffer of the caller's. What doesn't fit throws mac_error -1 and leaves a valid
// text.
class CharsetText : public ConstCharsetText {
 public:
  // Writes nothing yet: a new buffer needs Clear.
  CharsetText(void* buffer, size_t capacity)
      : ConstCharsetText(buffer), buffer_(static_cast<uint8_t*>(buffer)), capacity_(capacity) {}

  void Clear() { *buffer_ = 0; }
  void Assign(ConstCharsetText other);
  // Neighbours of one charset become one run while that stays within 255 bytes. Runs that fitted stay when a
  // later one doesn't.
  void Append(ConstCharsetText other);
  // One run of at most 253 bytes. Text of an unknown charset (0) is left out.
  void AppendRun(std::string_view text, uint8_t charsetCode);
  // The longest text that AppendRun would take now.
  size_t RoomFor(uint8_t charsetCode) const;

  // Sets the whole buffer to 0.
  void ZeroFill();

 private:
  struct Ends {
    uint8_t* lastRun;
    uint8_t* endMarker;
  };
  Ends FindEnds() const;

  uint8_t* buffer_;
  size_t capacity_;
};

// A packed text by value, as records hold it: one run of at most 253 bytes, or several shorter ones.
class CharsetString {
 public:
  static constexpr size_t kCapacity = 256;

  CharsetString() { Clear(); }
  CharsetString(const CharsetString& other) { *this = other; }
  CharsetString& operator=(const CharsetString& other);

  CharsetText Text() { return {bytes_.data(), bytes_.size()}; }
  ConstCharsetText Text() const { return ConstCharsetText(bytes_.data()); }

  void Clear() { bytes_[0] = 0; }
  // On a failure the text is empty.
  void AssignText(std::string_view text, uint8_t charsetCode);
  // Converts a Macintosh text. Plain ASCII becomes us-ascii whatever charset was asked for; a charset without
  // a table keeps the bytes. On a failure the text is empty.
  void FromMacString(const Str255& macText, uint8_t charsetCode);

 private:
  std::array<uint8_t, kCapacity> bytes_;
};

}  // namespace lark
