/*
 * Sends one stored message out and back in for each preset and compares the result with what was
 * stored. StoreMessage writes it once to Out.EML; each round converts that to Mail.txt, passes the
 * bytes through ThroughServers, converts them to In.EML and reads that. ExpectSameMessage takes
 * from the preset which of form, styles and resource fork must survive; subject, addresses, body
 * text and data fork must come back in every round.
 */
#include <gtest/gtest.h>

#include "convert/engine.h"
#include "convert/outbound/attachment_part.h"
#include "convert/outbound/stored_message_test_support.h"

namespace lark {
namespace {

// SMTP takes the dots off that stand before a dot at the start of a line, and POP3 puts them back.
std::string ThroughServers(std::string data) {
  EXPECT_EQ(data.find("\r\n.\r\n"), std::string::npos) << "the server takes this for the end";
  // A match should be the start of "\r\n..", so the character at offset 3 has to be the second
  // dot, and the search goes on after these four.
  for (size_t at = 0; (at = data.find("\r\n.", at)) != std::string::npos; at += 4) {
    EXPECT_EQ(data.substr(at + 3, 1), ".") << "the server loses this dot";
  }
  // The end mark needs a line of its own, so a last line without CRLF gets one first.
  return data + (data.ends_with("\r\n") ? ".\r\n" : "\r\n.\r\n");
}

// Mixed line ends, dots at the start of lines and a byte beyond ASCII: a conversion that treats
// the file as text would change it.
const std::string kDataFork = "first\r\n.\r\n..last\rfork\x8E\n";
// The length is given because the text holds a zero byte, at which a plain literal would end.
const std::string kResourceFork("RESOURCE\0\x90\r\n.\r\n", 15);
constexpr std::string_view kBody = ".dot and caf\x8E\r.\r..two\rend";

void StoreMessage(VELLO_File& file) {
  OutboxMessage message;
  message.envelope.from = {MakeAddress("Ren\x8E Lee", "rene@example.org")};
  message.envelope.to = {MakeAddress("Bob", "bob@example.net"), MakeAddress("Zo\x91 Q", "zoe@example.net")};
  message.envelope.subject = Str255("Caf\x8E at ten, and a subject that is longer than its field");
  const LKForm form(
      FormBlock({{.type = FormItem::kEditText},
                 {.type = FormItem::kEditText, .text = "mood", .top = 30, .bottom = 50},
                 {.type = FormItem::kEditText, .hasScrollBar = true, .top = 60, .bottom = 80}}));
  // The value belongs to the item named "mood", the second on the form; the body is read back from
  // the third.
  const HeaderValueTable values{{"mood", "fine \x8E"}};
  ByteStreamOnMemory body(kBody);
  ByteStreamOnMemory rtf("{\\rtf1 .dot and \\b caf\\'e9\\b0\\par .\\par ..two\\par end}");
  file.Open(EngineOpen::kReadWrite);
  WriteLKRemote writer(file);
  writer.WriteForm({.form = form,
                    .envelope = message.envelope,
                    .body = &body,
                    .styledText = &rtf,
                    .headerValues = &values});
  EnclosureInfo info{
      .name = Str255("r\x8Esum\x8E.txt"), .fileType = FourChars("TEXT"), .creator = FourChars("ttxt")};
  ByteStreamOnMemory dataFork(kDataFork), resourceFork(kResourceFork);
  writer.AddEnclosure(info, &dataFork, &resourceFork);
  writer.Finish();
  file.Close();
}

struct Preset {
  const char* name;
  OutboundOptions options;
  bool keepsForm;
  bool keepsStyles;
  bool keepsResources;
};

// kBinHexFile appears with two encodings: with 2 the resource fork is expected back, with 6 it
// isn't.
const Preset kPresets[] = {
    {"native", {.formEncodeFlag = 1, .fileFormat = kBinHexFile, .fileEncoding = 2}, true, true, true},
    {"HTML", {.textFormatFlag = 1, .fileFormat = kAppleDoublePair, .fileEncoding = 4}, false, true, true},
    {"plain", {.fileFormat = kDataForkOnly, .fileEncoding = 4}, false, false, false},
    {"uuencode", {.fileFormat = kBinHexFile, .fileEncoding = 6}, false, false, false},
    {"AppleSingle", {.fileFormat = kAppleSingleFile, .fileEncoding = 6}, false, false, true},
    {"BinHex", {.fileFormat = kBinHexFile, .fileEncoding = 2}, false, false, true},
};

std::string AddressesOf(const AddressList& addresses) {
  std::string text;
  for (const AddressEntry& entry : addresses) {
    text += entry.GetNameAsMacString().Text() + " <" + entry.addressText.Text() + ">;";
  }
  return text;
}

void ExpectSameMessage(ReadLKRemote& reader, const Preset& preset) {
  const MessageEnvelope envelope = reader.ReadMessageInfo(2);
  EXPECT_EQ(envelope.subject, "Caf\x8E at ten, and a subject that is longer than its field");
  EXPECT_EQ(AddressesOf(envelope.from), "Ren\x8E Lee <rene@example.org>;");
  EXPECT_EQ(AddressesOf(envelope.to), "Bob <bob@example.net>;Zo\x91 Q <zoe@example.net>;");

  const int fields = reader.FormItemCount();
  EXPECT_EQ(fields, preset.keepsForm ? 3 : 2);
  // The body is expected in the last item, whether the form has come through or not.
  const std::string body = reader.OpenNthItem(fields)->ReadToEnd();
  if (preset.keepsForm) {
    EXPECT_EQ(reader.OpenNthItem(2)->ReadToEnd(), "fine \x8E\r");
    EXPECT_EQ(body, kBody);
  } else {
    EXPECT_TRUE(body.ends_with("fine \x8E\r" + std::string(kBody)))
        << "the form's values are part of the text";
  }
  EXPECT_EQ(reader.OpenStyledText() != nullptr, preset.keepsStyles);

  // One file was stored, and it is expected as number 2. The assertion leaves the function before
  // that number is used on a shorter list.
  ASSERT_EQ(reader.EnclosureCount(), 2);
  EXPECT_EQ(reader.GetEnclosureName(2), "r\x8Esum\x8E.txt");
  const auto file = reader.OpenEnclosure(2);
  EXPECT_EQ(file->ReadToEnd(), kDataFork);
  file->SwitchToResourceFork();
  EXPECT_EQ(file->ReadToEnd(), preset.keepsResources ? kResourceFork : "");
}

TEST(RoundTrip, BringsAMessageBackAsItWas) {
  const TemporaryHome home;
  ConversionParams params;
  params.workFolder = home.MakeFolder("Work");
  params.defaultCharset = 2;
  VELLO_File outgoing(home.Path("Out.EML"));
  StoreMessage(outgoing);
  // A copy, because the charset is filled in below and the table is const.
  for (Preset preset : kPresets) {
    SCOPED_TRACE(preset.name);
    const OutboundFlags flags{.enclosureFlag = 1};
    preset.options.textCharset = 2;
    // Both paths are set anew in each round, since the way back replaces them.
    params.desktopMessagePath = home.Path("Out.EML");
    params.internetMessagePath = home.Path("Mail.txt");
    ASSERT_EQ(ConvertOutbound(params, &flags, &preset.options), 0);

    params.internetMessagePath = home.Write("Mail.QIM", ThroughServers(home.Read("Mail.txt")));
    params.desktopMessagePath = home.Path("In.EML");
    ASSERT_EQ(ConvertInbound(params), 0);
    VELLO_File received(params.desktopMessagePath);
    received.Open(EngineOpen::kRead);
    ReadLKRemote reader(std::make_unique<FileStream>(received));
    ExpectSameMessage(reader, preset);
  }
}

}  // namespace
}  // namespace lark
