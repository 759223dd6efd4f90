/*
 * Converts whole messages through InboundMail and reads the stored result back. The first tests
 * cover what a good message becomes: filled form fields, the enclosed header, text and files. The
 * later ones cover limits and damage, where the mail must still be stored: texts that are too
 * long, too many files, native copies that can't be read and forms that are unusable. Enclosure 1
 * is the header in most of them, so files are counted from 2.
 */
#include "convert/inbound/internet_to_larkspire.h"

#include <gtest/gtest.h>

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
  // Each line of the field's text names a header field, and its value takes the line's place.
  EXPECT_EQ(mail.Value(2), "fine\r09-Dec-1998 13:05:07 +0000\r");
  // "Text:" names no field of this mail and stays as it is, while "body" gives way to the text of
  // the message.
  EXPECT_EQ(mail.Value(3), "Text:\rHi there\r\r");
}

TEST(InternetToLarkspire, EnclosesTheReceivedHeader) {
  InboundMail mail("From: a@x.org\nSubject: One\n two\n..dot: x\n\nHi\n");
  // Each line gets a space, the folded one and the empty last one too. The doubled dot that POP3
  // adds is down to one.
  EXPECT_EQ(mail.Convert().Enclosure(1), " From: a@x.org\r Subject: One\r  two\r .dot: x\r \r");
  EXPECT_EQ(mail.Reader().GetEnclosureName(1), "RFC_822_Header.txt");
  EXPECT_EQ(mail.Record().GetConverterTextCount(), 1);
  EXPECT_EQ(mail.Record().GetHeaderCode(), FourChars("LKP3"));
}

TEST(InternetToLarkspire, ShowsJapaneseSendersWhateverTheirMailerDeclares) {
  const std::string_view stored = "\x93\xFA\x96\x7B";
  // The name comes as bare escape sequences, inside quotes and as an encoded word; all three must
  // be stored as the same bytes.
  for (std::string_view name :
       {"\x1B$BF|K\\\x1B(B", "\"\x1B$BF|K\\\x1B(B\"", "=?iso-2022-jp?B?GyRCRnxLXBsoQg==?="}) {
    InboundMail mail("From: " + std::string(name) + " <a@x.org>\n\n");
    mail.Params().defaultCharset = 25;
    EXPECT_EQ(mail.Convert().Record().GetCorrespondent(), stored) << name;
  }
}

TEST(InternetToLarkspire, EnclosesATextThatIsTooLongToShow) {
  // The loop stops at 3637 lines of 11 bytes, 40007 in all, well over what is shown.
  std::string text, line = "0123456789\n";
  while (text.size() < 40000) text += line;
  InboundMail mail("MIME-Version: 1.0\nContent-Type: text/html\n\n<PRE>" + text + "</PRE>");
  const std::string body = mail.Convert().Body();
  EXPECT_EQ(body.substr(0, kNotice.size()), kNotice);
  // 27700 bytes of the text follow the notice, and the enclosure holds the text from its
  // beginning.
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
  // 3 << 20 is 3145728 bytes, which the notice gives as 3072K.
  mail.Params().messageSize = 3 << 20;
  EXPECT_NE(mail.Convert().Body().find("Size of Message: 3072K"), std::string::npos);
  EXPECT_EQ(mail.Reader().OpenStyledText(), nullptr) << "it would hide the notice";
  // The 40000 characters would otherwise be enclosed as a text that is too long.
  EXPECT_EQ(mail.Reader().EnclosureCount(), 1) << "the header alone";

  InboundMail scan("Subject: Big\nContent-Type: application/pdf; name=scan.pdf\n\n");
  scan.Params().largeMessage = true;
  EXPECT_EQ(scan.Convert().Reader().EnclosureCount(), 1) << "an empty scan.pdf would look damaged";
}

TEST(InternetToLarkspire, KeepsTextFilesByteForByte) {
  InboundMail mail(
      "MIME-Version: 1.0\nContent-Type: multipart/mixed; boundary=b\n\n--b\n"
      "Content-Type: text/plain; charset=utf-8; name=a.txt\n\n\xC3\xA9\n--b\n"
      "Content-Type: text/csv; name=b.csv\nContent-Transfer-Encoding: "
      "quoted-printable\n\n1;=\n2\n..=0D\n\n--b--\n");
  EXPECT_EQ(mail.Convert().Enclosure(2), "\xC3\xA9");
  // "=" at a line end joins "1;" and "2", and "..=0D" becomes a dot and a CR that is kept beside
  // the line's own CR LF. The last line end belongs to the boundary.
  EXPECT_EQ(mail.Enclosure(3), "1;2\r\n.\r\r\n");
}

// Each file is named by its number and holds it.
std::string MailWithFiles(int count) {
  std::string message = "Subject: Files\nMIME-Version: 1.0\nContent-Type: multipart/mixed; boundary=b\n";
  for (int i = 1; i <= count; ++i) {
    const std::string number = std::to_string(i);
    // The doubled dot arrives as one. Each file but the last ends in a line end, because the next
    // boundary brings a line end of its own.
    message += "\n--b\nContent-Type: a/b; name=" + number + "\n\n.." + number + "\n";
  }
  return message + "--b--\n";
}

TEST(InternetToLarkspire, EnclosesTheMessageWhereItsFilesDontFit) {
  // There is room for 64 enclosures. The header and 63 files fill it exactly; with 64 files, the
  // header, 62 files and the whole message take the places.
  for (int count : {63, 64}) {
    const std::string message = MailWithFiles(count);
    InboundMail mail(message);
    ReadLKRemote reader = mail.Convert().Reader();
    EXPECT_EQ(reader.ReadMessageInfo(2).subject, "Files");
    ASSERT_EQ(reader.EnclosureCount(), 64);
    EXPECT_EQ(mail.Enclosure(63), ".62\r\n");
    EXPECT_EQ(mail.Record().GetConverterTextCount(), 1);
    if (count == 63) {
      EXPECT_EQ(mail.Enclosure(64), ".63") << "the last one that fits";
      continue;
    }
    EXPECT_EQ(reader.GetEnclosureName(64), "Message.eml");
    std::string whole = WithCrLf(message);
    // Undoes the doubling of dots. An erased pair no longer matches, so the loop ends.
    for (size_t at; (at = whole.find("\r\n..")) != std::string::npos;) whole.erase(at + 2, 1);
    EXPECT_EQ(mail.Enclosure(64), whole);
  }
}

TEST(InternetToLarkspire, StoresTheWholeTextWhenTheMessageCannotBeWritten) {
  // Only the client's own form of the message came, and is damaged.
  const std::string message =
      "Subject: x\nMIME-Version: 1.0\nContent-Type: application/larkspire\n\n" + std::string(400, '~') + "\n";
  InboundMail mail(message);
  mail.Convert();
  ReadLKRemote reader = mail.Reader();
  const MessageEnvelope envelope = reader.ReadMessageInfo(2);
  EXPECT_EQ(envelope.subject, "Problems decoding this message");
  EXPECT_EQ(envelope.from.at(0).GetNameAsMacString(), "Unknown user");
  // The header isn't enclosed, as the body already shows the whole file with it.
  EXPECT_EQ(reader.EnclosureCount(), 0);

  std::string received = message;
  // The file has CR LF and the stored text CR, so one character replaces one here.
  std::replace(received.begin(), received.end(), '\n', '\r');
  EXPECT_EQ(mail.Body(), received);
}

TEST(InternetToLarkspire, ShowsWhatCameBesideADamagedCopyInTheClientsOwnForm) {
  InboundMail mail(
      "From: a@b\nSubject: x\nMIME-Version: 1.0\nContent-Type: multipart/mixed; boundary=m\n\n"
      "--m\nContent-Type: multipart/alternative; boundary=b\n\n"
      "--b\n\nHi\n--b\nContent-Type: text/html\n\n<b>Hi</b> Ann\n"
      "--b\nContent-Type: application/larkspire\n\n" +
      std::string(400, '~') + "\n--b--\n--m\nContent-Type: a/b; name=file\n\ndata\n--m--\n");
  ReadLKRemote reader = mail.Convert().Reader();
  // The subject shows that the second attempt succeeded; the undecoded message would have the
  // notice in its place.
  EXPECT_EQ(reader.ReadMessageInfo(2).subject, "x");
  EXPECT_EQ(mail.Body(), "Hi Ann");
  // The header and "file"; the damaged copy isn't enclosed.
  EXPECT_EQ(reader.EnclosureCount(), 2);
  EXPECT_EQ(mail.Enclosure(2), "data");

  for (const std::string kind : {"alternative", "digest"}) {
    InboundMail parts("Subject: x\nMIME-Version: 1.0\nContent-Type: multipart/" + kind +
                      "; boundary=b\n\n--b\nContent-Type: text/plain\n\nHi\n"
                      "--b\nContent-Type: application/larkspire\n\n" +
                      std::string(400, '~') + "\n--b--\n");
    EXPECT_EQ(parts.Convert().Body(), "Hi") << kind;
  }

  // Of a large mail the header may come alone.
  InboundMail start("Subject: x\nMIME-Version: 1.0\nContent-Type: application/larkspire\n\n");
  // An empty native part isn't taken for damage, so the subject is kept.
  EXPECT_EQ(start.Convert().Reader().ReadMessageInfo(2).subject, "x");
}

TEST(InternetToLarkspire, DoesWithoutADamagedForm) {
  const std::string head = std::string("Lfrm") + std::string(44, '\0');
  const std::string whole = FormBlock({{.type = FormItem::kEditText}, {.type = FormItem::kEditText}});
  // A wrong type, a header without a block and a block cut in half. The first is refused by
  // OpenFormFile, the others have to be caught later, and each mail ends up in the built-in form.
  for (const std::string& form : {std::string("no form"), head, head + whole.substr(0, whole.size() / 2)}) {
    InboundMail mail("Subject: x\n\nHi\n");
    mail.AddResource("Standard.scf", form);
    EXPECT_EQ(mail.Convert().Body(), "Hi\r");
  }
  InboundMail mail("Subject: x\n\nHi\n");
  // Writing a file below "Standard.scf" makes that name a folder, so it exists but can't be opened
  // as a file.
  mail.AddResource("Standard.scf\\in a folder", "");
  EXPECT_EQ(mail.Convert().Body(), "Hi\r") << "a form that can't be opened";
}

}  // namespace
}  // namespace lark
