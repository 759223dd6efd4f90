/*
 * Sends one message through receiving and sending with real conversion in both directions. The
 * order matters: the download gets its file name first, is filed in the inbox, and the stored
 * result is then copied to the outbox as the source of the outgoing mail.
 */
#include <gtest/gtest.h>

#include "prefs/tagged_scalar.h"
#include "store/lk_folder_manipulator.h"
#include "store/mail_folders_test_support.h"

namespace lark {
namespace {

// The text is in the form in which it travels: a line that begins with a dot has that dot doubled,
// and a lone dot ends the message.
constexpr std::string_view kMail =
    "From: Ann Lee <ann@example.com>\r\n"
    "To: bob@example.com\r\n"
    "Subject: Caf=?iso-8859-1?Q?=E9?= at noon\r\n"
    "Date: Mon, 5 Mar 2007 10:00:00 +0000\r\n"
    "X-Priority: 1\r\n"
    "\r\n"
    "See you there.\r\n"
    "..with a dot\r\n"
    ".\r\n";

// With the real conversion engine: a received message is filed, and the same message goes out again.
TEST(MailRoad, AReceivedMessageCanBeSentOn) {
  MailFolders folders;
  SilentStatus status;
  LkFolderManipulator manipulator(status);
  folders.account.optionFlags = LkBackgndData::kLeaveOnServer;
  manipulator.SetAccount(folders.account);

  Pop3Message received;
  received.uid = "uid-1";
  ASSERT_TRUE(manipulator.MakeUniqueQimName(received));
  folders.home.Write(received.file.GetFullPath(), kMail);
  ASSERT_EQ(manipulator.DeliverDownloadedMessage(received), DeliveryResult::kDelivered);
  EXPECT_TRUE(received.urgentMailFiled) << "urgent";
  const auto records = folders.Records("InBox");
  ASSERT_EQ(records.size(), 1u);
  EXPECT_EQ(records[0].GetUid(), "uid-1");
  EXPECT_EQ(FormatUserName(records[0].GetCorrespondent(), true), "Ann Lee");

  TaggedValue address = TaggedValue::MakeRecord();
  address.GetField("addr"_tag) = StringToTaggedText("eve@example.com");
  TaggedValue recipient = TaggedValue::MakeRecord();
  recipient.GetField("recp"_tag) = address;
  TaggedValue recipients = TaggedValue::MakeList();
  recipients.AppendItem(recipient);
  folders.home.Write("OutBox\\1.ADR", recipients.Data());
  const std::string stored = "InBox\\" + std::string(records[0].GetFileName());
  // The outbox index stays empty, so the scan has to find the message by its .ADR and .EML files.
  folders.home.Write("OutBox\\1.EML", folders.home.Read(stored));

  SmtpMessage outgoing;
  ASSERT_EQ(manipulator.BeginOutboxScan(outgoing), OutgoingResult::kReady);
  EXPECT_EQ(outgoing.recipients, std::vector<ZNString>{"eve@example.com"});
  const std::string text = folders.home.Read(outgoing.file);
  EXPECT_NE(text.find("See you there."), text.npos) << text;
  // The doubled dot must be there again on the way out.
  EXPECT_NE(text.find("\r\n..with a dot"), text.npos) << text;
  // The outcome is handed back in the same object; the next fetch then files the message under
  // SentMail.
  outgoing.status = SendState::kSent;
  EXPECT_EQ(manipulator.FetchNextOutgoing(outgoing), OutgoingResult::kNothingLeft);
  EXPECT_EQ(folders.ListedMessages("SentMail").size(), 1u);
}

}  // namespace
}  // namespace lark
