#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "mailproto/incoming_mail.h"
#include "mailproto/lk_backgnd_data.h"
#include "mailproto/outgoing_mail.h"
#include "store/inbox_reconciliation.h"
#include "store/lk_backgrnd_outbox.h"
#include "store/message_convert.h"

namespace lark {

// The mail folders of the account whose turn it is, as mail sessions use them. There is one for the whole run
// of the program.
class LkFolderManipulator : public IncomingMail, public OutgoingMail {
 public:
  explicit LkFolderManipulator(BackgndStatusHandler& status, ConversionEngine engine = {});

  // The account's data must stay as they are while a session uses them. Without an account there is no mail.
  void SetAccount(const LkBackgndData& account);

  // To be called before each POP3 session. `purgeVanished` is for mailboxes that mirror a server folder, and
  // for nothing else: local messages that have gone from the server are deleted. False when the inbox can't
  // be used now, and stays as it is until the next time.
  bool ReconcileInboxUids(bool purgeVanished);

  bool MakeUniqueQimName(Pop3Message& message) override;
  DeliveryResult DeliverDownloadedMessage(Pop3Message& message) override;
  bool FlushInbox() override;
  std::optional<std::vector<ZNString>> CollectMessageUids(const FileSpec& indexFile) override;

  void FinishInterrupted() override { outbox_.FinishInterrupted(); }
  bool MessageFileExists() override { return outbox_.MessageFileExists(); }
  OutgoingResult BeginOutboxScan(SmtpMessage& message) override { return outbox_.Begin(message); }
  OutgoingResult FetchNextOutgoing(SmtpMessage& message) override { return outbox_.Next(message); }
  void ReleaseOutgoing(SmtpMessage& message) override { outbox_.Release(message); }
  void FinishOutgoing(SmtpMessage& message) override { outbox_.FlagRefusedMessage(message); }
  bool AppendBadAddress(const FileSpec& errorFile, std::string_view address, std::string_view reply) override;

 private:
  bool EnterInInbox(const DirectoryRecord& record, const ZNString& uid);
  std::vector<int64_t> CandidatePositions(const ZNString& uid) const;

  LkrMessageConvert convert_;
  LkBackgrndOutbox outbox_{convert_};
  const LkBackgndData* account_ = nullptr;
  PartialRecords partialRecords_;
  int64_t candidateCursor_ = 0;  // where the inbox index was last added to
  bool hasEarlierFiles_ = true;  // the work folder may hold remains of an earlier delivery
  bool isInboxDamaged_ = false;  // a record may not be on the disk, nor those entered before it
};

}  // namespace lark
