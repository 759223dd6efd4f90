#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/file_spec.h"
#include "foundation/zn_file.h"
#include "mailproto/backgnd_status_handler.h"
#include "mailproto/identifier_files.h"
#include "mailproto/incoming_mail.h"
#include "mailproto/lk_backgnd_data.h"
#include "mailproto/pop3_commands.h"

namespace lark {

// A message on the server, as a session gets it from its lists.
struct Pop3MailListEntry {
  int32_t number = 0;        // for this session
  int32_t size = 0;          // bytes; 0 for a message that was asked for
  bool isRequested = false;  // asked for by the user: fetched whole, whatever its size
  ZNString id;               // the server's identifier; empty when none was asked for
  bool isFirstLate = false;  // the first of those that "LATER.DAT" puts last
};

// The step of a POP3 session that finds out which messages to fetch and which to delete. It runs UIDL and
// LIST, and compares what the server has with what is known here.
//
// The account's work folder holds its files: "UIDLIST.DAT" (the server's identifiers; before that
// "UIDPREV.DAT"), "TEMPLIST.DAT" (the same from a session that fetches requests only), "POPLIST.DAT" (sizes),
// the requests "DOWNLOAD.DAT" and "TODELETE.DAT", "LATER.DAT" (messages at which a connection broke, or for
// which the disk had no room) and "DEADMAIL.DAT" (messages that are here as text alone, but stay on the
// server).
//
// What is to go from the server is never offered for download. An account that tracks identifiers is offered
// no message that its inbox lists; any other gets the whole of those that are there in part. It also does
// without identifiers, when the server has none: then it is offered all that is there.
//
// Messages that the user asked for come first. Those of "LATER.DAT" come last, so that they don't keep back
// the others.
class Pop3MailListHandler : public Pop3Command {
 public:
  // All arguments must outlive the handler.
  Pop3MailListHandler(LkInternetLink& link, const LkBackgndData& account, IncomingMail& inbox,
                      BackgndStatusHandler& status);
  // Deletes a listing that broke off.
  ~Pop3MailListHandler() override;

  // Before the step: the server's identifiers go into a file of their own. After it: only what the user asked
  // for is offered.
  void SetIdentifierOnly(bool on) { identifierOnly_ = on; }

  // Before the step: compares with this index in the place of the account's inbox, and reports nothing.
  void SetFolderFile(const FileSpec& index) { folderFile_ = index; }

  // Starts the step; it may run again, each time afresh.
  void Send(LkInternetLink& link) override;

  // The walks over the results of the step. Entries are valid until the next call.
  const Pop3MailListEntry* FirstDownload();
  // Also notes that the message before was dealt with: it is here, or the server has refused it.
  const Pop3MailListEntry* NextDownload();
  // How many messages there are to fetch, for a display.
  size_t DownloadCount() const { return downloads_.size(); }

  const Pop3MailListEntry* FirstDeletion();
  const Pop3MailListEntry* NextDeletion();

  // What becomes of a message, by its identifier; an empty one is none.
  void NoteDeletion(const ZNString& id);  // it is safe here, and is to go from the server
  void NoteRefusedDeletion(const ZNString& id);
  void NoteBrokenDownload(const ZNString& id);
  void NoteDeadMail(const ZNString& id);  // it stays on the server, but no index lists it

  // To be called before the server forgets anything. False when the disk has refused the inbox: then what was
  // noted for deletion is fetched again.
  bool FlushInbox();

  // To be called when the session is over: after an answer to QUIT the deletions are done, but for those that
  // the server has refused or that the session didn't get to; else they are still to come.
  void EndSession(bool isQuitAnswered);

  // These belong to the part of the step that is running.
  Pop3StringResponse& Response() override { return subCommand_->Response(); }
  Verdict EvaluateReply(CsDataBlock& block) override { return subCommand_->EvaluateReply(block); }
  bool IsDone() const override { return subCommand_->IsDone(); }

 protected:
  bool Succeeded() override;
  bool AdvancePhase() override;

 private:
  enum class Phase { kIdentifiers, kSizes };

  std::string WorkPath(std::string_view name) const { return std::string(account_.workFolder).append(name); }
  void Submit(std::unique_ptr<Pop3SendCommand> command, Phase phase);
  void RequestIdentifiers();
  void RequestSizes();

  // These answer false when a file can't be used.
  bool ProcessListings();
  bool ReadSizes(std::vector<Pop3MailListEntry>& entries);
  bool ReadIdentifiers();
  bool ReadDeletions();
  bool FindNewMessages(const std::vector<Pop3MailListEntry>& sizes);
  std::optional<std::unordered_set<std::string>> KnownIds() const;

  void AddRequests();
  void AddNewMessages();
  void PutBrokenLast();
  const Pop3MailListEntry* TakeDownload();

  // Files that mark messages. The latest stand last.
  std::vector<LkDownloadItem> ReadMarks(std::string_view file) const;
  void Mark(std::string_view file, const ZNString& id) const;

  LkInternetLink& link_;
  const LkBackgndData& account_;
  IncomingMail& inbox_;
  BackgndStatusHandler& status_;

  bool identifierOnly_ = false;
  std::optional<FileSpec> folderFile_;
  LkPopMsgIDStore serverIds_;
  ZnFile listFile_;
  Phase phase_ = Phase::kIdentifiers;
  std::unique_ptr<Pop3SendCommand> subCommand_;

  bool hasIdentifiers_ = false;                       // the server gave them
  std::unordered_map<std::string, int32_t> numbers_;  // message numbers by identifier

  LkToDeleteStore toDelete_;
  bool hasReadDeletions_ = false;
  std::vector<Pop3MailListEntry> deletions_;
  size_t nextDeletion_ = 0;
  std::vector<ZNString> refusedDeletions_;

  LkToDownLoadStore requested_;
  std::unordered_map<int32_t, LkDownloadItem*> requests_;  // by message number
  std::vector<Pop3MailListEntry> newMessages_;
  std::vector<Pop3MailListEntry> downloads_;
  size_t nextDownload_ = 0;
};

}  // namespace lark
