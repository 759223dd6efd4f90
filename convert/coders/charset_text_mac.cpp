// The two ways between header texts and the Macintosh strings of stored messages.

#include <algorithm>
#include <memory>
#include <string>

#include "convert/coders/charset_registry.h"
#include "convert/coders/charset_text.h"
#include "convert/coders/conversion_tables.h"
#include "convert/coders/japanese_text.h"
#include "convert/core/byte_table.h"
#include "convert/core/errors.h"
#include "convert/core/memory_stream.h"

namespace lark {
namespace {

constexpr std::string_view kUnreadable = "(?)";

bool IsAscii(std::string_view text) {
  return std::all_of(text.begin(), text.end(), [](uint8_t byte) { return byte < 0x80; });
}

template <typename Filter>
Str255 ReadThrough(std::string_view text) {
  Filter filter(std::make_unique<ByteStreamOnMemory>(text));
  char converted[Str255::kCapacity];
  return Str255({converted, filter.Read(converted, sizeof converted)});
}

// The text of a run in the Macintosh set. mac_error when there is no table for its charset.
Str255 ToMac(const CharsetRun& run) {
  std::string_view name = run.CharsetName();
  // Escape sequences change what the bytes after them mean, so this charset needs a filter; a
  // table of single bytes can't do it.
  if (run.CharsetCode() == kCharsetIso2022Jp) return ReadThrough<ISO2022JPToMac>(run.Text());

  Str255 text(run.Text());
  bool isMac = name.empty() || run.CharsetCode() == kCharsetMacAscii;
  if (!isMac) text.Translate(ByteTable::ByteTableFromResource(name, "Apple"), false);
  return text;
}

}  // namespace

Str255 ConstCharsetText::ToMacString() const {
  Str255 result;
  // Each run is converted under its own try, so an unreadable one becomes the mark and the others
  // are kept.
  for (CharsetRun run = FirstRun(); !run.IsEnd(); run.Next()) {
    Str255 text;
    try {
      text = ToMac(run);
    } catch (const mac_error&) {
      text = Str255(kUnreadable);
    }
    bool mayBeReplaced = run.CharsetCode() == kCharsetIso2022Jp;
    // After 250 bytes, a Japanese run of 10 would reach 260; the mark takes its place and makes
    // 253. Runs in other charsets are left as they are, and for them Append meets the overflow.
    if (mayBeReplaced && result.Length() + text.Length() > Str255::kCapacity) text = Str255(kUnreadable);
    result.Append(text);
  }
  return result;
}

void CharsetString::FromMacString(const Str255& macText, uint8_t charsetCode) {
  // Done first, so the text is empty for an empty input and also when a later step throws.
  Clear();
  if (macText.IsEmpty()) return;

  Str255 text = macText;
  if (charsetCode != kCharsetIso2022Jp) {
    try {
      text.Translate(ByteTable::ByteTableFromResource("Apple", CharsetNameFromCode(charsetCode)), true);
    } catch (const mac_error&) {
      text.Translate(ByteTable(), true);  // no such table: the bytes stay
    }
  } else if (!IsAscii(macText.View())) {
    // Only text with bytes from 0x80 up comes here; plain ASCII goes on to AssignText.
    text = ReadThrough<MacToISO2022JP>(macText.View());
    // Labelled directly, because the converted text is 7-bit and IsAscii could not tell it from
    // us-ascii.
    Text().AppendRun(text.View(), kCharsetIso2022Jp);
    return;
  }
  AssignText(text.View(), IsAscii(text.View()) ? kCharsetUsAscii : charsetCode);
}

}  // namespace lark
