/*
 * Reads and sets the MIME fields of a header: content type, disposition, transfer encoding and
 * their parameters. A parameter is a child node of its field, with its name as the node's string
 * and its value in its first child, and both the readers and SetContentTypeParam rely on that
 * shape. Lookups go from FindField through ParameterNode to ParamText, and a missing field or
 * parameter comes out as an empty value. File names take a longer way, in which split pieces are
 * joined before their charset or encoded words are decoded. SetContentType has to come before
 * SetContentTypeParam, since it clears the parameters.
 */
#include <algorithm>
#include <charconv>
#include <iterator>
#include <string>

#include "convert/coders/charset_registry.h"
#include "convert/coders/encoded_words.h"
#include "convert/coders/latin1_text.h"
#include "convert/header/mail_header.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

// Serves both directions: reading searches it by name, writing by encoding. Names must be in lower
// case here, because the text of the field is lowered before the comparison.
struct EncodingName {
  std::string_view name;
  TransferEncoding encoding;
};
// The first name of an encoding is the one that is written.
constexpr EncodingName kEncodingNames[] = {
    {"7bit", TransferEncoding::k7Bit},
    {"8bit", TransferEncoding::k8Bit},
    {"binary", TransferEncoding::kBinary},
    {"base64", TransferEncoding::kBase64},
    {"quoted-printable", TransferEncoding::kQuotedPrintable},
    {"x-uuencode", TransferEncoding::kUuencode},
    {"uuencode", TransferEncoding::kUuencode},
};

}  // namespace

// Splits at the first slash only, so "Multipart/X/Y" gives "multipart" and "x/y". Without a slash
// the whole text is the type, and DescribesBody then doesn't count it as a description.
MailHeader::MediaType MailHeader::GetContentType() const {
  size_t position = FindField(HeaderNodeKind::ContentTypeField);
  if (position == 0) return {};
  std::string text = LowerCase(NodeString(FieldNode(position)));
  size_t slash = text.find('/');
  if (slash == std::string::npos) return {text, ""};
  return {text.substr(0, slash), text.substr(slash + 1)};
}

// A missing encoding reads as k7Bit, so a lone "Content-Type: text/plain" gives false. The same
// type with base64 gives true, and so does base64 without any content type.
bool MailHeader::DescribesBody() const {
  if (GetMimeVersion().major > 0) return true;
  const MediaType mediaType = GetContentType();
  const TransferEncoding encoding = GetTransferEncoding();
  // Plain text of old mailers may hold encoded files.
  const bool isPlain = mediaType == MediaType{"text", "plain"} &&
                       (encoding == TransferEncoding::k7Bit || encoding == TransferEncoding::k8Bit);
  const bool isEncoded =
      encoding == TransferEncoding::kQuotedPrintable || encoding == TransferEncoding::kBase64;
  return isEncoded || (!mediaType.subtype.empty() && !isPlain);
}

void MailHeader::SetContentType(std::string_view type, std::string_view subtype) {
  // An existing field is reused and keeps its place among the fields.
  NodeId field = FirstFieldNode(HeaderNodeKind::ContentTypeField);
  SetNodeString(field, std::string(type) + "/" + std::string(subtype));
  while (ChildCount(field) > 0) RemoveChild(field, NthChild(field, 1));
}

// The plain form wins here, while GetFileName prefers the extended one. An empty plain value
// counts as missing and leads on to the pieces.
std::string MailHeader::GetContentTypeParam(std::string_view name) const {
  const std::string value = GetParam(HeaderNodeKind::ContentTypeField, name);
  return value.empty() ? GetExtendedParam(HeaderNodeKind::ContentTypeField, std::string(name)) : value;
}

std::string MailHeader::GetDispositionParam(std::string_view name) const {
  return GetParam(HeaderNodeKind::ContentDispositionField, name);
}

// Parameters are nodes of their own, so "attachment; filename=C.txt" still compares as
// "attachment".
bool MailHeader::IsAttachment() const {
  const size_t position = FindField(HeaderNodeKind::ContentDispositionField);
  return position != 0 && LowerCase(NodeString(FieldNode(position))) == "attachment";
}

// Empty when there is no such parameter.
ConstCharsetText MailHeader::ParamText(HeaderNodeKind kind, std::string_view name) const {
  // Refers to a literal, so it stays valid after the return. A text that is found refers to the
  // tree instead and lasts until the header is changed.
  const ConstCharsetText none("");
  size_t position = FindField(kind);
  if (position == 0) return none;
  NodeId parameter = ParameterNode(FieldNode(position), name);
  return parameter == kNoNode ? none : ConstCharsetText(NodeText(NthChild(parameter, 1)));
}

// Gives the bytes of the first run as they are stored, with no conversion. GetMacParam is the one
// that joins all runs.
std::string MailHeader::GetParam(HeaderNodeKind kind, std::string_view name) const {
  CharsetRun value = ParamText(kind, name).FirstRun();
  return value.IsEnd() ? std::string() : std::string(value.Text());
}

// When a name occurs twice, the first one counts. The result is kNoNode rather than an exception,
// so that callers can add the parameter or report an empty value.
NodeId MailHeader::ParameterNode(NodeId field, std::string_view name) const {
  std::string wanted = LowerCase(name);
  for (size_t n = 1; n <= ChildCount(field); ++n) {
    NodeId parameter = NthChild(field, n);
    if (LowerCase(NodeString(parameter)) == wanted) return parameter;
  }
  return kNoNode;
}

void MailHeader::SetContentTypeParam(std::string_view name, std::string_view value, uint8_t charsetCode) {
  CharsetString valueText;
  valueText.AssignText(value, charsetCode);

  // Without a content type the position is 0, and the call ends in a mac_error.
  NodeId field = FieldNode(FindField(HeaderNodeKind::ContentTypeField));
  NodeId parameter = ParameterNode(field, name);
  if (parameter == kNoNode) {
    parameter = NewNode(HeaderNodeKind::ParameterNode);
    SetNodeString(parameter, name);
    // The text node has to exist before the value is set, as the last line writes to the first
    // child for new and old parameters alike. An old parameter keeps its place and the spelling of
    // its name.
    NewChild(parameter, HeaderNodeKind::TextNode);
    AddChild(field, parameter);
  }
  SetNodeText(NthChild(parameter, 1), valueText.Text().Packed());
}

TransferEncoding MailHeader::GetTransferEncoding() const {
  size_t position = FindField(HeaderNodeKind::ContentTransferEncodingField);
  if (position == 0) return TransferEncoding::k7Bit;
  std::string text = LowerCase(NodeString(FieldNode(position)));
  // What stands behind the name, a comment or a semicolon, must not cost an attachment.
  text.resize(std::min(text.find_first_of(" ;"), text.size()));
  // By now "BASE64 (x)" has become "base64". A name that isn't in the table, such as "x-gzip",
  // gives kUnknown, which is distinct from the k7Bit of a missing field.
  auto found = std::find_if(std::begin(kEncodingNames), std::end(kEncodingNames),
                            [&text](const EncodingName& known) { return known.name == text; });
  return found == std::end(kEncodingNames) ? TransferEncoding::kUnknown : found->encoding;
}

// The search stops at the first match, so kUuencode is written as "x-uuencode". An encoding
// without a name, such as kUnknown, sets an empty text.
void MailHeader::SetTransferEncoding(TransferEncoding encoding) {
  auto found = std::find_if(std::begin(kEncodingNames), std::end(kEncodingNames),
                            [encoding](const EncodingName& known) { return known.encoding == encoding; });
  SetNodeString(FirstFieldNode(HeaderNodeKind::ContentTransferEncodingField),
                found == std::end(kEncodingNames) ? std::string_view() : found->name);
}

namespace {

std::string PercentDecoded(std::string_view text) {
  std::string decoded;
  while (!text.empty()) {
    uint8_t byte = 0;
    const char* digits = text.data() + 1;
    // Both digits must be consumed: for "%4g" from_chars stops after the 4, and the '%' is copied
    // alone. Two hex digits can't exceed 255, so the byte never overflows.
    const bool isCoded =
        text[0] == '%' && text.size() > 2 && std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2;
    decoded.push_back(isCoded ? static_cast<char>(byte) : text[0]);
    text.remove_prefix(isCoded ? 3 : 1);
  }
  return decoded;
}

// Text that doesn't tell its charset stays as it came.
std::string MacText(ConstCharsetText packed) {
  std::string text;
  for (CharsetRun run = packed.FirstRun(); !run.IsEnd(); run.Next()) {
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

// MacText returns a string of its own, so nothing refers to the decoded words after this
// expression.
std::string MacTextFromWords(std::string_view text) { return MacText(DecodeEncodedWords(text).Text()); }

// Of a text such as "utf-8'en'na\xC3\xAFve.txt".
std::string MacTextFromExtended(std::string_view extended) {
  const size_t charsetEnd = extended.find('\'');
  const size_t languageEnd = extended.find('\'', charsetEnd + 1);
  // Two apostrophes are needed to set off charset and language. With fewer there is no prefix, and
  // the text may still hold encoded words.
  if (charsetEnd == std::string_view::npos || languageEnd == std::string_view::npos) {
    return MacTextFromWords(extended);
  }
  uint8_t charset = CharsetCodeFromName(extended.substr(0, charsetEnd));
  std::string text(extended.substr(languageEnd + 1));
  ReadForeignText(text, charset);
  text = ReadAsLatin1(std::move(text), charset);
  // The limit applies to the text as the readers above left it, not to its percent-encoded form,
  // which may be much longer. What goes beyond it is cut off.
  constexpr size_t kLongestRun = 253;
  CharsetString packed;
  packed.AssignText(std::string_view(text).substr(0, kLongestRun), charset);
  return packed.Text().ToMacString().Text();
}

}  // namespace

// The content type goes before the disposition, and within each field the extended form goes
// before the plain one. With both filename=a.txt and filename*=UTF-8''%c3%a9 the second one is
// taken.
std::string MailHeader::GetFileName() const {
  using enum HeaderNodeKind;
  std::string name = GetExtendedParam(ContentTypeField, "name");
  if (name.empty()) name = GetMacParam(ContentTypeField, "name");
  if (name.empty()) name = GetExtendedParam(ContentDispositionField, "filename");
  if (name.empty()) name = GetMacParam(ContentDispositionField, "filename");
  return name;
}

std::string MailHeader::GetMacParam(HeaderNodeKind kind, std::string_view name) const {
  return MacText(ParamText(kind, name));
}

std::string MailHeader::GetExtendedParam(HeaderNodeKind kind, const std::string& name) const {
  std::string whole = GetMacParam(kind, name + "*");
  if (!whole.empty()) return MacTextFromExtended(PercentDecoded(whole));

  constexpr int kMostPieces = 20;
  std::string text;
  bool isExtended = false;
  // Pieces count from 0, and the first gap ends the name: with *0, *1 and *3 the last is ignored.
  // The limit bounds the search at 20 pieces.
  for (int number = 0; number < kMostPieces; ++number) {
    const std::string pieceName = name + "*" + std::to_string(number);
    const std::string plain = GetMacParam(kind, pieceName), coded = GetMacParam(kind, pieceName + "*");
    if (plain.empty() && coded.empty()) break;
    isExtended |= !coded.empty();
    // Only coded pieces are percent-decoded, so a '%' in a plain piece stays.
    text += plain.empty() ? PercentDecoded(coded) : plain;
  }
  // Decoding waits until all pieces are joined, because a mailer may split inside an encoded word:
  // "=?utf-8?B?w6l0w" and "6k=?=.txt" can only be decoded together.
  return isExtended ? MacTextFromExtended(text) : MacTextFromWords(text);
}

}  // namespace lark
