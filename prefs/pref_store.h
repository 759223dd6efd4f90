#pragma once

#include <string>
#include <string_view>

#include "foundation/p_string.h"
#include "prefs/tagged_value.h"

namespace lark {

// A user's preferences lie in three folders inside the user's folder, one file for each section, which holds
// one tagged value. The desktop client keeps its settings there too and may read or replace a file at any
// time, so files are always replaced whole. They hold account data: nobody else on the machine may read them.
//
// A damaged section throws data_corrupt and stays as it is; what the file system refuses throws win_error.

enum class PrefStore { kContacts = 0, kRelay = 1, kClient = 2 };

// The folder name of the user whose preferences the process works with. An empty one means that nobody is
// logged in.
void SetLoggedUserName(const PString& userFolder);
PString CopyLoggedUserName();

// A user folder that is no plain name throws win_error -1, here and below.
std::string PrefStoreFolder(PrefStore store);
std::string PrefStoreFolderForUser(PrefStore store, std::string_view userFolder);

// The logged-in user's section; without such a user assert_error is thrown. A section that was never stored
// is made as an empty file and reads as an empty value.
TaggedValue ReadPrefSection(PrefStore store, std::string_view section);
void WritePrefSection(PrefStore store, std::string_view section, const TaggedValue& value);

// Any user's section, without making anything.
TaggedValue ReadUserPrefSection(PrefStore store, std::string_view section, std::string_view userFolder);

}  // namespace lark
