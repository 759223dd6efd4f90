#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "ticker/lt_pref_data.h"

namespace lark {

enum class ItemKind : uint8_t {
  kNotice,     // of the ticker itself
  kUrgent,     // mail
  kMessage,    // mail
  kReceipt,    // mail
  kSeparator,  // between the end of the list and its beginning
};

// What the ticker knows of one message. Texts are Windows-1252.
struct MailEntry {
  std::string subject;
  std::string sender;
  uint16_t kind = 0;  // 0 is a receipt, 1 an urgent message
  bool isRead = false;
};

// One line of the ticker.
struct LtViewItem {
  explicit LtViewItem(const MailEntry& mail);
  LtViewItem(ItemKind itemKind, std::string line) : kind(itemKind), text(std::move(line)) {}

  ItemKind kind;
  bool isRead = false;
  std::string text;

  bool operator==(const LtViewItem&) const = default;
};

// In the order in which they scroll by.
using LtViewList = std::vector<LtViewItem>;

// Adds the mail if the user wants to see it, and answers whether he does.
bool AddTickerItemIfShown(LtViewList& list, const DisplaySettings& display, const MailEntry& mail);

}  // namespace lark
