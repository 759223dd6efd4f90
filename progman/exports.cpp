/*
 * Turns C calls into the text commands of the program manager, such as "[ShowGroup(name,3)]". The
 * exports replace null texts by empty ones and hand their fields to Send, which checks them, joins
 * them and sends the command only when the whole of it is acceptable. Only pmGetGroups goes
 * another way and asks for a text.
 */
#include <cstring>
#include <initializer_list>
#include <string>

#include "platform/program_manager.h"
#include "progman/larkgroups.h"

namespace lark {
namespace {

// A string_view must not be made from a null pointer.
std::string_view TextOrEmpty(const char* text) { return text ? text : ""; }

// Whether a text would end the command that it stands in, and so begin another one.
bool EndsCommand(std::string_view text) {
  // Tries each ")" in turn, since an early one may be harmless: "Tools (x86)" passes, "x)  ]"
  // doesn't, as spaces before the "]" don't count.
  for (size_t end = text.find(')'); end != text.npos; end = text.find(')', end + 1)) {
    const size_t next = text.find_first_not_of(' ', end + 1);
    if (next != text.npos && text[next] == ']') return true;
  }
  return false;
}

bool CanBeSent(std::string_view text) {
  for (const char c : text) {
    if (c < ' ' || c == 0x7F) return false;
  }
  return !EndsCommand(text);
}

// Sends "[name(field,field)]". The first `required` fields must have a text.
int Send(std::string_view name, std::initializer_list<std::string_view> fields, size_t required = 1) {
  constexpr size_t kMostCharacters = 255;
  std::string command = "[" + std::string(name);
  // Opens the list before the first field and separates the later ones. A command without fields
  // would lack its "(".
  char before = '(';
  for (const std::string_view field : fields) {
    if (!CanBeSent(field) || (field.empty() && required > 0)) return 0;
    if (required > 0) --required;
    command += before + std::string(field);
    before = ',';
  }
  command += ")]";
  return command.size() <= kMostCharacters && ExecuteProgmanCommand(command);
}

}  // namespace
}  // namespace lark

using lark::Send;
using lark::TextOrEmpty;

int pmCreateGroup(const char* name, const char* file) {
  if (TextOrEmpty(file).empty()) return Send("CreateGroup", {TextOrEmpty(name)});
  return Send("CreateGroup", {TextOrEmpty(name), file});
}

int pmShowGroup(const char* name, uint32_t showCommand) {
  // The number's temporary string lives until Send has returned, so the view of it stays good.
  return Send("ShowGroup", {TextOrEmpty(name), std::to_string(showCommand)});
}

int pmDeleteGroup(const char* name) { return Send("DeleteGroup", {TextOrEmpty(name)}); }

int pmReload(const char* name) { return Send("ReloadGroup", {TextOrEmpty(name)}); }

int pmAddItem(const char* commandLine, const char* name, const char* icon, uint32_t iconNumber,
              const char* workingFolder) {
  // Without an icon its number means nothing and is left empty. The field itself stays, because
  // fields count by position: the working folder is the seventh, as in
  // "[AddItem(cmd,name,,,,,dir)]".
  const std::string number = TextOrEmpty(icon).empty() ? "" : std::to_string(iconNumber);
  return Send("AddItem",
              {TextOrEmpty(commandLine), TextOrEmpty(name), TextOrEmpty(icon), number, "", "",
               TextOrEmpty(workingFolder)},
              2);
}

int pmDeleteItem(const char* name) { return Send("DeleteItem", {TextOrEmpty(name)}); }

int pmReplaceItem(const char* name) { return Send("ReplaceItem", {TextOrEmpty(name)}); }

int pmExit(int saveGroups) { return Send("ExitProgman", {saveGroups ? "1" : "0"}); }

char* pmGetGroups() {
  const std::optional<std::string> groups = lark::RequestProgmanGroups();
  // The copy comes from malloc, which is what lets a C caller release it with free().
  return groups ? strdup(groups->c_str()) : nullptr;
}
