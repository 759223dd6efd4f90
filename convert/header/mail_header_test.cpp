/*
 * Checks the header from both ends: text is parsed and read through the getters, and headers made
 * by the setters are compared with the exact text from Write. Further tests send text through both
 * directions and have Python's mail library read the output. Header text here has CR line ends,
 * and expected strings are in the Macintosh set, where \x8E is an accented e. Field positions
 * count from 1 in the order of parsing or adding.
 */
#include "convert/header/mail_header.h"

#include <gtest/gtest.h>

#include "convert/coders/charset_registry.h"
#include "convert/coders/tool_test_support.h"
#include "convert/core/errors.h"
#include "convert/core/memory_stream.h"
#include "convert/header/header_parser.h"

namespace lark {
namespace {

std::unique_ptr<MailHeader> Parse(std::string_view text) {
  return ParseMailHeader(std::make_unique<ByteStreamOnMemory>(text), HeaderMode::kFields);
}

CharsetString Latin1(std::string_view text) {
  CharsetString result;
  result.AssignText(text, kCharsetLatin1);
  return result;
}

// The name is stored as US-ASCII. Tests that need another charset replace displayName afterwards.
AddressParts Address(std::string_view name, std::string_view localPart, std::string_view domain) {
  AddressParts address;
  address.displayName.AssignText(name, kCharsetUsAscii);
  address.localPart.AssignBytes(localPart);
  address.domain.AssignBytes(domain);
  return address;
}

TEST(MailHeader, ReadsTheDatesThatMailersWrite) {
  struct Case {
    const char* text;
    DateRecord date;
  };
  // The last number is the zone in minutes east of UTC: -0500 gives -300, and +0130 gives 90.
  // Single letters are the military zones with the signs of RFC 822, so A is -60 and Y is 720. J
  // and an unreadable zone count as 0. Two-digit years stay as written.
  const Case cases[] = {
      {"Wed, 09 Dec 1998 13:05:07 -0500", {1998, 12, 9, 13, 5, 7, -300}},
      {"9 MAY 98 9:05 est", {98, 5, 9, 9, 5, 0, -300}},
      {"08 Jan 2001 09:05:30 +0130 (XYZ)", {2001, 1, 8, 9, 5, 30, 90}},
      {"1 Feb 2001 1:05:30 A", {2001, 2, 1, 1, 5, 30, -60}},
      {"1 Feb 2001 01:05 Y", {2001, 2, 1, 1, 5, 0, 720}},
      {"1 Feb 2001 01:05 M", {2001, 2, 1, 1, 5, 0, -720}},
      {"1 Feb 2001 01:05 J", {2001, 2, 1, 1, 5, 0, 0}},
      {"1 Feb 2001 01:05 +ab00", {2001, 2, 1, 1, 5, 0, 0}},
      {"1 Feb 2001 01:05", {2001, 2, 1, 1, 5, 0, 0}},
      {"1 Feb 2001 01:05 +05:30", {2001, 2, 1, 1, 5, 0, 330}},
      {"1 Feb 2001 01:05 UT:", {2001, 2, 1, 1, 5, 0, 0}},
  };
  for (const Case& c : cases) {
    auto header = Parse("Date: " + std::string(c.text) + "\r\r");
    // Comparing the text as well makes a mismatch readable in the test's output.
    EXPECT_EQ(header->GetDate(1).ToText(), c.date.ToText()) << c.text;
    EXPECT_EQ(header->GetDate(1), c.date) << c.text;
  }
}

TEST(MailHeader, RefusesWhatIsNoDate) {
  // Each text has one fault, such as a month of four letters, a minute of one digit, a day that
  // February lacks or an hour of 24. The hour alone may have one digit, as the test above shows.
  for (const char* text :
       {"9 June 1998 13:05 GMT", "8a Dec 1998 13:05 GMT", "9 Dec 99999 13:05 GMT", "9 Dec 1998 9:5 GMT",
        "9 Dec 1998 ab:cd GMT", "- Dec 1998 13:05 GMT", "31 Feb 1998 13:05 GMT", "9 Dec 1998 24:00 GMT"}) {
    EXPECT_THROW(Parse("Date: " + std::string(text) + "\r\r")->GetDate(1), mac_error) << text;
  }
  // A field of another kind and the position 0 fail in the same way as a bad date.
  EXPECT_THROW(Parse("Subject: x\r\r")->GetDate(1), mac_error);
  EXPECT_THROW(MailHeader().GetDate(0), mac_error);
}

TEST(MailHeader, ReadsTheMimeVersion) {
  using Version = MailHeader::MimeVersion;
  // The parentheses keep the macro from taking the comma between the braces as one between its
  // arguments. A missing field gives 0.0, but an unreadable one further down gives 1.0, so the two
  // can be told apart.
  EXPECT_EQ(MailHeader().GetMimeVersion(), (Version{0, 0}));
  EXPECT_EQ(Parse("MIME-Version: 1.0\r\r")->GetMimeVersion(), (Version{1, 0}));
  EXPECT_EQ(Parse("MIME-Version: 2\r\r")->GetMimeVersion(), (Version{2, 0}));
  EXPECT_EQ(Parse("MIME-Version: 1.0 (tool 3.1)\r\r")->GetMimeVersion(), (Version{1, 0}));
  EXPECT_EQ(Parse("MIME-Version: x\r\r")->GetMimeVersion(), (Version{1, 0}));
}

TEST(MailHeader, GathersTheAddressesOfAllFieldsOfAKind) {
  // Makes a field such as "To: a0@x, a1@x, " whose last comma has no address behind it. That must
  // not add an empty entry.
  auto list = [](int count, char name) {
    std::string text = "To: ";
    for (int i = 0; i < count; ++i) text += std::string(1, name) + std::to_string(i) + "@x, ";
    return text + "\r";
  };
  auto header = Parse("To: =?iso-8859-1?Q?=E9?= x <a@b>, g: c@d;\r\r");
  HeaderAddressList few = header->GetAddressList(HeaderNodeKind::ToField);
  ASSERT_EQ(few.size(), 2u);
  // The length is given because the packed text ends in a zero byte, which a view made from the
  // bare literal would leave out. The coded letter and the plain rest stay separate runs.
  EXPECT_EQ(few[0].displayName.Text().Packed(), std::string_view("\x02\x01\xE9\x01\x02 x\x00", 8));
  EXPECT_EQ(few[1].localPart, "c");
  EXPECT_EQ(few[1].domain, "d");

  // The two fields hold 300 addresses, of which 200 are kept. The first field fills the indexes 0
  // to 149, so b0 at 150 shows that the second one follows on directly.
  HeaderAddressList many = Parse(list(150, 'a') + list(150, 'b'))->GetAddressList(HeaderNodeKind::ToField);
  ASSERT_EQ(many.size(), 200u);
  EXPECT_EQ(many[150].localPart, "b0");
}

TEST(MailHeader, ReadsFileNamesAsMailersWriteThem) {
  struct Case {
    std::string_view fields, name;
  };
  // The cases cover the order of the sources, raw Macintosh bytes, encoded words, and extended and
  // split names. The line break between two encoded words vanishes, but the space before "1.txt"
  // stays. A bad code such as %zz is kept, a piece behind a gap is dropped, and a letter that the
  // Macintosh set lacks becomes a question mark.
  const Case cases[] = {
      {"Content-Type: a/b; name=\"A b\"\rContent-Disposition: x; filename=C.txt", "A b"},
      {"Content-Disposition: x; filename=C.txt", "C.txt"},
      {"Content-Type: a/b; name=\"r\x8Esum\x8E\"", "r\x8Esum\x8E"},
      {"Content-Type: a/b; name=\"=?utf-8?Q?=C3=A9t=C3=A9?=\r =?utf-8?B?w6k=?= 1.txt\"",
       "\x8Et\x8E\x8E 1.txt"},
      {"Content-Disposition: x; filename=a.txt; filename*=UTF-8''%c3%a9%20%zz.txt", "\x8E %zz.txt"},
      {"Content-Disposition: x; filename*0=\"it's \"; filename*1=\"bob's\"; filename*3=no", "it's bob's"},
      {"Content-Disposition: x; filename*0*=iso-8859-1'fr'%E9; filename*1=t; filename*2*=%E9", "\x8Et\x8E"},
      {"Content-Disposition: x; filename*=koi8-r''%C1.doc", "?.doc"},
      {"Content-Disposition: x; filename*0=\"=?utf-8?B?w6l0w\"; filename*1=\"6k=?=.txt\"", "\x8Et\x8E.txt"},
      {"Content-Disposition: x; filename*0=\xC3\xA9; filename*1=t.txt", "\x8Et.txt"},
      {"Content-Disposition: x; filename*=\xC3\xA9t.txt", "\x8Et.txt"},
      {"Content-Disposition: x; filename*=''", ""},
      {"Subject: x", ""},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(Parse(std::string(c.fields) + "\r\r")->GetFileName(), c.name) << c.fields;
  }
  std::string longName = "Content-Disposition: x; filename*=utf-8''";
  // Each letter takes six characters here but two bytes once decoded, so 360 characters become 120
  // bytes. The name stays whole because the limit of 253 applies after decoding.
  for (int i = 0; i < 60; ++i) longName += "%C3%A9";
  EXPECT_EQ(Parse(longName + ".txt\r\r")->GetFileName(), std::string(60, '\x8E') + ".txt");
}

TEST(MailHeader, FindsParametersWithoutRegardToCase) {
  auto header = Parse(
      "Content-Type: Multipart/X/Y; NAME=\"A b\"\r"
      "Content-Disposition: attachment; FileName=C.txt\r\r");
  // Type and subtype are lowered, while the parameter values below keep their capitals.
  EXPECT_EQ(header->GetContentType(), (MailHeader::MediaType{"multipart", "x/y"}));
  EXPECT_EQ(header->GetContentTypeParam("name"), "A b");
  EXPECT_EQ(header->GetContentTypeParam("charset"), "");
  EXPECT_EQ(header->GetDispositionParam("filename"), "C.txt");
  // Reading from an empty header gives empty values here and doesn't throw, unlike GetDate.
  EXPECT_EQ(MailHeader().GetContentType(), MailHeader::MediaType());
  EXPECT_EQ(MailHeader().GetContentTypeParam("name"), "");
}

TEST(MailHeader, KnowsTransferEncodingsByName) {
  struct Case {
    const char* name;
    TransferEncoding encoding;
  };
  // Case doesn't matter, and a comment behind the name is ignored. An unknown name must not pass
  // for 7bit, which is what a missing field means.
  const Case cases[] = {
      {"7bit", TransferEncoding::k7Bit},         {"8BIT", TransferEncoding::k8Bit},
      {"binary", TransferEncoding::kBinary},     {"BASE64 (x)", TransferEncoding::kBase64},
      {"uuencode", TransferEncoding::kUuencode}, {"Quoted-Printable", TransferEncoding::kQuotedPrintable},
      {"x-gzip", TransferEncoding::kUnknown},
  };
  for (const Case& c : cases) {
    auto header = Parse("Content-Transfer-Encoding: " + std::string(c.name) + "\r\r");
    EXPECT_EQ(header->GetTransferEncoding(), c.encoding) << c.name;
  }
  EXPECT_EQ(MailHeader().GetTransferEncoding(), TransferEncoding::k7Bit);
}

TEST(MailHeader, WritesEveryKindOfField) {
  MailHeader header;
  header.SetAddressList(HeaderNodeKind::FromField, {Address("Ann Lee", "ann", "x.org")});
  header.SetAddressList(HeaderNodeKind::ToField, {Address("Lee, \"Al\"", "al", "y"), Address("", "bob", "")});
  // A second call for the same kind extends the To field, so all three addresses come out in one
  // list. The empty list for CC still makes a field.
  header.SetAddressList(HeaderNodeKind::ToField, {Address("", "c@d", "e@f")});
  header.SetAddressList(HeaderNodeKind::CcField, {});
  header.AddTextField(HeaderNodeKind::SubjectField, Latin1("Caf\xE9 au lait").Text());
  // The year 98 is written as 1998, and -330 minutes as -0530, five hours and thirty minutes.
  header.SetDate(HeaderNodeKind::DateField, {98, 12, 9, 13, 5, 7, -330});
  header.SetMimeVersion(1, 1);
  // Replaces the version set before it, so only one field is written.
  header.SetMimeVersion(1, 0);
  header.SetContentType("text", "html");
  // Has to be gone from the output, since the second SetContentType drops it. The transfer
  // encoding is a field of its own and survives that call.
  header.SetContentTypeParam("gone", "x", kCharsetUsAscii);
  header.SetTransferEncoding(TransferEncoding::kQuotedPrintable);
  header.SetContentType("text", "plain");
  header.SetContentTypeParam("charset", "us-ascii", kCharsetUsAscii);
  // Finds the parameter in spite of the capitals and replaces its value; the name is written as it
  // was first given.
  header.SetContentTypeParam("CHARSET", "iso-8859-1", kCharsetUsAscii);
  header.SetContentTypeParam("name", "a", kCharsetUsAscii);
  // A line break inside a value must not start a new field. In Latin-1 text it is coded as =0A,
  // and in the plain text of References the CR becomes a space.
  header.AddExtensionField("X-Injected", Latin1("a\nb").Text());
  CharsetString injected;
  injected.AssignText("a\rBcc: b", kCharsetUsAscii);
  header.AddTextField(HeaderNodeKind::ReferencesField, injected.Text());

  EXPECT_EQ(header.Write()->Bytes(),
            "From: Ann Lee <ann@x.org>\r"
            "To: \"Lee, \\\"Al\\\"\" <al@y>,\r    <bob>,\r    <c@d%e@f>\r"
            "CC: \r"
            "Subject: =?iso-8859-1?Q?Caf=E9_au_lait?=\r"
            "Date: 09 Dec 1998 13:05:07 -0530\r"
            "MIME-Version: 1.0\r"
            "Content-Type: text/plain; charset=\"iso-8859-1\";\r    name=a\r"
            "Content-Transfer-Encoding: quoted-printable\r"
            "X-Injected: =?iso-8859-1?Q?a=0Ab?=\r"
            "References: a Bcc: b\r"
            "\r");
}

TEST(MailHeader, WritesNothingForFieldsWithoutAName) {
  // Write has no name for these two kinds and skips them, so only the empty line is left.
  EXPECT_EQ(Parse("Apparently-To: a@b\rContent-Disposition: inline\r\r")->Write()->Bytes(), "\r");
  EXPECT_EQ(MailHeader().Write()->Bytes(), "\r");
}

TEST(MailHeader, CodesJapaneseInBase64) {
  CharsetString text;
  // The escape sequences that switch the character set are part of the text and have to be coded
  // with it. These ten bytes make the sixteen base64 characters below.
  text.AssignText("\x1B$BF|K\\\x1B(B", kCharsetIso2022Jp);
  MailHeader header;
  header.AddTextField(HeaderNodeKind::SubjectField, text.Text());
  EXPECT_EQ(header.Write()->Bytes(), "Subject: =?ISO-2022-JP?B?GyRCRnxLXBsoQg==?=\r\r");
}

TEST(MailHeader, ReadsBackWhatItWrote) {
  // Already in the form that Write produces, with folded lines, quoted names and one group inside
  // another, so the output must equal the input byte for byte.
  const char* const header =
      "To: \"Lee, \\\"Al\\\" \\\\\" <al@y>,\r    Team:<a@b>,\r    In:<c@d>;;,\r    <e@f>\r"
      "Newsgroups: comp.mail, de.test\r"
      "Date: 09 Dec 1998 13:05:07 -0530\r"
      "Content-Type: multipart/mixed; boundary=\"=_a b\";\r    name=\"x\\\"y\\\\z\"\r"
      "x-test: some text\r"
      "\r";
  EXPECT_EQ(Parse(header)->Write()->Bytes(), header);

  // Long enough to be sent as several encoded words.
  std::string name;
  // Each round adds 13 bytes, 156 in all, which still fit in one run. Commas and spaces among the
  // coded letters show that they don't split the name.
  for (int i = 0; i < 12; ++i) name += "\xE4\xF6\xFC \xDF\xE9, text ";
  MailHeader written;
  AddressParts address = Address("", "a", "b");
  address.displayName = Latin1(name);
  written.SetAddressList(HeaderNodeKind::FromField, {address});
  written.AddTextField(HeaderNodeKind::SubjectField, Latin1(name).Text());
  written.AddExtensionField("X-Name", Latin1(name).Text());
  auto readBack = Parse(written.Write()->Bytes());
  // The packed form also shows where runs begin and end, so equality means that the separate
  // encoded words were joined into one run again, with no blanks left between them.
  std::string expected(Latin1(name).Text().Packed());
  EXPECT_EQ(readBack->GetAddressList(HeaderNodeKind::FromField).at(0).displayName.Text().Packed(), expected);
  EXPECT_EQ(readBack->GetFieldText(2).Packed(), expected);
  EXPECT_EQ(readBack->GetExtensionField(3).value.Packed(), expected);
}

// Python's mail library reads the same text.
TEST(MailHeader, WritesWhatOthersRead) {
  MailHeader header;
  AddressParts coded = Address("", "a.b", "x.org");
  coded.displayName = Latin1("J\xF6rg M\xFCller");
  header.SetAddressList(HeaderNodeKind::ToField,
                        {coded, Address("Lee, \"Al\" \\", "al", "y.org"), Address("", "c", "z")});
  // Sixty coded letters need more than one encoded word, and the script checks that they join
  // without a gap.
  header.AddTextField(HeaderNodeKind::SubjectField, Latin1(std::string(60, '\xE4') + " b").Text());
  header.SetDate(HeaderNodeKind::DateField, {1998, 12, 9, 13, 5, 7, -330});
  header.SetContentType("text", "plain");
  header.SetContentTypeParam("charset", "iso-8859-1", kCharsetUsAscii);
  // Without a Content-Disposition field, Python's get_filename falls back to this parameter, so
  // the last line of its output shows that the quotes were escaped correctly.
  header.SetContentTypeParam("name", "a \"b\".txt", kCharsetUsAscii);

  ToolFolder folder;
  folder.Write("read.py",
               "import email, email.policy, sys\n"
               "m = email.message_from_string(sys.stdin.read(), policy=email.policy.default)\n"
               "for a in m['to'].addresses: print(ascii(a.display_name), a.addr_spec)\n"
               "print(m['subject'] == '\\xe4' * 60 + ' b', m['date'].datetime.isoformat())\n"
               "print(m.get_content_charset(), m.get_filename())\n");
  // Needs python3 on the path. The line ends become LF first, because Write gives the bare CR of
  // the Macintosh.
  EXPECT_EQ(folder.Run("python3 read.py", CrToLf(std::string(header.Write()->Bytes()))),
            "'J\\xf6rg M\\xfcller' a.b@x.org\n"
            "'Lee, \"Al\" \\\\' al@y.org\n"
            "'' c@z\n"
            "True 1998-12-09T13:05:07-05:30\n"
            "iso-8859-1 a \"b\".txt\n");
}

TEST(MailHeader, RefusesToSetAParameterWithoutAContentType) {
  MailHeader header;
  // Puts a field into the header, so the refusal comes from the missing content type and not from
  // an empty header.
  header.SetMimeVersion(1, 0);
  EXPECT_THROW(header.SetContentTypeParam("name", "x", kCharsetUsAscii), mac_error);
}

}  // namespace
}  // namespace lark
