#pragma once

#include "foundation/zn_log_file.h"
#include "mailproto/pop3_inbound_coordinator.h"
#include "net/cs_link.h"
#include "net/cx_distributor.h"

namespace lark {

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

  void NotifyState(StreamState state, const ZNString* text) override;

 private:
  Pop3InboundCoordinator coordinator_;
  CxDistributor distributor_;
};

}  // namespace lark
