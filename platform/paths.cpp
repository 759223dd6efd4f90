#include "platform/paths.h"

#include <dirent.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <stdexcept>
#include <vector>

#include "platform/text_tables.h"

namespace lark {
namespace {

namespace fs = std::filesystem;

bool IsSeparator(char c) { return c == '\\' || c == '/'; }

// Names that Windows-1252 can't spell may look the same above: any five Greek letters are "?????". So each
// that comes from the host gets a text of its own, such as "?????~2.frm", which leads back to it while the
// process lives. Paths have slashes here.
class ForeignNames {
 public:
  static ForeignNames& Get() {
    static ForeignNames& names = *new ForeignNames;
    return names;
  }

  std::string TextOf(const std::string& hostPath) {
    const std::string text = Utf8ToWindows(hostPath);
    if (text.find('?') == text.npos) return text;
    const size_t nameStart = hostPath.rfind('/') + 1;
    const std::string folder = nameStart == 0 ? "" : TextOf(hostPath.substr(0, nameStart - 1)) + "/";
    const std::string name = text.substr(text.rfind('/') + 1);
    return name.find('?') == name.npos ? folder + name : OwnText(hostPath, folder, name);
  }

  std::string HostPathOf(const std::string& text) {
    const std::lock_guard lock(mutex_);
    size_t end = text.find('?') == text.npos ? 0 : text.size();
    while (end != 0 && end != text.npos) {
      const auto known = hostPaths_.find(text.substr(0, end));
      if (known != hostPaths_.end()) return known->second + WindowsToUtf8(text.substr(end));
      end = text.rfind('/', end - 1);
    }
    return WindowsToUtf8(text);
  }

 private:
  std::string OwnText(const std::string& hostPath, const std::string& folder, const std::string& name) {
    const std::lock_guard lock(mutex_);
    std::string& text = texts_[hostPath];
    if (!text.empty()) return text;
    text = folder + name;
    const size_t stemLength = std::min(name.rfind('.'), name.size());
    for (int number = 2; !hostPaths_.emplace(text, hostPath).second; ++number) {
      text = folder + name.substr(0, stemLength) + "~" + std::to_string(number) + name.substr(stemLength);
    }
    return text;
  }

  std::mutex mutex_;
  std::map<std::string, std::string> texts_;      // by host path
  std::map<std::string, std::string> hostPaths_;  // by text
};

// Tries both cases of every letter, in byte order. That spares reading a folder of many files for each name
// that is new there. None when the name isn't ASCII or has so many letters that reading is cheaper; the name
// itself when no other spelling exists.
std::optional<std::string> TriedSpelling(const std::string& folder, const std::string& name) {
  constexpr size_t kMostLetters = 6;
  std::vector<size_t> letters;
  for (size_t i = 0; i < name.size(); ++i) {
    const char c = name[i];
    if (c == '?' || c >= 0x80) return std::nullopt;
    if ((c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z')) letters.push_back(i);
  }
  if (letters.size() > kMostLetters) return std::nullopt;
  constexpr char kLowerCaseBit = 0x20;
  for (unsigned spelling = 0; spelling < 1u << letters.size(); ++spelling) {
    std::string tried = name;
    for (size_t i = 0; i < letters.size(); ++i) {
      char& letter = tried[letters[letters.size() - 1 - i]];
      letter = static_cast<char>(spelling >> i & 1 ? letter | kLowerCaseBit : letter & ~kLowerCaseBit);
    }
    if (tried != name && IsThere(folder + tried)) return tried;
  }
  return name;
}

// The entry of a folder, which ends in a slash, that has this name but for its case; the first in byte order
// when there are several. A host name may hold characters that Windows-1252 lacks and that appear above as
// question marks: it is taken only when no other entry looks the same. Without a match, the name itself.
std::string SpellingInFolder(const std::string& folder, const std::string& name) {
  if (WindowsToUtf8(Utf8ToWindows(name)) != name) return name;  // as ForeignNames knows it
  if (const auto tried = TriedSpelling(folder, name)) return *tried;
  std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.c_str()), closedir);
  if (!entries) return name;
  const bool isInexact = name.find('?') != std::string::npos;
  const std::string wanted = LowerCase(Utf8ToWindows(name));
  std::string match;
  int matches = 0;
  while (const dirent* entry = readdir(entries.get())) {
    std::string_view candidate = entry->d_name;
    // Both cases of a letter take equally many bytes.
    if (!isInexact && candidate.size() != name.size()) continue;
    if (LowerCase(Utf8ToWindows(candidate)) != wanted) continue;
    if (matches++ == 0 || candidate < match) match = candidate;
  }
  return matches == 0 || (isInexact && matches > 1) ? name : match;
}

// Most paths are spelled as on the disk, and cost one look. The others are mended from the left, as far as
// their folders exist.
std::string SpellingOnDisk(const std::string& path) {
  if (path.empty() || path == "/" || IsThere(path)) return path;
  if (path.back() == '/') return SpellingOnDisk(path.substr(0, path.size() - 1)) + "/";
  const size_t slash = path.rfind('/');
  const std::string name = path.substr(slash + 1);
  if (slash == std::string::npos) return SpellingInFolder("./", name);

  const std::string folder = SpellingOnDisk(path.substr(0, slash + 1));
  const std::string sameName = folder + name;
  if (sameName != path && IsThere(sameName)) return sameName;
  return folder + SpellingInFolder(folder, name);
}

std::string Variable(const char* name) {
  const char* value = std::getenv(name);
  return value ? value : "";
}

passwd* CurrentUser() { return getpwuid(geteuid()); }

std::string HomeFolder() {
  std::string home = Variable("HOME");
  if (!home.empty()) return home;
  const passwd* user = CurrentUser();
  return user ? user->pw_dir : "/";
}

// A folder for this user alone. The place may be open to all users, so one that somebody else laid there is
// refused.
std::string PrivateFolder(const std::string& hostPath) {
  struct stat info {};
  if (lstat(hostPath.c_str(), &info) != 0) {
    std::error_code ignored;  // the check below tells
    fs::create_directories(fs::path(hostPath).parent_path(), ignored);
    mkdir(hostPath.c_str(), 0700);
    lstat(hostPath.c_str(), &info);
  }
  if (!S_ISDIR(info.st_mode) || info.st_uid != geteuid()) {
    throw std::runtime_error("no private folder can be had at " + hostPath);
  }
  if ((info.st_mode & 0777) != 0700) chmod(hostPath.c_str(), 0700);
  return hostPath;
}

std::string UserTempFolder() {
  std::string temp = Variable("TMPDIR");
  if (temp.empty()) temp = "/tmp";
  return PrivateFolder(temp + "/larkspire-" + std::to_string(geteuid()));
}

// The system's folder for this user's sockets. After "su" the variable still names that of the user before,
// who must find no folder of ours in there.
std::string SystemRuntimeFolder() {
  const std::string folder = Variable("XDG_RUNTIME_DIR");
  struct stat info;
  const bool isOthers = stat(folder.c_str(), &info) == 0 && info.st_uid != geteuid();
  return isOthers ? "" : folder;
}

// A folder of the one that LARK_HOME names; empty when everything lies in its usual place.
std::string FolderInLarkHome(const char* name) {
  std::string home = Variable("LARK_HOME");
  return home.empty() ? home : (fs::absolute(home) / name).string();
}

std::string FolderFromVariable(const char* variable, const char* usualBelowHome) {
  std::string folder = Variable(variable);
  return folder.starts_with('/') ? folder : HomeFolder() + usualBelowHome;
}

// Makes the folder if it is missing, for this user alone, and answers its path.
std::string MadeFolder(const std::string& hostPath) {
  std::error_code ignored;  // whoever uses the folder meets the failure and can name the file
  if (fs::create_directories(hostPath, ignored)) fs::permissions(hostPath, fs::perms::owner_all, ignored);
  return PathFromHost(hostPath);
}

std::string ConfigurationFolder() { return FolderFromVariable("XDG_CONFIG_HOME", "/.config"); }

std::string SettingsFolder() {
  std::string folder = FolderInLarkHome("Windows");
  return folder.empty() ? ConfigurationFolder() + "/larkspire" : folder;
}

}  // namespace

std::string HostPath(std::string_view path) { return SpellingOnDisk(HostPathAsWritten(path)); }

std::string HostPathAsWritten(std::string_view path) {
  if (path.find('\0') != std::string_view::npos) return "";
  if (path.size() >= 2 && path[1] == ':') {
    if (ToUpper(static_cast<uint8_t>(path[0])) != 'C') return "";
    path.remove_prefix(2);
    if (path.empty()) return "/";
  } else if (path.size() >= 2 && IsSeparator(path[0]) && IsSeparator(path[1])) {
    return "";
  }

  std::string host(path);
  std::replace(host.begin(), host.end(), '\\', '/');
  const auto areSlashes = [](char a, char b) { return a == '/' && b == '/'; };
  host.erase(std::unique(host.begin(), host.end(), areSlashes), host.end());
  return ForeignNames::Get().HostPathOf(host);
}

bool IsThere(const std::string& hostPath) {
  struct stat info;
  return lstat(hostPath.c_str(), &info) == 0;
}

std::string PathFromHost(std::string_view hostPath) {
  std::string path = ForeignNames::Get().TextOf(std::string(hostPath));
  std::replace(path.begin(), path.end(), '/', '\\');
  return path.starts_with('\\') ? "C:" + path : path;
}

std::string GetWindowsDirectory() { return MadeFolder(SettingsFolder()); }

std::string GetSystemDirectory() { return MadeFolder(SettingsFolder() + "/System"); }

std::string GetTempPath() {
  std::string folder = FolderInLarkHome("Temp");
  return (folder.empty() ? PathFromHost(UserTempFolder()) : MadeFolder(folder)) + "\\";
}

std::string GetApplicationDataFolder() {
  std::string folder = FolderInLarkHome("Data");
  return MadeFolder(folder.empty() ? FolderFromVariable("XDG_DATA_HOME", "/.local/share") : folder);
}

std::string GetMenuFolder() {
  std::string folder = FolderInLarkHome("Config");
  return MadeFolder((folder.empty() ? ConfigurationFolder() : folder) + "/menus/applications-merged");
}

std::string RuntimeFolder() {
  std::string folder = FolderInLarkHome("Run");
  if (!folder.empty()) return PrivateFolder(folder);
  folder = SystemRuntimeFolder();
  return PrivateFolder(folder.empty() ? UserTempFolder() + "/run" : folder + "/larkspire");
}

std::string FindRuntimeFolder() {
  try {
    return RuntimeFolder();
  } catch (const std::runtime_error&) {
    return "";
  }
}

std::string GetModuleFileName() {
  std::error_code ignored;  // an empty name then, as the caller expects of a program without a file
  return PathFromHost(fs::read_symlink("/proc/self/exe", ignored).string());
}

std::string GetProgramFolder() {
  std::string file = GetModuleFileName();
  return file.substr(0, file.rfind('\\'));
}

std::string GetCurrentDirectory() {
  std::error_code ignored;  // an empty name when the folder is gone
  return PathFromHost(fs::current_path(ignored).string());
}

bool SetCurrentDirectory(std::string_view path) { return chdir(HostPath(path).c_str()) == 0; }

std::string GetUserName() {
  const passwd* user = CurrentUser();
  if (user) return Utf8ToWindows(user->pw_name);
  const std::string name = Variable("USER");
  return name.empty() ? std::to_string(geteuid()) : Utf8ToWindows(name);
}

}  // namespace lark
