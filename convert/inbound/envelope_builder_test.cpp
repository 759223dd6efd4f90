/*
 * Feeds whole header texts through the real parser and checks what BuildEnvelope and
 * MapHeaderFields make of them. Envelope() parses in field mode and passes the body's traits
 * along, and Codes() boils an address list down to three digits that are easy to compare. Fields()
 * parses one text in both modes, because the form values come from the raw header and the date
 * from the other. The tests share no state.
 */
#include "convert/inbound/envelope_builder.h"

#include <gtest/gtest.h>

#include "convert/core/memory_stream.h"
#include "convert/header/header_parser.h"

namespace lark {
namespace {

// Lines of the header end with LF here.
MessageEnvelope Envelope(std::string header, BodyTraits body = {}) {
  std::replace(header.begin(), header.end(), '\n', '\r');
  // The extra CR forms the empty line that ends the header.
  return BuildEnvelope(*ParseMailHeader(std::make_unique<ByteBuffer>(header + "\r"), HeaderMode::kFields),
                       body);
}

// Looks at the first entry only. An empty list gives "none", so a lost field shows up as a
// mismatch rather than as an access beyond the end.
std::string Codes(const AddressList& addresses) {
  if (addresses.empty()) return "none";
  const AddressEntry& entry = addresses[0];
  return {static_cast<char>('0' + entry.type1), static_cast<char>('0' + entry.type2),
          static_cast<char>('0' + entry.type3)};
}

TEST(BuildEnvelope, RemembersHowACorrespondentWrites) {
  struct Case {
    std::string fields;
    BodyTraits body;
    std::string codes;
  };
  // The first row sets both traits and still gets the plain text codes, for want of any MIME
  // field. The second shows native ahead of styled, and the last that a Content-Type alone is
  // enough to describe the body.
  const Case cases[] = {
      {"", {true, true}, "315"},
      {"MIME-Version: 1.0\n", {true, true}, "116"},
      {"MIME-Version: 1.0\n", {false, true}, "274"},
      {"MIME-Version: 1.0\n", {false, false}, "475"},
      {"MIME-Version: 2.0\n", {false, false}, "315"},
      {"Content-Type: text/html\n", {false, true}, "274"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.codes);
    const MessageEnvelope envelope = Envelope(
        "From: a@x\nSender: b@x\nReply-To: c@x\nResent-From: d@x\nTo: e@x\nCc: f@x\n"
        "Disposition-Notification-To: g@x\n" +
            c.fields,
        c.body);
    for (const AddressList* list :
         {&envelope.from, &envelope.sender, &envelope.replyTo, &envelope.resentFrom}) {
      EXPECT_EQ(Codes(*list), c.codes);
    }
    // Recipients get the same codes in every row, whatever the body was.
    for (const AddressList* list : {&envelope.to, &envelope.cc, &envelope.dispositionNotificationTo}) {
      EXPECT_EQ(Codes(*list), "274");
    }
  }
}

TEST(BuildEnvelope, FindsTheRecipients) {
  // Both To fields add up to three addresses, and Apparently-To isn't used beside them.
  EXPECT_EQ(Envelope("To: a@x\nTo: b@x, c@x\nApparently-To: d@x\n").to.size(), 3u);
  EXPECT_EQ(Envelope("To: \nApparently-To: d@x\n").to.at(0).addressText, "d@x");

  // An address of 301 bytes is dropped alone; its neighbours on both sides stay.
  const std::string tooLong = std::string(200, 'l') + "@" + std::string(100, 'd');
  const AddressList to = Envelope("To: a@x, " + tooLong + ", b@x\n").to;
  ASSERT_EQ(to.size(), 2u);
  EXPECT_EQ(to[1].addressText, "b@x");

  // Makes 251 addresses on folded lines, of which 200 are kept.
  std::string many = "Cc: a@x";
  for (int i = 0; i < 250; ++i) many += ",\n b@x";
  EXPECT_EQ(Envelope(many + "\n").cc.size(), 200u);
}

TEST(BuildEnvelope, AlwaysHasASenderAndARecipient) {
  const MessageEnvelope empty = Envelope("");
  ASSERT_EQ(empty.from.size(), 1u);
  EXPECT_EQ(empty.from[0].GetNameAsMacString(), "Unknown user");
  EXPECT_EQ(empty.from[0].addressText, "");
  ASSERT_EQ(empty.to.size(), 1u);
  // These are the codes of a default entry, not the "274" of an address that was read.
  EXPECT_EQ(Codes(empty.to), "324");
  // Reply-To already names a sender, so no unknown user is added.
  EXPECT_TRUE(Envelope("Reply-To: a@x\n").from.empty());
}

TEST(BuildEnvelope, TranslatesThePriority) {
  struct Case {
    std::string fields;
    int priority;
  };
  // The expected numbers are stored priorities, where 4 stands for a normal message. In the last
  // row "Urgent" holds no digit, so the 2 before it survives.
  const Case cases[] = {
      {"", 4},
      {"X-Priority: 1 (Highest)\n", 1},
      {"X-PRIORITY: 2\n", 2},
      {"X-Priority: 3\n", 4},
      {"X-Priority-Level: 4\n", 4},
      {"X-Priority: 5\n", 5},
      {"X-Priority: 15\n", 5},
      {"X-Priority: High\n", 4},
      {"X-MSMail-Priority: 1\n", 4},
      {"X-Priority: 2\nX-Priority: Urgent\n", 2},
  };
  // A long unrelated field precedes each case and must not disturb the search.
  const std::string signature = "DKIM-Signature: " + std::string(2000, 's') + "\n";
  for (const Case& c : cases) EXPECT_EQ(Envelope(signature + c.fields).priority, c.priority) << c.fields;
}

TEST(BuildEnvelope, ShortensTheSubject) {
  const std::string letters = "abcdefghijklmnopqrstuvwxyz";
  struct Case {
    std::string subject, shortSubject;
  };
  // With 26 letters, one more byte makes 27 and fits, while two more force a cut at 24. In the
  // last row three two-byte characters follow 23 letters; a cut at 24 would split the first, so 23
  // letters stay.
  const Case cases[] = {
      {letters + "1", letters + "1"},
      {letters + "12", letters.substr(0, 24) + "..."},
      {letters.substr(0, 23) + "\x1B$BF|F|F|\x1B(B", letters.substr(0, 23) + "..."},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(Envelope("Subject: " + c.subject + "\n").shortSubject, c.shortSubject) << c.subject;
  }
  // The full subject is cut to 253 bytes, and the To field behind it does no harm.
  const MessageEnvelope cut = Envelope("Subject: " + std::string(1000, 's') + "\nTo: a@x\n");
  EXPECT_EQ(cut.subject, std::string(253, 's'));
  EXPECT_EQ(cut.shortSubject, std::string(24, 's') + "...");
}

TEST(BuildEnvelope, ReadsDateAndFlags) {
  const MessageEnvelope envelope = Envelope(
      "Posted: 9 Dec 1998 8:05 -0330\nDate: 1 Jan 2000 00:00:00 GMT\n"
      "Content-Type: Multipart/Report; report-type=x\nDisposition-Notification-To: a@x\n");
  // Posted counts as a date field and comes first, so Date is ignored. The zone is kept in
  // minutes: -0330 is -(3 * 60 + 30) = -210.
  EXPECT_EQ(envelope.date, (DateRecord{1998, 12, 9, 8, 5, 0, -210}));
  EXPECT_TRUE(envelope.isReport);
  EXPECT_TRUE(envelope.receiptRequested);

  EXPECT_EQ(Envelope("Date: Wed, 9 Dec 1998 8:05:01\n").date, (DateRecord{1998, 12, 9, 8, 5, 1, 0}))
      << "without a zone";

  // Neither another multipart type nor Return-Receipt-To sets a flag.
  const MessageEnvelope plain = Envelope("Content-Type: multipart/mixed\nReturn-Receipt-To: a@x\n");
  EXPECT_FALSE(plain.isReport);
  EXPECT_FALSE(plain.receiptRequested);
  EXPECT_TRUE(Envelope("Disposition: Displayed\n").isReport);
}

// Lines end with CR here already, unlike in Envelope().
HeaderValueTable Fields(const std::string& header) {
  auto parse = [&header](HeaderMode mode) {
    return ParseMailHeader(std::make_unique<ByteBuffer>(header + "\r"), mode);
  };
  return MapHeaderFields(*parse(HeaderMode::kRaw), *parse(HeaderMode::kFields));
}

TEST(MapHeaderFields, KeepsWhatAFormMayShow) {
  // 252 bytes still fit; X-Longer has 253 and must be missing from the table.
  const std::string longest(252, 'v');
  // Names are in lower case, the first Received wins, and an empty value keeps its entry.
  const HeaderValueTable expected = {
      {"subject", "Caf\x8E"},
      {"from", "Ann <a@x>"},
      {"received", "from one"},
      {"comments", "\"so\" he said"},
      {"x-quoted", "plain"},
      {"x-empty", ""},
      {"x-other", "a? z"},
      {"x-longest", longest},
      {"date", "09-Dec-1998 08:05:00 -0330"},
  };
  EXPECT_EQ(Fields("SUBJECT: =?iso-8859-1?Q?Caf=E9?=\rFrom: Ann <a@x>\rReceived: from one\r"
                   "Received: from two\rComments: \"so\" he said\rX-Quoted: \"plain\"\rX-Empty:\rX-Other: "
                   "=?iso-8859-7?Q?a=E1?= z\rX-Longest: " +
                   longest + "\rX-Longer: v" + longest + "\rDate: Wed, 9 Dec 1998 8:05 -0330\r"),
            expected);
}

TEST(MapHeaderFields, HasNoDateThatNobodyUnderstands) {
  // The raw text of such a date doesn't step in for it, and the other field is kept.
  for (const char* date : {"9 Dec 1998 805 -0330", "9 Foo 1998 8:05 -0330", "yesterday"}) {
    EXPECT_EQ(Fields("Date: " + std::string(date) + "\rTo: a\r"), (HeaderValueTable{{"to", "a"}})) << date;
  }
  EXPECT_EQ(Fields(""), HeaderValueTable());
}

}  // namespace
}  // namespace lark
