#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lark {

// Forms lie in one folder that all users of the computer share, and in one folder of each mail user. Users
// are known by their key ("Lee|Ann"). Folders of forms end in a backslash; they need not exist yet.

// Who may use a form.
enum class FormAccess { kShared, kPersonal };

// The keys of the mail users, one after the other. They are read once; while there are none, FirstUser looks
// again.
class DataPathIni {
 public:
  // False when there are no users.
  bool LoadUsers();

  // Each key is answered once: FirstUser doesn't go back to the start.
  std::optional<std::string> FirstUser();
  std::optional<std::string> NextUser();

  // Without a backslash at the end. None when no folder belongs to the key.
  static std::optional<std::string> GetUserDataFolder(std::string_view key);

 private:
  std::vector<std::string> users_;
  size_t next_ = 0;
};

std::string WithBackslash(std::string_view folder);

// The keys of all mail users, ordered by last name.
std::vector<std::string> ListOwners();

// Empty when the user has no data folder.
std::string GetUserFormsFolder(std::string_view key);

// Whose folder the form lies in: the user's place in ListOwners. None for all other forms.
std::optional<int> FindOwner(std::string_view formPath);

// The folder of the shared forms: that of the desktop product, or one of our own in the data folder while no
// installation is recorded. When the recorded one is gone, the user is told, and the answer is empty.
std::string GetInstallFolder();

// "Ann Lee" for "Lee|Ann".
std::string FormatUserName(std::string_view key);

// The path of a new form file for this title: a number tells it from forms that are there. Characters that
// would lead elsewhere or that some disks refuse are replaced. The file `replaced`, which is about to go, is
// free. Empty when too many names are taken.
std::string MakeUniqueFileName(std::string_view folder, std::string_view title, std::string_view replaced);

}  // namespace lark
