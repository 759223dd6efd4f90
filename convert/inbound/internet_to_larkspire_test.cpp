#include "convert/inbound/internet_to_larkspire.h"

#include <gtest/gtest.h>

#include "convert/core/errors.h"
#include "convert/desktopmsg/message_test_support.h"
#include "convert/inbound/inbound_test_support.h"

namespace lark {
namespace {

constexpr std::string_view kNotice =
    "This message contains more text than Larkspire can display. The complete text has been enclosed in a "
    "file.";

TEST(InternetToLarkspire, FillsTheFormThatTheInstallationHas) {
  InboundMail mail("Subject: Hello\nX-Mood: fine\nDate: Wed, 9 Dec 1998 13:05:07 +0000\n\nHi there\n");
  mail.AddResource(
      "Standard.scf",
      std::string("Lfrm") + std::string(44, '\0') +
          FormBlock({{.type = FormItem::kEditText},
                     {.type = FormItem::kEditText, .text = "X-Mood\rDate"},
                     {.type = FormItem::kEditText, .text = "Text:\rbody", .hasScrollBar = true}}));
  mail.Convert();
  EXPECT_EQ(mail.Value(1), "Hello");
  EXPECT_EQ(mail.Value(2), "fine\r09-Dec-1998 13:05:07 +0000\r");
  EXPECT_EQ(mail.Value(3), "Text:\rHi there\r\r");
}

TEST(InternetToLarkspire, EnclosesTheReceivedHeader) {
  InboundMail mail("From: a@x.org\nSubject: One\n two\n..dot: x\n\nHi\n");
  EXPECT_EQ(mail.Convert().Enclosure(1), " From: a@x.org\r Subject: One\r  two\r .dot: x\r \r");
  EXPECT_EQ(mail.Reader().GetEnclosureName(1), "RFC_822_Header.txt");
  EXPECT_EQ(mail.Record().GetConverterTextCount(), 1);
  EXPECT_EQ(mail.Record().GetHeaderCode(), FourChars("LKP3"));
}

TEST(InternetToLarkspire, EnclosesATextThatIsTooLongToShow) {
  std::string text, line = "0123456789\n";
  while (text.size() < 40000) text += line;
  InboundMail mail("MIME-Version: 1.0\nContent-Type: text/html\n\n<PRE>" + text + "</PRE>");
  const std::string body = mail.Convert().Body();
  EXPECT_EQ(body.substr(0, kNotice.size()), kNotice);
  EXPECT_EQ(body.size(), kNotice.size() + 27700);
  EXPECT_EQ(mail.Reader().GetEnclosureName(1), "Message_body.txt");
  const std::string whole = mail.Enclosure(1);
  EXPECT_EQ(whole.substr(0, 27700), body.substr(kNotice.size()));
  EXPECT_GE(whole.size(), text.size());
  EXPECT_EQ(mail.Reader().OpenStyledText(), nullptr);
}

TEST(InternetToLarkspire, TellsOfAMessageThatWasNotFetchedWhole) {
  InboundMail mail("Subject: Big\nContent-Type: text/html\n\n" + std::string(40000, 'x'));
  mail.Params().largeMessage = true;
  mail.Params().messageSize = 3 << 20;
  EXPECT_NE(mail.Convert().Body().find("Size of Message: 3072K"), std::string::npos);
  EXPECT_EQ(mail.Reader().OpenStyledText(), nullptr) << "it would hide the notice";
  EXPECT_EQ(mail.Reader().EnclosureCount(), 1) << "the header alone";
}

TEST(InternetToLarkspire, KeepsTextFilesByteForByte) {
  InboundMail mail(
      "MIME-Version: 1.0\nContent-Type: multipart/mixed; boundary=b\n\n--b\n"
      "Content-Type: text/plain; charset=utf-8; name=a.txt\n\n\xC3\xA9\n--b\n"
      "Content-Type: text/csv; name=b.csv\nContent-Transfer-Encoding: "
      "quoted-printable\n\n1;=\n2\n..=0D\n\n--b--\n");
  EXPECT_EQ(mail.Convert().Enclosure(2), "\xC3\xA9");
  EXPECT_EQ(mail.Enclosure(3), "1;2\r\n.\r\r\n");
}

TEST(InternetToLarkspire, StoresTheWholeTextWhenTheMessageCannotBeWritten) {
  std::string message =
      "Subject: Sixty-five files\nMIME-Version: 1.0\nContent-Type: multipart/mixed; boundary=b\n";
  for (int i = 0; i < 65; ++i)
    message += "\n--b\nContent-Type: a/b; name=" + std::to_string(i) + "\n\n..file\n";
  InboundMail mail(message + "--b--\n.\n");
  mail.Convert();
  ReadLKRemote reader = mail.Reader();
  const MessageEnvelope envelope = reader.ReadMessageInfo(2);
  EXPECT_EQ(envelope.subject, "Problems decoding this message");
  EXPECT_EQ(envelope.from.at(0).GetNameAsMacString(), "Unknown user");
  EXPECT_EQ(reader.EnclosureCount(), 0);

  std::string received = message + "--b--\n.\n";
  std::replace(received.begin(), received.end(), '\n', '\r');
  EXPECT_EQ(mail.Body(), received);
  EXPECT_EQ(mail.CountWorkFiles(), 0u);
  EXPECT_LT(mail.Output().GetSize(), 2 * std::ssize(received)) << "remains of the first attempt";
}

TEST(InternetToLarkspire, DoesWithoutADamagedForm) {
  InboundMail mail("Subject: x\n\nHi\n");
  mail.AddResource("Standard.scf", "no form");
  EXPECT_EQ(mail.Convert().Body(), "Hi\r");
}

}  // namespace
}  // namespace lark
