#include "net/cs_tcpip_protocol.h"

#include <gtest/gtest.h>

#include <deque>
#include <functional>

#include "testing/temporary_home.h"

namespace lark {
namespace {

// Stream and link in one: notes what is asked of them, and answers when the test wants.
class FakeMediator : public CsIoMediator {
 public:
  int32_t ReceiveBufferSize() override { return bufferSize; }
  int32_t SendBufferSize() override { return bufferSize; }
  void Send(const char* data, int32_t size) override { pending = {data, nullptr, size}; }
  void Receive(char* buffer, int32_t size) override { pending = {nullptr, buffer, size}; }
  void CancelRequests() override {
    pending = {};
    ++cancelled;
  }
  CsDataBlock* NextIncomingBlock() override { return next; }
  void FixedBlockDone(CsDataBlock&, Direction) override { log += "fixed "; }
  Verdict BlockDone(CsDataBlock& block, Direction direction) override {
    log += direction == Direction::kSent ? "sent " : "got" + std::to_string(block.Position()) + " ";
    if (direction == Direction::kSent || verdicts.empty()) return Verdict::kComplete;
    const Verdict verdict = verdicts.front();
    verdicts.pop_front();
    return verdict;
  }
  bool BlockProgress(CsDataBlock&) override {
    if (onProgress) onProgress();
    return stopsUpload;
  }
  void OnDataSent(int32_t) override {}
  void OnDataReceived(int32_t) override {}
  void OnDataWaiting() override {}
  void OnStreamState(StreamState, const ZNString&) override {}

  struct Request {
    const char* data = nullptr;
    char* room = nullptr;
    int32_t size = 0;
  };
  Request pending;
  int32_t bufferSize = 1024;
  int cancelled = 0;
  CsDataBlock* next = nullptr;
  std::deque<Verdict> verdicts;
  bool stopsUpload = false;
  std::function<void()> onProgress;
  std::string log;
};

class Protocol : public testing::Test {
 protected:
  Protocol() {
    reply_.SetSendBuffer(room_, 100);
    mediator_.next = &reply_;
  }

  // Lets the stream send whole requests until none is left. Answers all bytes; `sizes` lists the requests.
  std::string SendAll(std::string* sizes = nullptr) {
    std::string sent;
    while (mediator_.pending.data) {
      const auto [data, room, size] = std::exchange(mediator_.pending, {});
      sent.append(data, static_cast<size_t>(size));
      if (sizes) *sizes += std::to_string(size) + " ";
      protocol_.OnSent(size);
    }
    return sent;
  }

  void Arrive(std::string_view bytes) {
    const auto [data, room, size] = std::exchange(mediator_.pending, {});
    ASSERT_TRUE(room);
    ASSERT_LE(bytes.size(), static_cast<size_t>(size));
    bytes.copy(room, bytes.size());
    protocol_.OnReceived(static_cast<int32_t>(bytes.size()));
  }

  void SendText(std::string& text) {
    command_.SetSendBuffer(text.data(), static_cast<int32_t>(text.size()));
    protocol_.SendBlock(command_);
  }

  TemporaryHome home_;
  FakeMediator mediator_;
  CsTCPIPProtocol protocol_{mediator_};
  CxTransaction command_;
  CsDataBlock reply_{CsDataBlock::Kind::kReply};
  char room_[101] = {};
};

TEST_F(Protocol, CutsABlockIntoRequestsAndThenAsksForTheReply) {
  std::string text(2500, 'a');
  text[2499] = 'z';
  std::string sizes;
  SendText(text);
  EXPECT_EQ(SendAll(&sizes), text);
  EXPECT_EQ(sizes, "1024 1024 452 ");
  EXPECT_EQ(mediator_.log, "sent ");
  EXPECT_EQ(mediator_.pending.room, room_);
}

TEST_F(Protocol, PutsThePiecesOfAReplyWhereTheVerdictWantsThem) {
  mediator_.verdicts = {Verdict::kAppend, Verdict::kFromStart, Verdict::kComplete};
  protocol_.StartIncoming();
  Arrive("+O");
  Arrive("K one");
  EXPECT_EQ(std::string_view(room_, 7), "+OK one");
  Arrive("two");
  EXPECT_EQ(std::string_view(room_, 3), "two");
  EXPECT_EQ(mediator_.log, "got2 got7 got3 ");
  EXPECT_EQ(reply_.Transferred(), 10);
  EXPECT_FALSE(mediator_.pending.room) << "the reply is complete";

  mediator_.verdicts = {Verdict::kAppend};
  protocol_.StartIncoming();
  Arrive(std::string(100, 'x'));
  EXPECT_EQ(mediator_.pending.size, 100) << "a full buffer starts again";
}

TEST_F(Protocol, ASentBlockTakesTheOldBuffersOutOfUse) {
  protocol_.StartIncoming();
  ASSERT_TRUE(mediator_.pending.room);
  std::string text = "QUIT\r\n";
  SendText(text);
  EXPECT_EQ(mediator_.cancelled, 1);
  EXPECT_EQ(SendAll(), text);
  EXPECT_EQ(mediator_.pending.room, room_);

  protocol_.ForgetBlock(command_);
  EXPECT_TRUE(mediator_.pending.room) << "another block moves";
  protocol_.ForgetBlock(reply_);
  EXPECT_FALSE(mediator_.pending.room);
}

TEST_F(Protocol, ATransferThatEndsDuringItsProgressReportIsLeftAlone) {
  protocol_.StartIncoming();
  mediator_.onProgress = [this] { protocol_.OnLinkState(StreamState::kClosed); };
  Arrive("+OK\r\n");
  EXPECT_EQ(mediator_.log, "");
  EXPECT_FALSE(mediator_.pending.room);
}

TEST_F(Protocol, UploadsAFileWholeAndLeavesTheReplyToTheNextBlock) {
  mediator_.bufferSize = 131072;
  std::string contents;
  for (int i = 0; contents.size() < 70000; ++i) contents += std::to_string(i) + "\r\n";
  command_.SetSendFile(home_.Write("mail.eml", contents));
  protocol_.SendBlock(command_);
  protocol_.StartIncoming();  // the server has an opinion before the end
  EXPECT_EQ(SendAll(), contents);
  protocol_.StartIncoming();
  EXPECT_FALSE(mediator_.pending.room);
  EXPECT_EQ(mediator_.log, "sent ");
  std::string end = "\r\n.\r\n";
  SendText(end);
  SendAll();
  EXPECT_EQ(mediator_.pending.room, room_);
}

TEST_F(Protocol, AFileThatGivesNothingShowsInTheStatusAtOnce) {
  for (const std::string& path : {home_.Path("missing.eml"), home_.Write("empty.eml", "")}) {
    SCOPED_TRACE(path);
    CxTransaction upload;
    upload.SetSendFile(path);
    protocol_.SendBlock(upload);
    EXPECT_TRUE(upload.HasFailed());
    EXPECT_FALSE(mediator_.pending.data);
    protocol_.StartIncoming();
    EXPECT_TRUE(mediator_.pending.room) << "the protocol is free for the server's next words";
  }
}

TEST_F(Protocol, AnUploadStopsWhenItsTransactionWantsIt) {
  command_.SetSendFile(home_.Write("mail.eml", std::string(5000, 'x')));
  protocol_.SendBlock(command_);
  mediator_.stopsUpload = true;
  EXPECT_EQ(SendAll().size(), 1024u);
  EXPECT_EQ(mediator_.log, "sent ");
}

TEST_F(Protocol, ABlockOfFixedSizeIsReportedOnceWhenAllHasMoved) {
  char record[10];
  CsDataBlock fixed(CsDataBlock::Kind::kReply);
  fixed.SetFixedBuffer(record, 10);
  mediator_.next = &fixed;
  protocol_.StartIncoming();
  Arrive("0123");
  Arrive("456789");
  EXPECT_EQ(mediator_.log, "fixed ");
  EXPECT_EQ(fixed.Position(), 10);
  EXPECT_EQ(std::string_view(record, 10), "0123456789");
}

}  // namespace
}  // namespace lark
