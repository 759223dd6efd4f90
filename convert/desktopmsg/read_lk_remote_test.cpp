/*
 * Writes messages with WriteLKRemote and checks what ReadLKRemote makes of them: first unchanged,
 * then with marks set in the stored bytes, then with damage. The tests that change bytes put them
 * back with Replace and take a new reader each time. Some offsets are written out as numbers, so a
 * change to the stored layout has to be followed here.
 */
#include "convert/desktopmsg/read_lk_remote.h"

#include <gtest/gtest.h>

#include <random>

#include "convert/core/errors.h"
#include "convert/core/memory_stream.h"
#include "convert/desktopmsg/form_field_cursor.h"
#include "convert/desktopmsg/message_test_support.h"
#include "convert/desktopmsg/write_lk_remote.h"

namespace lark {
namespace {

// This time and kChanged lie in different halves of the year. Stored dates follow the local wall
// clock, so where clocks change in summer, one fixed offset could not bring both back.
constexpr int64_t kCreated = 913208707;
constexpr int64_t kChanged = 1183000000;  // in summer

std::vector<std::string> AddressesOf(const AddressList& list) {
  std::vector<std::string> addresses;
  for (const AddressEntry& entry : list) {
    addresses.push_back(entry.GetNameAsMacString().Text() + " <" + entry.addressText.Text() + ">");
  }
  return addresses;
}

using Addresses = std::vector<std::string>;

// 60 + 1 + 140 + 4 = 205 bytes, which have to come back uncut.
const std::string kLongAddress = std::string(60, 'l') + "@" + std::string(140, 'd') + ".org";

// A message with everything that one can hold.
void WriteRichMessage(MessageFile& message) {
  // The first edit text takes the subject and the last one the body. The one between them has
  // "X-Mood" as its text and is filled with "fine" from the header values below.
  const LKForm form(FormBlock({{.type = FormItem::kStaticText, .text = "Mood:", .right = 60},
                               {.type = FormItem::kEditText, .top = 200, .bottom = 200},
                               {.type = FormItem::kEditText, .text = "X-Mood", .left = 60},
                               {.type = FormItem::kCheckbox, .text = "Urgent", .top = 20, .bottom = 40},
                               {.type = FormItem::kEditText, .text = "", .hasScrollBar = true, .top = 300}}));
  MessageEnvelope envelope;
  // The literal is split because "e" is a hex digit and would be taken into the escape before it.
  envelope.subject = Str255(
      "Gr\x9F\xA7"
      "e");
  envelope.to = {MakeAddress("Bob", "bob@x.org"), MakeAddress("Cy Young", kLongAddress),
                 MakeAddress("", "dan@x.org")};
  envelope.cc = {MakeAddress("Eve", "eve@x.org")};
  envelope.sender = {MakeAddress("Fay", "fay@x.org")};
  envelope.from = {MakeAddress("Ann Lee", "ann@x.org")};
  envelope.replyTo = {MakeAddress("List", "list@x.org")};
  envelope.priority = 1;
  envelope.receiptRequested = true;

  // The second line begins with a dot, which must come back as it is.
  ByteStreamOnMemory body("Hi\r.there");
  ByteStreamOnMemory rtf("{\\rtf1 Hi}");
  const HeaderValueTable values{{"x-mood", "fine"}};
  WriteLKRemote writer(message.File());
  writer.WriteForm(
      {.form = form, .envelope = envelope, .body = &body, .styledText = &rtf, .headerValues = &values});

  ByteStreamOnMemory data("data");
  ByteStreamOnMemory resource("resource");
  writer.AddEnclosure({.name = Str255("both"),
                       .fileType = FourChars("TEXT"),
                       .creator = FourChars("ttxt"),
                       .finderFlags = 0x0400,
                       .creationTime = kCreated,
                       .modificationTime = kChanged},
                      &data, &resource);
  // No forks at all, the counterpart to the enclosure above, which has both.
  writer.AddEnclosure({.name = Str255("empty")}, nullptr, nullptr);
  // Comes after the last enclosure, as the directory has to stand at the very end of the file.
  writer.Finish();
}

TEST(ReadLKRemote, GivesBackWhatWasWritten) {
  MessageFile message("U1");
  WriteRichMessage(message);
  ReadLKRemote reader = message.Reader();

  // Called before anything else, since the form is read with this charset.
  const MessageEnvelope envelope = reader.ReadMessageInfo(2);
  EXPECT_EQ(envelope.subject,
            "Gr\x9F\xA7"
            "e");
  EXPECT_EQ(AddressesOf(envelope.to),
            (Addresses{"Bob <bob@x.org>", "Cy Young <" + kLongAddress + ">", " <dan@x.org>"}));
  EXPECT_EQ(AddressesOf(envelope.cc), Addresses{"Eve <eve@x.org>"});
  EXPECT_EQ(AddressesOf(envelope.sender), Addresses{"Fay <fay@x.org>"});
  EXPECT_EQ(AddressesOf(envelope.from), Addresses{"Ann Lee <ann@x.org>"});
  EXPECT_EQ(AddressesOf(envelope.replyTo), Addresses{"List <list@x.org>"});
  EXPECT_EQ(envelope.priority, 1);
  EXPECT_EQ(envelope.messageId, "U1");
  EXPECT_TRUE(envelope.receiptRequested && envelope.hasStyledText);
  // The message is written without a delivery time, so there is no date; the next test sets one.
  EXPECT_FALSE(envelope.isReport || envelope.isUnsend || envelope.hasDate);

  EXPECT_EQ(FormFieldsStream(*reader.GetFormFields()).ReadToEnd(),
            "Mood:     fine\r[ ]Urgent\r\r\r\r\r\r\r\r\r");
  EXPECT_EQ(reader.FormItemCount(), 3);
  EXPECT_EQ(reader.OpenNthItem(3)->ReadToEnd(), "Hi\r.there");
  // One past the last item gives an empty stream and does not throw.
  EXPECT_EQ(reader.OpenNthItem(4)->ReadToEnd(), "");
  EXPECT_EQ(reader.OpenStyledText()->ReadToEnd(), "{\\rtf1 Hi}");

  ASSERT_EQ(reader.EnclosureCount(), 2);
  auto file = reader.OpenEnclosure(1);
  EXPECT_EQ(file->name, "both");
  EXPECT_EQ(file->fileType, FourChars("TEXT"));
  EXPECT_EQ(file->creator, FourChars("ttxt"));
  EXPECT_EQ(file->finderFlags, 0x0400);
  EXPECT_EQ(file->creationTime, kCreated);
  EXPECT_EQ(file->modificationTime, kChanged);
  EXPECT_EQ(file->ReadToEnd(), "data");
  // Reading begins with the data fork; the resource fork has to be asked for.
  file->SwitchToResourceFork();
  EXPECT_EQ(file->ReadToEnd(), "resource");
  EXPECT_EQ(reader.GetEnclosureForks(2).data, nullptr);
  EXPECT_EQ(reader.GetEnclosureForks(2).resource, nullptr);
}

TEST(ReadLKRemote, ReadsWhatTheDesktopClientMarked) {
  MessageFile message;
  WriteRichMessage(message);
  DirectoryRecord header(message.Bytes());
  // This is 2996053507 seconds since 1904. Less the 2082844800 seconds between 1904 and 1970 it
  // gives 913208707, the same time as kCreated.
  header.SetDeliveryTime(0xB2942603);
  header.SetPriority(0);
  header.Set(DirectoryRecord::kUnsend);
  // The new header record takes the place of one of the same size, so the sections behind it stay
  // where they were.
  message.Replace(std::string(header.Bytes()) + message.Bytes().substr(DirectoryRecord::kSize));
  const MessageEnvelope envelope = message.Reader().ReadMessageInfo(1);
  EXPECT_TRUE(envelope.hasDate && envelope.isReport && envelope.isUnsend);
  EXPECT_EQ(envelope.date.ToText().substr(0, 20), "09-Dec-1998 13:05:07");
}

TEST(ReadLKRemote, KeepsBlindCopiesToItself) {
  constexpr size_t kAddressAt = 47, kRecipientTypeAt = 36;
  constexpr char kBlindCopy = 7;
  MessageFile message;
  WriteRichMessage(message);
  std::string bytes = message.Bytes();
  // The mark lies 36 bytes into a stored address and the address text 47, so this changes the byte
  // 11 places before the text.
  bytes[bytes.find("eve@x.org") - kAddressAt + kRecipientTypeAt] = kBlindCopy;
  message.Replace(bytes);

  EXPECT_TRUE(message.Reader().ReadMessageInfo(2).cc.empty());
  const std::string copy = message.Reader().OpenNativeStream()->ReadToEnd();
  EXPECT_EQ(copy.find("eve@x.org"), std::string::npos);
  message.Replace(copy);
  // The originators lie behind the Cc section, so they are found only if the shortened section got
  // its right length.
  EXPECT_EQ(AddressesOf(message.Reader().ReadMessageInfo(2).from), Addresses{"Ann Lee <ann@x.org>"});
}

// Reads everything that a conversion reads.
void ReadAll(ReadLKRemote reader) {
  reader.ReadMessageInfo(1);
  // A null pointer means that the form has nothing to show, which damage can bring about.
  if (FormFieldCursor* fields = reader.GetFormFields()) FormFieldsStream(*fields).ReadToEnd();
  reader.OpenNthItem(reader.FormItemCount())->ReadToEnd();
  reader.OpenNativeStream()->ReadToEnd();
  if (auto styledText = reader.OpenStyledText()) styledText->ReadToEnd();
  for (int i = 1; i <= reader.EnclosureCount(); ++i) {
    auto file = reader.OpenEnclosure(i);
    file->ReadToEnd();
    file->SwitchToResourceFork();
    file->ReadToEnd();
  }
}

TEST(ReadLKRemote, RefusesDamagedEnclosures) {
  MessageFile message;
  WriteRichMessage(message);
  const std::string whole = message.Bytes();
  // Two entries of 48 bytes end the file. An entry begins with the position of its record, highest
  // byte first, so 0x7F there means a position of at least 2130706432.
  const size_t directory = whole.size() - 2 * 48;
  // The record lies before the directory, so the first match is the record and not the entry with
  // the same name. Here too the literal is split, to keep "b" out of the escape.
  const size_t record = whole.find(
      "\x04"
      "both");
  struct Case {
    const char* what;
    size_t offset;
    std::string_view bytes;
  };
  const Case cases[] = {
      {"more than a message can hold", 308, "\x00\x41"}, {"directory before the message", 308, "\x00\x40"},
      {"record past the end", directory, "\x7F"},        {"record over the end", directory + 2, "\xFF"},
      {"fork past the end", record + 74, "\xFF"},        {"forks together past the end", record + 80, "\x7F"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    std::string damaged = whole;
    // A case of one byte leaves the second of the two as it was.
    damaged.replace(c.offset, 2,
                    c.bytes.size() == 1 ? std::string(c.bytes) + whole[c.offset + 1] : std::string(c.bytes));
    message.Replace(damaged);
    EXPECT_THROW(message.Reader().OpenEnclosure(1), mac_error);
  }
  // Whole again, so that the number alone is to blame: the message has enclosures 1 and 2.
  message.Replace(whole);
  for (int n : {-1, 0, 3}) EXPECT_THROW(message.Reader().OpenEnclosure(n), mac_error);
}

TEST(ReadLKRemote, StaysInsideDamagedFiles) {
  MessageFile message;
  WriteRichMessage(message);
  const std::string whole = message.Bytes();
  // Reading must either come to an end or throw mac_error. Any other exception leaves the lambda
  // and fails the test.
  auto readDamaged = [&message](std::string_view bytes) {
    message.Replace(bytes);
    try {
      ReadAll(message.Reader());
    } catch (const mac_error&) {
      // Refused, which is as good as read.
    }
  };
  // Cuts the file at every seventh length, beginning with an empty one.
  for (size_t size = 0; size < whole.size(); size += 7) readDamaged(whole.substr(0, size));
  // The fixed seed gives the same damage in each run, so a failure can be repeated.
  std::mt19937 random(5);
  for (int round = 0; round < 800; ++round) {
    std::string damaged = whole;
    for (auto flips = random() % 4 + 1; flips > 0; --flips) {
      // The values are the smallest ones, the two on either side of the sign bit and the largest,
      // which push lengths and counts to their limits. Two picks may hit the same byte.
      damaged[random() % damaged.size()] = "\x00\x01\x7F\x80\xFF"[random() % 5];
    }
    readDamaged(damaged);
  }
}

}  // namespace
}  // namespace lark
