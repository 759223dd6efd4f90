#pragma once

#include <string>
#include <string_view>

#include "foundation/zn_log_file.h"
#include "mailproto/backgrounder_command.h"
#include "net/cx_distributor.h"
#include "net/cx_inbound_coordinator.h"
#include "net/cx_state_handler.h"

namespace lark {

// Knows the current command of a mail session's link, POP3 or SMTP: gives it what the server says, and writes
// the dialogue to the program's log. Passwords and their digests are left out there, and so are the messages.
class Pop3InboundCoordinator : public CxInboundCoordinator {
 public:
  // Without a log file nothing is logged.
  Pop3InboundCoordinator(ZnLogFile* logFile, CxStateHandler& owner) : logFile_(logFile), owner_(owner) {}

  void SetDistributor(CxDistributor& distributor) { distributor_ = &distributor; }

  // Makes the command the current one and lets it send itself.
  void StartTransaction(BackgrounderCommand& command, LkInternetLink& link);
  // Nothing more comes to the current command; it may be deleted then.
  void EndTransaction(LkInternetLink& link);
  const BackgrounderCommand* Current() const { return current_; }

  IncomingBlock NextIncomingBlock() override;
  Verdict BlockDone(CsDataBlock& block, CxTransferHandler* handler, Direction direction) override;
  void FixedBlockDone(CsDataBlock& block, Direction direction) override;
  void NotifyState(StreamState state, const ZNString* text) override;

 private:
  void LogSent(std::string_view line);
  void LogReceived(std::string_view bytes);

  ZnLogFile* logFile_;
  CxStateHandler& owner_;
  CxDistributor* distributor_ = nullptr;
  BackgrounderCommand* current_ = nullptr;
  bool isRetrieving_ = false;  // what comes is a message, not dialogue
  std::string secret_;         // of the last line sent, in case the server repeats it
  std::string unlogged_;       // the start of a line that may hold it
};

}  // namespace lark
