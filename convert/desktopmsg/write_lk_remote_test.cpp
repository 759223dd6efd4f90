/*
 * Checks the messages that WriteLKRemote makes from a form and an envelope. The first and last
 * tests compare the file with bytes written out by hand; those between read it back with
 * ReadLKRemote. A writer is used in a fixed order: WriteForm, then the enclosures, then Finish,
 * which brings the header up to date and can be called again after a further enclosure.
 * MakeEnvelope supplies the common envelope, and ValueOf reads one field by its number, counted
 * from 1.
 */
#include "convert/desktopmsg/write_lk_remote.h"

#include <gtest/gtest.h>

#include "convert/core/errors.h"
#include "convert/core/filter_test_support.h"
#include "convert/core/memory_stream.h"
#include "convert/desktopmsg/message_sections.h"
#include "convert/desktopmsg/message_test_support.h"
#include "platform/clock.h"

namespace lark {
namespace {

using std::string_literals::operator""s;

std::string Zeros(size_t count) { return std::string(count, '\0'); }

// One address record, written down from its layout.
std::string AddressBytes(std::string name, std::string address, char recipientType) {
  // The name takes bytes 0 to 31 and the address bytes 46 to 113, each with its length in front
  // and zeros behind, which makes 114 bytes in all. resize would cut a longer name, so keep it to
  // 31 characters.
  std::string record = std::string(1, static_cast<char>(name.size())) + name;
  record.resize(32, '\0');
  // The suffix makes this a std::string. With a plain literal, adding recipientType would move a
  // pointer instead of appending a character.
  record += "\xFF\x03\x02\x04"s + recipientType;
  record.resize(46, '\0');
  record += std::string(1, static_cast<char>(address.size())) + address;
  record.resize(114, '\0');
  return record;
}

MessageEnvelope MakeEnvelope(std::string_view subject) {
  MessageEnvelope envelope;
  envelope.subject = Str255(subject);
  envelope.to = {MakeAddress("Bob", "bob@x.org")};
  envelope.from = {MakeAddress("Ann Lee", "ann@x.org")};
  envelope.priority = 4;
  envelope.date = {.year = 1998, .month = 12, .day = 9, .hour = 13, .minute = 5, .second = 7};
  return envelope;
}

std::string ValueOf(ReadLKRemote reader, int n) { return reader.OpenNthItem(n)->ReadToEnd(); }

TEST(WriteLKRemote, WritesTheFormatByteForByte) {
  const FakeClock clock(913208707000);  // 1998-12-09 13:05:07
  MessageFile message("U1");
  const LKForm form(SmallForm());
  ByteStreamOnMemory body("Hi there");
  ByteStreamOnMemory rtf("{\\rtf1 Hi}");
  WriteLKRemote writer(message.File());
  EXPECT_FALSE(
      writer.WriteForm({.form = form, .envelope = MakeEnvelope("Hello"), .body = &body, .styledText = &rtf}));
  writer.Finish();

  // Texts in the header have a length byte in front and fixed places, here 4, 72 and 112. The
  // header is 316 bytes long, and the sections follow it directly.
  std::string header = "\0\0\xFF\x10\x05Hello"s;
  header.resize(72, '\0');
  header += "\x07Lee|Ann";
  header.resize(112, '\0');
  header += "\x02U1";
  header.resize(300, '\0');
  // The date counts seconds from 1904, not 1970: 913208707 + 2082844800 = 2996053507, which is
  // 0xB2942603.
  header += "\xB2\x94\x26\x03\0\0\0\0\0\0\0\x04\0\0\0\0"s;
  // All but two sections begin with a two-byte length, high byte first: 0x36 is 54 for the form,
  // 0x72 is one address of 114 bytes, 0xE4 is two. The 114 zeros have no length in front. The
  // styled text has a four-byte length, 0x14 or 20, for 10 more bytes of header and 10 of text.
  const std::string sections[] = {
      "\0\x36"s + SmallForm(),
      "\0\0"s,
      "\0\x72"s + AddressBytes("Bob", "bob@x.org", 5),
      "\0\0"s,
      "\0\x05Hello"s,
      "\0\x08Hi there"s,
      Zeros(114),
      "\0\xE4"s + AddressBytes("Lee|Ann", "ann@x.org", 2) + AddressBytes("Lee|Ann", "ann@x.org", 4),
      "\0\0\0\x14_FTR\0\x01\0\0\0\x08{\\rtf1 Hi}"s,
  };
  std::string expected = header;
  for (const std::string& section : sections) expected += section;
  EXPECT_EQ(expected.size(), 877u);
  EXPECT_EQ(message.Bytes(), expected);

  ByteStreamOnMemory data("DATA!");
  const EnclosureInfo info{.name = Str255("a:b.txt"),
                           .fileType = FourChars("TEXT"),
                           .creator = FourChars("ttxt"),
                           .finderFlags = 0xFFFF,
                           .creationTime = 913208707,
                           .modificationTime = 913208708,
                           .isConverterText = true};
  writer.AddEnclosure(info, &data, nullptr);
  writer.Finish();
  // The literal is split because the a after \x07 is a hex digit and would join the escape. A
  // colon separates folders in a Macintosh path, so it's stored as an underscore. Of the flags
  // 0xFFFF only the bits in 0x3D8E are kept.
  const std::string record =
      "\x07"
      "a_b.txt" +
      Zeros(56) + "TEXTttxt\x3D\x8E\0\0\0\x05\0\0\0\0\xB2\x94\x26\x03\xB2\x94\x26\x04"s;
  // 0x036D is 877, the size of the file before the enclosure and so the offset of its record. The
  // entry comes after the data: 877 + 90 + 5 + 48 = 1020.
  const std::string entry =
      "\0\0\x03\x6D\x07"
      "a_b.txt"s +
      Zeros(32) + "TEXT";
  expected += record + "DATA!" + entry;
  // The second Finish changes the header in these three places. The sections from 316 to 877 must
  // stay as they were.
  expected.replace(108, 4, "LKP3");
  expected[223] = 1;
  expected[309] = 1;
  EXPECT_EQ(expected.size(), 1020u);
  EXPECT_EQ(message.Bytes(), expected);
}

TEST(WriteLKRemote, PutsWhatItCanOfASubjectIntoTheHeader) {
  const LKForm form(SmallForm());
  const std::string subject = "0123456789012345678901234567890123456789012345678901234567890123456789";
  // The header takes 27 characters and then 31 more in the continuation. Length 28 puts a single
  // character there; of 70, the last 12 are found only in the form's field.
  for (size_t length : {0, 27, 28, 40, 70}) {
    SCOPED_TRACE(length);
    MessageFile message;
    WriteLKRemote writer(message.File());
    writer.WriteForm({.form = form, .envelope = MakeEnvelope(subject.substr(0, length))});
    const DirectoryRecord header = writer.FinishHeaderRecord();
    EXPECT_EQ(header.GetSubject(), subject.substr(0, std::min<size_t>(length, 27)));
    EXPECT_EQ(header.GetSubjectContinuation(),
              length <= 27 ? "" : subject.substr(27, std::min<size_t>(length - 27, 31)));
    EXPECT_EQ(ValueOf(message.Reader(), 1), subject.substr(0, length));
  }
}

TEST(WriteLKRemote, FillsTheFieldsBetweenSubjectAndBody) {
  const LKForm form(FormBlock({{.type = FormItem::kEditText},
                               {.type = FormItem::kCheckbox, .text = "Urgent"},
                               {.type = FormItem::kEditText, .text = "X-Mood", .hasScrollBar = true},
                               {.type = FormItem::kEditText, .text = "Text:\rbody"}}));
  // The name is in lower case while the label of the field says X-Mood, so the match can't depend
  // on case.
  const HeaderValueTable values{{"x-mood", "fine"}};
  for (const HeaderValueTable* table : {&values, static_cast<const HeaderValueTable*>(nullptr)}) {
    MessageFile message;
    ByteStreamOnMemory body("Hi");
    WriteLKRemote(message.File())
        .WriteForm({.form = form, .envelope = MakeEnvelope("Hello"), .body = &body, .headerValues = table});
    // The checkbox has no value and no number, which makes X-Mood the second item. Without a table
    // the field stays empty.
    EXPECT_EQ(ValueOf(message.Reader(), 2), table ? "fine\r" : "");
    // The label's first line stays in front of the text, and the word body on its second line
    // gives way to the message.
    EXPECT_EQ(ValueOf(message.Reader(), 3), "Text:\rHi\r");
  }
}

TEST(WriteLKRemote, TellsWhenTheBodyDoesNotFit) {
  const LKForm small(SmallForm("body"));
  const LKForm subjectOnly(FormBlock({{.type = FormItem::kEditText}}));
  const std::string text(40000, 't');
  struct Case {
    const char* what;
    const LKForm& form;
    size_t size;
    bool overflowed;
    std::string value;
  };
  // A field takes 27699 characters of the body. With one more, the notice goes in front and the
  // first 27699 still follow it. A form without a field for the body overflows as soon as there is
  // any body.
  const Case cases[] = {
      {"fits", small, 27699, false, text.substr(0, 27699) + "\r"},
      {"a byte too long", small, 27700, true, "Notice. " + text.substr(0, 27699) + "\r"},
      {"no field for it", subjectOnly, 1, true, "Hello"},
      {"no field and no body", subjectOnly, 0, false, "Hello"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    MessageFile message;
    ByteStreamOnMemory body(std::string_view(text).substr(0, c.size));
    ByteStreamOnMemory rtf("{}");
    WriteLKRemote writer(message.File());
    EXPECT_EQ(writer.WriteForm({.form = c.form,
                                .envelope = MakeEnvelope("Hello"),
                                .body = &body,
                                .styledText = &rtf,
                                .overflowNotice = "Notice. "}),
              c.overflowed);
    EXPECT_EQ(ValueOf(message.Reader(), message.Reader().FormItemCount()), c.value);
    // When the body overflows, WriteForm stores no styled text either.
    EXPECT_EQ(message.Reader().OpenStyledText() == nullptr, c.overflowed);

    // Where the styled text would be, an enclosure begins. It may well look like one.
    ByteStreamOnMemory data("x");
    // The record begins with the length of the name, so its bytes are 7, a, b, c and then _FTR.
    // That is where a styled text has its four-byte length and its tag, so the reader needs more
    // than the tag to tell them apart.
    writer.AddEnclosure({.name = Str255("abc_FTR")}, &data, nullptr);
    writer.Finish();
    EXPECT_EQ(message.Reader().OpenStyledText() == nullptr, c.overflowed);
  }
}

TEST(WriteLKRemote, ExplainsAMessageThatIsNotComplete) {
  // The size is shown in units of 1024 bytes: 120000 / 1024 is 117.2 and gives 117, while 1000
  // bytes give 1 and not 0.
  for (auto [size, shown] : {std::pair(120000u, "117"), std::pair(1000u, "1")}) {
    MessageFile message("", size);
    const LKForm form(SmallForm());
    ByteStreamOnMemory body(std::string_view("the start"));
    WriteLKRemote writer(message.File());
    constexpr uint8_t kGreek = 8;  // has no table to the Macintosh set
    // A message that came only in part doesn't count as overflow, so the answer is false. The
    // header mark tells of it instead.
    EXPECT_FALSE(writer.WriteForm(
        {.form = form, .envelope = MakeEnvelope("Hello"), .body = &body, .charset = kGreek}));
    EXPECT_TRUE(writer.FinishHeaderRecord().Has(DirectoryRecord::kPartial));
    const std::string notice = ValueOf(message.Reader(), 2);
    EXPECT_TRUE(notice.starts_with("This message is larger than")) << notice;
    EXPECT_NE(notice.find("\n\nSize of Message: "s + shown + "K\n\nGo to"), std::string::npos) << notice;
    EXPECT_TRUE(notice.ends_with("from the POP server.")) << notice;
  }
}

TEST(WriteLKRemote, KeepsTheFromAddressAmongTooManyOthers) {
  MessageFile message;
  const LKForm form(SmallForm());
  MessageEnvelope envelope = MakeEnvelope("Hello");
  // Each list alone would take 400 * 114 = 45600 bytes.
  envelope.replyTo.assign(400, MakeAddress("Bob", std::string(40, 'b')));
  envelope.to.assign(400, MakeAddress("Bob", std::string(40, 'b')));
  WriteLKRemote(message.File()).WriteForm({.form = form, .envelope = envelope});
  EXPECT_NE(message.Bytes().find("ann@x.org"), std::string::npos);
  const MessageEnvelope read = message.Reader().ReadMessageInfo(1);
  // How many addresses stay isn't fixed here, only that both lists lose equally. The subject is
  // stored after the recipients, so reading it shows that the lengths before it are right.
  EXPECT_EQ(read.to.size(), read.replyTo.size());
  EXPECT_GT(read.to.size(), 100u);
  EXPECT_EQ(read.subject, "Hello");
}

TEST(WriteLKRemote, LeavesNoTraceOfAnEnclosureThatFails) {
  MessageFile message;
  const LKForm form(SmallForm());
  WriteLKRemote writer(message.File());
  writer.WriteForm({.form = form, .envelope = MakeEnvelope("Hello")});
  const std::string before = message.Bytes();
  BlockSource cancelled("DATA!", 2, 3);
  EXPECT_THROW(writer.AddEnclosure({.name = Str255("a")}, &cancelled, nullptr), vello_failure);
  // A source that fails midway must leave the file as it was, or the next enclosure would begin
  // behind the remains.
  EXPECT_EQ(message.Bytes(), before);

  for (size_t i = 0; i < kMaxEnclosures; ++i) {
    ByteStreamOnMemory data("ab");
    ByteStreamOnMemory resource("cde");
    writer.AddEnclosure({.name = Str255(std::to_string(i) + ".txt")}, &data, &resource);
  }
  // The failed enclosure above took none of the 64 places, and this refusal doesn't keep Finish
  // from completing the message.
  EXPECT_THROW(writer.AddEnclosure({.name = Str255("one more")}, nullptr, nullptr), mac_error);
  writer.Finish();
  ReadLKRemote reader = message.Reader();
  EXPECT_EQ(reader.EnclosureCount(), 64);
  EXPECT_EQ(reader.OpenEnclosure(64)->name, "63.txt");
  EXPECT_EQ(reader.GetEnclosureForks(64).data->ReadToEnd(), "ab");
  EXPECT_EQ(reader.GetEnclosureForks(64).resource->ReadToEnd(), "cde");
}

TEST(WriteLKRemote, StoresWhatAMacFileHoldsNotWhatItClaims) {
  MessageFile message;
  const LKForm form(SmallForm());
  WriteLKRemote writer(message.File());
  writer.WriteForm({.form = form, .envelope = MakeEnvelope("Hello")});
  // The sizes 1000 and 500 are claims; the streams hold 3 bytes and 2. The stored lengths have to
  // follow the bytes that were copied, or the reader would run past the forks.
  MacFileStream file(std::make_unique<ByteStreamOnMemory>("abc"), 1000,
                     std::make_unique<ByteStreamOnMemory>("de"), 500);
  writer.AddMacFileEnclosure({.name = Str255(std::string(66, 'n') + ".txt")}, file);
  writer.Finish();
  ReadLKRemote reader = message.Reader();
  // A name that is too long loses the end of its stem and keeps its extension: 70 characters
  // become 29 + 4.
  EXPECT_EQ(reader.GetEnclosureName(1), std::string(29, 'n') + ".txt");
  EXPECT_EQ(reader.GetEnclosureForks(1).data->ReadToEnd(), "abc");
  EXPECT_EQ(reader.GetEnclosureForks(1).resource->ReadToEnd(), "de");
}

TEST(WriteAddressListBlock, WritesItsLengthAndNoLinks) {
  MessageFile message;
  AddressEntry entry = MakeAddress("", "a@b");
  entry.classByte = 3;
  WriteAddressListBlock(message.File(), {}, 5);
  WriteAddressListBlock(message.File(), {entry, entry, entry}, 5);
  const std::string written = message.Bytes();
  // An empty list is just a length of zero, 2 bytes. Three records take 3 * 114 = 342 bytes, or
  // 0x0156, behind a length of their own.
  ASSERT_EQ(written.size(), 2u + 2 + 342);
  EXPECT_EQ(written.substr(0, 4), "\0\0\x01\x56"s);
  // Bytes 78 to 81 of a record are zero even where another record follows.
  for (size_t record : {0, 114, 228}) EXPECT_EQ(written.substr(4 + record + 78, 4), Zeros(4));
}

}  // namespace
}  // namespace lark
