#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <functional>
#include <string>
#include <vector>

#include "foundation/message_pump.h"
#include "net/cs_connection_entry.h"
#include "net/cs_link.h"

namespace lark {

// A session for tests: observer, client and chooser of one link in one. It connects as soon as the link is
// open, notes all states, and takes replies line by line.
class RecordingSession : public CxStateHandler, public CsNotifier, public CsConnectionChooser {
 public:
  explicit RecordingSession(std::string host, uint16_t port, CsWinPlatformData platformData = {})
      : host_(std::move(host)), port_(port), platformData_(std::move(platformData)) {
    reply_.SetSendBuffer(buffer_, kCapacity);
    link_ = std::make_unique<CsLink>(entry_, platformData_, *this, *this);
    link_->SetClient(this);
  }

  CsLink& Link() { return *link_; }
  void DeleteLink() { link_.reset(); }

  // Serves messages until the condition holds; fails the test after 30 seconds.
  void PumpUntil(const std::function<bool()>& isDone) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    while (!isDone()) {
      ASSERT_LT(std::chrono::steady_clock::now(), end) << "states: " << States() << " replies: " << replies_;
      WaitAndPump(std::chrono::milliseconds(100));
    }
  }
  void PumpUntilState(StreamState state) {
    PumpUntil([this, state] { return !states_.empty() && states_.back() == state; });
  }

  // Sends the line and answers the reply to it.
  std::string Ask(std::string line) {
    replies_.clear();
    line_ = std::move(line);
    command_.SetSendBuffer(line_.data(), static_cast<int32_t>(line_.size()));
    Link().SendBlock(command_);
    PumpUntil([this] { return replies_.ends_with('\n'); });
    return replies_;
  }

  // One digit for each state, in their order.
  std::string States() const {
    std::string text;
    for (const StreamState state : states_) text += std::to_string(static_cast<int>(state));
    return text;
  }
  const std::string& ErrorText() const { return errorText_; }
  const std::string& Replies() const { return replies_; }
  int SentBlocks() const { return sentBlocks_; }

  // What else happens when a state or a piece of a reply comes.
  std::function<void(StreamState)> onState;
  std::function<void()> onProgress;

  bool FillEntry(CsConnectionEntry& entry) override {
    entry.SetConnectionType(ConnectionType::kTcpIp);
    CsWinSockDataParser parser(entry.Data());
    parser.HostName() = host_;
    parser.SetPort(port_);
    return parser.WriteData();
  }
  void OnLinkState(StreamState state, const ZNString& text) override {
    states_.push_back(state);
    if (state == StreamState::kError) errorText_ = text;
    if (state == StreamState::kOpen) Link().Connect();
    if (onState) onState(state);
  }
  CsDataBlock* NextIncomingBlock() override { return &reply_; }
  void FixedBlockDone(CsDataBlock&, Direction) override {}
  Verdict BlockDone(CsDataBlock& block, Direction direction) override {
    if (direction == Direction::kSent) {
      ++sentBlocks_;
      return Verdict::kComplete;
    }
    EXPECT_EQ(buffer_[block.Position()], '\0');
    replies_.append(buffer_, static_cast<size_t>(block.Position()));
    return replies_.ends_with('\n') ? Verdict::kComplete : Verdict::kFromStart;
  }
  bool BlockProgress(CsDataBlock&) override {
    if (onProgress) onProgress();
    return false;
  }

 private:
  static constexpr int32_t kCapacity = 1000;

  std::string host_;
  uint16_t port_;
  CsWinPlatformData platformData_;
  CsConnectionEntry entry_;
  std::string line_;
  CxTransaction command_;
  CsDataBlock reply_{CsDataBlock::Kind::kReply};
  char buffer_[kCapacity + 1] = {};
  std::vector<StreamState> states_;
  std::string errorText_;
  std::string replies_;
  int sentBlocks_ = 0;
  std::unique_ptr<CsLink> link_;
};

}  // namespace lark
