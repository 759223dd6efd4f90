/*
 * Runs a table of mails and display settings through AddTickerItemIfShown, each row on an empty
 * list of its own. The answer must agree with the list's length, and a shown mail must also have
 * the right text, kind and read state.
 */
#include "ticker/lt_view_list.h"

#include <gtest/gtest.h>

namespace lark {
namespace {

TEST(LtViewList, ShowsWhatTheUserWantsToSee) {
  // 0xFFFF matches neither known word, so KindOf falls through to kMessage and the mail scrolls by
  // as an ordinary one.
  constexpr uint16_t kReceipt = 0, kUrgent = 1, kNormal = 3, kDamaged = 0xFFFF;
  struct Case {
    const char* what;
    DisplaySettings display;
    uint16_t kind;
    bool isRead;
    bool isShown;
    // Rows leave this out for ordinary messages and for hidden mail, whose kind is not compared.
    ItemKind shownAs = ItemKind::kMessage;
  };
  const DisplaySettings all;
  const DisplaySettings unread{.allMessages = false, .unreadOnly = true};
  const DisplaySettings noReceipts{.returnReceipts = false};
  const Case cases[] = {
      {"read message", all, kNormal, true, true},
      {"urgent message", all, kUrgent, false, true, ItemKind::kUrgent},
      {"damaged kind", all, kDamaged, false, true},
      {"read message, unread wanted", unread, kNormal, true, false},
      {"unread message, unread wanted", unread, kNormal, false, true},
      {"unread receipt, unread wanted", unread, kReceipt, false, true, ItemKind::kReceipt},
      {"read receipt, unread wanted", unread, kReceipt, true, false},
      {"receipt, none wanted", noReceipts, kReceipt, false, false},
      {"message, no receipts wanted", noReceipts, kNormal, false, true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    LtViewList list;
    const MailEntry mail{.subject = "Lunch?", .sender = "Ann Lee", .kind = c.kind, .isRead = c.isRead};
    ASSERT_EQ(AddTickerItemIfShown(list, c.display, mail), c.isShown);
    ASSERT_EQ(list.size(), c.isShown ? 1u : 0u);
    // A hidden mail leaves the list empty, so list[0] doesn't exist.
    if (!c.isShown) continue;
    EXPECT_EQ(list[0].text, "Ann Lee: Lunch?   ");
    EXPECT_EQ(list[0].kind, c.shownAs);
    EXPECT_EQ(list[0].isRead, c.isRead);
  }
}

}  // namespace
}  // namespace lark
