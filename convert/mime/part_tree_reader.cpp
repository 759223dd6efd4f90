/*
 * Builds the tree of parts by recursive descent over one stream. ReadEntity fills in the content
 * fields, then either has ParseMultipartBody read the children, which come back to ReadEntity by
 * way of ReadBodyPart, or searches for the next delimiter and makes a body of what lies before it.
 * The calls share the position of `message_`, the stack `boundaries_` and the last search result
 * in `delimiter_`, by which a caller knows whether the line that ended a child is its own.
 * Enclosed messages and digests get a second reader over a part of the stream.
 */
#include "convert/mime/part_tree_reader.h"

#include <algorithm>
#include <utility>

#include "convert/coders/base64.h"
#include "convert/coders/quoted_printable.h"
#include "convert/core/crlf_converter.h"
#include "convert/core/errors.h"
#include "convert/core/memory_stream.h"
#include "convert/header/header_parser.h"
#include "convert/header/mail_lexer.h"
#include "convert/mime/part_roles.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

// Bounds the recursion as well as `boundaries_`: a multipart that would be the 65th on the stack
// isn't entered and becomes plain text.
constexpr size_t kMaxMultipartDepth = 64;
constexpr int kMaxMessageDepth = 4;

// "54455854" is 'TEXT'.
FourCharCode MacTypeFromHex(std::string_view text) {
  if (text.size() != 8) return kUnknownCode;
  FourCharCode code = 0;
  // '5' and '4' give 0x54, which is 'T'. The mask holds a character to four bits, so that it can't
  // reach into the digits before it.
  for (uint8_t c : UpperCase(text)) code = code << 4 | ((c >= 'A' ? c - 'A' + 10 : c - '0') & 15);
  return code;
}

// A line with its end; empty at the end of the data.
std::string TakeLine(ByteStream& stream) {
  std::string line;
  while (line.size() < MailLexer::kMaxHeaderBytes && !stream.AtEnd()) {
    line.push_back(static_cast<char>(stream.GetByte()));
    // A CR with an LF behind it doesn't end the line yet, so the pair stays together. The limit
    // above cuts a line without an end; its rest comes with the next call.
    if (line.back() == '\n' || (line.back() == '\r' && (stream.AtEnd() || stream.PeekByte() != '\n'))) break;
  }
  return line;
}

bool HasContentId(const MailHeader& header) {
  // Positions count from 1, so the last one is FieldCount() itself.
  for (size_t position = 1; position <= header.FieldCount(); ++position) {
    const bool isExtension = header.FieldKind(position) == HeaderNodeKind::ExtensionField;
    if (isExtension && header.GetExtensionField(position).name == "content-id") return true;
  }
  return false;
}

// False for a line that is neither a field nor the rest of one.
bool BelongsToHeader(std::string_view line) {
  // A line that begins with a blank continues a field, and one that begins with a line end is the
  // empty line behind the header.
  return line.find_first_of(" \t\r\n") == 0 || IsFieldLine(line);
}

}  // namespace

void PartTreeReader::ReadEntity(CMailPart& part, const MailHeader& header) {
  ReadContentFields(part, header);
  int64_t start = message_.Tell();
  std::string boundary = header.GetContentTypeParam("boundary");
  bool isMultipart = part.type == "multipart";
  if (isMultipart && !boundary.empty() && boundaries_.size() < kMaxMultipartDepth) {
    boundaries_.push_back(boundary);
    bool hasParts = ParseMultipartBody(part);
    boundaries_.pop_back();
    // A level above the remaining stack means that the last line found belongs to the multipart
    // just left, so its epilogue has to be passed over. Inside "b" within "a", "--b--" has level 2
    // against a stack of 1 and is searched past; "--a" has level 1 and must stay in `delimiter_`
    // for the outer loop.
    bool hasEpilogue = delimiter_.level > boundaries_.size();
    if (hasEpilogue) FindDelimiter();
    if (hasParts) return;
  } else {
    FindDelimiter();
  }
  // Without parts the whole body is kept as text, from `start` on, including any lines that were
  // passed over in the search.
  if (isMultipart) {
    part.type = "text";
    part.subtype = "plain";
    part.transferEncoding = TransferEncoding::k7Bit;
  }
  SetBody(part, start);
  if (!part.IsMessage() || part.role == PartRole::kFile) return;
  // ReadContentFields has renamed a digest to message/rfc822, so only the header still tells it
  // from a real message.
  const bool isDigest = header.GetContentType().type == "multipart";
  if (isDigest) return SplitDigest(part, boundary, start);
  part.enclosesFiles = EnclosesFiles(part, start);
}

// A digest of messages shows as one text. It is taken apart where a page stands beside them, or where files
// came with them, so that each of those messages can be enclosed.
void PartTreeReader::SplitDigest(CMailPart& part, const std::string& boundary, int64_t start) {
  if (boundary.empty() || enclosing_ == kMaxMessageDepth) return;
  // The second reader has a stack and a `delimiter_` of its own. Those of this reader must stay as
  // they are, since its callers still go by them.
  const auto body = message_.MakeSubStream(start, part.bodyLength);
  PartTreeReader reader(*body, textPart_, enclosing_ + 1, ignoresNativeCopy_);
  reader.boundaries_ = {boundary};
  // The count goes in and comes back, so that the limit on parts holds across both readers. It
  // isn't taken over when the digest stays one text.
  reader.partCount_ = partCount_;
  CMailPart digest(part.depth);
  digest.type = "multipart";
  digest.subtype = "digest";
  if (!reader.ParseMultipartBody(digest)) return;
  const bool hasPage =
      std::ranges::any_of(digest.children, [](const auto& child) { return child->Is("text", "html"); });
  if (!hasPage && !digest.HoldsFiles()) return;
  part = std::move(digest);
  partCount_ = reader.partCount_;
}

void PartTreeReader::ReadContentFields(CMailPart& part, const MailHeader& header) {
  auto [type, subtype] = header.GetContentType();
  part.type = type;
  part.subtype = subtype;
  if (part.Is("multipart", "digest")) {
    // With this type ReadEntity doesn't descend into the digest but takes its body in one piece,
    // which SplitDigest may then replace.
    part.type = "message";
    part.subtype = "rfc822";
  }
  // A damaged copy of the text is no document that came beside it.
  if (ignoresNativeCopy_ && part.Is("application", "larkspire")) part.subtype = "x-damaged";
  part.transferEncoding = header.GetTransferEncoding();
  part.name = header.GetFileName();
  part.isAttachment = header.IsAttachment();
  part.isPictureOfText = part.type == "image" && !part.isAttachment && HasContentId(header);
  // SettleRole takes no arguments, so the fields it could judge by have to be filled in before.
  part.SettleRole();
  part.macCreator = MacTypeFromHex(header.GetContentTypeParam("x-mac-creator"));
  part.macType = MacTypeFromHex(header.GetContentTypeParam("x-mac-type"));
  std::string charset = header.GetContentTypeParam("charset");
  if (part.type == "text" && !charset.empty()) part.charset = CharsetCodeFromName(charset);
}

// False when the body has no parts.
bool PartTreeReader::ParseMultipartBody(CMailPart& part) {
  // The boundary of this multipart was pushed last, so its level equals the size of the stack. A
  // smaller level is a delimiter further out and ends the loop. The first search passes the
  // preamble; after that, reading a part leaves the next delimiter in `delimiter_`.
  const size_t level = boundaries_.size();
  std::vector<std::unique_ptr<CMailPart>> parts;
  FindDelimiter();
  while (delimiter_.level == level && delimiter_.morePartsFollow) parts.push_back(ReadBodyPart(part));
  if (parts.empty()) return false;
  SettleParts(part, std::move(parts), textPart_);
  return true;
}

std::unique_ptr<CMailPart> PartTreeReader::ReadBodyPart(const CMailPart& parent) {
  // Counted before the body is read: the part that reaches the limit is already the one that takes
  // all the rest.
  ++partCount_;
  auto part = std::make_unique<CMailPart>(parent.depth + 1);
  auto header = ReadPartHeader();
  // Parts of a digest are messages unless they say otherwise. Such a parent comes from SplitDigest
  // alone.
  const bool isPlainMessage = parent.Is("multipart", "digest") && header->GetContentType().type.empty();
  if (isPlainMessage) header->SetContentType("message", "rfc822");
  ReadEntity(*part, *header);
  return part;
}

std::unique_ptr<MailHeader> PartTreeReader::ReadPartHeader() {
  SkipRestOfLine(message_);  // of the delimiter
  std::string text;
  size_t firstText = std::string::npos;  // where the first line stands that is no field
  // Reads ahead to an empty line, a delimiter or the limit, and gives back below what turns out to
  // be body.
  while (text.size() < MailLexer::kMaxHeaderBytes && !IsAtDelimiter()) {
    const std::string line = TakeLine(message_);
    if (firstText == std::string::npos && !BelongsToHeader(line)) firstText = text.size();
    text += line;
    if (line.find_first_not_of("\r\n") == std::string::npos) break;
  }
  size_t size = HeaderSize(text);
  // Where the empty line is missing, what looked like the header holds all of the body.
  if (message_.AtEnd() || IsAtDelimiter()) size = std::min(size, firstText);
  // With "Content-Type: text/plain", "Note: x" and "Hello all: x" before a delimiter, and line
  // ends of one byte, 46 bytes were read. The third line is no field and starts at 33, so 13 bytes
  // go back and become the body.
  message_.StepBack(static_cast<int64_t>(text.size() - size));
  text.resize(size);
  auto source = std::make_unique<CRLFConverter>(std::make_unique<ByteBuffer>(std::move(text)), LineEnd::kCr);
  return ParseMailHeader(std::move(source), HeaderMode::kFields);
}

// Whether the next line ends the part.
bool PartTreeReader::IsAtDelimiter() {
  const std::string line = TakeLine(message_);
  message_.StepBack(static_cast<int64_t>(line.size()));
  return LevelOfBoundaryLine(line, boundaries_) > 0;
}

void PartTreeReader::SetBody(CMailPart& part, int64_t start) {
  // The line end of an empty body belongs to the delimiter.
  part.bodyLength = std::max<int64_t>(delimiter_.position - start, 0);
  // Here the type names the encoding, which therefore overrides the header's before DecodeBody
  // chooses by it.
  if (part.Is("application", "uuencode")) {
    part.transferEncoding = TransferEncoding::kUuencode;
    part.subtype = "octet-stream";
  }
  const bool isDecoded = TryDecoding([&] { part.decodedStream = DecodeBody(part, start); });
  // What can't be decoded is shown as it came.
  if (!isDecoded) part.decodedStream = message_.MakeSubStream(start, part.bodyLength);
}

// Whether files came with an enclosed message: nobody could take them out of its text.
bool PartTreeReader::EnclosesFiles(const CMailPart& part, int64_t start) const {
  const bool isReadable = part.transferEncoding == TransferEncoding::k7Bit ||
                          part.transferEncoding == TransferEncoding::k8Bit ||
                          part.transferEncoding == TransferEncoding::kBinary;
  // Where the body can't be looked into, the answer is yes, as if there were files.
  if (!isReadable || enclosing_ == kMaxMessageDepth) return true;
  const auto body = message_.MakeSubStream(start, part.bodyLength);
  SkipPastHeader(*body);
  const auto header = ParseMailHeader(
      std::make_unique<CRLFConverter>(message_.MakeSubStream(start, body->Tell() - start), LineEnd::kCr),
      HeaderMode::kFields);
  // Both are thrown away after the question is answered. A text part of its own keeps the enclosed
  // texts out of `textPart_`.
  CMailPart parts;
  CurrentTextPart textPart;
  if (header->DescribesBody()) {
    PartTreeReader(*body, textPart, enclosing_ + 1).ReadEntity(parts, *header);
  } else {
    parts.DecodeLeaf(*body, kCharsetUsAscii);
  }
  return parts.HoldsFiles();
}

std::unique_ptr<ByteStream> PartTreeReader::DecodeBody(CMailPart& part, int64_t start) {
  std::unique_ptr<ByteStream> body = message_.MakeSubStream(start, part.bodyLength);
  // Moves `body` away, so it can be used once per call. It also takes back the dots doubled for
  // transport.
  auto withLineEnd = [&body](LineEnd lineEnd) {
    return std::make_unique<CRLFConverter>(std::move(body), lineEnd, DotHandling::kRemove);
  };
  switch (part.transferEncoding) {
    case TransferEncoding::kBinary:
      // Some mailers say that of common text. Files mustn't have their line ends changed.
      if (part.type != "text") return std::make_unique<DoubledDotRemover>(std::move(body));
      [[fallthrough]];
    case TransferEncoding::k7Bit:
    case TransferEncoding::k8Bit:
      return withLineEnd(part.Is("application", "applefile") ? LineEnd::kCr : LineEnd::kCrLf);
    case TransferEncoding::kBase64:
      // A dot is no base64 character, so there are none to take back.
      return std::make_unique<Base64Decoder>(std::move(body));
    case TransferEncoding::kQuotedPrintable:
      // Dots are removed beneath the decoder: one written as =2E at the start of a line was never
      // doubled.
      return std::make_unique<QPDecoder>(withLineEnd(LineEnd::kCrLf), QuotedPrintable::kBody);
    case TransferEncoding::kUuencode:
      return part.DecodeUUEncodedFile(std::move(body));
    default:
      return std::make_unique<DoubledDotRemover>(std::move(body));
  }
}

void PartTreeReader::FindDelimiter() {
  const bool onlyTheEndCounts = boundaries_.empty() || partCount_ >= kMaxMailParts;
  // With no boundary to look for, or too many parts, everything up to the end is one body. The
  // search still runs there to set `delimiter_`.
  if (onlyTheEndCounts) message_.SkipToEnd();
  delimiter_ = FindBoundaryLine(message_, boundaries_);
}

}  // namespace lark
