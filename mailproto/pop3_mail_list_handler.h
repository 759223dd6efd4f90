#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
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
};

// The step of a POP3 session that finds out which messages to fetch and which to delete. It runs UIDL and
// LIST as the account needs them, and compares what the server has with the inbox.
//
// The account's work folder holds its files: "UIDLIST.DAT" (the server's identifiers; before that
// "UIDPREV.DAT"), "TEMPLIST.DAT" (the same from a session that fetches requests only), "POPLIST.DAT" (sizes),
// and the requests "DOWNLOAD.DAT" and "TODELETE.DAT".
//
// An account that tracks identifiers is offered the messages that its inbox doesn't know. Any other is
// offered all that are on the server. Messages that the user asked for come first.
class Pop3MailListHandler : public Pop3Command {
 public:
  // All arguments must outlive the handler.
  Pop3MailListHandler(LkInternetLink& link, const LkBackgndData& account, IncomingMail& inbox,
                      BackgndStatusHandler& status);

  // Before the step: the server's identifiers go into a file of their own. After it: only what the user asked
  // for is offered.
  void SetIdentifierOnly(bool on) { identifierOnly_ = on; }
  // Before the step: compares with this index in the place of the account's inbox, and reports nothing.
  void SetFolderFile(const FileSpec& index) { folderFile_ = index; }

  // Starts the step; it may run again, each time afresh.
  void Send(LkInternetLink& link) override;

  // The walks over the results of the step. Entries are valid until the next call.
  const Pop3MailListEntry* FirstDownload();
  // Also notes that the message before is here.
  const Pop3MailListEntry* NextDownload();
  // How many messages there are to fetch, for a display.
  size_t DownloadCount() const { return downloadCount_; }

  bool HasDeletions() const { return toDelete_.HasData(); }
  const Pop3MailListEntry* FirstDeletion();
  const Pop3MailListEntry* NextDeletion();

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

  void ProcessListings();
  // False when the file ends before the listing does; its entries so far are there.
  bool ReadSizes(std::vector<Pop3MailListEntry>& entries);
  // What the server has and the inbox doesn't.
  std::vector<Pop3MailListEntry> FindNewMessages();

  void UseIdentifierFile(std::string_view name);
  std::optional<int32_t> FindMessageNumber(const ZNString& id);

  // Null without an item, or when the server has no such message.
  const Pop3MailListEntry* TakeRequest(LkDownloadItem* item);
  // The first from this item on that the server has. The others count as handled.
  const Pop3MailListEntry* ScanRequests(LkDownloadItem* item);
  void EndRequests();
  const Pop3MailListEntry* NextNewMessage();
  const Pop3MailListEntry* ScanDeletions(LkDownloadItem* item);

  LkInternetLink& link_;
  const LkBackgndData& account_;
  IncomingMail& inbox_;
  BackgndStatusHandler& status_;

  Phase phase_ = Phase::kIdentifiers;
  std::unique_ptr<Pop3SendCommand> subCommand_;
  bool identifierOnly_ = false;
  std::optional<FileSpec> folderFile_;

  LkPopMsgIDStore serverIds_;
  // Message numbers by identifier, from the file of `serverIds_`; made at the first look-up.
  std::optional<std::unordered_map<std::string, int32_t>> numbers_;
  ZnFile listFile_;
  LkToDownLoadStore requested_;
  LkToDownLoadStore toDelete_;

  std::vector<Pop3MailListEntry> downloadList_;
  size_t nextDownload_ = 0;
  size_t downloadCount_ = 0;
  bool isServingRequests_ = false;
  LkDownloadItem* requestItem_ = nullptr;
  Pop3MailListEntry requestEntry_;
};

}  // namespace lark
