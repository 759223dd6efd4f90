#include <gtest/gtest.h>

#include "foundation/lk_timer.h"
#include "mailproto/pop3_handler.h"
#include "mailproto/session_test_support.h"
#include "mailproto/smtp_handler.h"
#include "testing/real_mail_servers.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

class RealServers : public testing::Test {
 protected:
  void SetUp() override {
    // The skip leaves SetUp at once and the test's body doesn't run, so servers_ may stay null.
    if (!RealMailServers::AreInstalled()) GTEST_SKIP() << "needs Dovecot and aiosmtpd";
    servers_ = std::make_unique<RealMailServers>();
    data_.popServer = "ann@127.0.0.1";
    data_.popPort = servers_->PopPort();
    data_.password = "secret";
    data_.smtpServer = "127.0.0.1";
    data_.smtpPort = servers_->SmtpPort();
    data_.senderAddress = "bob@x";
    data_.workFolder = home_.MakeFolder("work");
    data_.inboxFolder = home_.MakeFolder("inbox");
    data_.inboxIndex = "DFile";
  }

  bool Check() {
    Pop3Handler session(data_, inbox_, platformData_, status_, "", nullptr);
    // Lets a test call Abort while RunSession runs; it points to a local, so it is of no use
    // afterwards.
    session_ = &session;
    const bool isGood = session.RunSession(Pop3Mode::kCheck);
    outcome_ = session.Outcome();
    return isGood;
  }

  // The order counts: timer_ must come after home_, and inbox_ uses home_ while it is built.
  TemporaryHome home_;
  LkTimer timer_{TimerKind::kProgram};
  LkBackgndData data_;
  CsWinPlatformData platformData_;
  RecordingStatus status_;
  InboxStandIn inbox_{home_.MakeFolder("work")};
  std::unique_ptr<RealMailServers> servers_;
  Pop3Handler* session_ = nullptr;
  Pop3Outcome outcome_;
};

TEST_F(RealServers, CarryMailFromTheOutboxToTheInbox) {
  constexpr int kCount = 120;  // more than some servers take or give in one session
  OutboxStandIn outbox;
  for (int i = 0; i < kCount; i++) {
    SmtpMessage message;
    // The file is sent as it stands, with its dot doubled already. The SMTP server stores ".dot",
    // the POP3 server doubles the dot again, and the inbox gets "..dot".
    message.file = home_.Write(std::to_string(i) + ".QIM",
                               "Subject: " + std::to_string(i) + "\r\n\r\n..dot\r\n" + std::string(900, 'x'));
    message.recipients = {"ann@x"};
    outbox.messages.push_back(message);
  }
  SmtpHandler session(data_, outbox, platformData_, status_, nullptr);
  EXPECT_TRUE(session.Run()) << session.ErrorText();
  EXPECT_EQ(servers_->CountMail("ann"), static_cast<size_t>(kCount));

  EXPECT_TRUE(Check()) << outcome_.errorText;
  ASSERT_EQ(inbox_.texts.size(), static_cast<size_t>(kCount));
  EXPECT_NE(inbox_.texts[7].find("Subject: 7\r\n\r\n..dot\r\nxxx"), std::string::npos) << inbox_.texts[7];
  EXPECT_EQ(servers_->CountMail("ann"), 0u);
}

TEST_F(RealServers, LeaveMailThatIsToStay) {
  servers_->FillMailbox("ann", "Subject: x\n\nhello\n", 3);
  data_.optionFlags = LkBackgndData::kLeaveOnServer | LkBackgndData::kTrackIdentifiers;
  data_.sizeLimit = 1000;
  EXPECT_TRUE(Check()) << outcome_.errorText;
  EXPECT_EQ(inbox_.texts.size(), 3u);
  inbox_.known->assign(inbox_.uids.begin(), inbox_.uids.end());
  EXPECT_TRUE(Check()) << outcome_.errorText;
  EXPECT_EQ(inbox_.texts.size(), 3u) << "nothing comes twice";
  EXPECT_EQ(servers_->CountMail("ann"), 3u);
}

TEST_F(RealServers, GiveEachMailOnceThoughSessionsAreCutShort) {
  constexpr size_t kCount = 5;
  servers_->FillMailbox("ann", "Subject: x\n\nhello\n", kCount);
  // Stops each session in its first delivery, before QUIT, so the server deletes nothing. The next
  // must still go on to the following mail; the sixth finds none to deliver and runs to its end.
  inbox_.whileDelivering = [this] { session_->Abort(); };
  for (size_t i = 1; i <= kCount; i++) {
    EXPECT_FALSE(Check());
    EXPECT_EQ(inbox_.texts.size(), i);
  }
  EXPECT_EQ(servers_->CountMail("ann"), kCount) << "no session came to its end";
  EXPECT_TRUE(Check()) << outcome_.errorText;
  EXPECT_EQ(inbox_.texts.size(), kCount);
  EXPECT_EQ(servers_->CountMail("ann"), 0u);
}

TEST_F(RealServers, RefuseAWrongPassword) {
  for (bool useApop : {false, true}) {
    data_.useApop = useApop;
    data_.password = "wrong";
    EXPECT_FALSE(Check());
    EXPECT_EQ(outcome_.errorCode, Pop3Result::kLoginRefused);
  }
}

}  // namespace
}  // namespace lark
