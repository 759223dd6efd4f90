#include "formeditor/forms_folders.h"

#include <algorithm>

#include "platform/files.h"
#include "platform/paths.h"
#include "prefs/data_folders.h"

namespace lark {
namespace {

std::string WithBackslash(std::string folder) {
  if (!folder.ends_with('\\')) folder += '\\';
  return folder;
}

}  // namespace

bool DataPathIni::LoadUsers() {
  users_ = ListUserNames();
  next_ = 0;
  return !users_.empty();
}

std::optional<std::string> DataPathIni::FirstUser() {
  if (users_.empty() && !LoadUsers()) return std::nullopt;
  return NextUser();
}

std::optional<std::string> DataPathIni::NextUser() {
  if (next_ >= users_.size()) return std::nullopt;
  return users_[next_++];
}

std::optional<std::string> DataPathIni::GetUserDataFolder(std::string_view key) {
  const std::string folder = FindUserFolder(key);
  if (folder.empty()) return std::nullopt;
  return GetDataPath() + "\\" + folder;
}

std::string GetUserFormsFolder(std::string_view key) {
  const std::optional<std::string> folder = DataPathIni::GetUserDataFolder(key);
  return folder ? *folder + "\\" + kLoginMailFolder.Text() + "\\" : "";
}

std::string GetInstallFolder() {
  if (RecordedInstallPath().empty()) return GetDataPath() + "\\Forms\\";
  const std::string folder = GetInstallPath();
  return FolderExists(folder) ? WithBackslash(folder) : "";
}

std::string FormatUserName(std::string_view key) {
  const size_t bar = key.find('|');
  if (bar == key.npos) return {};
  return std::string(key.substr(bar + 1)) + " " + std::string(key.substr(0, bar));
}

std::string MakeUniqueFileName(std::string_view folder, std::string_view title, std::string_view replaced) {
  constexpr std::string_view kRefused = "\\/:*?\"<>|";
  constexpr size_t kLongestName = 32;
  constexpr int kNames = 999;

  std::string name(title);
  std::ranges::replace_if(
      name, [&](unsigned char c) { return c < ' ' || kRefused.find(static_cast<char>(c)) != kRefused.npos; },
      '_');
  for (int number = 0; number < kNames; ++number) {
    const std::string digits = number == 0 ? "" : std::to_string(number);
    const std::string path =
        std::string(folder) + name.substr(0, kLongestName - digits.size()) + digits + ".frm";
    if (!DoesPathExist(path) || HostPath(path) == HostPath(replaced)) return path;
  }
  return {};
}

}  // namespace lark
