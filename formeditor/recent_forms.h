#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace lark {

// Where the editor keeps its settings.
inline constexpr char kEditorKey[] = "Software\\Zenoby\\Larkspire\\Larkspire Form Editor";

// The paths of the forms that were opened or saved last, the latest first; at most four.
std::vector<std::string> LoadRecentForms();

void AddRecentForm(std::string_view path);
void RemoveRecentForm(std::string_view path);

}  // namespace lark
