/*
 * Checks the header that an envelope gives, mostly as finished text. FromAnn supplies a small
 * envelope, the WriteRfc822Header tests change the members they are about, HeaderText writes the
 * header and Field picks out one field, so that the rest doesn't matter. Tests that need the
 * stored form, such as the count of fields or the parts of an address, ask the MailHeader itself.
 */
#include "convert/outbound/rfc822_header.h"

#include <gtest/gtest.h>

#include <sstream>

#include "convert/coders/charset_registry.h"
#include "convert/coders/encoded_words.h"
#include "convert/core/errors.h"
#include "convert/desktopmsg/message_test_support.h"

namespace lark {
namespace {

std::string HeaderText(const MessageEnvelope& envelope, const OutboundFlags& flags = {},
                       uint8_t charset = kCharsetLatin1) {
  MailHeader header;
  WriteRfc822Header(header, envelope, flags, charset, "Test 1");
  std::string text = header.Write()->ReadToEnd();
  // The written header has CR line ends; the expected texts and the search in Field need "\n".
  for (char& c : text) c = c == '\r' ? '\n' : c;
  return text;
}

// The lines of one field; empty when the header has none.
std::string Field(const std::string& header, const std::string& name) {
  // The line feed in front lets the first line match too, and makes the position found the start
  // of the name in the header itself. A name has to begin a line, so "To" doesn't find "Reply-To".
  size_t start = ("\n" + header).find("\n" + name + ": ");
  if (start == std::string::npos) return {};
  // Lines that begin with a space continue the field, so the end moves on past them; the last line
  // end is left out.
  size_t end = header.find('\n', start);
  while (header[end + 1] == ' ') end = header.find('\n', end + 1);
  return header.substr(start, end - start);
}

MessageEnvelope FromAnn() {
  MessageEnvelope envelope;
  envelope.from = {MakeAddress("Ann Lee", "ann@example.org")};
  // The zone counts minutes: -300 is expected as "-0500".
  envelope.date = {.year = 1998, .month = 12, .day = 9, .hour = 13, .minute = 5, .second = 7, .zone = -300};
  return envelope;
}

TEST(WriteRfc822Header, SaysWhatTheStoredMessageSays) {
  MessageEnvelope envelope = FromAnn();
  // The entry without name and address must leave no gap in the list.
  envelope.to = {MakeAddress("Bob", "bob@example.net"), AddressEntry(), MakeAddress("", "carl@example.net")};
  envelope.subject = Str255("Hello");
  envelope.messageId = "id1";
  envelope.priority = 4;
  EXPECT_EQ(HeaderText(envelope),
            "From: Ann Lee <ann@example.org>\n"
            "To: Bob <bob@example.net>,\n"
            "    <carl@example.net>\n"
            "Date: 09 Dec 1998 13:05:07 -0500\n"
            "Subject: Hello\n"
            "Message-ID: <id1@example.org>\n"
            "X-Priority: 3\n"
            "X-Mailer: Test 1\n"
            "MIME-Version: 1.0\n"
            "\n");
}

TEST(WriteRfc822Header, NamesTheSenderWhereNobodyElseWrote) {
  MessageEnvelope envelope = FromAnn();
  std::swap(envelope.from, envelope.sender);
  EXPECT_EQ(Field(HeaderText(envelope), "From"), "From: Ann Lee <ann@example.org>");
}

TEST(WriteRfc822Header, KeepsAnyIdentifierUsable) {
  struct Case {
    std::string stored;
    std::string sent;
  };
  const Case cases[] = {{"", ""},
                        {"id", "Message-ID: <id@example.org>"},
                        {"id@host", "Message-ID: <id@host>"},
                        {"<id@host>", "Message-ID: <id@host>"}};
  MessageEnvelope envelope = FromAnn();
  for (const Case& c : cases) {
    envelope.messageId = c.stored;
    EXPECT_EQ(Field(HeaderText(envelope), "Message-ID"), c.sent) << c.stored;
  }
  // The envelope still holds the identifier of the last case, "<id@host>".
  envelope.isUnsend = true;
  EXPECT_EQ(Field(HeaderText(envelope), "X-Unsend"), "X-Unsend: <id@host>");
  EXPECT_EQ(Field(HeaderText(envelope), "Message-ID"), "");

  // Each part fits by itself, but with brackets and "@" they make 276 characters, more than the
  // 253 allowed. isUnsend is still set, so X-Unsend is the field to look for.
  envelope.messageId = std::string(73, 'i');
  envelope.from = {MakeAddress("", "ann@" + std::string(200, 'd'))};
  EXPECT_EQ(Field(HeaderText(envelope), "X-Unsend"), "") << "too long for a field";
}

TEST(WriteRfc822Header, TranslatesPriorities) {
  // Values 0 to 5 have an entry in the table. The ones just outside on both sides, and the mark
  // for no priority, must give no field.
  const std::pair<int16_t, std::string> cases[] = {{0, "5"}, {1, "1"}, {2, "2"},
                                                   {3, "2"}, {4, "3"}, {5, "5"},
                                                   {-1, ""}, {6, ""},  {MessageEnvelope::kNoPriority, ""}};
  MessageEnvelope envelope = FromAnn();
  for (const auto& [stored, sent] : cases) {
    envelope.priority = stored;
    EXPECT_EQ(Field(HeaderText(envelope), "X-Priority"), sent.empty() ? "" : "X-Priority: " + sent) << stored;
  }
}

TEST(WriteRfc822Header, AsksForReceiptsToTheSender) {
  MessageEnvelope envelope = FromAnn();
  const std::string noReceipts = HeaderText(envelope);
  EXPECT_EQ(Field(noReceipts, "Return-Receipt-To"), "");
  EXPECT_EQ(Field(noReceipts, "Disposition-Notification-To"), "");

  EXPECT_EQ(Field(HeaderText(envelope, {.deliveryStatusFlag = 1}), "Return-Receipt-To"),
            "Return-Receipt-To: <ann@example.org>");
  envelope.receiptRequested = true;
  EXPECT_EQ(Field(HeaderText(envelope), "Disposition-Notification-To"),
            "Disposition-Notification-To: <ann@example.org>");

  envelope.receiptRequested = false;
  envelope.resentFrom = {MakeAddress("", "resent@example.org")};
  // Sender goes before the other two fields, and the last of its addresses gets the receipt. Only
  // the flag asks now, as receiptRequested is off again.
  envelope.sender = {MakeAddress("", "first@example.org"), MakeAddress("", "last@example.org")};
  EXPECT_EQ(Field(HeaderText(envelope, {.dispositionNotificationFlag = 1}), "Disposition-Notification-To"),
            "Disposition-Notification-To: <last@example.org>");
}

TEST(WriteRfc822Header, MarksReportsAndDeferredMessages) {
  MessageEnvelope envelope = FromAnn();
  EXPECT_EQ(Field(HeaderText(envelope), "Disposition"), "");
  EXPECT_EQ(Field(HeaderText(envelope), "X-Delay-Delivery"), "");
  envelope.isReport = true;
  envelope.hasDate = true;
  EXPECT_EQ(Field(HeaderText(envelope), "Disposition"), "Disposition: Displayed");
  EXPECT_EQ(Field(HeaderText(envelope), "X-Delay-Delivery"), "X-Delay-Delivery: 09 Dec 1998 13:05:07 -0500");
}

TEST(WriteRfc822Header, ShortensASubjectThatItsCharsetMakesTooLong) {
  // Three bytes are added at a time, so the subject ends at 252 and still fits a Str255. In
  // ISO-2022-JP each change between Japanese and ASCII costs an escape sequence, which makes the
  // coded text much longer.
  std::string subject;
  while (subject.size() < 250)
    subject +=
        "\x82\xA0"
        "a";  // the charset changes with every character
  MessageEnvelope envelope = FromAnn();
  envelope.subject = Str255(subject);

  MailHeader header;
  WriteRfc822Header(header, envelope, {}, kCharsetIso2022Jp, "Test 1");
  const size_t field = header.FindField(HeaderNodeKind::SubjectField);
  ASSERT_NE(field, 0u);
  const std::string sent = header.GetFieldText(field).ToMacString().Text();
  // The lower bound catches a subject that is cut far too short; the comparison below allows
  // losses only at the end.
  EXPECT_GT(sent.size(), 60u);
  EXPECT_EQ(sent, subject.substr(0, sent.size()));
}

TEST(WriteRfc822Header, CutsALongSubjectIntoWordsThatCanBeReadAlone) {
  const std::pair<uint8_t, std::string> cases[] = {
      {kCharsetLatin1, "!Caf\x8E"},
      {kCharsetLatin1, "\x8E\x8E\x8E, caf"},
      {kCharsetIso2022Jp, "\x82\xA0\x95\x5C"},
      {kCharsetIso2022Jp, "\x82\xA0\x95\x5C\xB1\xB2\x82\xA0 at ten "}};
  MessageEnvelope envelope = FromAnn();
  for (const auto& [charset, text] : cases) {
    std::string subject;
    while (subject.size() < 120) subject += text;
    envelope.subject = Str255(subject);
    // Drops the eight characters of "Subject:"; reading word by word then also skips the folds
    // between lines.
    std::istringstream words(Field(HeaderText(envelope, {}, charset), "Subject").substr(8));
    std::string read;
    for (std::string word; words >> word;) {
      // 75 characters is the longest encoded word that RFC 2047 allows. Each is decoded by itself,
      // so a character split between two words would spoil the result.
      EXPECT_LE(word.size(), 75u) << word;
      read += DecodeEncodedWords(word).Text().ToMacString().Text();
    }
    EXPECT_EQ(read, subject);
  }
}

TEST(WriteRfc822Header, LetsNoTextStartAnotherField) {
  MessageEnvelope envelope = FromAnn();
  envelope.to = {MakeAddress("Bob\rBcc: <x@y>", "bob@example.net\r\nBcc: <x@y>")};
  envelope.subject = Str255("Hello\r\nBcc: x@y");
  envelope.messageId = "<a@b>\r\nBcc: x@y";
  // Both CR and LF have become line feeds in the text, so a "Bcc" field after either of them would
  // be found.
  EXPECT_EQ(Field(HeaderText(envelope), "Bcc"), "");
}

TEST(SetHeaderFieldFromText, SplitsAnAddress) {
  struct Case {
    std::string_view text;
    std::string_view name;
    std::string_view localPart;
    std::string_view domain;
  };
  // The address ends at the first ">", or with the text when there is none, and is split at its
  // first "@".
  const Case cases[] = {
      {"<a@b.org>", "", "a", "b.org"}, {"Ann <a@b.org>", "Ann ", "a", "b.org"},
      {"<a@b.org", "", "a", "b.org"},  {"a@b.org", "a@b.org", "a", "b.org"},
      {"<a>@b", "", "a", "a"},         {"<a@b@c>", "", "a", "b@c"},
  };
  for (const Case& c : cases) {
    MailHeader header;
    SetHeaderFieldFromText(header, HeaderNodeKind::ReplyToField, c.text);
    const HeaderAddressList addresses = header.GetAddressList(HeaderNodeKind::ReplyToField);
    ASSERT_EQ(addresses.size(), 1u) << c.text;
    EXPECT_EQ(addresses[0].displayName.Text().ToMacString(), c.name) << c.text;
    EXPECT_EQ(addresses[0].localPart, c.localPart) << c.text;
    EXPECT_EQ(addresses[0].domain, c.domain) << c.text;
  }
}

TEST(SetHeaderFieldFromText, AddsAddressesToOneFieldAndTextsToFieldsOfTheirOwn) {
  MailHeader header;
  for (HeaderNodeKind kind :
       {HeaderNodeKind::DispositionNotificationToField, HeaderNodeKind::DispositionField,
        HeaderNodeKind::ToField, HeaderNodeKind::SubjectField}) {
    SetHeaderFieldFromText(header, kind, "<a@b>");
    SetHeaderFieldFromText(header, kind, "<c@d>");
  }
  EXPECT_EQ(header.CountFields(HeaderNodeKind::DispositionNotificationToField), 1u);
  EXPECT_EQ(header.GetAddressList(HeaderNodeKind::DispositionNotificationToField).size(), 2u);
  EXPECT_EQ(header.CountFields(HeaderNodeKind::DispositionField), 2u);
  // One field of addresses and two Disposition fields make three; To and Subject are kinds that
  // add nothing.
  EXPECT_EQ(header.FieldCount(), 3u);
  // 256 characters are one too many for a Str255. The address is built before the header is
  // touched, so the count stays the same.
  EXPECT_THROW(SetHeaderFieldFromText(header, HeaderNodeKind::FromField, "<" + std::string(256, 'a') + "@b>"),
               vello_failure);
  EXPECT_EQ(header.FieldCount(), 3u);
}

}  // namespace
}  // namespace lark
