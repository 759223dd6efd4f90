#pragma once

#include <chrono>
#include <filesystem>
#include <functional>
#include <iterator>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "mailproto/backgnd_status_handler.h"
#include "mailproto/incoming_mail.h"
#include "mailproto/outgoing_mail.h"
#include "platform/files.h"
#include "platform/windows.h"
#include "testing/scripted_server.h"

namespace lark {

// What sessions need of the program, for tests: everything is recorded, nothing converted.

// Descriptors of this process: files, sockets and all else.
inline size_t CountOpenFiles() {
  const std::filesystem::directory_iterator descriptors("/proc/self/fd");
  return static_cast<size_t>(std::distance(begin(descriptors), end(descriptors)));
}

// Lets time fly for the session's timers. The test needs an LkTimer of the kind kProgram, made after its
// TemporaryHome.
inline void PassMinutes(int count) {
  constexpr int kTicksOfAMinute = 120;
  const WindowHandle timer = FindWindow("LkTimerWindow", "");
  for (int i = 0; i < count * kTicksOfAMinute; i++) PostMessage(timer, kWmTimer, 100, 0);
}

// The server says nothing more, and time flies until the session has lost its patience. The test pumps what
// is left of the time before its next session.
inline void FallSilent(ServerTalk& talk) {
  const std::jthread time([](const std::stop_token& stop) {
    while (!stop.stop_requested()) {
      PassMinutes(1);
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
  });
  talk.StaySilent();
}

// What servers rarely do, at any point of a dialogue.
struct Misbehaviour {
  const char* what;
  std::function<void(ServerTalk&)> act;
};
inline const Misbehaviour kMisbehaviours[] = {
    {"closes", [](ServerTalk& talk) { talk.Close(); }},
    {"breaks the connection", [](ServerTalk& talk) { talk.Reset(); }},
    {"falls silent", FallSilent},
    {"closes within its first line",
     [](ServerTalk& talk) {
       talk.Say("2");
       talk.Close();
     }},
    {"ends its lines with bare line feeds",
     [](ServerTalk& talk) {
       talk.Say("+OK\n250 ok\n.\n");
       FallSilent(talk);
     }},
    {"closes within a line without end",
     [](ServerTalk& talk) {
       talk.Say(std::string(1 << 20, 'x'));
       talk.Close();
     }},
};

class RecordingStatus : public BackgndStatusHandler {
 public:
  void SetStatusText(std::string_view) override {}
  void SetTrayIcon(uint16_t iconId) override { icons.push_back(iconId); }
  void PostStatus(uint16_t code, uint16_t first, uint16_t second) override {
    posts += std::to_string(code) + "," + std::to_string(first) + "," + std::to_string(second) + " ";
  }
  void AnimateIcons4003() override { Move(); }
  void AnimateIcons4000() override { Move(); }
  void AnimateIcons3040() override {}

  std::vector<uint16_t> icons;
  std::string posts;                 // "3,0,0 8,1,2 "
  std::function<void()> whenMoving;  // runs with each piece of a mail

 private:
  void Move() {
    if (whenMoving) whenMoving();
  }
};

class InboxStandIn : public IncomingMail {
 public:
  explicit InboxStandIn(std::string workFolder) : workFolder_(std::move(workFolder)) {}

  bool MakeUniqueQimName(Pop3Message& message) override {
    return MakeUniqueFileSpec(message.file, FileSpec(workFolder_, true), ".QIM");
  }
  DeliveryResult DeliverDownloadedMessage(Pop3Message& message) override {
    if (whileDelivering) whileDelivering();
    texts.push_back(ReadWholeFile(message.file.GetFullPath()).value_or("(no file)"));
    uids.push_back(message.uid);
    if (known && remembers && result == DeliveryResult::kDelivered) known->push_back(message.uid);
    return result;
  }
  bool FlushInbox() override { return !std::exchange(refusesFlush, false); }
  std::optional<std::vector<ZNString>> CollectMessageUids(const FileSpec&) override { return known; }

  DeliveryResult result = DeliveryResult::kDelivered;
  bool refusesFlush = false;  // once: a disk doesn't repeat that it has lost something
  std::function<void()> whileDelivering;
  std::optional<std::vector<ZNString>> known = std::vector<ZNString>();
  bool remembers = false;  // what was delivered is known

  std::vector<std::string> texts;  // of what was delivered
  std::vector<std::string> uids;

 private:
  std::string workFolder_;
};

// Offers its messages once each, and keeps what became of them. One without a file can't be converted.
class OutboxStandIn : public OutgoingMail {
 public:
  void FinishInterrupted() override {}
  bool MessageFileExists() override { return !messages.empty(); }
  OutgoingResult BeginOutboxScan(SmtpMessage& message) override { return Offer(message); }
  OutgoingResult FetchNextOutgoing(SmtpMessage& message) override {
    outcomes.push_back(message.status);
    recipients = message.recipients;
    putOff = message.putOff;
    message.status = SendState::kBooked;
    if (whileFetching) whileFetching();
    if (message.status != SendState::kBooked) outcomes.push_back(message.status);  // the next has it
    return Offer(message);
  }
  void ReleaseOutgoing(SmtpMessage& message) override {
    released++;
    if (message.status == SendState::kSent) outcomes.push_back(message.status);
  }
  void FinishOutgoing(SmtpMessage&) override { marked++; }
  bool AppendBadAddress(const FileSpec& errorFile, std::string_view address,
                        std::string_view reply) override {
    badAddresses += errorFile.GetFileName() + "|" + std::string(address) + "|" + std::string(reply) + "\n";
    return true;
  }

  std::vector<SmtpMessage> messages;
  std::function<void()> whileFetching;

  std::vector<SendState> outcomes;   // as the outbox was told
  std::vector<ZNString> recipients;  // of the last of them
  std::vector<size_t> putOff;        // likewise
  int released = 0;
  int marked = 0;
  std::string badAddresses;

 private:
  OutgoingResult Offer(SmtpMessage& message) {
    if (next_ == messages.size()) return OutgoingResult::kNothingLeft;
    const SendState status = message.status;
    message = messages[next_++];
    message.status = status;
    return message.file.empty() ? OutgoingResult::kFailed : OutgoingResult::kReady;
  }

  size_t next_ = 0;
};

}  // namespace lark
