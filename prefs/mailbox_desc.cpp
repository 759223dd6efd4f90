#include "prefs/mailbox_desc.h"

#include "foundation/mac_date.h"

namespace lark {

std::vector<SelectionText> SplitSelection(const SelectionList& list) {
  std::vector<SelectionText> texts;
  for (const std::string_view text : list) {
    const size_t slash = text.find('/');
    if (slash != text.npos) texts.push_back({text.substr(0, slash), text.substr(slash + 1)});
  }
  return texts;
}

DirectorySpec MailboxDesc::InboxPath() const {
  return DirectorySpec::DirectorySpecChild(baseFolder, "Inbox", true);
}

DirectorySpec MailboxDesc::BckgWorkPath() const {
  return DirectorySpec::DirectorySpecChild(workParentFolder, "BckgWork", true);
}

void MailboxDesc::SelectFromList(const SelectionList& list) {
  if (list.empty() && checkWithAll) checkPending = true;
  for (const SelectionText& text : SplitSelection(list)) {
    if (text.kind == "public" && text.name == key) checkPending = true;
  }
}

void MailboxDesc::MarkChecked(bool) {
  lastCheckTime = GetMacEpochTime();
  checkPending = false;
}

}  // namespace lark
