#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace lark {

// One text that users see, or a folder or file name, which a translation may replace: a resource of type
// "RTEXTDATA" with the name of the source file, that has the text under the entry's line number. Without one
// the default stands. Entries are constants; all their texts are literals.
class RText {
 public:
  // `stripPath` drops a "PATH:" in front of a translation.
  constexpr RText(std::string_view file, int32_t line, bool stripPath, const char* defaultText)
      : file_(file), line_(line), stripPath_(stripPath), default_(defaultText) {}

  // Never null.
  const char* Text() const;
  std::string ToStdString() const { return Text(); }

  // The text with the first "{1}" replaced, then the first "{2}" of the result.
  std::string Format(std::string_view first, std::string_view second = {}) const;

 private:
  const char* FindTranslation() const;

  std::string_view file_;
  int32_t line_;
  bool stripPath_;
  const char* default_;
};

// The resource's name for a source file: "name.part.cpp" gives "name_part".
std::string RTextResourceName(std::string_view file);

inline constexpr RText kTextOk("rtext.cpp", 1, false, "OK");
inline constexpr RText kTextCancel("rtext.cpp", 2, false, "Cancel");
inline constexpr RText kTextYes("rtext.cpp", 3, false, "Yes");
inline constexpr RText kTextNo("rtext.cpp", 4, false, "No");
inline constexpr RText kTextIgnore("rtext.cpp", 5, false, "Ignore");
inline constexpr RText kTextSave("rtext.cpp", 6, false, "Save");
inline constexpr RText kTextDontSave("rtext.cpp", 7, false, "Don\xABt Save");
inline constexpr RText kTextDelete("rtext.cpp", 8, false, "Delete");
inline constexpr RText kTextQuit("rtext.cpp", 9, false, "Quit");
inline constexpr RText kTextUntitled("rtext.cpp", 10, false, "Untitled");
inline constexpr RText kTextQuoted("rtext.cpp", 11, false, "\"{1}\"");

}  // namespace lark
