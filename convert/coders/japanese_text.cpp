/*
 * Converts text between Shift-JIS and the encodings used in mail, and finds out which of these a
 * text is in. Both filters hand one byte at a time to a method that takes the rest of a pair or an
 * escape sequence from the source itself. The character set in force is kept in mode_ across
 * blocks, so Reset must put it back along with the base class. Pairs are recalculated by way of a
 * running number, in rows of 94 characters on the JIS side and 188 on the other.
 */
#include "convert/coders/japanese_text.h"

#include <algorithm>

#include "convert/core/char_ports.h"
#include "convert/core/str255.h"

namespace lark {
namespace {

constexpr uint8_t kEscape = 27;
constexpr uint8_t kEucSingleShift = 0x8E;
constexpr size_t kBlockSize = 2048;

constexpr bool IsKatakana(uint8_t byte) { return byte >= 0xA1 && byte <= 0xDF; }
constexpr bool IsEuc(uint8_t byte) { return byte >= 0xA1 && byte <= 0xFE; }

void Put(BytePair pair, OutputBlock& out) {
  out.Put(pair.first);
  out.Put(pair.second);
}

}  // namespace

BytePair ShiftJisToJis(BytePair shiftJis) {
  auto [lead, trail] = shiftJis;
  // Each lead byte covers two JIS rows, hence 188 characters. The leads leave out A0 to DF and the
  // trails 7F, gaps that the two cases close up. 93 FA gives 18 * 188 + 185 = 3569, which is 37 *
  // 94 + 91 and so 46 7C.
  auto row = static_cast<uint8_t>(lead <= 0x9F ? lead - 0x81 : lead - 0xC1);
  auto cell = static_cast<uint8_t>(trail <= 0x7F ? trail - 0x40 : trail - 0x41);
  auto code = static_cast<uint16_t>(row * 188 + cell);
  return {static_cast<uint8_t>(code / 94 + 0x21), static_cast<uint8_t>(code % 94 + 0x21)};
}

BytePair JisToShiftJis(BytePair jis) {
  auto code = static_cast<uint16_t>(((jis.first & 0x7F) - 0x21) * 94 + ((jis.second & 0x7F) - 0x21));
  int lead = code / 188;
  // The 31 leads 81 to 9F are followed by E0, and trails from 7F on move up by one. EUC B0 A1 has
  // the number 15 * 94 = 1410, or 7 * 188 + 94, and becomes 88 9F.
  int trail = code % 188 + 0x40;
  return {static_cast<uint8_t>(lead + (lead < 31 ? 0x81 : 0xC1)),
          static_cast<uint8_t>(trail + (trail >= 0x7F ? 1 : 0))};
}

void MacToISO2022JP::Reset() {
  mode_ = JisMode::kAscii;
  ByteFilter::Reset();
}

void MacToISO2022JP::SwitchTo(JisMode mode, OutputBlock& out) {
  if (mode == mode_) return;
  mode_ = mode;
  out.Append(mode == JisMode::kAscii ? "\x1B(B" : mode == JisMode::kJis0208 ? "\x1B$B" : "\x1B(I");
}

bool MacToISO2022JP::Convert(OutputBlock& out) {
  while (out.Size() < kBlockSize && !Source().AtEnd()) ConvertByte(Source().GetByte(), out);
  if (!Source().AtEnd()) return true;
  SwitchTo(JisMode::kAscii, out);
  return false;
}

// Line ends are below 80, so they switch back to ASCII first. Bytes that fit none of the three
// cases, such as 80 and FF, are dropped.
void MacToISO2022JP::ConvertByte(uint8_t byte, OutputBlock& out) {
  if (byte < 0x80) {
    SwitchTo(JisMode::kAscii, out);
    out.Put(byte);
  } else if (IsKatakana(byte)) {
    SwitchTo(JisMode::kKatakana, out);
    out.Put(byte & 0x7F);
  } else if (IsShiftJisLead(byte)) {
    SwitchTo(JisMode::kJis0208, out);
    if (!Source().AtEnd()) Put(ShiftJisToJis({byte, Source().GetByte()}), out);
  }
}

void ISO2022JPToMac::Reset() {
  mode_ = JisMode::kAscii;
  ByteFilter::Reset();
}

bool ISO2022JPToMac::Convert(OutputBlock& out) {
  while (out.Size() < kBlockSize) {
    uint8_t byte = Source().GetByte();
    switch (sourceCharset_) {
      case kCharsetIso2022Jp:
      case kCharsetJisEscapes:
        ConvertJis(byte, out);
        break;
      case kCharsetEucJp:
        ConvertEuc(byte, out);
        break;
      case kCharsetShiftJis:
        out.Put(byte);
        break;
      default:
        Source().SkipToEnd();
        return false;
    }
  }
  return true;
}

// Behind an ESC: takes the rest of the sequence. False when it isn't one that selects a character set.
bool ISO2022JPToMac::ReadEscape() {
  if (Source().AtEnd()) return false;
  // Only peeked at, so that after another escape, such as ESC [, this byte is still there to be
  // read as text.
  uint8_t kind = Source().PeekByte();
  if (kind != '$' && kind != '(') return false;
  Source().Consume(1);
  uint8_t set = Source().GetByte();
  if (kind == '$' && (set == 'B' || set == '@')) mode_ = JisMode::kJis0208;
  if (kind == '(' && (set == 'B' || set == 'H' || set == 'J')) mode_ = JisMode::kAscii;
  if (kind == '(' && set == 'I') mode_ = JisMode::kKatakana;
  return true;
}

void ISO2022JPToMac::ConvertJis(uint8_t byte, OutputBlock& out) {
  if (byte == kEscape && ReadEscape()) return;
  // Text may lack the escape before a line end. This has to come ahead of the switch, or the line
  // end would be taken for half a pair.
  if (byte == '\r') mode_ = JisMode::kAscii;
  switch (mode_) {
    case JisMode::kAscii:
      return out.Put(byte);
    case JisMode::kJis0208:
      return Put(JisToShiftJis({byte, Source().GetByte()}), out);
    case JisMode::kKatakana:
      return out.Put(byte | 0x80);
  }
}

void ISO2022JPToMac::ConvertEuc(uint8_t byte, OutputBlock& out) {
  if (IsEuc(byte)) {
    BytePair pair{byte, Source().GetByte()};
    Put(IsEuc(pair.second) ? JisToShiftJis(pair) : pair, out);
  } else if (byte == kEucSingleShift) {
    uint8_t katakana = Source().GetByte();
    if (IsKatakana(katakana)) out.Put(katakana);
  } else {
    out.Put(byte);
  }
}

namespace {

// ESC $ B or ESC $ @, of which the ESC is already taken.
bool SelectsJis0208(ByteStream& text) {
  if (text.AtEnd() || text.GetByte() != '$' || text.AtEnd()) return false;
  uint8_t set = text.GetByte();
  return set == 'B' || set == '@';
}

}  // namespace

uint8_t DetectJapaneseEncoding(ByteStream& text) {
  return DetectJapaneseEncoding(text, LoadString(kJapaneseDetectionLetters));
}

// Goes on until a byte or pair decides. Pairs that may be EUC as well as Shift-JIS decide only when one of
// the two is looked for.
uint8_t DetectJapaneseEncoding(ByteStream& text, std::string_view letters) {
  auto isLookedFor = [letters](uint8_t wanted) {
    return std::any_of(letters.begin(), letters.end(),
                       [wanted](char c) { return ToUpperAscii(c) == wanted; });
  };
  const bool euc = isLookedFor('E'), jis = isLookedFor('J'), shiftJis = isLookedFor('S');
  if (!euc && !jis && !shiftJis) return kCharsetUnknown;
  bool allAscii = true;
  while (!text.AtEnd()) {
    uint8_t byte = text.GetByte();
    if (byte <= 0x80) {
      if (jis && allAscii && byte == kEscape && SelectsJis0208(text)) return kCharsetJisEscapes;
      continue;
    }
    allAscii = false;
    if (text.AtEnd()) break;
    uint8_t next = text.PeekByte();
    bool isEucPair = IsEuc(byte) && IsEuc(next);
    // Rows above 0xEF hold no characters of the standard.
    bool isShiftJisPair = byte <= 0xEF && IsShiftJisPair(byte, next);
    if (isShiftJisPair && !isEucPair) return shiftJis ? kCharsetShiftJis : kCharsetUnknown;
    // A first byte from A1 to DF could also be a katakana of its own in Shift-JIS, so such a pair
    // proves nothing: B0 A1 stays open when both are looked for.
    if (isEucPair && !isShiftJisPair && !IsKatakana(byte)) return euc ? kCharsetEucJp : kCharsetUnknown;
    if (!euc || !shiftJis) return euc ? kCharsetEucJp : shiftJis ? kCharsetShiftJis : kCharsetUnknown;
    // Katakana take one byte in Shift-JIS, so the byte behind is looked at again; otherwise the
    // whole pair is passed. In E0 A1 88 9F the first pair is open and the second decides.
    if (!IsKatakana(byte)) text.Consume(1);
  }
  return allAscii ? kCharsetUsAscii : kCharsetUnknown;
}

}  // namespace lark
