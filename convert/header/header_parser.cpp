#include "convert/header/header_parser.h"

#include <algorithm>
#include <string>

#include "convert/coders/charset_registry.h"
#include "convert/coders/encoded_words.h"
#include "convert/core/errors.h"
#include "convert/core/line_tools.h"
#include "convert/header/header_grammar.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

// Broken fields count too. Finding a field walks the whole list, so a hostile header mustn't make it long.
constexpr size_t kMaxFields = 4096;

using Production = NodeId (*)(MailLexer&, SyntaxTree&, HeaderNodeKind);

struct KnownField {
  std::string_view name;
  HeaderNodeKind kind;
  Production parse;
};
constexpr KnownField kKnownFields[] = {
    {"from", HeaderNodeKind::FromField, ParseAddressList},
    {"sender", HeaderNodeKind::SenderField, ParseAddressList},
    {"reply-to", HeaderNodeKind::ReplyToField, ParseAddressList},
    {"to", HeaderNodeKind::ToField, ParseAddressList},
    {"cc", HeaderNodeKind::CcField, ParseAddressList},
    {"bcc", HeaderNodeKind::BccField, ParseAddressList},
    {"disposition-notification-to", HeaderNodeKind::DispositionNotificationToField, ParseAddressList},
    {"newsgroups", HeaderNodeKind::NewsgroupsField, ParseNameList},
    {"followup-to", HeaderNodeKind::FollowupToField, ParseNameList},
    {"distribution", HeaderNodeKind::DistributionField, ParseNameList},
    {"resent-from", HeaderNodeKind::ResentFromField, ParseAddressList},
    {"resent-sender", HeaderNodeKind::ResentSenderField, ParseAddressList},
    {"resent-reply-to", HeaderNodeKind::ResentReplyToField, ParseAddressList},
    {"resent-to", HeaderNodeKind::ResentToField, ParseAddressList},
    {"resent-cc", HeaderNodeKind::ResentCcField, ParseAddressList},
    {"resent-bcc", HeaderNodeKind::ResentBccField, ParseAddressList},
    {"message-id", HeaderNodeKind::MessageIdField, ParseTextField},
    {"date", HeaderNodeKind::DateField, ParseDateField},
    {"posted", HeaderNodeKind::DateField, ParseDateField},
    {"expires", HeaderNodeKind::ExpiresField, ParseDateField},
    {"subject", HeaderNodeKind::SubjectField, ParseTextField},
    {"title", HeaderNodeKind::SubjectField, ParseTextField},
    {"mime-version", HeaderNodeKind::MimeVersionField, ParseWordField},
    {"content-type", HeaderNodeKind::ContentTypeField, ParseParameterField},
    {"content-disposition", HeaderNodeKind::ContentDispositionField, ParseParameterField},
    {"content-transfer-encoding", HeaderNodeKind::ContentTransferEncodingField, ParseWordField},
    {"apparently-to", HeaderNodeKind::ApparentlyToField, ParseAddressList},
    {"disposition", HeaderNodeKind::DispositionField, ParseTextField},
    {"x-delay-delivery", HeaderNodeKind::XDelayDeliveryField, ParseDateField},
    {"return-receipt-to", HeaderNodeKind::ReturnReceiptToField, ParseAddressList},
    {"x-unsend", HeaderNodeKind::XUnsendField, ParseTextField},
};

void PassToken(MailLexer& lexer, int16_t token) {
  if (lexer.Token() != token) ThrowHeaderSyntax();
  lexer.NextToken();
}

// The name in lower case. The lexer stands on the first token of the value afterwards.
std::string TakeFieldName(MailLexer& lexer) {
  std::string name = LowerCase(lexer.TokenBytes());
  PassToken(lexer, TokenAtom);
  if (lexer.Token() == TokenBlank) lexer.NextToken();
  PassToken(lexer, ':');
  if (lexer.Token() == TokenBlank) lexer.NextToken();
  return name;
}

// Most values fit a short string once they are decoded. A longer one is kept as it came.
void SetExtensionValue(SyntaxTree& tree, NodeId node, std::string_view rawText) {
  constexpr size_t kAlmostFull = CharsetString::kCapacity - 4;
  CharsetString decoded = DecodeEncodedWords(rawText);
  if (decoded.Text().TotalSize() < kAlmostFull) return tree.SetNodeText(node, decoded.Text().Packed());
  SetRawText(tree, node, rawText);
}

NodeId ParseExtensionField(MailLexer& lexer, SyntaxTree& tree, std::string_view name) {
  CharsetString nameText;
  nameText.AssignText(name, kCharsetUsAscii);
  NodeId field = tree.NewNode(HeaderNodeKind::ExtensionField);
  tree.SetNodeText(field, nameText.Text().Packed());
  NodeId value = tree.NewNode(HeaderNodeKind::TextNode);
  const bool isFreeText = name == "subject" || name == "comments";
  SetExtensionValue(tree, value,
                    ParseText(lexer, Blanks::kCollapse, isFreeText ? Quotes::kKeep : Quotes::kDrop));
  tree.AddChild(field, value);
  return field;
}

void SkipField(MailLexer& lexer) {
  while (lexer.Token() != TokenEndOfField && lexer.Token() != TokenEndOfInput) lexer.NextToken();
  if (lexer.Token() == TokenEndOfField) lexer.NextToken();
}

// Reads one field from its name on. The new node isn't attached yet; kNoNode for a field that is left out.
NodeId ParseHeaderField(MailLexer& lexer, SyntaxTree& tree, HeaderMode mode) {
  std::string name = TakeFieldName(lexer);
  if (mode == HeaderMode::kFields || name == "date") {
    if (name == "received") return kNoNode;
    for (const KnownField& field : kKnownFields) {
      if (name == field.name) return field.parse(lexer, tree, field.kind);
    }
  }
  return ParseExtensionField(lexer, tree, name);
}

void ParseHeaderFields(MailLexer& lexer, MailHeader& header, HeaderMode mode) {
  for (size_t fields = 0; lexer.Token() != TokenEndOfInput && fields < kMaxFields; ++fields) {
    try {
      const NodeId field = ParseHeaderField(lexer, header, mode);
      if (field != kNoNode) header.AddChild(header.Root(), field);
    } catch (const mac_error&) {
      // A header is read as far as it makes sense: this field goes, the others stay.
    }
    SkipField(lexer);
  }
}

}  // namespace

std::unique_ptr<MailHeader> ParseMailHeader(std::unique_ptr<ByteStream> source, HeaderMode mode) {
  auto header = std::make_unique<MailHeader>();
  MailLexer lexer(*source);
  ParseHeaderFields(lexer, *header, mode);
  return header;
}

bool IsFieldLine(std::string_view line) {
  const size_t nameEnd = line.find_first_of(": \t\r\n");
  const size_t colon = line.find_first_not_of(" \t", nameEnd);
  if (colon == std::string_view::npos || line[colon] != ':') return false;
  return !line.substr(colon).starts_with("://");  // as in the address of a page
}

size_t HeaderSize(std::string_view text) {
  size_t size = std::min(text.find_first_not_of("\r\n"), text.size());
  size_t blankLineEnd = 0;    // of the first one behind the last field
  bool isInText = false;      // which belongs to the body unless another field follows
  bool isUnfinished = false;  // some mailers forget to indent the parameters of a field
  bool isBase64 = false;      // the body, which the rest of a broken field would garble
  for (size_t begin = size, end; begin < text.size(); begin = end) {
    end = std::min(text.find('\n', begin), text.size() - 1) + 1;
    const std::string_view line = text.substr(begin, end - begin);
    const bool isTable = line.starts_with("---- -");  // in the report of a spam filter
    if (line.starts_with("--") && !isTable) break;    // the fields behind it are those of a part
    const size_t last = line.find_last_not_of(" \t\r\n");
    const bool isBlank = last == std::string_view::npos;
    const bool continuesField = isUnfinished || line[0] == ' ' || line[0] == '\t' ||
                                (isBase64 && line.find_first_of(" .,-\"") != std::string_view::npos);
    if (IsFieldLine(line)) {
      isInText = false;
      blankLineEnd = 0;
      isBase64 |= LowerCase(line).find("encoding: base64") != std::string::npos;
    } else if (isBlank) {
      if (blankLineEnd == 0) blankLineEnd = end;
    } else if (!continuesField && !isInText) {
      if (blankLineEnd > 0) return blankLineEnd;
      isInText = true;
    }
    if (!isInText) size = end;
    isUnfinished = !isBlank && line[last] == ';';
  }
  return size;
}

void SkipPastHeader(FileStream& message) {
  const int64_t start = message.Tell();
  SkipPastBlankLine(message);
  const int64_t length = message.Tell() - start;
  const auto text = message.MakeSubStream(start, std::min<int64_t>(length, MailLexer::kMaxHeaderBytes));
  const auto size = static_cast<int64_t>(HeaderSize(text->ReadToEnd()));
  // Without a single field nothing tells which of the text is the body.
  if (size > 0) message.StepBack(length - size);
}

}  // namespace lark
