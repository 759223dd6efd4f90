/*
 * Turns a mail entry into a ticker line, unless the display settings hide its kind or its read
 * state.
 */
#include "ticker/lt_view_list.h"

namespace lark {
namespace {

constexpr uint16_t kReceiptWord = 0;
constexpr uint16_t kUrgentWord = 1;

ItemKind KindOf(uint16_t word) {
  if (word == kReceiptWord) return ItemKind::kReceipt;
  return word == kUrgentWord ? ItemKind::kUrgent : ItemKind::kMessage;
}

}  // namespace

LtViewItem::LtViewItem(const MailEntry& mail)
    : kind(KindOf(mail.kind)), isRead(mail.isRead), text(mail.sender + ": " + mail.subject + "   ") {}

bool AddTickerItemIfShown(LtViewList& list, const DisplaySettings& display, const MailEntry& mail) {
  // A read receipt must pass both tests: even with receipts wanted, unreadOnly still drops it.
  if (mail.kind == kReceiptWord && !display.returnReceipts) return false;
  if (mail.isRead && display.unreadOnly) return false;
  list.emplace_back(mail);
  return true;
}

}  // namespace lark
