/*
 * Finds the folders that forms lie in and the names of the files in them. DataPathIni walks
 * through the mail users' keys, and ListOwners sorts them into the order that gives an owner its
 * number. FindOwner goes the other way, from a path to that number, so a number holds only as long
 * as the set of users stays the same.
 */
#include "formeditor/forms_folders.h"

#include <algorithm>

#include "platform/desktop/display_text.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "prefs/data_folders.h"

namespace lark {

bool DataPathIni::LoadUsers() {
  users_ = ListUserNames();
  next_ = 0;
  return !users_.empty();
}

std::optional<std::string> DataPathIni::FirstUser() {
  // Reads the names only while there are none. Afterwards this acts like NextUser and goes on from
  // next_.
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

std::string WithBackslash(std::string_view folder) {
  return std::string(folder) + (folder.ends_with('\\') ? "" : "\\");
}

std::vector<std::string> ListOwners() {
  DataPathIni users;
  std::vector<std::string> keys;
  for (auto key = users.FirstUser(); key; key = users.NextUser()) keys.push_back(*std::move(key));
  // A key starts with the last name, so comparing whole keys orders by it. Keys that differ only
  // in case keep the order they were listed in.
  std::ranges::stable_sort(keys, [](const std::string& a, const std::string& b) {
    return QString::compare(DisplayText(a), DisplayText(b), Qt::CaseInsensitive) < 0;
  });
  return keys;
}

std::string GetUserFormsFolder(std::string_view key) {
  const std::optional<std::string> folder = DataPathIni::GetUserDataFolder(key);
  return folder ? *folder + "\\" + kLoginMailFolder.Text() + "\\" : "";
}

std::optional<int> FindOwner(std::string_view formPath) {
  const std::string folder = HostPath(formPath.substr(0, formPath.rfind('\\') + 1));
  int owner = 0;
  for (const std::string& key : ListOwners()) {
    if (HostPath(GetUserFormsFolder(key)) == folder) return owner;
    // Users without a data folder count too, or the number would no longer match the place in
    // ListOwners.
    ++owner;
  }
  return std::nullopt;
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
  // The character is compared as unsigned: as a signed char, a byte above 127 would be negative,
  // pass for a control character and be replaced. "a/b" becomes "a_b".
  std::ranges::replace_if(
      name, [&](unsigned char c) { return c < ' ' || kRefused.find(static_cast<char>(c)) != kRefused.npos; },
      '_');
  // The first try has no number, the last one 998. Digits take their room from the title: with 12,
  // the title is cut to 30 bytes, so the name stays within 32 before ".frm".
  for (int number = 0; number < kNames; ++number) {
    const std::string digits = number == 0 ? "" : std::to_string(number);
    const std::string path =
        std::string(folder) + name.substr(0, kLongestName - digits.size()) + digits + ".frm";
    if (!DoesPathExist(path) || HostPath(path) == HostPath(replaced)) return path;
  }
  return {};
}

}  // namespace lark
