/*
 * Prepares the header of a body part and writes header and body to a file. SetMultipart and
 * SetFileName only change the header, so they have to be called before WritePartHeader, which
 * turns it into bytes as it stands then. Both writers end in WritePartBody, which takes over the
 * stream and pulls it through a CRLFConverter into the file.
 */
#include "convert/outbound/part_writing.h"

#include <algorithm>
#include <utility>

#include "convert/coders/charset_registry.h"
#include "convert/coders/html_text.h"
#include "convert/core/char_ports.h"
#include "convert/core/file_stream.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

// Macintosh text as Windows-1252, with all but plain letters coded.
std::string PercentCoded(std::string_view macText) {
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  std::string coded;
  for (uint8_t macByte : macText) {
    // The Mac byte is translated first, so the digits belong to Windows-1252: Mac 0x8E becomes
    // 0xE9 and is written as %E9.
    const uint8_t byte = kMacToWindows[macByte];
    if (IsAsciiLetter(byte)) {
      coded += static_cast<char>(byte);
    } else {
      coded += {'%', kDigits[byte >> 4], kDigits[byte & 15]};
    }
  }
  return coded;
}

// Letters lose their accents. A sign becomes "_" and never similar ones: "1/2" would be a path.
std::string PlainName(std::string_view macText) {
  constexpr uint8_t kSharpS = 0xDF;  // the letter that has no capital
  std::string name;
  for (const char c : MacToWindows(macText)) {
    const auto byte = static_cast<uint8_t>(c);
    // A byte counts as a letter when its capital and small forms differ, a test that sharp s would
    // fail.
    const bool isLetter = ToUpper(byte) != ToLower(byte) || byte == kSharpS;
    name += byte < 0x80 || isLetter ? AsciiLikeness({&c, 1}) : "_";
  }
  return name;
}

}  // namespace

void SetMultipart(MailHeader& header, std::string_view subtype, const std::string& boundary) {
  header.SetContentType("multipart", subtype);
  header.SetContentTypeParam("boundary", boundary, kCharsetUsAscii);
}

void SetFileName(MailHeader& header, const Str255& name, uint8_t headerCharset) {
  std::string text = name.Text();
  if (!IsAscii(text) && headerCharset != kCharsetIso2022Jp) {
    // The name is coded before PlainName replaces it, as the accents are gone afterwards. Between
    // the two quotes stands an empty language tag.
    header.SetContentTypeParam("name*", "windows-1252''" + PercentCoded(text), kCharsetUsAscii);
    if (headerCharset != kCharsetMacAscii) text = PlainName(text);
  }
  header.SetContentTypeParam("name", text, kCharsetMacAscii);
}

void WritePartHeader(VELLO_File& file, MailHeader& header, LineEnd lineEnd) {
  WritePartBody(file, header.Write(), DotHandling::kNone, lineEnd);
}

void WritePartBody(VELLO_File& file, std::unique_ptr<ByteStream> body, DotHandling dots, LineEnd lineEnd) {
  CRLFConverter lines(std::move(body), lineEnd, dots);
  CopyStreamToFile(lines, file);
}

}  // namespace lark
