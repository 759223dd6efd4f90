#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace lark {

// Mail users are known by their key: last name, "|" and first name of their main account. A folder of the
// data folder is a user's when it holds the relay's "Accounts" section.

enum class UserNameForm {
  kKey,      // "Lee|Ann"
  kDisplay,  // "Ann Lee"
};

// The name that a user folder's accounts give, empty when it has none stored. A damaged section throws
// (pref_store.h), and so does a name beyond the 254 characters of a text (pascal_length_error).
std::string GetAccountUserName(std::string_view userFolder, UserNameForm form);

// Keys of all users, in the order in which the disk lists their folders. Folders that can't be read are left
// out.
std::vector<std::string> ListUserNames();

// Name of the first folder whose user has exactly this key; empty when there is none.
std::string FindUserFolder(std::string_view key);

}  // namespace lark
