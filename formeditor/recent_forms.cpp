/*
 * Keeps the list of recent forms in four registry values, File1 to File4. Adding and removing read
 * the list afresh, change it and write all four values back, so nothing is held in memory between
 * calls.
 */
#include "formeditor/recent_forms.h"

#include "platform/settings.h"

namespace lark {
namespace {

constexpr size_t kForms = 4;
const std::string kKey = std::string(kEditorKey) + "\\Recent File List";

std::string ValueName(size_t index) { return "File" + std::to_string(index + 1); }

// A list that can't be stored is only shorter the next time.
void Store(const std::vector<std::string>& paths) {
  // Places past the end of the list are emptied, or a removed path would come back at the next
  // load.
  for (size_t i = 0; i < kForms; ++i) {
    WriteRegistryText(RegistryRoot::kCurrentUser, kKey, ValueName(i), i < paths.size() ? paths[i] : "");
  }
}

}  // namespace

std::vector<std::string> LoadRecentForms() {
  std::vector<std::string> paths;
  for (size_t i = 0; i < kForms; ++i) {
    std::string path = ReadRegistryText(RegistryRoot::kCurrentUser, kKey, ValueName(i)).value_or("");
    if (!path.empty()) paths.push_back(std::move(path));
  }
  return paths;
}

void AddRecentForm(std::string_view path) {
  std::vector<std::string> paths = LoadRecentForms();
  // A path that is listed already moves to the front: A, B, C, D with C added gives C, A, B, D.
  std::erase(paths, path);
  paths.insert(paths.begin(), std::string(path));
  if (paths.size() > kForms) paths.resize(kForms);
  Store(paths);
}

void RemoveRecentForm(std::string_view path) {
  std::vector<std::string> paths = LoadRecentForms();
  std::erase(paths, path);
  Store(paths);
}

}  // namespace lark
