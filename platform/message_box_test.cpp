/*
 * Checks the answers without a handler, the life of a box's window while a scripted handler runs,
 * and the script helper itself. The scripted cases go through SetMessageBoxHandler, which
 * ScriptedBoxes calls when it is made and again when it ends.
 */
#include "platform/message_box.h"

#include <gtest/gtest-spi.h>

#include "platform/message_box_test_support.h"
#include "platform/message_queue.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

TEST(MessageBoxes, WithoutAnybodyToAskAnswerWhatChangesLeast) {
  EXPECT_EQ(MessageBox(kNoWindow, "Go on?", "Test", kBoxYesNoCancel | kBoxIconQuestion), kAnswerCancel);
  EXPECT_EQ(MessageBox(kNoWindow, "Go on?", "Test", kBoxYesNo | kBoxTaskModal), kAnswerNo);
  EXPECT_EQ(MessageBox(kNoWindow, "Done.", "Test", kBoxOk), kAnswerOk);
}

TEST(MessageBoxes, CanBeFoundAndClosedByTheirCaptionWhileTheyAreOpen) {
  TemporaryHome home;
  ScriptedBoxes boxes;
  boxes.Expect("server", [](MessageBoxRequest& request) {
    bool isClosed = false;
    request.whenClosed = [&isClosed] { isClosed = true; };
    EXPECT_EQ(FindWindow("", "Larkspire Error"), request.box);
    // Posted, not sent, so the box closes only within the loop below, which must serve this
    // thread's queue until `whenClosed` has run.
    PostMessage(request.box, kWmClose, 0, 0);
    Message message;
    while (!isClosed && GetMessage(message)) DispatchMessage(message);
    return AnswerOfClosedBox(request.type);
  });
  EXPECT_EQ(MessageBox(kNoWindow, "The server is gone", "Larkspire Error", kBoxOkCancel), kAnswerCancel);
  EXPECT_EQ(FindWindow("", "Larkspire Error"), kNoWindow);
}

TEST(ScriptedBoxes, FailTheTestForABoxTooManyOrTooFew) {
  TemporaryHome home;
  EXPECT_NONFATAL_FAILURE(
      {
        ScriptedBoxes boxes;
        MessageBox(kNoWindow, "What now?", "Test", kBoxYesNo);
      },
      "unexpected box");
  // The inner braces matter: the failure comes from the destructor of `boxes`, which must run
  // inside the macro to be caught.
  EXPECT_NONFATAL_FAILURE(
      {
        ScriptedBoxes boxes;
        boxes.Expect("nothing", kAnswerOk);
      },
      "didn't come");
}

}  // namespace
}  // namespace lark
