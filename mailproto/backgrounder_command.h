#pragma once

#include <string>
#include <string_view>

#include "foundation/zn_string.h"
#include "mailproto/backgnd_status_handler.h"
#include "net/cs_data_block.h"
#include "net/cx_transfer_handler.h"

namespace lark {

class LkInternetLink;

// One step of a mail protocol. The command is itself the block that is sent, and hears what becomes of it and
// of the reply. A session hands it to its link, waits until it is done, reads the result, and deletes it once
// the next command has taken its place.
class BackgrounderCommand : public CxTransaction, public CxTransferHandler {
 public:
  explicit BackgrounderCommand(BackgndStatusHandler* status = nullptr) : status_(status) {}

  // Sends the command, or does to the link what it stands for. What can't be sent is done at once, as failed.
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

  // Keeps as much as a person may want to read.
  void SetErrorText(std::string_view text);

  void SetStatusHandler(BackgndStatusHandler* status) { status_ = status; }
  BackgndStatusHandler* Status() const { return status_; }

 private:
  BackgndStatusHandler* status_;
  bool done_ = false;
  ZNString errorText_;
  std::string line_;
};

}  // namespace lark
