#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

#include "foundation/zn_log_file.h"
#include "foundation/zn_string.h"
#include "mailproto/backgnd_status_handler.h"
#include "net/cs_connection_entry.h"
#include "net/cs_data_block.h"
#include "net/cs_link.h"
#include "net/cs_notifier.h"
#include "net/cx_distributor.h"

namespace lark {

class LkInternetLink;

// One step of a mail protocol. The command is itself the block that is sent, and hears what becomes of it and
// of the reply. A session hands it to its link, waits until it is done, reads the result, and deletes it once
// the next command has taken its place.
class BackgrounderCommand : public CxTransaction, public CxTransferHandler {
 public:
  explicit BackgrounderCommand(BackgndStatusHandler* status = nullptr) : status_(status) {}

  // Sends a line or a file, or opens or closes the link, whichever the command stands for. A command that
  // can't be sent is done at once, and has failed.
  virtual void Send(LkInternetLink& link) = 0;

  // The block that receives the reply.
  virtual CsDataBlock& Response() = 0;

  virtual bool IsDone() const { return done_; }
  void SetDone() { done_ = true; }

  // Why the command failed.
  const ZNString& ErrorText() const { return errorText_; }

  // Keeps the program's windows alive during a transfer. True once the block has failed.
  bool Progress(CsDataBlock& block, const CxProgress& progress) override;
  bool ReportProgress(CsDataBlock&, const CxProgress&) override { return false; }

 protected:
  // Sends the text and a line end. False, and nothing is sent, when a CR, LF or zero byte in the text would
  // make another command of its rest.
  bool SendLine(LkInternetLink& link, std::string_view text);

  // Keeps as much as a person may want to read, on one line.
  void SetErrorText(std::string_view text);

  void SetStatusHandler(BackgndStatusHandler* status) { status_ = status; }
  BackgndStatusHandler* Status() const { return status_; }

 private:
  BackgndStatusHandler* status_;
  bool done_ = false;
  ZNString errorText_;
  std::string line_;
};

// Knows the current command of a mail session's link, POP3 or SMTP: gives it what the server says, and writes
// the dialogue to the program's log. Passwords and their digests are left out there, and so are the messages.
class Pop3InboundCoordinator : public CxInboundCoordinator {
 public:
  // Without a log file nothing is logged.
  explicit Pop3InboundCoordinator(ZnLogFile* logFile) : logFile_(logFile) {}

  void SetDistributor(CxDistributor& distributor) { distributor_ = &distributor; }

  // Makes the command the current one and lets it send itself.
  void StartTransaction(BackgrounderCommand& command, LkInternetLink& link);
  // Nothing more comes to the current command; it may be deleted then.
  void EndTransaction(LkInternetLink& link);
  const BackgrounderCommand* Current() const { return current_; }

  CsDataBlock* NextIncomingBlock() override;
  Verdict BlockDone(CsDataBlock& block, Direction direction) override;
  void FixedBlockDone(CsDataBlock& block, Direction direction) override;

 private:
  void LogSent(std::string_view line);
  void LogReceived(std::string_view bytes);

  ZnLogFile* logFile_;
  CxDistributor* distributor_ = nullptr;
  BackgrounderCommand* current_ = nullptr;
  bool isRetrieving_ = false;  // what comes is a message, not dialogue
  std::string secret_;         // of the last line sent, in case the server repeats it
  std::string unlogged_;       // the start of a line that may hold it
};

// The link of a mail session. It connects as soon as it is open, and carries one command at a time:
//
//   LkInternetLink link(entry, platformData, chooser, session, &log);
//   link.Submit(command);   // wait until command.IsDone()
//   link.Submit(next);      // now `command` may be deleted
class LkInternetLink : public CsLink {
 public:
  // The log may be null.
  LkInternetLink(CsConnectionEntry& entry, const CsWinPlatformData& platformData,
                 CsConnectionChooser& chooser, CxStateHandler& owner, ZnLogFile* logFile);

  // Dials before, when the settings ask for it. As with CsLink::Open, errors come as states.
  bool OpenConnection() { return Open(OpenMode::kDialFirst); }

  // Puts the command in the place of the one before. It must live until the next one is submitted or Forget
  // was called for it.
  void Submit(BackgrounderCommand& command) { coordinator_.StartTransaction(command, *this); }
  void Forget(const BackgrounderCommand& command) {
    if (coordinator_.Current() == &command) coordinator_.EndTransaction(*this);
  }

  void NotifyState(StreamState state, const ZNString& text) override;

 private:
  Pop3InboundCoordinator coordinator_;
  CxDistributor distributor_;
};

// Leads a mail session to the server of its account.
class MailConnectionChooser : public CsConnectionChooser {
 public:
  MailConnectionChooser(ZNString host, uint16_t port) : host_(std::move(host)), port_(port) {}

  bool FillEntry(CsConnectionEntry& entry) override;

 private:
  ZNString host_;
  uint16_t port_;
};

}  // namespace lark
