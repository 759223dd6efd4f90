/*
 * Runs both subjects and each name in the seven address lists through ConvertJapaneseText, which
 * replaces a text in place only when its bytes show a Japanese encoding.
 */
#include "convert/mime/message_envelope.h"

#include "convert/coders/charset_registry.h"
#include "convert/coders/japanese_text.h"
#include "convert/core/memory_stream.h"

namespace lark {
namespace {

// Only a name without encoded words can be Japanese that didn't tell its charset.
void ConvertJapaneseNameList(CharsetString& name) {
  CharsetRun run = name.Text().FirstRun();
  // The sizes agree only when nothing follows the first run; a name of several runs is left alone.
  if (run.CharsetCode() != kCharsetUsAscii || run.Size() + 1 != name.Text().TotalSize()) return;
  Str255 text(run.Text());
  ConvertJapaneseText(text);
  if (text == run.Text()) return;
  name.AssignText(text.View().substr(0, ShiftJisCut(text.View(), 253)), kCharsetMacAscii);
}

}  // namespace

void MessageEnvelope::ConvertJapaneseTexts() {
  ConvertJapaneseText(shortSubject);
  ConvertJapaneseText(subject);
  for (AddressList* list : {&sender, &from, &resentFrom, &replyTo, &dispositionNotificationTo, &to, &cc}) {
    for (AddressEntry& entry : *list) ConvertJapaneseNameList(entry.displayName);
  }
}

void ConvertJapaneseText(Str255& text) {
  constexpr size_t kLongestResult = 254;
  ByteStreamOnPascal source(text);
  uint8_t charset = DetectJapaneseEncoding(source);
  if (!IsJapaneseText(charset)) return;
  char converted[kLongestResult];
  // Detection has read from the first stream, so a new one starts over. The text is replaced only
  // after the result is complete.
  size_t size =
      ISO2022JPToMac(std::make_unique<ByteStreamOnPascal>(text), charset).Read(converted, sizeof converted);
  text.AssignBytes({converted, size});
}

}  // namespace lark
