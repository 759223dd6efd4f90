#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace lark {

// The program manager: keeps groups of programs in the user's application menu for installers, who command it
// by texts:
//
//   [CreateGroup(name,file)]   makes the group if it isn't there, and chooses it; the file means nothing here
//   [ShowGroup(name,how)]      chooses the group
//   [DeleteGroup(name)]        with its items
//   [AddItem(command line,name,icon,icon number,,,working folder)]
//   [DeleteItem(name)]
//   [ReplaceItem(name)]        deletes the item; the next one that is added takes its place
//   [ReloadGroup(name)] and [ExitProgman(save)] change nothing: the menu is always up to date
//
// Items belong to the group that the calling process has chosen last; without one, nothing happens. A field
// in double quotes may hold commas.

// False when there is no program manager to talk to. What it makes of the command isn't told.
bool ExecuteProgmanCommand(std::string_view command);

// The names of all groups, one a line; none when there is no program manager.
std::optional<std::string> RequestProgmanGroups();

// Hears the commands in the program manager's place; its answer is that of ExecuteProgmanCommand.
using ProgramManagerHandler = std::function<bool(std::string_view command)>;

// Returns the handler that was there. Empty: the program manager itself answers.
ProgramManagerHandler SetProgramManagerHandler(ProgramManagerHandler handler);

}  // namespace lark
