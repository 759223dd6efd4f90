/*
 * Runs stored messages through the whole outbound conversion and has the result read by an
 * independent program, Python's mail library. OutgoingMail stores a message in a temporary home,
 * converts it and, in Send, gathers what a server would pass on; Arrived then gives the whole
 * batch to one Python run and returns the descriptions in the order of sending. Tests with a table
 * of cases therefore send the rows in one loop and compare them by index in a second. Where the
 * raw bytes matter, as with line lengths and name parameters, a test searches the output of
 * Convert instead.
 */
#include "convert/outbound/larkspire_to_internet.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <sstream>

#include "convert/coders/tool_test_support.h"
#include "convert/outbound/attachment_part.h"
#include "convert/outbound/stored_message_test_support.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

// Shows how Python's mail library understands messages: one line for each part, with its charset, its
// transfer encoding, its name, and what it holds. HTML shows as text. Anything that the library finds wrong
// is shown too.
constexpr std::string_view kDescribe = R"(
import email, email.policy, html, re, sys

def contents(part):
    body = part.get_payload(decode=True)
    if part.get_content_maintype() == "application" and len(body) > 40:
        return "%s...%s" % (body[:4].hex(), body[-8:])
    text = body.decode(part.get_content_charset() or "latin-1").replace("\r\n", "|").replace("\n", "|")
    return html.unescape(re.sub("<[^>]*>", "", text)) if part.get_content_subtype() == "html" else text

def describe(part, indent):
    words = [part.get_content_type(), part.get_content_charset(), part["Content-Transfer-Encoding"]]
    if part.get_filename(): words.append("name=" + part.get_filename())
    if not part.is_multipart(): words.append("[" + contents(part) + "]")
    words += part.defects + [defect for value in part.values() for defect in value.defects]
    print(indent + " ".join(str(word) for word in words if word))
    for child in part.iter_parts(): describe(child, indent + " ")

sys.stdout.reconfigure(encoding="utf-8")
for text in sys.stdin.buffer.read().split(b"\0")[:-1]:
    message = email.message_from_bytes(text, policy=email.policy.default)
    if message["Subject"] != "Hello": print(message["From"], message["To"], message["Subject"], sep="; ")
    describe(message, "")
    print("=")
)";

// What the server passes on.
std::string WithoutDoubledDots(std::string message) {
  // The step of 3 passes CR, LF and the dot that stays, so the search goes on at a CR LF that may
  // follow at once. In "a\r\n..\r\n..b" the first match is at 1; after the erasure the next line
  // break begins at 4, just where the search resumes, and the second pair is found too.
  for (size_t at = 0; (at = message.find("\r\n..", at)) != std::string::npos; at += 3) {
    message.erase(at + 2, 1);
  }
  return message;
}

// Sends stored messages, and shows what arrives.
class OutgoingMail {
 public:
  // The file as it is sent.
  std::string Convert(const OutboxMessage& message, const OutboundOptions& options = {},
                      const OutboundFlags& flags = {.enclosureFlag = 1}) {
    ConversionParams params;
    params.workFolder = home_.MakeFolder("Work");
    params.supportFolder = home_.Path("Support");
    Conversion conversion(params);

    VELLO_File stored(home_.Path("Message.EML"));
    stored.Open(EngineOpen::kReadWrite);
    message.Store(stored);
    VELLO_File sent(home_.Path("Message.txt"));
    sent.Open(EngineOpen::kReadWrite);
    // The converter and its source are temporaries that are gone when this statement ends, before
    // the search for leftover files below. A new converter for each message also keeps to the rule
    // that Convert is called once.
    LarkspireToInternet().Convert(std::make_unique<FileStream>(stored), sent, flags, options, "Test 1");
    sent.Close();
    // The Conversion still exists here, so this shows that the scratch files go away with the
    // converter's own work and not only when the whole conversion ends.
    EXPECT_TRUE(FindFiles(home_.Path("Work\\*.tmp"))->empty());
    return home_.Read("Message.txt");
  }

  void Send(const OutboxMessage& message, const OutboundOptions& options) {
    std::string sent = Convert(message, options);
    // This has to look at the message before the dots are undone: a correct "\r\n..\r\n" turns
    // into just this sequence in the next step.
    EXPECT_EQ(sent.find("\r\n.\r\n"), std::string::npos) << "the server takes this for the end";
    // The null byte is where the script splits its input, and it drops the empty piece after the
    // last one. A message that held a null byte itself would count as two.
    arrived_ += WithoutDoubledDots(std::move(sent)) + '\0';
    ++count_;
  }

  // A description of each message that was sent.
  std::vector<std::string> Arrived() const {
    // The shell gets the script between single quotes, so kDescribe must not contain one; that is
    // why its Python strings use double quotes.
    std::string text = ToolFolder().Run("python3 -c '" + std::string(kDescribe) + "'", arrived_);
    std::vector<std::string> descriptions;
    // The script prints a line with "=" after each message. The search takes the first "=\n"
    // anywhere, so a described line that ended in "=" would cut its message short.
    for (size_t end; (end = text.find("=\n")) != std::string::npos; text.erase(0, end + 2)) {
      descriptions.push_back(text.substr(0, end));
    }
    EXPECT_EQ(descriptions.size(), count_);
    // A failed EXPECT doesn't stop the test. If Python reports too few messages, the missing ones
    // become empty strings, and callers can still use the same index for results and cases.
    descriptions.resize(count_);
    return descriptions;
  }

 private:
  // Must stay in front of contentMap_, whose initializer writes through it: members are built in
  // the order of their declaration.
  TemporaryHome home_;
  // Read once in a run, so it is the same for all tests.
  std::string contentMap_ =
      home_.Write("Support\\Content.map", "txt,ttxt,TEXT,text,plain\rgif,ogle,GIFf,image,gif\r");
  // The messages sent so far, dots undone, each closed by a null byte.
  std::string arrived_;
  size_t count_ = 0;
};

// A message that has everything the options can choose from: a form, a styled text and two
// enclosures. The field beside "Topic" shows the subject, the lower one the body.
OutboxMessage FullMessage() {
  OutboxMessage message;
  message.form = FormBlock({{.type = FormItem::kStaticText, .text = "Topic", .right = 60},
                            {.type = FormItem::kEditText, .left = 72, .right = 192},
                            {.type = FormItem::kEditText, .top = 40, .bottom = 60}});
  // The same text in two character sets: é is 8E in the Macintosh body and e9 in the RTF. The body
  // ends in a line break and the RTF doesn't, which tells in the expected results whether a part
  // came from one or the other. Lines that begin with a dot, or hold nothing else, test the
  // doubling.
  message.body = ".dot and caf\x8E\r.\rend\r";
  message.styledText = "{\\rtf1 .dot and \\b caf\\'e9\\b0\\par .\\par end}";
  // The second file has no known type or creator, so image/gif can only come from its extension
  // through the content map. Having no resource fork, it also goes out as a single part where the
  // first becomes a pair.
  message.files = {{"a.txt", FourChars("TEXT"), FourChars("ttxt"), "first\r\n.\r\nlast", "RESOURCE"},
                   {"b.gif", kUnknownCode, kUnknownCode, "GIF", ""}};
  return message;
}

TEST(LarkspireToInternet, WritesWhatOtherMailProgramsRead) {
  // The field starts at 72, which comes out as column 12: "Topic" takes 5 columns and 7 spaces
  // fill the rest.
  const std::string plain =
      "text/plain iso-8859-1 quoted-printable [Topic       Hello|.dot and café|.|end|]\n";
  // HTML runs spaces together, so the 7 columns of the plain text appear there as one ordinary
  // space and these six that don't break.
  const std::string gap = "\u00A0\u00A0\u00A0\u00A0\u00A0\u00A0";
  const std::string html =
      "text/html iso-8859-1 quoted-printable [Topic " + gap + "Hello|.dot and café|.|end]\n";
  // Of application data above 40 bytes the script shows the first four in hex and the last eight
  // as a Python bytes literal, hence the visible \r\n.
  const std::string binHex =
      " application/mac-binhex40 name=a.txt [28546869...b'$4C0#:\\r\\n']\n"
      " application/mac-binhex40 name=b.gif [28546869...b'GV!!!:\\r\\n']\n";
  struct Case {
    const char* what;
    OutboundOptions options;
    std::string parts;
  };
  // With the native copy the form travels in that, so "Topic" and "Hello" are missing from the
  // text parts. Without enclosures the multipart/mixed level disappears, and with nothing but
  // plain text the message is that single part.
  const Case cases[] = {
      {"native",
       {.formEncodeFlag = 1, .fileFormat = kBinHexFile, .fileEncoding = 2},
       "multipart/mixed\n"
       " multipart/alternative\n"
       "  text/plain iso-8859-1 quoted-printable [.dot and café|.|end|]\n"
       "  text/html iso-8859-1 quoted-printable [.dot and café|.|end]\n"
       "  application/larkspire base64 [0000ff10...b'\\x00x0\\x00x0_F']\n" +
           binHex},
      {"HTML with AppleDouble",
       {.textFormatFlag = 1, .fileFormat = kAppleDoublePair, .fileEncoding = 4},
       "multipart/mixed\n"
       " multipart/alternative\n"
       "  " +
           plain + "  " + html +
           " multipart/appledouble name=a.txt\n"
           "  application/applefile base64 name=a.txt [00051607...b'RESOURCE']\n"
           "  text/plain base64 name=a.txt [first|.|last]\n"
           " image/gif base64 name=b.gif [GIF]\n"},
      {"plain with Base64",
       {.fileFormat = kDataForkOnly, .fileEncoding = 4},
       "multipart/mixed\n"
       " " +
           plain +
           " text/plain base64 name=a.txt [first|.|last]\n"
           " image/gif base64 name=b.gif [GIF]\n"},
      {"uuencode",
       {.fileFormat = kBinHexFile, .fileEncoding = 6},
       "multipart/mixed\n"
       " " +
           plain +
           " application/octet-stream x-uuencode name=a.txt [first|.|last]\n"
           " application/octet-stream x-uuencode name=b.gif [GIF]\n"},
      {"HTML with BinHex",
       {.textFormatFlag = 1, .fileFormat = kBinHexFile, .fileEncoding = 2},
       "multipart/mixed\n"
       " multipart/alternative\n"
       "  " +
           plain + "  " + html + binHex},
      {"no enclosures",
       {.textFormatFlag = 1, .fileFormat = kNoEnclosures, .fileEncoding = 6},
       "multipart/alternative\n"
       " " +
           plain + " " + html},
      {"nothing but text", {.fileFormat = kNoEnclosures}, plain},
  };
  OutgoingMail mail;
  for (const Case& c : cases) mail.Send(FullMessage(), c.options);
  const std::vector<std::string> arrived = mail.Arrived();
  for (size_t i = 0; i < arrived.size(); ++i) EXPECT_EQ(arrived[i], cases[i].parts) << cases[i].what;
}

TEST(LarkspireToInternet, ChoosesTheFormOfAnEnclosureByItsForks) {
  constexpr FourCharCode kText = FourChars("TEXT"), kProgram = FourChars("APPL"), kSound = FourChars("ULAW");
  // Neither this nor the data part has an indent of its own, because both occur at two depths:
  // inside a pair, and directly below the message.
  const std::string headerFile = "application/applefile base64 name=f [00051607...b'RESOURCE']\n";
  const std::string dataPart = "application/octet-stream base64 name=f [|.|]\n";
  const std::string pair = " multipart/appledouble name=f\n  " + headerFile + "  " + dataPart;
  struct Case {
    const char* what;
    uint8_t format;
    uint8_t encoding;
    FourCharCode type;
    std::string dataFork;
    std::string resourceFork;
    std::string part;
  };
  // The forks can overrule the format asked for: a program keeps its resources though only data is
  // wanted, a sound loses them though a pair is wanted, and a file with resources alone goes as
  // the header file. An empty file still gets a part, so the recipient sees that it was there.
  const Case cases[] = {
      {"both forks", kAppleDoublePair, 4, kText, "\r\n.\r\n", "RESOURCE", pair},
      {"unknown format", 5, 0, kText, "\r\n.\r\n", "RESOURCE", pair},
      {"resources refused", kDataForkOnly, 4, kText, "\r\n.\r\n", "RESOURCE", " " + dataPart},
      {"program", kDataForkOnly, 4, kProgram, "\r\n.\r\n", "RESOURCE", pair},
      {"sound", kAppleDoublePair, 4, kSound, "\r\n.\r\n", "RESOURCE", " " + dataPart},
      {"no resources", kAppleDoublePair, 4, kText, "\r\n.\r\n", "", " " + dataPart},
      {"no data", kDataForkOnly, 4, kText, "", "RESOURCE", " " + headerFile},
      {"empty file", kAppleDoublePair, 4, kText, "", "", " application/octet-stream base64 name=f []\n"},
      {"binary can't be sent", kAppleDoublePair, 3, kText, "\r\n.\r\n", "RESOURCE", pair},
      {"AppleSingle", kAppleSingleFile, 3, kText, "\r\n.\r\n", "RESOURCE",
       " application/applefile base64 name=f [00051600...b'RESOURCE']\n"},
      {"AppleSingle uuencoded", kAppleSingleFile, 6, kText, "\r\n.\r\n", "RESOURCE",
       " application/uuencode [62656769...b'`\\r\\nend\\r\\n']\n"},
  };
  OutgoingMail mail;
  for (const Case& c : cases) {
    OutboxMessage message;
    // The name has no extension and the creator isn't in the content map, so the data is
    // application/octet-stream even though the type is TEXT.
    message.files = {{"f", c.type, FourChars("none"), c.dataFork, c.resourceFork}};
    mail.Send(message, {.fileFormat = c.format, .fileEncoding = c.encoding});
  }
  const std::vector<std::string> arrived = mail.Arrived();
  for (size_t i = 0; i < arrived.size(); ++i) {
    EXPECT_EQ(arrived[i],
              "multipart/mixed\n text/plain us-ascii quoted-printable [Hi there|]\n" + cases[i].part)
        << cases[i].what;
  }
}

TEST(LarkspireToInternet, WritesTextInACharsetAndCodingThatCanBeSent) {
  const std::string japanese = "\x82\xA0";  // Shift-JIS
  // In iso-8859-1 é is one byte, so 997 letters and é make 998, which may go as 8bit; one more
  // letter makes 999 and forces quoted-printable. The length counts after conversion: in
  // iso-2022-jp the Japanese letter takes two bytes and escape sequences besides, which is too
  // long at once.
  const std::string longest(997, 'a');      // servers needn't take lines above 998 bytes
  struct Case {
    uint8_t charset;
    uint8_t encoding;
    std::string body;
    std::string part;
  };
  // Text that is all ASCII, the empty one included, becomes us-ascii and quoted-printable whatever
  // was asked for. Values that can't be used for text, such as 0 or 6, fall back to iso-8859-1 and
  // quoted-printable.
  const Case cases[] = {
      {2, 2, "caf\x8E\r.\r", "text/plain iso-8859-1 8bit [café|.|]\n"},
      {2, 4, "caf\x8E\r.\r", "text/plain iso-8859-1 base64 [café|.|]\n"},
      {2, 4, "all ASCII\r", "text/plain us-ascii quoted-printable [all ASCII|]\n"},
      {1, 1, "caf\x8E\r", "text/plain iso-8859-1 quoted-printable [café|]\n"},
      {0, 0, "caf\x8E\r", "text/plain iso-8859-1 quoted-printable [café|]\n"},
      {6, 6, "caf\x8E\r", "text/plain iso-8859-1 quoted-printable [café|]\n"},
      {25, 5, japanese, "text/plain iso-2022-jp quoted-printable [あ]\n"},
      {28, 2, japanese, "text/plain iso-2022-jp 8bit [あ]\n"},
      {2, 5, "", "text/plain us-ascii quoted-printable []\n"},
      {2, 2, longest + "\x8E\r", "text/plain iso-8859-1 8bit [" + longest + "é|]\n"},
      {2, 2, longest + "a\x8E\r", "text/plain iso-8859-1 quoted-printable [" + longest + "aé|]\n"},
      {25, 2, longest + japanese, "text/plain iso-2022-jp quoted-printable [" + longest + "あ]\n"},
  };
  OutgoingMail mail;
  for (const Case& c : cases) {
    OutboxMessage message;
    message.body = c.body;
    mail.Send(message, {.textEncoding = c.encoding, .textCharset = c.charset});
  }
  const std::vector<std::string> arrived = mail.Arrived();
  for (size_t i = 0; i < arrived.size(); ++i) EXPECT_EQ(arrived[i], cases[i].part) << "case " << i;
}

// Forms hold Windows text, and what is written into them is Macintosh text. In Japanese both are Shift-JIS.
TEST(LarkspireToInternet, SendsTheLettersOfFormAndText) {
  OutgoingMail mail;
  auto send = [&mail](std::string_view formText, const std::string& body, uint8_t charset) {
    OutboxMessage message;
    message.form = FormBlock({{.type = FormItem::kStaticText, .text = formText, .right = 60},
                              {.type = FormItem::kEditText, .left = 72, .right = 192},
                              {.type = FormItem::kEditText, .top = 40, .bottom = 60}});
    message.body = body;
    mail.Send(message, {.textEncoding = 5, .textCharset = charset});
  };
  send("Caf\xE9", "caf\x8E\r", 2);
  // Five letters of two bytes each fill 10 columns, so only 2 spaces lead to column 12; "Café"
  // above needs 8.
  send("\x89\xEF\x8E\xD0\x82\xCC\x8F\x91\x8E\xAE", "\x82\xA0\r", 25);
  const std::vector<std::string> arrived = mail.Arrived();
  EXPECT_EQ(arrived[0], "text/plain iso-8859-1 quoted-printable [Café        Hello|café|]\n");
  EXPECT_EQ(arrived[1], "text/plain iso-2022-jp quoted-printable [会社の書式  Hello|あ|]\n");
}

TEST(LarkspireToInternet, WritesStyledTextAsHtml) {
  struct Case {
    const char* what;
    uint8_t charset;
    std::string body;
    std::string styledText;
    std::string html;
  };
  // The Japanese rows need a Japanese body even where the RTF supplies the HTML, since an ASCII
  // body would reset the charset for both parts. "?" doesn't begin with a brace, so the body is
  // used instead. The script strips tags before it resolves entities, so "<1>" survives only if it
  // was escaped.
  const Case cases[] = {
      {"ASCII", 2, "a  b\r", "{\\rtf1 a  b}", "text/html iso-8859-1 quoted-printable [a \u00A0b]\n"},
      {"Japanese", 25, "\x82\xA0", "{\\rtf1 \\'82\\'a0  a}",
       "text/html iso-2022-jp quoted-printable [あ \u00A0a]\n"},
      {"no RTF", 2, "caf\x8E <1>\r.\r", "?", "text/html iso-8859-1 quoted-printable [café <1>|.|]\n"},
      {"no RTF, Japanese", 25, "\x82\xA0", "?", "text/html iso-2022-jp quoted-printable [あ]\n"},
  };
  OutgoingMail mail;
  for (const Case& c : cases) {
    OutboxMessage message;
    message.body = c.body;
    message.styledText = c.styledText;
    mail.Send(message, {.textFormatFlag = 1, .textCharset = c.charset});
  }
  const std::vector<std::string> arrived = mail.Arrived();
  for (size_t i = 0; i < arrived.size(); ++i) {
    // The HTML is the last alternative, one level down, so the end of the description is enough;
    // the plain part isn't compared here.
    EXPECT_TRUE(arrived[i].ends_with(" " + cases[i].html)) << cases[i].what << ": " << arrived[i];
  }
}

TEST(LarkspireToInternet, BreaksLinesWhereTheRecipientWantsIt) {
  OutboxMessage message;
  // The 8E is needed: text that is all ASCII would go out as quoted-printable, which folds lines
  // by itself. With it a line has 901 bytes, still below the limit for 8bit.
  message.body = std::string(900, 'a') + "\x8E\r";
  auto longestLine = [&](uint16_t wrapColumn) {
    std::istringstream sent(OutgoingMail().Convert(message, {.textEncoding = 2, .wrapColumn = wrapColumn}));
    size_t longest = 0;
    // getline removes the LF and leaves the CR, which the subtraction takes off. A line without CR
    // would count one too few, and an empty one would wrap around to a huge size.
    for (std::string line; std::getline(sent, line);) longest = std::max(longest, line.size() - 1);
    return longest;
  };
  EXPECT_EQ(longestLine(300), 300u);
  // 32767 and 0 both mean that lines aren't broken, so the 900 letters and é stay together.
  EXPECT_EQ(longestLine(32767), 901u);
  EXPECT_EQ(longestLine(0), 901u);
}

TEST(LarkspireToInternet, SendsNamesAndSubjectsInAnyCharset) {
  OutboxMessage latin;
  latin.envelope.from = {MakeAddress("Ren\x8E Lee", "rene@example.org")};
  latin.envelope.to = {MakeAddress("Lee, Ann", "ann@example.org"), MakeAddress("", "bob@example.net")};
  // The equals sign, quotes and question mark have a meaning of their own in encoded header words,
  // and the comma in the name above separates addresses; all must come back as text.
  latin.envelope.subject = Str255("caf\x8E = \"new\"?");
  OutboxMessage japanese;
  japanese.envelope.subject = Str255("\x82\xA0 a");
  OutboxMessage windows;
  windows.envelope.subject = Str255("5 \xAD");
  // Curly quotes exist in windows-1252 but not in iso-8859-1, so the label must change though the
  // option asks for the latter.
  windows.body = "\xD2x\xD3\r";
  OutgoingMail mail;
  mail.Send(latin, {.textCharset = 2});
  mail.Send(japanese, {.textCharset = 25});
  mail.Send(windows, {.textCharset = 2});
  const std::vector<std::string> arrived = mail.Arrived();
  // The bodies of the first two messages are ASCII and labelled so, while their headers still
  // follow the charset of the options.
  const std::string text = "text/plain us-ascii quoted-printable [Hi there|]\n";
  EXPECT_EQ(
      arrived[0],
      "René Lee <rene@example.org>; \"Lee, Ann\" <ann@example.org>, bob@example.net; café = \"new\"?\n" +
          text);
  EXPECT_EQ(arrived[1], "Ann Lee <ann@example.org>; Bob <bob@example.net>; あ a\n" + text);
  EXPECT_EQ(arrived[2],
            "Ann Lee <ann@example.org>; Bob <bob@example.net>; 5 €\n"
            "text/plain windows-1252 quoted-printable [“x”|]\n");
}

TEST(LarkspireToInternet, SendsEnclosuresOnlyToThoseWhoTakeThem) {
  OutboxMessage message;
  message.files = {{"a.txt", FourChars("TEXT"), FourChars("ttxt"), "data", ""}};
  EXPECT_NE(OutgoingMail().Convert(message, {}, {.enclosureFlag = 1}).find("a.txt"), std::string::npos);
  EXPECT_EQ(OutgoingMail().Convert(message, {}, {.enclosureFlag = 0}).find("a.txt"), std::string::npos);
}

TEST(LarkspireToInternet, NamesEnclosuresForItsOwnKindAndForOthers) {
  OutboxMessage message;
  // The last character has no place in the Macintosh set proper, so its code is taken from the
  // conversion table.
  const std::string stored = std::string("r\x8Esum\x8E \xA7 ") + static_cast<char>(kWindowsToMac[0xBD]);
  message.files = {{stored, FourChars("TEXT"), FourChars("ttxt"), "data", ""}};
  // The extended parameter gives the charset and then the bytes in percent form, so nothing is
  // lost. The plain parameter beside it is a fallback in ASCII: é becomes e, ß becomes ss, and ½
  // an underscore.
  const std::string coded = " name*=windows-1252''r%E9sum%E9%20%DF%20%BD;";
  const std::string mail = OutgoingMail().Convert(message);
  EXPECT_NE(mail.find(" name=\"resume ss _\""), std::string::npos);
  EXPECT_NE(mail.find(coded), std::string::npos);
  // With the native copy the plain parameter keeps the stored bytes unchanged, and the coded one
  // is still there for other programs.
  const std::string native = OutgoingMail().Convert(message, {.formEncodeFlag = 1});
  EXPECT_NE(native.find(" name=\"" + stored + "\""), std::string::npos);
  EXPECT_NE(native.find(coded), std::string::npos);
  const std::string japanese = OutgoingMail().Convert(message, {.textCharset = 25});
  EXPECT_NE(japanese.find(" name=\"" + stored + "\""), std::string::npos);
  EXPECT_EQ(japanese.find("name*"), std::string::npos);
}

TEST(LarkspireToInternet, NamesEnclosuresWithoutAnExtension) {
  OutboxMessage message;
  // Without an extension, text/plain has to come from type and creator, which match the txt line
  // of the content map. The apostrophe and question mark must arrive unchanged.
  message.files = {{"Who's?", FourChars("TEXT"), FourChars("ttxt"), "data", ""}};
  OutgoingMail mail;
  mail.Send(message, {.fileFormat = kDataForkOnly});
  EXPECT_EQ(mail.Arrived().front(),
            "multipart/mixed\n text/plain us-ascii quoted-printable [Hi there|]\n"
            " text/plain base64 name=Who's? [data]\n");
}

TEST(LarkspireToInternet, GivesBoundariesOfWhichNoneBeginsAnother) {
  LarkspireToInternet converter;
  std::vector<std::string> names;
  // Twelve names take the counter from one digit to two, where a bare number would fail: 1 begins
  // 10, 11 and 12.
  for (int i = 0; i < 12; ++i) names.push_back(converter.NextBoundary());
  for (const std::string& name : names) {
    EXPECT_EQ(name.find_first_not_of("=0123456789"), std::string::npos) << name;
    // A name begins itself, so the count is 1 if all is well; a duplicate or a longer name with
    // the same start would raise it.
    EXPECT_EQ(std::count_if(names.begin(), names.end(), [&](auto& other) { return other.starts_with(name); }),
              1);
  }
}

}  // namespace
}  // namespace lark
