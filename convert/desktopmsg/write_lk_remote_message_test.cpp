/*
 * Feeds WriteLKRemote::WriteMessage with a message that arrived inside a mail, and checks what is
 * kept of it and what is replaced. CarriedMessage builds well-formed source bytes with WriteForm,
 * which the tests then use whole, cut or damaged. ReceivedEnvelope plays the header of the mail
 * itself and differs from the source in subject, names and addresses, so a stored value shows
 * where it came from. The results are read back through ReadLKRemote or compared as bytes.
 */
#include <gtest/gtest.h>

#include <random>

#include "convert/core/errors.h"
#include "convert/core/filter_test_support.h"
#include "convert/core/memory_stream.h"
#include "convert/desktopmsg/message_sections.h"
#include "convert/desktopmsg/message_test_support.h"
#include "convert/desktopmsg/write_lk_remote.h"

namespace lark {
namespace {

// What another desktop client sends along with its mail. Its styled text has a tag that nobody here knows.
std::string CarriedMessage(std::string_view styledText = {}) {
  MessageFile message;
  const LKForm form(FormBlock({{.type = FormItem::kEditText},
                               {.type = FormItem::kEditText, .hasScrollBar = true},
                               {.type = FormItem::kCheckbox, .text = "Urgent"},
                               {.type = FormItem::kEditText}}));
  MessageEnvelope envelope;
  envelope.subject = Str255("Old");
  envelope.priority = 1;
  envelope.to = {MakeAddress("Bob", "bob@x.org")};
  // 9 here and 8 below serve as markers: where they turn up in the stored message, they were taken
  // from this source.
  envelope.to[0].type1 = 9;
  envelope.from = {MakeAddress("Ann Lee", "ann@x.org")};
  envelope.from[0].type2 = 8;
  const HeaderValueTable values;
  ByteStreamOnMemory body("second");
  WriteLKRemote(message.File())
      .WriteForm({.form = form, .envelope = envelope, .body = &body, .headerValues = &values});
  ReadLKRemote reader = message.Reader();
  std::string bytes = reader.OpenNativeStream()->ReadToEnd();
  // The native stream ends in StyledTextRecord::kSize bytes even though no styled text was
  // written. Replacing that tail leaves the sections before it alone, and styledText may be
  // shorter or longer than the tail.
  if (!styledText.empty())
    bytes.replace(bytes.size() - StyledTextRecord::kSize, StyledTextRecord::kSize, styledText);
  bytes[3] = '\x75';  // every mark that a client may set, with styled text
  return bytes;
}

MessageEnvelope ReceivedEnvelope() {
  MessageEnvelope envelope;
  envelope.subject = Str255("A subject that is longer than the field");
  envelope.to = {MakeAddress("Bobby", "bob@x.org"), MakeAddress("Cy", "BOB@x.org")};
  envelope.from = {MakeAddress("Annie", "annie@y.org")};
  return envelope;
}

TEST(WriteMessage, KeepsTheFormAndTakesTheAddressesOfTheHeader) {
  const std::string source = CarriedMessage();
  MessageFile message("U2");
  BlockSource stream(source, 7);
  WriteLKRemote writer(message.File());
  writer.WriteMessage(stream, ReceivedEnvelope(), 2, nullptr);
  const DirectoryRecord& header = writer.FinishHeaderRecord();
  EXPECT_EQ(header.GetSubject(), "A subject that is longer th");
  EXPECT_EQ(header.GetSubjectContinuation(), "an the field");
  // The subject came from the received envelope, but the correspondent is still the sender of the
  // source, with the last name first.
  EXPECT_EQ(header.GetCorrespondent(), "Lee|Ann");
  EXPECT_EQ(header.GetPriority(), 1);
  EXPECT_EQ(header.GetUid(), "U2");
  EXPECT_FALSE(header.Has(DirectoryRecord::kRead) || header.Has(DirectoryRecord::kPartial));
  EXPECT_FALSE(header.Has(DirectoryRecord::kHasStyledText)) << "the copy only held its place";

  ReadLKRemote reader = message.Reader();
  const MessageEnvelope envelope = reader.ReadMessageInfo(1);
  EXPECT_EQ(reader.OpenStyledText(), nullptr);
  EXPECT_EQ(reader.FormItemCount(), 3);
  EXPECT_EQ(envelope.subject, "Old") << "the form keeps its values";
  ASSERT_EQ(envelope.to.size(), 2u);
  EXPECT_EQ(envelope.to[0].type1, 9) << "marked like the same address of the source";
  // This address differs from the source's only in case, and it doesn't get the 9.
  EXPECT_EQ(envelope.to[1].type1, 3);
  EXPECT_EQ(envelope.from.at(0).addressText, "annie@y.org");
  EXPECT_EQ(envelope.from.at(0).type2, 8);
}

TEST(WriteMessage, StoresStyledTextThatTheClientCanShow) {
  // The first four bytes count what follows them: 10 more bytes of header and 5 of text make 0x0F.
  // tooLong claims 0x10 where only 15 follow. The sizes are passed because the strings contain
  // zero bytes.
  const std::string rtf("\0\0\0\x0F_FTR\0\1\0\0\0\0{rtf}", 19);
  const std::string other("\0\0\0\x0FWxyz\0\1\0\0\0\0{wxy}", 19);
  const std::string none("\0\0\0\0WxyzWxyzWx", 14);
  const std::string tooLong("\0\0\0\x10_FTR\0\1\0\0\0\0{rtf}", 19);
  struct Case {
    const char* what;
    std::string_view section;
    bool withHtml;
    bool kept;
    bool madeAnew;
  };
  const Case cases[] = {
      {"RTF", rtf, true, true, false},
      {"unknown, with HTML", other, true, false, true},
      {"unknown, without HTML", other, false, true, false},
      {"place of a sent copy, with HTML", {}, true, false, true},
      {"empty", none, true, false, false},
      {"claims more than there is", tooLong, false, false, false},
      {"ends before it", "x", true, false, false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const std::string source = CarriedMessage(c.section);
    MessageFile message;
    ByteStreamOnMemory stream(source);
    ByteStreamOnMemory html("<b>Hi</b>");
    WriteLKRemote writer(message.File());
    writer.WriteMessage(stream, ReceivedEnvelope(), 2, c.withHtml ? &html : nullptr);
    // CarriedMessage sets the mark for styled text in every source, so a writer that copied it
    // would fail here. It has to follow from what was stored.
    EXPECT_EQ(writer.FinishHeaderRecord().Has(DirectoryRecord::kHasStyledText), c.kept || c.madeAnew);
    EXPECT_EQ(message.CountWorkFiles(), 0u);

    const std::string bytes = message.Bytes();
    // The native stream has a tail of the same size whatever styled text the file holds. Its size
    // less that tail is therefore the offset where the section begins in the file.
    const size_t end = message.Reader().OpenNativeStream()->ReadToEnd().size() - StyledTextRecord::kSize;
    const std::string section = bytes.substr(end);
    if (!c.madeAnew) {
      EXPECT_EQ(section, c.kept ? c.section : "");
      continue;
    }
    const auto record = StyledTextRecord::FromBytes(section);
    EXPECT_EQ(record.length, section.size() - 4);
    EXPECT_EQ(record.editText, 1) << "the one with the scroll bar";
    EXPECT_EQ(record.editTextSize, 0u);
    EXPECT_TRUE(message.Reader().OpenStyledText()->ReadToEnd().starts_with("{\\rtf1"));
  }
}

TEST(WriteMessage, FailsOnAMessageThatWasCut) {
  const std::string source = CarriedMessage();
  MessageFile message;
  // Stops short of the styled text, since a source that ends inside that section is still
  // accepted, as the case "ends before it" shows.
  for (size_t size = 0; size < source.size() - StyledTextRecord::kSize; size += 11) {
    message.Replace({});
    ByteStreamOnMemory stream(std::string_view(source).substr(0, size));
    ByteStreamOnMemory html("<b>Hi</b>");
    EXPECT_THROW(WriteLKRemote(message.File()).WriteMessage(stream, ReceivedEnvelope(), 2, &html), mac_error)
        << size;
    EXPECT_EQ(message.CountWorkFiles(), 0u);
  }
}

TEST(WriteMessage, MakesAReadableMessageOfADamagedOneOrNone) {
  const std::string source = CarriedMessage();
  MessageFile message;
  // The fixed seed damages the same bytes in each run, so a failure can be repeated.
  std::mt19937 random(3);
  int written = 0;
  for (int round = 0; round < 500; ++round) {
    std::string damaged = source;
    for (auto flips = random() % 4 + 1; flips > 0; --flips) {
      // 0, 1, 127, 128 and 255 are the edge values of signed and unsigned bytes, so a hit on a
      // length makes it very small, very large or negative.
      damaged[random() % damaged.size()] = "\x00\x01\x7F\x80\xFF"[random() % 5];
    }
    message.Replace({});
    ByteStreamOnMemory stream(damaged);
    WriteLKRemote writer(message.File());
    try {
      writer.WriteMessage(stream, ReceivedEnvelope(), 2, nullptr);
    } catch (const mac_error&) {
      // Refusing the message with a mac_error is a valid answer. Another type of exception isn't
      // caught and fails the test.
      continue;
    }
    ++written;
    // An enclosure comes after the sections, so reading it back shows that their lengths still
    // lead to the right place.
    ByteStreamOnMemory data("DATA!");
    writer.AddEnclosure({.name = Str255("a")}, &data, nullptr);
    writer.Finish();
    ReadLKRemote reader = message.Reader();
    EXPECT_EQ(reader.ReadMessageInfo(1).to.size(), 2u);
    EXPECT_NO_THROW(reader.OpenNthItem(reader.FormItemCount()));
    EXPECT_EQ(reader.OpenEnclosure(1)->ReadToEnd(), "DATA!");
  }
  // Without this, a writer that refused every damaged message would pass.
  EXPECT_GT(written, 100);
}

}  // namespace
}  // namespace lark
