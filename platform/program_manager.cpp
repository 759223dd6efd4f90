#include "platform/program_manager.h"

#include <algorithm>
#include <mutex>
#include <utility>
#include <vector>

#include "platform/menu_groups.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

using Fields = std::vector<std::string_view>;

ProgramManagerHandler& Handler() {
  static ProgramManagerHandler handler;
  return handler;
}

// What a process has chosen for its next commands.
struct Choice {
  std::string group;
  std::optional<int> place;  // of the item that is being replaced
};

// This process's choice, which all its threads share.
struct Conversation {
  std::mutex mutex;
  Choice choice;
};

Conversation& CurrentConversation() {
  static Conversation conversation;
  return conversation;
}

bool IsInQuotes(std::string_view text) {
  return text.size() >= 2 && text.front() == '"' && text.find('"', 1) == text.size() - 1;
}

std::string_view WithoutQuotes(std::string_view field) {
  return IsInQuotes(field) ? field.substr(1, field.size() - 2) : field;
}

// Where a field or a word ends: before the next separator outside of quotes. A quote that doesn't close is an
// inch sign.
size_t EndOf(std::string_view text, char separator) {
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == separator) return i;
    const size_t closing = text[i] == '"' ? text.find('"', i + 1) : text.npos;
    if (closing != text.npos) i = closing;
  }
  return text.size();
}

// The pieces between separators; one more than there are separators.
Fields Split(std::string_view text, char separator) {
  Fields fields;
  for (;;) {
    const size_t end = EndOf(text, separator);
    fields.push_back(text.substr(0, end));
    if (end == text.size()) return fields;
    text.remove_prefix(end + 1);
  }
}

// The program's name may have blanks without being in quotes of its own: then it is the first one that
// exists. 0 when there is none.
size_t LengthOfExistingProgram(std::string_view commandLine) {
  for (size_t end = 0; end < commandLine.size();) {
    end = std::min(commandLine.find(' ', end + 1), commandLine.size());
    if (!FindProgram(commandLine.substr(0, end)).empty()) return end;
  }
  return 0;
}

// A program that isn't there yet is taken as it is named.
std::string ProgramFile(std::string_view name) {
  const std::string found = FindProgram(name);
  return found.empty() ? HostPath(name) : found;
}

// Quotes hold words together wherever they stand, as in /file:"a b".
std::vector<std::string> ProgramAndArguments(std::string_view field) {
  const std::string_view commandLine = WithoutQuotes(field);
  size_t length = commandLine.starts_with('"') ? 0 : LengthOfExistingProgram(commandLine);
  if (length == 0) length = IsInQuotes(field) ? commandLine.size() : EndOf(commandLine, ' ');

  std::vector<std::string> words{ProgramFile(WithoutQuotes(commandLine.substr(0, length)))};
  for (const std::string_view word : Split(commandLine.substr(length), ' ')) {
    if (word.empty()) continue;
    std::erase(words.emplace_back(WindowsToUtf8(word)), '"');
  }
  return words;
}

void ShowGroup(MenuGroups& groups, Choice& choice, const Fields& fields) {
  const std::string_view name = WithoutQuotes(fields[0]);
  if (groups.Find(name)) choice = {std::string(name), std::nullopt};
}

void CreateGroup(MenuGroups& groups, Choice& choice, const Fields& fields) {
  const std::string_view name = WithoutQuotes(fields[0]);
  if (!name.empty() && groups.Create(name)) ShowGroup(groups, choice, fields);
}

void DeleteGroup(MenuGroups& groups, Choice&, const Fields& fields) {
  if (const std::optional<int> group = groups.Find(WithoutQuotes(fields[0]))) groups.Delete(*group);
}

void AddItem(MenuGroups& groups, Choice& choice, const Fields& fields) {
  enum { kCommandLine, kName, kIcon, kIconNumber, kColumn, kRow, kWorkingFolder, kCount };
  const std::optional<int> group = groups.Find(choice.group);
  if (!group || fields.size() != kCount || WithoutQuotes(fields[kName]).empty()) return;
  const MenuGroups::Item item{.name = std::string(WithoutQuotes(fields[kName])),
                              .command = ProgramAndArguments(fields[kCommandLine]),
                              .workingFolder = std::string(WithoutQuotes(fields[kWorkingFolder])),
                              .icon = std::string(WithoutQuotes(fields[kIcon]))};
  groups.AddItem(*group, item, std::exchange(choice.place, std::nullopt));
}

// Answers the place that the item had.
std::optional<int> TakeItemOut(MenuGroups& groups, const Choice& choice, const Fields& fields) {
  const std::optional<int> group = groups.Find(choice.group);
  if (!group) return std::nullopt;
  const std::optional<int> item = groups.FindItem(*group, WithoutQuotes(fields[0]));
  if (item) groups.DeleteItem(*group, *item);
  return item;
}

void DeleteItem(MenuGroups& groups, Choice& choice, const Fields& fields) {
  TakeItemOut(groups, choice, fields);
}

void ReplaceItem(MenuGroups& groups, Choice& choice, const Fields& fields) {
  choice.place = TakeItemOut(groups, choice, fields);
}

struct Command {
  std::string_view name;
  size_t mostFields;
  void (*run)(MenuGroups& groups, Choice& choice, const Fields& fields);
};

constexpr Command kCommands[] = {
    {"CreateGroup", 2, CreateGroup}, {"ShowGroup", 2, ShowGroup},     {"DeleteGroup", 1, DeleteGroup},
    {"AddItem", 7, AddItem},         {"ReplaceItem", 1, ReplaceItem}, {"DeleteItem", 1, DeleteItem},
};

// All that isn't understood is ignored.
void Run(MenuGroups& groups, Choice& choice, std::string_view text) {
  const size_t bracket = text.find('(');
  if (!text.starts_with('[') || !text.ends_with(")]") || bracket == text.npos) return;
  const std::string_view name = text.substr(1, bracket - 1);
  const Fields fields = Split(text.substr(bracket + 1, text.size() - bracket - 3), ',');
  for (const Command& command : kCommands) {
    if (command.name == name && fields.size() <= command.mostFields) command.run(groups, choice, fields);
  }
}

}  // namespace

bool ExecuteProgmanCommand(std::string_view command) {
  if (Handler()) return Handler()(command);
  Conversation& conversation = CurrentConversation();
  const std::lock_guard lock(conversation.mutex);
  MenuGroups groups;
  if (!groups.AreThere()) return false;
  Run(groups, conversation.choice, command);
  return true;
}

std::optional<std::string> RequestProgmanGroups() {
  const MenuGroups groups;
  if (!groups.AreThere()) return std::nullopt;
  std::string text;
  for (const std::string& name : groups.Names()) text += name + "\n";
  return text;
}

ProgramManagerHandler SetProgramManagerHandler(ProgramManagerHandler handler) {
  return std::exchange(Handler(), std::move(handler));
}

}  // namespace lark
