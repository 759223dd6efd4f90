/*
 * Turns one field of a header tree into a line of text. WriteHeaderField finds the row for the
 * field's kind in a table, writes the name and hands the node to that row's value writer, which
 * appends to the same buffer. Structured values such as dates and parameters are flattened to
 * plain text, while phrases and free text go run by run, so that runs outside ASCII become encoded
 * words. The tree is not const because free text has its line ends blanked in place before it is
 * written.
 */
#include "convert/header/header_writer.h"

#include <algorithm>
#include <memory>
#include <string>

#include "convert/coders/base64.h"
#include "convert/coders/charset_registry.h"
#include "convert/coders/charset_text.h"
#include "convert/coders/japanese_text.h"
#include "convert/coders/quoted_printable.h"
#include "convert/core/memory_stream.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

// A fold is a CR with blanks behind it. Without the blanks a reader would take the next item for a
// new field.
constexpr std::string_view kItemFold = ",\r    ";
constexpr std::string_view kParameterFold = ";\r    ";
constexpr std::string_view kQuotedInPhrases = "@\"()[\\]:;<=>,-.";
// Unlike in phrases, a blank forces quotes here, as do the apostrophe, the slash and the question
// mark. The hyphen is in both sets, so the charset us-ascii is written in quotes.
constexpr std::string_view kQuotedInParameters = "@\"()[\\]:;<=>,-. '/?";

// Replaces byte for byte, so the length stays the same. Tabs are left alone.
void BlankControlBytes(char* begin, char* end) {
  std::replace_if(
      begin, end, [](char c) { return c == 0 || c == '\n' || c == '\r'; }, ' ');
}

// A header built by hand may lack a node; it then reads as one without text.
ConstCharsetText TextOf(const SyntaxTree& tree, NodeId node) {
  return ConstCharsetText(node == kNoNode ? std::string_view("") : tree.NodeText(node));
}

// In the Macintosh set, as values without encoded words are written.
std::string PlainText(const SyntaxTree& tree, NodeId node) {
  // Blanking follows the conversion, so it sees the very bytes that will be written.
  std::string text = TextOf(tree, node).ToMacString().Text();
  BlankControlBytes(text.data(), text.data() + text.size());
  return text;
}

void WritePlainValue(SyntaxTree& tree, ByteBuffer& out, NodeId node) { out.Write(PlainText(tree, node)); }

void WriteQuotedString(ByteBuffer& out, std::string_view text) {
  out.PutByte('"');
  for (char c : text) {
    // Escapes the two characters that have a meaning inside quotes: a"b becomes "a\"b".
    if (c == '"' || c == '\\') out.PutByte('\\');
    out.PutByte(static_cast<uint8_t>(c));
  }
  out.PutByte('"');
}

void WriteAtomOrQuoted(ByteBuffer& out, std::string text, std::string_view quotedCharacters) {
  // Decided before the control bytes are blanked. "Ann\rLee" therefore counts as needing quotes
  // and is written as "Ann Lee" in quotes, although the blank alone would pass in a phrase.
  bool isAtom = std::all_of(text.begin(), text.end(), [=](uint8_t c) {
    return c >= ' ' && c < 0x7F && quotedCharacters.find(static_cast<char>(c)) == std::string_view::npos;
  });
  BlankControlBytes(text.data(), text.data() + text.size());
  isAtom ? out.Write(text) : WriteQuotedString(out, text);
}

// A word may have 75 characters, and must hold whole letters. Each begins and ends in ASCII.
void WriteJapaneseWords(ByteBuffer& out, std::string_view text) {
  // With 16 characters before the Base64 text and 2 behind it, 56 characters make a word of 74,
  // just within the limit.
  constexpr size_t kMostBytes = 42;  // 56 characters in Base64
  // ISO-2022-JP switches its letter sets with escape sequences, so bytes cut from the middle would
  // lose their meaning. The text is cut as Shift-JIS instead, and each piece is converted back
  // with escapes of its own.
  const std::string shiftJis = ISO2022JPToMac(std::make_unique<ByteStreamOnMemory>(text)).ReadToEnd();
  for (std::string_view rest = shiftJis; !rest.empty();) {
    // One more than the limit, since the loop takes one off before its first try.
    size_t size = kMostBytes + 1;
    std::string word;
    do {
      // Tries shorter pieces until the converted word fits, because the escapes add bytes. For a
      // long run of two-byte letters, 42 bytes grow to 48 with two escapes of three bytes; 36
      // bytes, or 18 letters, give exactly 42.
      size = ShiftJisCut(rest, size - 1);
      word = MacToISO2022JP(std::make_unique<ByteStreamOnMemory>(rest.substr(0, size))).ReadToEnd();
    } while (word.size() > kMostBytes);
    rest.remove_prefix(size);

    Base64Encoder encoder(std::make_unique<ByteStreamOnMemory>(word), kBase64ForWords);
    out.Write("=?ISO-2022-JP?B?");
    out.AppendStream(encoder);
    // Readers drop the blanks between neighbouring encoded words, so this fold adds nothing to the
    // text.
    out.Write(rest.empty() ? "?=" : "?=\r ");
  }
}

// Charsets that are mostly ASCII are coded as readable text, the others in Base64.
void WriteEncodedWord(ByteBuffer& out, const CharsetRun& run) {
  uint8_t code = run.CharsetCode();
  // Japanese leaves early because it alone is split into several words here.
  if (code == kCharsetIso2022Jp) return WriteJapaneseWords(out, run.Text());
  bool isReadable = code != kCharsetUnknown && code < kCharsetIso2022Jp;
  // For Latin-1 the name is chosen with the bytes of the run in view; the others use the name of
  // the run's charset.
  std::string charset(code == kCharsetLatin1 ? CharsetNameForText(code, run.Text()) : run.CharsetName());
  auto text = std::make_unique<ByteStreamOnMemory>(run.Text());
  std::unique_ptr<ByteStream> encoder;
  if (isReadable) {
    encoder = QPEncoder::QPEncoderForWord(std::move(text), charset);
  } else {
    charset = UpperCase(charset);
    encoder = std::make_unique<Base64Encoder>(std::move(text), kBase64ForWords);
  }
  out.Write("=?" + charset + (isReadable ? "?Q?" : "?B?"));
  out.AppendStream(*encoder);
  out.Write("?=");
}

// Plain runs go through `writePlain`, all others become encoded words. A blank parts runs of different
// charsets.
template <typename WritePlain>
void WriteRuns(const SyntaxTree& tree, ByteBuffer& out, NodeId node, WritePlain writePlain) {
  CharsetRun run = TextOf(tree, node).FirstRun();
  while (!run.IsEnd()) {
    // Kept aside because Next moves the run on, and the code is compared with the following one
    // below.
    uint8_t code = run.CharsetCode();
    if (code == kCharsetUsAscii) {
      writePlain(run.Text());
    } else {
      WriteEncodedWord(out, run);
    }
    run.Next();
    // An encoded word is recognised only when blanks part it from plain text. "Re (", a Latin-1
    // letter and ") x" come out with a blank on both sides of the word.
    if (!run.IsEnd() && run.CharsetCode() != code) out.PutByte(' ');
  }
}

void WritePhrase(const SyntaxTree& tree, ByteBuffer& out, NodeId node) {
  // Quotes go around each plain run alone. An encoded word inside quotes would not be decoded.
  WriteRuns(tree, out, node,
            [&out](std::string_view text) { WriteAtomOrQuoted(out, std::string(text), kQuotedInPhrases); });
}

// Line ends and NUL bytes become blanks in the tree's own text, which is then written as it is.
void BlankStoredText(SyntaxTree& tree, NodeId node) {
  std::string packed(TextOf(tree, node).Packed());
  for (CharsetRun run = ConstCharsetText(packed).FirstRun(); !run.IsEnd(); run.Next()) {
    // The run gives a read-only view into the local copy; its offset leads to the same bytes in
    // writable form. Blanking keeps sizes, so the packed runs stay valid.
    char* text = packed.data() + (run.Text().data() - packed.data());
    // The other runs are left as they are, since they leave as encoded words.
    if (run.CharsetCode() == kCharsetUsAscii) BlankControlBytes(text, text + run.Text().size());
  }
  if (node != kNoNode) tree.SetNodeText(node, packed);
}

void WriteUnstructured(SyntaxTree& tree, ByteBuffer& out, NodeId node) {
  // Must come first: the runs written next are read from the tree again.
  BlankStoredText(tree, node);
  WriteRuns(tree, out, node, [&out](std::string_view text) { out.Write(text); });
}

void WriteMailbox(SyntaxTree& tree, ByteBuffer& out, NodeId mailbox) {
  NodeId displayName = tree.NthChild(mailbox, 1);
  // Without a name the address stands alone in its brackets, with no blank or empty quotes before
  // it.
  if (!PlainText(tree, displayName).empty()) {
    WritePhrase(tree, out, displayName);
    out.PutByte(' ');
  }
  std::string domain = PlainText(tree, tree.NthChild(mailbox, 3));
  out.PutByte('<');
  WritePlainValue(tree, out, tree.NthChild(mailbox, 2));
  // Without a domain only the local part is written, as in <bob>. A domain that already has an at
  // sign gets a percent sign before it: "a" and "b@c" give <a%b@c>.
  if (!domain.empty()) {
    // An address takes one at sign.
    out.PutByte(domain.find('@') == std::string::npos ? '@' : '%');
    out.Write(domain);
  }
  out.PutByte('>');
}

void WriteAddressList(SyntaxTree& tree, ByteBuffer& out, NodeId list);

void WriteGroup(SyntaxTree& tree, ByteBuffer& out, NodeId group) {
  // A group's name is its own text and its members are its children. One without members is still
  // written, with the colon directly before the semicolon.
  WritePhrase(tree, out, group);
  out.PutByte(':');
  WriteAddressList(tree, out, group);
  out.PutByte(';');
}

void WriteAddressList(SyntaxTree& tree, ByteBuffer& out, NodeId list) {
  for (size_t n = 1; n <= tree.ChildCount(list); ++n) {
    NodeId item = tree.NthChild(list, n);
    if (n > 1) out.Write(kItemFold);
    tree.NodeKind(item) == HeaderNodeKind::GroupNode ? WriteGroup(tree, out, item)
                                                     : WriteMailbox(tree, out, item);
  }
}

void WriteChildren(SyntaxTree& tree, ByteBuffer& out, NodeId node, std::string_view separator) {
  for (size_t n = 1; n <= tree.ChildCount(node); ++n) {
    if (n > 1) out.Write(separator);
    WritePlainValue(tree, out, tree.NthChild(node, n));
  }
}

void WriteWordList(SyntaxTree& tree, ByteBuffer& out, NodeId field) { WriteChildren(tree, out, field, ", "); }

void WriteDateTime(SyntaxTree& tree, ByteBuffer& out, NodeId field) {
  // The parts sit one level deeper, in a date node, and are joined by blanks in the order day,
  // month, year, time, zone.
  WriteChildren(tree, out, tree.NthChild(field, 1), " ");
}

void WriteFirstChild(SyntaxTree& tree, ByteBuffer& out, NodeId field) {
  WriteUnstructured(tree, out, tree.NthChild(field, 1));
}

void WriteContentType(SyntaxTree& tree, ByteBuffer& out, NodeId field) {
  // The type is the field's own text. Each parameter is a child with its name as text and its
  // value in a first child.
  WritePlainValue(tree, out, field);
  for (size_t n = 1; n <= tree.ChildCount(field); ++n) {
    NodeId parameter = tree.NthChild(field, n);
    out.Write(n == 1 ? "; " : kParameterFold);
    const std::string name = PlainText(tree, parameter);
    const std::string value = PlainText(tree, tree.NthChild(parameter, 1));
    // A value like utf-8''a would get quotes for its hyphen and apostrophes; the asterisk in the
    // name prevents that.
    out.Write(name + '=');
    // An asterisk marks a percent-encoded value. Readers refuse quotes around those.
    name.ends_with('*') ? out.Write(value) : WriteAtomOrQuoted(out, value, kQuotedInParameters);
  }
}

struct FieldForm {
  HeaderNodeKind kind;
  std::string_view name;
  void (*writeValue)(SyntaxTree&, ByteBuffer&, NodeId);
};
// Each kind has one row, so the order doesn't matter. The writer must match the place of the text:
// MIME-Version and Content-Transfer-Encoding keep theirs in the field node, Subject and its like
// in the first child.
constexpr FieldForm kFieldForms[] = {
    {HeaderNodeKind::FromField, "From", WriteAddressList},
    {HeaderNodeKind::SenderField, "Sender", WriteAddressList},
    {HeaderNodeKind::ReplyToField, "Reply-To", WriteAddressList},
    {HeaderNodeKind::ToField, "To", WriteAddressList},
    {HeaderNodeKind::CcField, "CC", WriteAddressList},
    {HeaderNodeKind::BccField, "BCC", WriteAddressList},
    {HeaderNodeKind::DispositionNotificationToField, "Disposition-Notification-To", WriteAddressList},
    {HeaderNodeKind::NewsgroupsField, "Newsgroups", WriteWordList},
    {HeaderNodeKind::FollowupToField, "Followup-To", WriteWordList},
    {HeaderNodeKind::DistributionField, "Distribution", WriteWordList},
    {HeaderNodeKind::ResentFromField, "Resent-From", WriteAddressList},
    {HeaderNodeKind::ResentSenderField, "Resent-Sender", WriteAddressList},
    {HeaderNodeKind::ResentReplyToField, "Resent-Reply-To", WriteAddressList},
    {HeaderNodeKind::ResentToField, "Resent-To", WriteAddressList},
    {HeaderNodeKind::ResentCcField, "Resent-CC", WriteAddressList},
    {HeaderNodeKind::ResentBccField, "Resent-BCC", WriteAddressList},
    {HeaderNodeKind::MessageIdField, "Message-ID", WriteFirstChild},
    {HeaderNodeKind::ReferencesField, "References", WriteFirstChild},
    {HeaderNodeKind::PathField, "Path", WriteFirstChild},
    {HeaderNodeKind::DateField, "Date", WriteDateTime},
    {HeaderNodeKind::ExpiresField, "Expires", WriteDateTime},
    {HeaderNodeKind::SubjectField, "Subject", WriteFirstChild},
    {HeaderNodeKind::ControlField, "Control", WriteFirstChild},
    {HeaderNodeKind::MimeVersionField, "MIME-Version", WriteUnstructured},
    {HeaderNodeKind::ContentTypeField, "Content-Type", WriteContentType},
    {HeaderNodeKind::ContentTransferEncodingField, "Content-Transfer-Encoding", WritePlainValue},
    {HeaderNodeKind::DispositionField, "Disposition", WriteFirstChild},
    {HeaderNodeKind::XDelayDeliveryField, "X-Delay-Delivery", WriteDateTime},
    {HeaderNodeKind::XUnsendField, "X-Unsend", WriteFirstChild},
    {HeaderNodeKind::ReturnReceiptToField, "Return-Receipt-To", WriteAddressList},
    {HeaderNodeKind::ExtensionField, "", WriteFirstChild},  // named by its own text
};

}  // namespace

void WriteHeaderField(SyntaxTree& tree, ByteBuffer& out, NodeId field) {
  HeaderNodeKind kind = tree.NodeKind(field);
  for (const FieldForm& form : kFieldForms) {
    // A kind without a row falls out of the loop before anything is written, so no stray CR can
    // end the header early.
    if (form.kind != kind) continue;
    // A name from the tree has its line ends blanked as well. The temporary string lives until the
    // call is done.
    out.Write(kind == HeaderNodeKind::ExtensionField ? PlainText(tree, field) : form.name);
    out.Write(": ");
    form.writeValue(tree, out, field);
    out.PutByte('\r');
    return;
  }
}

}  // namespace lark
