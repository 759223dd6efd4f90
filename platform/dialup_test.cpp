/*
 * Dials entries of a phonebook in a temporary home, with real commands such as touch, false and
 * sleep behind them. Each test writes its sections before it loads the library it dials with, then
 * runs this thread's message loop until the first report arrives, hangs up, and as a rule polls
 * until the line is gone. That a command ran is seen from the file it leaves or from the change it
 * makes to the network.
 */
#include "platform/dialup.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <thread>

#include "platform/files.h"
#include "platform/message_queue.h"
#include "platform/paths.h"
#include "platform/settings.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

class PhonebookFile : public testing::Test {
 protected:
  void Write(const std::string& entry, const std::string& connect, const std::string& disconnect) {
    WritePrivateProfileString(entry, "Connect", connect, "PHONEBOOK.INI");
    WritePrivateProfileString(entry, "Disconnect", disconnect, "PHONEBOOK.INI");
  }

  // "state error" of the first progress report.
  std::string Dial(const DialupLibrary& library, const std::string& entry, DialupHandle& line) {
    std::string outcome;
    DialupParameters parameters;
    parameters.entryName = entry;
    // Reports come out of the message loop below, on this same thread, so `outcome` needs no lock.
    const auto notifier = [&outcome](DialupHandle, uint32_t state, uint32_t error) {
      outcome = std::to_string(state) + " " + std::to_string(error);
    };
    if (library.RasDial(parameters, notifier, line) != 0) return "not started";
    Message message;
    while (outcome.empty() && GetMessage(message)) DispatchMessage(message);
    return outcome;
  }

  // The status call fails once the connection is gone. 1000 tries at 10 ms give it about ten
  // seconds.
  bool IsGoneSoon(const DialupLibrary& library, DialupHandle line) {
    DialupStatus status;
    for (int i = 0; i < 1000 && library.RasGetConnectStatus(line, status) == 0; ++i) {
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return library.RasGetConnectStatus(line, status) != 0;
  }

  TemporaryHome home_;
};

TEST_F(PhonebookFile, ConnectsAndDisconnectsWithItsCommands) {
  EXPECT_FALSE(LoadDialupLibrary()) << "no phonebook, no service";
  const std::string folder = HostPath(home_.Path());
  // Even inside double quotes a shell would expand $HOME, and the file would then have another
  // name.
  Write("My provider", "touch \"" + folder + "it is up; $HOME\"", "touch " + folder + "down");
  const std::optional<DialupLibrary> library = LoadDialupLibrary();
  ASSERT_TRUE(library);

  DialupHandle line = kNoDialup;
  // 8192 is 0x2000, kDialupConnected.
  EXPECT_EQ(Dial(*library, "My provider", line), "8192 0");
  EXPECT_TRUE(FileExists(home_.Path("it is up; $HOME"))) << "no shell has read the command";
  std::vector<DialupConnection> lines;
  EXPECT_EQ(library->RasEnumConnections(lines), 0u);
  ASSERT_EQ(lines.size(), 1u);
  EXPECT_EQ(lines[0].entryName, "My provider");

  EXPECT_EQ(library->RasHangUp(line), 0u);
  EXPECT_TRUE(IsGoneSoon(*library, line));
  EXPECT_TRUE(FileExists(home_.Path("down")));
}

TEST_F(PhonebookFile, TakesACommandThatBeginsAndEndsWithQuotes) {
  const std::string folder = HostPath(home_.Path());
  home_.Write("my tools\\up", "#!/bin/sh\ntouch \"$0 $1\"\n");
  std::filesystem::permissions(folder + "my tools/up", std::filesystem::perms::owner_all);
  const std::string program = "\"" + folder + "my tools/up\"";
  // For "with a name" the first and the last quote belong to different arguments: a reader that
  // strips an outer pair of quotes from the value would break the command in two wrong places.
  home_.Write("Windows\\PHONEBOOK.INI",
              "[alone]\nConnect=" + program + "\n[with a name]\nConnect=" + program + " \"line 1\"\n");
  const std::optional<DialupLibrary> library = LoadDialupLibrary();
  ASSERT_TRUE(library);
  for (const char* entry : {"alone", "with a name"}) {
    DialupHandle line = kNoDialup;
    EXPECT_EQ(Dial(*library, entry, line), "8192 0");
    library->RasHangUp(line);
  }
  // The script touches its own path, a blank and its first argument.
  EXPECT_TRUE(FileExists(home_.Path("my tools\\up line 1")));
}

// The provider ends a line whenever he likes.
TEST_F(PhonebookFile, NoticesThatALineHasDropped) {
  const std::string address = " 127.9.8.7/32 dev lo label lo:lark";
  Write("provider", "ip address add" + address, "ip address delete" + address);
  // Dialling this entry takes the first entry's address away, as if the provider had ended that
  // line.
  Write("drop", "ip address delete" + address, "true");
  const std::optional<DialupLibrary> library = LoadDialupLibrary();
  ASSERT_TRUE(library);
  DialupHandle line = kNoDialup;
  if (Dial(*library, "provider", line) != "8192 0") GTEST_SKIP() << "this user can't change the network";
  DialupStatus status;
  EXPECT_EQ(library->RasGetConnectStatus(line, status), 0u);
  EXPECT_EQ(status.state, kDialupConnected);
  DialupHandle drop = kNoDialup;
  EXPECT_EQ(Dial(*library, "drop", drop), "8192 0");
  // The call still succeeds, since nobody has hung up yet; only the state tells of the drop.
  EXPECT_EQ(library->RasGetConnectStatus(line, status), 0u);
  EXPECT_EQ(status.state, kDialupDisconnected);
  for (const DialupHandle each : {line, drop}) {
    library->RasHangUp(each);
    EXPECT_TRUE(IsGoneSoon(*library, each));
  }
}

TEST_F(PhonebookFile, TellsOfALineThatDoesNotComeUp) {
  Write("broken", "false", "true");
  Write("missing", "/no/such/program", "true");
  Write("slow", "sleep 1000", "true");
  const std::optional<DialupLibrary> library = LoadDialupLibrary();
  ASSERT_TRUE(library);
  DialupHandle line = kNoDialup;
  // `false` does start, so RasDial answers 0 and the failure comes as a report: 8193 is 0x2001,
  // kDialupDisconnected.
  EXPECT_EQ(Dial(*library, "broken", line), "8193 651");
  library->RasHangUp(line);
  EXPECT_TRUE(IsGoneSoon(*library, line));
  EXPECT_EQ(Dial(*library, "missing", line), "not started");
  EXPECT_EQ(Dial(*library, "unknown", line), "not started");

  DialupParameters slow;
  slow.entryName = "slow";
  ASSERT_EQ(library->RasDial(
                slow, [](DialupHandle, uint32_t, uint32_t) { FAIL(); }, line),
            0u);
  // The command still has most of its 1000 seconds to run, far more than IsGoneSoon waits, so the
  // line goes only if hanging up ends the dial early.
  library->RasHangUp(line);
  EXPECT_TRUE(IsGoneSoon(*library, line));
}

}  // namespace
}  // namespace lark
