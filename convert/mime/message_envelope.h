#pragma once

#include <cstdint>
#include <string>

#include "convert/core/date_record.h"
#include "convert/core/str255.h"
#include "convert/mime/address_list.h"

namespace lark {

// What a message says about itself, on its way between an Internet header and a stored message. Texts are in
// the Macintosh set.
struct MessageEnvelope {
  static constexpr int16_t kNoPriority = 255;

  // Japanese texts that came without their charset become Shift-JIS.
  void ConvertJapaneseTexts();

  AddressList sender;
  AddressList from;
  AddressList resentFrom;
  AddressList replyTo;
  AddressList dispositionNotificationTo;
  AddressList to;
  AddressList cc;

  Str255 shortSubject;  // cut to 27 characters; stored messages take the whole one
  Str255 subject;
  DateRecord date = DateRecord().SetNow();
  int16_t priority = kNoPriority;  // 1 is the most urgent
  bool receiptRequested = false;
  bool isReport = false;  // about the delivery or reading of another message
  bool hasStyledText = false;
  bool hasDate = false;  // `date` comes from the message
  bool isUnsend = false;
  std::string messageId;
};

// Converts the text when one of the Japanese encodings shows in it; the result is cut to 254 bytes.
void ConvertJapaneseText(Str255& text);

}  // namespace lark
