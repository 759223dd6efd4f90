#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/directory_spec.h"

namespace lark {

// What the client's user picked to be checked or sent: texts of a kind, "/" and a name. The kind is an
// account's key or "public" for server folders; an empty list means everything.
using SelectionList = std::vector<std::string>;

struct SelectionText {
  std::string_view kind;
  std::string_view name;
};
// The list's texts taken apart; those without "/" are left out.
std::vector<SelectionText> SplitSelection(const SelectionList& list);

// A mailbox that the relay fills: its folders, whether a check is asked for, and when one is due. Times are
// Mac dates, 0 for none. Accounts are mailboxes themselves; plain ones are the server folders below an
// account.
class MailboxDesc {
 public:
  MailboxDesc() = default;
  virtual ~MailboxDesc() = default;
  MailboxDesc(const MailboxDesc&) = delete;
  MailboxDesc& operator=(const MailboxDesc&) = delete;

  // The folders exist after the call; win_error -1 when they can't be made.
  DirectorySpec InboxPath() const;
  DirectorySpec BckgWorkPath() const;

  int SubMailboxCount() const { return static_cast<int>(subMailboxes_.size()); }
  MailboxDesc* SubMailbox(int index) const { return subMailboxes_[static_cast<size_t>(index)].get(); }

  // Asks for a check when the list picks this mailbox. It never takes such a request back.
  virtual void SelectFromList(const SelectionList& list);
  virtual bool IsCheckPending() const { return checkPending; }
  // Notes that a check has just ended.
  virtual void MarkChecked(bool alsoFolders);

  DirectorySpec baseFolder;        // holds the inbox
  DirectorySpec workParentFolder;  // holds the folder for work files
  std::string folderName;          // to open on the server; "inbox" for an account's own
  std::string key;  // in selection lists: "0", a further account's number, a folder's identifier
  bool serverFolder = false;
  bool checkPending = false;
  bool checkWithAll = false;
  bool leaveOnServer = false;
  bool sizeLimitOn = false;
  int32_t sizeLimit = 10;  // bytes
  uint32_t lastCheckTime = 0;
  uint32_t nextCheckTime = 0;

  bool stillConfigured = false;  // while the account above reads its preferences again

 protected:
  std::vector<std::unique_ptr<MailboxDesc>> subMailboxes_;
};

}  // namespace lark
