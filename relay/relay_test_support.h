#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <future>
#include <string>
#include <thread>

#include "mailproto/pop3_session_test_support.h"
#include "platform/message_box_test_support.h"
#include "relay/lk_backgrnd.h"
#include "standin/client_user.h"
#include "standin/desktop_client.h"
#include "standin/mail_folder.h"
#include "testing/temporary_home.h"

namespace lark {

// The whole relay, with the user "ann" and a desktop client beside it. The client's part of a test runs in a
// thread of its own, so that both serve messages as two programs do.
class RelayTest : public testing::Test {
 protected:
  static constexpr std::chrono::seconds kPatience{60};
  static constexpr std::chrono::milliseconds kAtOnce{5000};

  RelayTest() {
    MakeInstallation();
    account_.person.lastName = "Lee";
    account_.periodicCheck = false;
  }

  // Returns when the client's part is over and has told the relay to quit. Answers the exit code.
  int Run(const std::function<void(DesktopClient&)>& clientPart, bool isLoggedIn = true) {
    ann_.Save();
    std::promise<void> isThere;
    std::thread thread([&] {
      DesktopClient client;
      client.SetUser("ann");
      client.SetAnswersForUser(isLoggedIn);
      isThere.set_value();
      EXPECT_TRUE(!isLoggedIn || client.WaitForLogin(kPatience));
      clientPart(client);
      client.Tell(RelayCommand::kStopRequest, kQuit);
      client.WaitUntil([] { return !DesktopClient::IsRelayThere(); }, kPatience);
    });
    isThere.get_future().wait();
    int code = 0;
    {
      LkBackgrnd relay;
      EXPECT_TRUE(relay.IsReady());
      code = relay.Run();
    }
    thread.join();
    return code;
  }

  // Gives ann a further account, number 7, with all that the main one has now.
  AccountRecord& AddAccount() {
    AccountRecord& other = ann_.accounts.otherAccounts.emplace_back(account_);
    other.id = 7;
    return other;
  }

  // Leaves a message in ann's outbox, or in that of a further account.
  void WriteToBob(int32_t account = 0) const {
    PutIntoOutbox(ann_.MailFolder("Outbox", account), {.sender = {"Ann", "ann@lark.example"},
                                                       .recipients = {{"Bob", "bob@lark.example"}},
                                                       .subject = "Yes",
                                                       .text = "At noon."});
  }

  // Over a line that is hung up after each transfer.
  void UseDialUp() {
    ann_.system.connectionType = 1;
    ann_.system.hangUpWhenDone = true;
    ann_.system.dialUpEntry = "Office";
  }

  static void ChooseInMenu(MenuCommand command) {
    PostMessage(FindWindow("VERerevide 3.7", ""), kWmCommand, static_cast<uint32_t>(command), 0);
  }

  static bool WaitUntilIdle(DesktopClient& client) {
    return client.WaitUntil([&] { return client.Ask(RelayCommand::kIsIdle) == 1; }, kPatience);
  }

  // What the relay has told by commands, without the questions at the login: "208 205 ".
  static std::string Told(const DesktopClient& client) {
    std::string codes;
    for (const DesktopClient::Notice& notice : client.Notices()) {
      if (!notice.isStatus && notice.code != 204 && notice.code != 209) {
        codes += std::to_string(notice.code) + " ";
      }
    }
    return codes;
  }

  TemporaryHome home_;
  ClientUser ann_{"ann"};
  AccountRecord& account_ = ann_.accounts.mainAccount;
};

}  // namespace lark
