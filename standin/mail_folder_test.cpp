/*
 * Sends two messages through PutIntoOutbox and reads them back with ReadMailFolder, which covers
 * the character conversion, the index and the address files in one pass.
 */
#include "standin/mail_folder.h"

#include <gtest/gtest.h>

#include "standin/client_user.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

TEST(MailFolder, KeepsAMessageAsItWasWritten) {
  const TemporaryHome home;
  const ClientUser ann("ann");
  ann.Save();
  const std::string outbox = ann.MailFolder("Outbox");
  // The é and ü lie outside ASCII, the text has LF line ends, and 70000 zero bytes are more than a
  // 16-bit length can count.
  const ClientMail mail = {.sender = {"Ann Lee", "ann@lark.example"},
                           .recipients = {{"Bob", "bob@lark.example"}, {"", "eve@lark.example"}},
                           .subject = "Café at noon",
                           .text = "See you there.\nAnn\n",
                           .attachments = {{"menü.txt", "soup\n"}, {"map.png", std::string(70000, '\0')}}};
  PutIntoOutbox(outbox, mail);
  // This one has neither text nor attachments, and must come back second, after the first record.
  PutIntoOutbox(outbox, {.sender = mail.sender, .recipients = mail.recipients, .subject = "2"});
  EXPECT_EQ(CountWaitingMail(outbox), 2u);

  const std::vector<ClientMail> stored = ReadMailFolder(outbox);
  ASSERT_EQ(stored.size(), 2u);
  EXPECT_EQ(stored[0].sender.name, "Ann Lee");
  ASSERT_EQ(stored[0].recipients.size(), 2u);
  EXPECT_EQ(stored[0].recipients[0].address, "bob@lark.example");
  EXPECT_EQ(stored[0].subject, mail.subject);
  EXPECT_EQ(stored[0].text, mail.text);
  ASSERT_EQ(stored[0].attachments.size(), 2u);
  EXPECT_EQ(stored[0].attachments[0].name, "menü.txt");
  EXPECT_EQ(stored[0].attachments[1].contents, mail.attachments[1].contents);
  EXPECT_EQ(stored[1].subject, "2");
}

}  // namespace
}  // namespace lark
