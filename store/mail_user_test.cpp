/*
 * Checks how a recipient is filled from a tagged address item, read from and written to
 * tab-separated lines, and given a platform's settings. The tables run through a fresh MailUser
 * for each case, so a case starts from the defaults and sees nothing of the one before. Where a
 * case can fail halfway, the expected values also tell which members have changed by then. The
 * line tests use real files in a temporary home, because ReadLine and WriteLine work on a ZnFile.
 */
#include "store/mail_user.h"

#include <gtest/gtest.h>

#include "prefs/tagged_scalar.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

// The address is a record of its own inside the item, beside the conversion options. The three
// flags hold 1, 2 and 3 though they are tagged as booleans, so a mix-up of two of them shows in
// the expected OutboundFlags.
TaggedValue MakeItem(const TaggedValue& encoding) {
  TaggedValue address = TaggedValue::MakeRecord();
  address.GetField("phrs"_tag) = StringToTaggedText("Ann Lee");
  address.GetField("addr"_tag) = StringToTaggedText("ann@example.com");
  TaggedValue item = TaggedValue::MakeRecord();
  item.GetField("encd"_tag) = encoding;
  item.GetField("encl"_tag) = MakeTaggedInteger<uint8_t>(1, "bool"_tag);
  item.GetField("wdsn"_tag) = MakeTaggedInteger<uint8_t>(2, "bool"_tag);
  item.GetField("wmdn"_tag) = MakeTaggedInteger<uint8_t>(3, "bool"_tag);
  item.GetField("recp"_tag) = address;
  return item;
}

TEST(MailUser, TakesARecipientFromAnAddressFile) {
  MailUser user;
  // An empty options record has none of the keys, so every option must keep its default.
  user.ReadRecipientRecord(MakeItem(TaggedValue::MakeRecord()));
  EXPECT_EQ(user.name, "Ann Lee");
  EXPECT_EQ(user.address, "ann@example.com");
  EXPECT_EQ(user.outboundFlags, (OutboundFlags{3, 1, 3, 2}));
  EXPECT_EQ(user.options, (OutboundOptions{11, 0, 0, 5, 2, 32767, 1, 4})) << "the defaults";
  EXPECT_EQ(user.platform, kPlatformCompatible);
}

TEST(MailUser, TranslatesConversionOptions) {
  struct Case {
    TagCode key;
    int32_t stored;
    uint8_t OutboundOptions::*option;
    int expected;
  };
  // Each row stores one key and looks at one option through a member pointer. The stored numbers
  // are translated, not copied: "teen" 3 becomes 6 and "fifo" 2 becomes 4. A number without a
  // translation still gives a valid row: "teen" 99 ends as 3, just as 4 does.
  const Case cases[] = {
      {"foen"_tag, 1, &OutboundOptions::formEncodeFlag, 1},
      {"foen"_tag, 2, &OutboundOptions::formEncodeFlag, 0},
      {"tefo"_tag, 1, &OutboundOptions::textFormatFlag, 1},
      {"teen"_tag, 0, &OutboundOptions::textEncoding, 2},
      {"teen"_tag, 3, &OutboundOptions::textEncoding, 6},
      {"teen"_tag, 4, &OutboundOptions::textEncoding, 3},
      {"teen"_tag, 99, &OutboundOptions::textEncoding, 3},
      {"fifo"_tag, 0, &OutboundOptions::fileFormat, 0},
      {"fifo"_tag, 2, &OutboundOptions::fileFormat, 4},
      {"fifo"_tag, 3, &OutboundOptions::fileFormat, 2},
      {"fifo"_tag, 4, &OutboundOptions::fileFormat, 3},
      {"fifo"_tag, 5, &OutboundOptions::fileFormat, 0},
      {"fien"_tag, 2, &OutboundOptions::fileEncoding, 5},
      {"fien"_tag, 7, &OutboundOptions::fileEncoding, 3},
  };
  for (const Case& c : cases) {
    // Rows with the same key differ in the stored number, so the sum tells them apart in a
    // failure.
    SCOPED_TRACE(static_cast<uint32_t>(c.key) + static_cast<uint32_t>(c.stored));
    TaggedValue encoding = TaggedValue::MakeRecord();
    encoding.GetField(c.key) = MakeTaggedInteger(c.stored, "long"_tag);
    MailUser user;
    user.ReadRecipientRecord(MakeItem(encoding));
    EXPECT_EQ(user.options.*c.option, c.expected);
  }

  // Case matters for the charset's name: the lower-case "iso-8859-1" gives 2, the upper-case one
  // 1.
  const std::pair<const char*, int> charsets[] = {{"iso-8859-1", 2}, {"ISO-8859-1", 1}, {"sjis", 28}};
  for (const auto& [name, code] : charsets) {
    TaggedValue encoding = TaggedValue::MakeRecord();
    encoding.GetField("tecs"_tag) = StringToTaggedText(name);
    encoding.GetField("wra_"_tag) = MakeTaggedInteger<uint8_t>(1, "bool"_tag);
    encoding.GetField("twp_"_tag) = MakeTaggedInteger<int16_t>(72, "shor"_tag);
    MailUser user;
    user.ReadRecipientRecord(MakeItem(encoding));
    EXPECT_EQ(user.options.textCharset, code) << name;
    EXPECT_EQ(user.options.wrapColumn, 72);
  }
}

TEST(MailUser, ReadsRecipientLines) {
  const std::string longAddress(112, 'a');
  struct Case {
    std::string line;
    UserLineResult result;
    const char* name;
    const char* address;
    int platform, format, encoding;
  };
  // Format and encoding decide the platform: "MacOS" in the first row still gives 2, while "Text"
  // with "UUEncode" gives 3. Blanks around a field and a seventh field are dropped, and unknown
  // names such as "text" leave the defaults 2 and 7. Fields take effect one by one, so "Doe" and
  // "Ann" are already the name when the address is missing or too long. Only the blank line leaves
  // the platform at its default 4.
  const Case cases[] = {
      {"Doe\tAnn\ta@b\tMacOS\tMIME\tBase64", UserLineResult::kDone, "Doe|Ann", "a@b", 2, 2, 7},
      {"Doe \tAnn\ta@b\t\tText\tUUEncode\tmore  ", UserLineResult::kDone, "Doe|Ann", "a@b", 3, 3, 2},
      {"Doe\tAnn\ta@b\t\ttext\tnone", UserLineResult::kDone, "Doe|Ann", "a@b", 2, 2, 7},
      {"   ", UserLineResult::kEmptyLine, "old", "old@b", 4, 2, 7},
      {"Doe", UserLineResult::kTooFewFields, "old", "old@b", 2, 2, 7},
      {"Doe\tAnn", UserLineResult::kTooFewFields, "Doe|Ann", "old@b", 2, 2, 7},
      {"Doe\t\ta@b", UserLineResult::kNoGivenName, "Doe|", "old@b", 2, 2, 7},
      {"Doe\tAnn\t" + longAddress, UserLineResult::kTextTooLong, "Doe|Ann", "old@b", 2, 2, 7},
  };
  TemporaryHome home;
  for (const Case& c : cases) {
    SCOPED_TRACE(c.line);
    ZnFile file(home.Write("users", c.line + "\r\n"));
    ASSERT_TRUE(file.Open(kOpenRead | kOpenBinary));
    MailUser user;
    // Values that no line contains show which members a failed read has left alone.
    user.name = "old";
    user.address = "old@b";
    EXPECT_EQ(user.ReadLine(file), c.result);
    EXPECT_EQ(user.name, c.name);
    EXPECT_EQ(user.address, c.address);
    EXPECT_EQ(user.platform, c.platform);
    EXPECT_EQ(user.format, c.format);
    EXPECT_EQ(user.encoding, c.encoding);
    // The end is noticed one call late: the read after the last line answers kEmptyLine, as a
    // blank line does, and only the next one answers kDone.
    EXPECT_EQ(user.ReadLine(file), UserLineResult::kEmptyLine) << "nothing follows";
    EXPECT_EQ(user.ReadLine(file), UserLineResult::kDone) << "the file is at its end";
  }
}

TEST(MailUser, WritesTheLineThatItReads) {
  TemporaryHome home;
  ZnFile file(home.Write("users", ""));
  ASSERT_TRUE(file.Open(kOpenRead | kOpenWrite | kOpenBinary));
  MailUser user;
  EXPECT_EQ(user.WriteLine(file), UserLineResult::kNoName);
  user.name = "Doe|Ann";
  user.address = "a@b";
  user.encoding = 3;  // has no name
  EXPECT_EQ(user.WriteLine(file), UserLineResult::kDone);
  // The closed file makes the next write fail. The text compared below holds a single line, so
  // neither failed call has added anything.
  file.Close();
  EXPECT_EQ(user.WriteLine(file), UserLineResult::kWriteFailed);
  // The encoding without a name leaves its field empty, but the tab before it stays. The platform
  // is written as it stands, not derived from the changed encoding.
  EXPECT_EQ(home.Read("users"), "Doe\tAnn\ta@b\tCompatible\tMIME (Stylized Text)\t\r\n");
}

TEST(MailUser, TakesTheSettingsOfAPlatform) {
  struct Case {
    uint8_t platform, format, encoding;
    int newPlatform, newFormat, newEncoding;
  };
  // The given format and encoding count for platform 5 alone. There 3 and 2 are the settings of
  // platform 3, so it becomes 3; 2 and 1 belong to no other platform, so it stays 5; the unknown 9
  // and 9 end as platform 4 with 4 and 7. The unknown platform 9 gives the defaults 4, 2 and 7,
  // whatever else is passed.
  const Case cases[] = {{1, 0, 0, 1, 2, 7}, {2, 0, 0, 2, 2, 7}, {3, 0, 0, 3, 3, 2},
                        {4, 0, 0, 4, 4, 7}, {5, 3, 2, 3, 3, 2}, {5, 9, 9, 4, 4, 7},
                        {5, 2, 1, 5, 2, 1}, {6, 0, 0, 6, 1, 1}, {9, 3, 2, 4, 2, 7}};
  for (const Case& c : cases) {
    SCOPED_TRACE(static_cast<int>(c.platform));
    MailUser user;
    user.ApplyAddressSettings(c.platform, c.format, c.encoding, 1);
    EXPECT_EQ(user.platform, c.newPlatform);
    EXPECT_EQ(user.format, c.newFormat);
    EXPECT_EQ(user.encoding, c.newEncoding);
    EXPECT_EQ(user.addressFlag, 1);
  }
}

}  // namespace
}  // namespace lark
