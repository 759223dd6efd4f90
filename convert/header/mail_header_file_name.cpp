/*
 * Finds the name that the content fields give to a file, in the Macintosh set where its charset is
 * known. GetFileName tries its sources in turn, and an empty string from one sends it on to the
 * next. GetExtendedParam gathers the percent-encoded or split forms and leaves the charset to
 * MacTextFromExtended; GetMacParam converts a plain value run by run.
 */
#include <charconv>
#include <string>

#include "convert/coders/charset_registry.h"
#include "convert/coders/latin1_text.h"
#include "convert/header/mail_header.h"

namespace lark {
namespace {

// A '%' counts only with two hex digits behind it, otherwise it is copied as it stands: "%20%zz"
// gives " %zz". The size is tested first, so that from_chars never reads past the end.
std::string PercentDecoded(std::string_view text) {
  std::string decoded;
  while (!text.empty()) {
    uint8_t byte = 0;
    const char* digits = text.data() + 1;
    const bool isCoded =
        text[0] == '%' && text.size() > 2 && std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2;
    decoded.push_back(isCoded ? static_cast<char>(byte) : text[0]);
    text.remove_prefix(isCoded ? 3 : 1);
  }
  return decoded;
}

// Of a text such as "utf-8'en'na\xC3\xAFve.txt".
std::string MacTextFromExtended(std::string_view extended) {
  const size_t charsetEnd = extended.find('\'');
  const size_t languageEnd = extended.find('\'', charsetEnd + 1);
  if (charsetEnd == std::string_view::npos || languageEnd == std::string_view::npos) {
    return std::string(extended);
  }
  uint8_t charset = CharsetCodeFromName(extended.substr(0, charsetEnd));
  std::string text(extended.substr(languageEnd + 1));
  // Without a known charset there is nothing to convert from, so the bytes go back without their
  // prefix.
  if (charset == kCharsetUnknown) return text;
  text = ReadAsLatin1(std::move(text), charset);
  constexpr size_t kLongestRun = 253;
  CharsetString packed;
  packed.AssignText(std::string_view(text).substr(0, kLongestRun), charset);
  return packed.Text().ToMacString().Text();
}

}  // namespace

std::string MailHeader::GetFileName() const {
  using enum HeaderNodeKind;
  std::string name = GetExtendedParam(ContentTypeField, "name");
  if (name.empty()) name = GetMacParam(ContentTypeField, "name");
  if (name.empty()) name = GetExtendedParam(ContentDispositionField, "filename");
  if (name.empty()) name = GetMacParam(ContentDispositionField, "filename");
  return name;
}

std::string MailHeader::GetMacParam(HeaderNodeKind kind, std::string_view name) const {
  std::string text;
  for (CharsetRun run = ParamText(kind, name).FirstRun(); !run.IsEnd(); run.Next()) {
    if (run.CharsetCode() == kCharsetUsAscii) {
      text += run.Text();
      continue;
    }
    CharsetString part;
    part.AssignText(run.Text(), run.CharsetCode());
    text += part.Text().ToMacString().View();
  }
  return text;
}

std::string MailHeader::GetExtendedParam(HeaderNodeKind kind, const std::string& name) const {
  std::string whole = GetParam(kind, name + "*");
  if (!whole.empty()) return MacTextFromExtended(PercentDecoded(whole));

  constexpr int kMostPieces = 20;
  std::string text;
  bool isExtended = false;
  for (int number = 0; number < kMostPieces; ++number) {
    const std::string pieceName = name + "*" + std::to_string(number);
    const std::string plain = GetParam(kind, pieceName), coded = GetParam(kind, pieceName + "*");
    if (plain.empty() && coded.empty()) break;
    // One coded piece is enough to make the joined text start with a charset prefix. Plain pieces
    // alone must not be split at apostrophes: "it's bob's" would shrink to "s".
    isExtended |= !coded.empty();
    text += plain.empty() ? PercentDecoded(coded) : plain;
  }
  return isExtended ? MacTextFromExtended(text) : text;
}

}  // namespace lark
