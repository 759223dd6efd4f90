#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "foundation/kernel_objects.h"

namespace lark {

// Where the product and its data lie. All programs ask here, so they always agree. Every call looks afresh;
// paths have no backslash at their end, unless the installation was recorded with one.

// The installation folder as the registry has it, perhaps empty. When it isn't recorded or isn't there, the
// user is told first.
std::string GetInstallPath();
// The same without a word to the user.
std::string RecordedInstallPath();

// The folder that holds a folder for each mail user. Its missing levels are made; where that fails, opening
// something inside will tell.
std::string GetDataPath();

// Makes each missing folder on the way to this one, and itself. Failures show when the folder is used.
void CreateMissingFolders(std::string_view path);

// Whether a name that came from outside names a folder right here, and nothing above or below.
bool IsPlainFolderName(std::string_view name);

// The folder name of a user. None when the block can't be read or holds no plain folder name.
std::optional<std::string> ReadUserName(SharedText& block);

}  // namespace lark
