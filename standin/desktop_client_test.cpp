/*
 * Checks DesktopClient from the relay's side, without a relay. The tests find its window by name
 * and open the events and memory blocks under their names, so they see what another program would
 * see. SendToClient returns after the client has dealt with the command, which is why the events
 * can be checked without waiting.
 */
#include "standin/desktop_client.h"

#include <gtest/gtest.h>

#include "prefs/tagged_scalar.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

using std::chrono::milliseconds;

// What the relay sends, from its own side of the named objects.
uint32_t SendToClient(ClientCommand command) {
  return SendMessage(FindWindow(kClientWindow, kClientWindow), kCommandMessage,
                     static_cast<uint32_t>(command), 0);
}

TEST(DesktopClient, TellsTheRelayWhoIsLoggedIn) {
  const TemporaryHome home;
  DesktopClient client;
  EXPECT_EQ(SendToClient(ClientCommand::kAttach), kNobodyLoggedIn);
  client.SetUser("ann");
  EXPECT_EQ(SendToClient(ClientCommand::kAttach), kLoggedIn);

  TEvent isWritten(kLoggedUserBlock, false);
  client.SetAnswersForUser(false);
  SendToClient(ClientCommand::kWriteLoggedUser);
  // Has to be checked before the client may answer, while nothing else has set the event.
  EXPECT_FALSE(isWritten.Wait(milliseconds(0)));
  client.SetAnswersForUser(true);
  SendToClient(ClientCommand::kWriteLoggedUser);
  EXPECT_TRUE(isWritten.Wait(milliseconds(0)));
  const TSharedMem block(kLoggedUserBlock, kClientBlockSize);
  // Compares up to the first zero byte, which the client writes behind the name.
  EXPECT_STREQ(reinterpret_cast<const char*>(block.Bytes().data()), "ann");
}

TEST(DesktopClient, LeavesASelectionForTheRelay) {
  const TemporaryHome home;
  DesktopClient client;
  ASSERT_TRUE(client.WriteSelection({"0/inbox", "public/F1"}));
  EXPECT_TRUE(TEvent(kSelectionBlock, false).Wait(milliseconds(0)));

  const TSharedMem block(kSelectionBlock, kClientBlockSize);
  const std::string_view bytes(reinterpret_cast<const char*>(block.Bytes().data()), kClientBlockSize);
  // The record is 0x34, or 52, bytes long. The literal needs its size of 4, or the view would end
  // at the first zero byte.
  ASSERT_TRUE(bytes.starts_with(std::string_view("\x34\0\0\0", 4)));
  TaggedValue record;
  // Skips the length and leaves out the rest of the block, which isn't part of the record.
  record.Attach(bytes.substr(4, 0x34));
  const TaggedValue list = record.GetField("surl"_tag);
  // Stops the test here if an entry is missing, since the next line takes the second one.
  ASSERT_EQ(list.Count(), 2u);
  EXPECT_EQ(TaggedValueToString(list.GetItem(1)), "public/F1");
}

}  // namespace
}  // namespace lark
