#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lark {

// Forms are found by the titles inside their files. The letters A to Z equal a to z there; accented letters
// must match exactly. A title is looked for as a file would hold it. Folders may end in a backslash or not; a
// missing or empty one holds no forms.

struct FormFile {
  std::string name;   // without the folder
  std::string title;  // empty when the file can't be read
};

std::vector<FormFile> ListFormFiles(std::string_view folder);

// Empty when the file can't be read. A file that is shorter than its header counts as filled up with zeros.
std::string ReadFormTitle(std::string_view path);

// Whether the title is free.
bool CheckFormTitleInFolder(std::string_view folder, std::string_view title);

// Name of the first form file with the title, without the folder.
std::optional<std::string> FindFormFileByTitle(std::string_view folder, std::string_view title);

// False when there is none, or it can't be deleted.
bool DeleteFormByTitle(std::string_view folder, std::string_view title);

}  // namespace lark
