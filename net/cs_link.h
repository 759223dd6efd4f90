#pragma once

#include <chrono>
#include <memory>

#include "net/cs_connection.h"
#include "net/cs_connection_entry.h"
#include "net/cs_notifier.h"
#include "net/cs_win_platform_data.h"

namespace lark {

// Puts the parts of a connection together.
class CsConnectionFactory {
 public:
  // Lets the chooser fill the entry. Null when it has nothing to connect to, or something else than TCP/IP.
  static std::unique_ptr<CsConnection> CreateConnection(CsConnectionEntry& entry, CsNotifier& link,
                                                        const CsWinPlatformData& platformData,
                                                        CsConnectionChooser& chooser);
  // Without a stream and a link: the caller has them.
  static std::unique_ptr<CsConnection> CreateAcceptedConnection();
};

// What a session holds to talk to a server. It owns the connection, and takes the reports about blocks to its
// client and those about states to its observer.
//
// Everything but the name look-up, which serves messages, and the hang-up of a dialled line is asynchronous:
// an operation returns at once, its outcome comes as a state or a block report while the thread's messages
// are served. No report comes after the link is deleted. Don't delete a link from within one of its reports.
class CsLink : public CsNotifier {
 public:
  // Lets the chooser fill the entry and makes a connection for it. Entry and settings must outlive the link.
  CsLink(CsConnectionEntry& entry, const CsWinPlatformData& platformData, CsConnectionChooser& chooser,
         CxStateHandler& observer);
  // Around a connection that is there already.
  CsLink(std::unique_ptr<CsConnection> connection, CsConnectionEntry& entry,
         const CsWinPlatformData& platformData, CsNotifier* client, CxStateHandler& observer);

  // False when the chooser had no TCP/IP connection to offer. Such a link can do nothing: Open, Connect and
  // Disconnect answer false, Close answers true without a report.
  bool IsOk() const { return connection_ != nullptr; }

  // Not owned. Set it before anything is opened.
  void SetClient(CsNotifier* client) { client_ = client; }

  // Dials first when mode and settings say so, then reports Open. False when that failed at once; the error
  // was then reported within the call.
  bool Open(OpenMode mode);
  // Connects to the entry's server and reports Connected. False as for Open.
  bool Connect();
  // Ends the connection and reports Disconnected within the call.
  bool Disconnect();
  // Ends everything, hangs up when the settings say so, and always reports Closed, later.
  bool Close();

  // Starts to send the block. When it is a file that can't be read or is empty, nothing is sent and no report
  // comes: the block's status tells at once. A reply that was still awaited for an earlier block is no longer
  // received into that block's buffer.
  //
  // The stream has this patience until the next block is sent.
  virtual void SendBlock(CsDataBlock& block,
                         std::chrono::milliseconds patience = CsConnectionStream::kPatience);
  // Does within the call what SendBlock leaves to the message loop, at least for the block's first piece, so
  // that no other message is served before. The report comes within the call, too.
  void SendNow();
  // Ends the transfer of the block without a report, if there is one. Call it before deleting a command or a
  // reply block that may still be moving, unless another block was sent since.
  void ForgetBlock(const CsDataBlock& block);

  // When the connection has ended: reports within the call what the server had said before, if nobody has
  // received that yet. During an upload a server may do so to refuse it.
  void ReceiveRest();

  // An entry whose data hold this machine's name; null when it has none.
  std::unique_ptr<CsConnectionEntry> LocalHostEntry();

  // For a link whose stream listens, while it reports Connected: the link of the new connection. Null when
  // there is none to take.
  std::unique_ptr<CsLink> AcceptLink(CxStateHandler& observer, CsNotifier* client);

  CsDataBlock* NextIncomingBlock() override;
  void FixedBlockDone(CsDataBlock& block, Direction direction) override;
  Verdict BlockDone(CsDataBlock& block, Direction direction) override;
  bool BlockProgress(CsDataBlock& block) override;
  void NotifyState(StreamState state, const ZNString& text) override;

 private:
  std::unique_ptr<CsConnection> connection_;
  CsConnectionEntry& entry_;
  const CsWinPlatformData& platformData_;
  CsNotifier* client_ = nullptr;
  CxStateHandler& observer_;
};

}  // namespace lark
