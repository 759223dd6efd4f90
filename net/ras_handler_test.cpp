/*
 * Runs streams in dial-first mode against a local server while the remote-access service is a fake
 * made of lambdas. The fake keeps its lines in a map and writes each dial and hang-up to a log. A
 * test plays the rest of the service itself: it edits the map, calls the stored notifier, and then
 * compares the log with what the session has heard. The handler is one object for the whole
 * program, so the fixture has to leave it without a line after each test.
 */
#include "net/ras_handler.h"

#include <gtest/gtest.h>

#include <map>

#include "net/link_test_support.h"
#include "platform/message_box_test_support.h"
#include "testing/scripted_server.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

constexpr char kEntryName[] = "Office line";
constexpr uint32_t kDialling = 1;

// With hangsUp false only the dial option is set, so closing a stream leaves a line that came up
// in place.
CsWinPlatformData DialUpSettings(bool hangsUp = true) {
  CsWinPlatformData settings;
  settings.LoadDefaults(CsWinPlatformData::kOptionDial | (hangsUp ? CsWinPlatformData::kOptionHangUp : 0),
                        ZNString(kEntryName));
  return settings;
}

// A remote-access service whose lines the test controls.
class DialUp : public testing::Test {
 protected:
  DialUp() {
    DialupLibrary library;
    library.RasEnumConnections = [this](std::vector<DialupConnection>& connections) {
      // Every line in the map goes by the same entry name, so a test makes somebody else's line
      // just by adding a handle.
      for (const auto& [handle, state] : lines_) connections.push_back({handle, kEntryName, "", ""});
      return 0u;
    };
    library.RasDial = [this](const DialupParameters& parameters, DialupNotifier notifier,
                             DialupHandle& connection) {
      EXPECT_EQ(parameters.entryName, kEntryName);
      log_ += "dial ";
      connection = 7;
      // The line stays under way until a test calls LineIsUp or reports an error, so dialling
      // never ends by itself.
      lines_[connection] = kDialling;
      notify_ = std::move(notifier);
      return 0u;
    };
    library.RasHangUp = [this](DialupHandle connection) {
      log_ += "hangup ";
      // Erasing answers 1 only for a known handle. A second hang-up therefore fails with 6, and so
      // does asking for the status of a line that is gone.
      return lines_.erase(connection) == 1 ? 0u : 6u;
    };
    library.RasGetConnectStatus = [this](DialupHandle connection, DialupStatus& status) {
      if (!lines_.contains(connection)) return 6u;
      status.state = lines_[connection];
      return 0u;
    };
    SetDialupLibrary(library);
  }
  ~DialUp() override {
    // The lambdas hold this fixture and the handler outlives it, so a line still kept must go
    // while they can be called.
    RasHandler::Instance().HangUpNow();
    SetDialupLibrary(std::nullopt);
  }

  // Needs a dial before it, since only that stores the notifier. The map changes first, so that
  // whoever asks for the status during the notification finds the line connected.
  void LineIsUp() {
    lines_[7] = kDialupConnected;
    notify_(7, kDialupConnected, 0);
  }

  TemporaryHome home_;
  ScriptedServer server_{[](ServerTalk& talk) {
    talk.Say("+OK\r\n");
    talk.StaySilent();
  }};
  std::map<DialupHandle, uint32_t> lines_;
  DialupNotifier notify_;
  std::string log_;
};

TEST_F(DialUp, ComesBeforeTheConnectionAndEndsWithIt) {
  // The title spells the entry name in capitals, so the window is found only if case is ignored.
  const WindowHandle progress = CreateMessageWindow("x", "Connecting to OFFICE LINE ...", DefWindowProc);
  RecordingSession session("127.0.0.1", server_.Port(), DialUpSettings());
  EXPECT_TRUE(session.Link().Open(OpenMode::kDialFirst));
  PumpMessages();
  // The server could be reached all along; the silence shows that the stream waits for the line.
  EXPECT_EQ(session.States(), "");
  LineIsUp();
  session.PumpUntilState(StreamState::kConnected);
  EXPECT_TRUE(IsIconic(progress));
  EXPECT_EQ(log_, "dial ");
  session.Link().Close();
  EXPECT_EQ(log_, "dial hangup ");
  // The line has been hung up by now, so this word must not bring the stream back to life.
  notify_(7, kDialupConnected, 0);  // a late word of the service
  session.PumpUntilState(StreamState::kClosed);
  DestroyWindow(progress);
}

TEST_F(DialUp, LeavesTheLineToLaterSessionsWhenTheSettingsSaySo) {
  for (int i = 0; i < 2; ++i) {
    RecordingSession session("127.0.0.1", server_.Port(), DialUpSettings(false));
    session.Link().Open(OpenMode::kDialFirst);
    if (i == 0) LineIsUp();
    session.PumpUntilState(StreamState::kConnected);
  }
  EXPECT_EQ(log_, "dial ");
}

TEST_F(DialUp, UsesALineThatIsUpAndLeavesItUp) {
  // The fake's RasDial only gives out 7, so 3 is a line that the handler didn't dial. It must stay
  // although the settings ask for hanging up.
  lines_[3] = kDialupConnected;
  {
    RecordingSession session("127.0.0.1", server_.Port(), DialUpSettings());
    session.Link().Open(OpenMode::kDialFirst);
    session.PumpUntilState(StreamState::kConnected);
  }
  EXPECT_EQ(log_, "");
}

TEST_F(DialUp, SaysOnceWhyTheLineDoesNotComeUp) {
  const std::pair<uint32_t, const char*> cases[] = {
      {602, "The Modem is currently busy."},
      {676, "The selected Dial-Up Networking connection is busy."},
      {678, "The selected Dial-Up Networking connection does not answer."},
      {680, "No dialtone."},
      {999, "Could not establish Dial-Up connection. Please make sure"},
  };
  for (const auto& [error, text] : cases) {
    SCOPED_TRACE(error);
    log_.clear();
    RecordingSession session("127.0.0.1", server_.Port(), DialUpSettings(false));
    session.Link().Open(OpenMode::kDialFirst);
    notify_(7, kDialling, error);
    // The service may repeat itself, but the waiter hears one outcome: "3" is a single
    // StreamState::kError.
    notify_(7, kDialling, error);
    EXPECT_EQ(session.States(), "3");
    EXPECT_EQ(session.ErrorText().substr(0, std::string(text).size()), text);
    session.Link().Close();
    // The settings say to keep the line, yet the failed one is hung up, so the next case dials
    // afresh.
    EXPECT_EQ(log_, "dial hangup ") << "a line that never came up isn't kept";
  }
}

TEST_F(DialUp, DealsWithALineThatIsNeitherUpNorFree) {
  // A line that is there but disconnected is cleared away before the new dial, which gives "hangup
  // dial ".
  lines_[3] = kDialupDisconnected;
  {
    RecordingSession session("127.0.0.1", server_.Port(), DialUpSettings());
    EXPECT_TRUE(session.Link().Open(OpenMode::kDialFirst));
    EXPECT_EQ(log_, "hangup dial ");
  }
  // The same handle is now being dialled by somebody else: the stream gets an error, and neither
  // opening nor closing touches the line.
  lines_ = {{3, kDialling}};
  log_.clear();
  RecordingSession session("127.0.0.1", server_.Port(), DialUpSettings());
  session.Link().Open(OpenMode::kDialFirst);
  EXPECT_EQ(session.ErrorText(), "The selected Dial-Up Networking connection is in use.");
  session.Link().Close();
  EXPECT_EQ(log_, "") << "somebody else's line";
}

TEST_F(DialUp, AsksForADirectConnectionOnAMachineWithoutTheService) {
  SetDialupLibrary(std::nullopt);
  ScriptedBoxes boxes;
  RecordingSession session("127.0.0.1", server_.Port(), DialUpSettings());
  boxes.Expect("Dial-Up Networking Services are not installed.", kAnswerNo);
  EXPECT_FALSE(session.Link().Open(OpenMode::kDialFirst));
  EXPECT_EQ(session.States(), "3");
  session.Link().Close();

  // The box pumps the close while Open still waits for the answer, so "Yes" comes too late for
  // this attempt.
  boxes.Expect("direct connection to the Internet?", [&session](MessageBoxRequest&) {
    session.Link().Close();
    return kAnswerYes;
  });
  EXPECT_FALSE(session.Link().Open(OpenMode::kDialFirst)) << "closed while the question was open";

  // No further box is expected: the "Yes" from before still counts, although that attempt itself
  // failed.
  EXPECT_TRUE(session.Link().Open(OpenMode::kDialFirst)) << "the answer holds";
  session.PumpUntilState(StreamState::kConnected);
}

}  // namespace
}  // namespace lark
