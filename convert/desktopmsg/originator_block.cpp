#include "convert/desktopmsg/originator_block.h"

#include <algorithm>

#include "convert/desktopmsg/message_sections.h"
#include "convert/mime/address_blocks.h"

namespace lark {

void WriteEnvelopeAddressBlock(VELLO_File& file, const MessageEnvelope& envelope) {
  // The From addresses come last in the section, but first where room is short.
  std::string records;
  if (!envelope.from.empty()) envelope.from.StoreAll(records, kFromType, envelope.replyTo.empty());
  const auto fromSize = static_cast<ptrdiff_t>(records.size());
  envelope.sender.StoreAll(records, kSenderType);
  // The desktop client answers to these as well.
  envelope.resentFrom.StoreAll(records, kReplyToType);
  envelope.replyTo.StoreAll(records, kReplyToType);
  envelope.dispositionNotificationTo.StoreAll(records, kNotificationType);
  std::rotate(records.begin(), records.begin() + fromSize, records.end());

  ClearStoredAddressLinks(records);
  WriteSection(file, records);
}

}  // namespace lark
