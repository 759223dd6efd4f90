#pragma once

#include <QRect>
#include <string>
#include <string_view>

#include "foundation/big_endian.h"

namespace lark {

// What a form is for, as its file says.
enum class FormKind { kPlain = 0, kReply = 1, kSend = 2 };

// The first bytes of a form file.
class FrmHeader {
 public:
  static constexpr size_t kSize = 44;
  static constexpr size_t kTitleTextAt = 11;
  static constexpr size_t kMaxTitleLength = 32;

  // Throws data_corrupt for a short file. Type and version don't matter.
  static FrmHeader Read(BigEndianReader& file);
  void Write(BigEndianWriter& file) const;

  // An unknown kind changes nothing.
  void SetFileType(FormKind kind);

  const std::string& GetTitle() const { return title_; }
  // Cut to kMaxTitleLength.
  void SetTitle(std::string_view title) { title_ = title.substr(0, kMaxTitleLength); }

 private:
  std::string_view fileType_ = "Lfrm";
  std::string title_;
};

// Titles are stored in code page 850. Typographic quotes and dashes become plain ones there; whatever else
// one of the sets lacks becomes a question mark.
std::string AnsiToOem(std::string_view text);
std::string OemToAnsi(std::string_view text);

// Files measure from the top of a window whose bars take this height; the editor, from the top of the page.
inline constexpr int kFrmTopOffset = 94;
// Both leave the offset to their callers. Edges are cut to 16 bits.
void WriteFrmRect(BigEndianWriter& file, const QRect& rectangle);
QRect ReadFrmRect(BigEndianReader& file);

// A length byte, at most `maxLength` characters, and a zero where that makes the field even.
void WriteFrmText(BigEndianWriter& file, std::string_view text, size_t maxLength);
// Ends at a zero byte, if there is one. At the end of the file the last zero may be missing.
std::string ReadFrmText(BigEndianReader& file);

}  // namespace lark
