#pragma once

#include <gtest/gtest.h>

#include <deque>
#include <string>
#include <vector>

#include "platform/message_box.h"

namespace lark {

// While it lives, message boxes answer from a test's script. A box that nobody expected fails the test, and
// so does an answer that nobody asked for.
class ScriptedBoxes {
 public:
  ScriptedBoxes() {
    before_ = SetMessageBoxHandler([this](MessageBoxRequest& request) { return Answer(request); });
  }
  ~ScriptedBoxes() {
    SetMessageBoxHandler(std::move(before_));
    EXPECT_TRUE(script_.empty()) << script_.size() << " expected boxes didn't come, the first about \""
                                 << (script_.empty() ? "" : script_.front().about) << "\"";
  }
  ScriptedBoxes(const ScriptedBoxes&) = delete;
  ScriptedBoxes& operator=(const ScriptedBoxes&) = delete;

  // The next box must contain this text; it gets this answer.
  void Expect(std::string about, int answer) { script_.push_back({std::move(about), answer, {}}); }
  // The same, with something that happens while the box is open.
  void Expect(std::string about, std::function<int(MessageBoxRequest&)> whileOpen) {
    script_.push_back({std::move(about), 0, std::move(whileOpen)});
  }

  // All boxes that came.
  const std::vector<MessageBoxRequest>& Seen() const { return seen_; }

 private:
  struct Step {
    std::string about;
    int answer;
    MessageBoxHandler whileOpen;
  };

  int Answer(MessageBoxRequest& request) {
    seen_.push_back(request);
    if (script_.empty()) {
      ADD_FAILURE() << "unexpected box: " << request.caption << ": " << request.text;
      return AnswerOfClosedBox(request.type);
    }
    const Step step = std::move(script_.front());
    script_.pop_front();
    EXPECT_NE(request.text.find(step.about), std::string::npos)
        << "expected a box about \"" << step.about << "\", got: " << request.text;
    return step.whileOpen ? step.whileOpen(request) : step.answer;
  }

  std::deque<Step> script_;
  std::vector<MessageBoxRequest> seen_;
  MessageBoxHandler before_;
};

}  // namespace lark
