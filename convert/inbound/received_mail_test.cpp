// Mail as other programs write it, old and new, and what our users get to see of it.

#include <gtest/gtest.h>

#include "convert/inbound/inbound_test_support.h"

namespace lark {
namespace {

std::string DescribeAddresses(const AddressList& addresses) {
  std::string text;
  for (const AddressEntry& entry : addresses) {
    if (!text.empty()) text += ", ";
    text += Shown(entry.GetNameAsMacString().View()) + " <" + entry.addressText.Text() + ">";
  }
  return text;
}

// The header is enclosed in every message and left out here.
std::string Describe(const InboundMail& mail) {
  // Sender, subject and enclosure names are read back from the stored message and not from the
  // objects that made it, so a value that gets lost on its way into storage fails the test as
  // well.
  ReadLKRemote reader = mail.Reader();
  const MessageEnvelope envelope = reader.ReadMessageInfo(2);
  // The senders, the subject and the body in brackets come first, in this order. The word styled
  // marks a message that holds styled text. The mail Page, whose HTML wins over its plain text,
  // gives styled [Café world], while Plan, whose last alternative is plain, gives [The plan]
  // without the word. An empty subject leaves an empty line and an empty body an empty pair of
  // brackets, so that neither can vanish unnoticed.
  std::string text = DescribeAddresses(envelope.from) + "\n" + Shown(envelope.subject.View()) + "\n" +
                     (reader.OpenStyledText() ? "styled " : "") + "[" + Shown(mail.Body()) + "]\n";
  // Enclosures count from 1 and are listed as they were stored, so the expected texts fix their
  // order too. In the mail Plan the files come from forms of the text that lost, in the order of
  // the message: plan.pdf, photo.jpg, a plan.pdf with other content, and invite.ics. The plan.pdf
  // that repeats both name and content isn't stored twice, and logo.png, which the losing page
  // shows by its Content-ID, is left out.
  for (int n = 1; n <= reader.EnclosureCount(); ++n) {
    // Names are compared as they were stored. The slashes in ..\..\a/b.exe have become
    // underscores, which gives .._.._a_b.exe, and filename* wins over filename, so naïve.txt
    // appears and not na_ve.txt. A file without a name gets a word for its type and a number that
    // counts the files stored. In the mail Week that makes application4, behind monday.csv and two
    // different files called tuesday.csv; the repeated one in between takes no number.
    const std::string name = Shown(reader.GetEnclosureName(n).View());
    // The header is told by its name alone, the one that WriteDesktopMessage gives it. Whoever
    // changes the name there has to change it here, or the header turns up in the results.
    // Contents are shown whole, line ends included: a tuesday.csv of 1,2 and one of 1,2 with a
    // line feed behind it count as two files, and both have to appear.
    if (name != "RFC_822_Header.txt") text += name + " [" + Shown(mail.Enclosure(n)) + "]\n";
  }
  return text;
}

// One mail as it arrives, and what a user finds of it after the conversion. The members point into
// string literals, which live as long as the program, so the table owns and frees nothing.
struct Letter {
  // Says which habit of a mail program, or which damage, the mail stands for. It is printed with a
  // failure and has no part in the comparison.
  const char* what;
  // The whole mail, header and body, in the form in which it is transferred: a dot that begins a
  // line is doubled, and ..dot comes out as .dot. It may break off anywhere. In the mail Cut the
  // closing delimiter is missing, and a.zip still reaches to the end of the text. A mail of no
  // bytes at all has to give a message too, with Unknown user as its sender and with an empty
  // subject and body.
  std::string_view message;
  std::string_view stored;
};

// Some results look garbled and are right. Shift-JIS keeps its bytes, and the test shows them as
// Macintosh letters: 89 EF 8E D0 reads âÔé–, with 89 as â and EF as Ô. The byte BF of the Cyrillic
// part reads ¿ in the body, where it is taken as iso-8859-1, and ø in Text12.txt, which holds the
// part with its bytes unchanged. Each entry gets an InboundMail of its own, so a new case can
// stand beside those that it resembles.
const Letter kLetters[] = {
    {"a Cyrillic part beside others, and an address without its last bracket",
     R"(From: Ann <ann@x.org
Subject: Hello
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary=b

--b
Content-Type: text/plain; charset=iso-8859-1
Content-Transfer-Encoding: quoted-printable

caf=E9
--b
Content-Type: text/plain; charset=iso-8859-5
Content-Transfer-Encoding: quoted-printable

=BF price
--b--
)",
     R"(Ann <ann@x.org>
Hello
[café|¿ price]
Text12.txt [ø price]
)"},
    {"Shift-JIS in header and body, which keeps its bytes",
     R"(From: =?Shift_JIS?B?ie+O0A==?= <ann@x.org>
Subject: =?shift-jis?Q?=89=EF=8E=D0?= a
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary=b

--b
Content-Type: text/plain; charset=x-sjis
Content-Transfer-Encoding: quoted-printable

=89=EF=8E=D0=82=CC=8F=91=8E=AE
--b
Content-Type: text/csv; name="=?shift_jis?Q?=8F=91=8E=AE?="

a
--b--
)",
     R"(âÔé– <ann@x.org>
âÔé– a
[âÔé–ÇÃèëéÆ]
èëéÆ [a]
)"},
    {"plain text without MIME",
     R"(From: ann@x.org (Ann Lee)
Subject: Hello

Hi there
..dot
)",
     R"(ann <ann@x.org>
Hello
[Hi there|.dot|]
)"},
    {"UTF-8 in header and body",
     R"(From: =?UTF-8?Q?Bj=C3=B6rn_=C5=81uk?= <b@x.org>
Subject: =?utf-8?B?Q2Fmw6kg4oCTIOKCrDU=?=
MIME-Version: 1.0
Content-Type: text/plain; charset=utf-8
Content-Transfer-Encoding: quoted-printable

=E2=80=9CGr=C3=BC=C3=9Fe=E2=80=9D =E2=80=A6 =C5=82=C3=B3d=C5=BA =F0=9F=98=80
)",
     R"(Björn Luk <b@x.org>
Café – €5
[“Grüße” … lódz ?|]
)"},
    {"UTF-8 that the header doesn't declare",
     "From: \xC3\x85sa Berg <a@x.org>\nSubject: Sm\xC3\xB6rg\xC3\xA5s\n\nSm\xC3\xB6r\n",
     "Åsa Berg <a@x.org>\nSmörgås\n[Smör|]\n"},
    {"quotes and a letter that is split between two words",
     R"(From: =?utf-8?B?Wm/D?=
 =?utf-8?B?qSBMZWU=?= <z@x.org>
Subject: Re: "X" =?utf-8?Q?(=C3?=
 =?utf-8?Q?=A9)?=

)",
     "Zoé Lee <z@x.org>\nRe: \"X\" (é)\n[]\n"},
    {"letters that can't be shown",
     R"(From: a@x.org
Subject: =?utf-8?B?zrE=?=
MIME-Version: 1.0
Content-Type: text/plain; charset=utf-8
Content-Transfer-Encoding: base64

zrEgYg==
)",
     "a <a@x.org>\n?\n[? b]\nText00.txt [\u0152\u00B1 b]\n"},
    {"a charset without a MIME version",
     "From: a@x.org\nSubject: Lodz\nContent-Type: text/plain; charset=iso-8859-2\n\n\xA3\xF3"
     "d\xBC\n",
     "a <a@x.org>\nLodz\n[Lódz|]\n"},
    {"parts in several charsets",
     R"(From: a@x.org
Subject: Two
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary=b

--b
Content-Type: text/plain; charset="UTF-8"
Content-Transfer-Encoding: base64

w6k=
--b
Content-Type: text/plain; charset=iso-8859-1
Content-Transfer-Encoding: quoted-printable

=E9
--b
Content-Type: text/plain; charset=iso-8859-15
Content-Transfer-Encoding: quoted-printable

=E9=A4
--b
Content-Type: text/plain; charset=iso-8859-2
Content-Transfer-Encoding: quoted-printable

=A3=F3d=BC
--b--
)",
     "a <a@x.org>\nTwo\n[é|é|é€|Lódz]\n"},
    {"text and HTML alternatives with a picture for the HTML",
     R"(From: a@x.org
Subject: Page
MIME-Version: 1.0
Content-Type: multipart/alternative; boundary="=_alt"

--=_alt
Content-Type: text/plain; charset="UTF-8"

Hello *world*
--=_alt
Content-Type: multipart/related; boundary="=_rel"

--=_rel
Content-Type: text/html; charset="UTF-8"
Content-Transfer-Encoding: quoted-printable

<html><body>Caf=C3=A9 <b>world</b></body></html>
--=_rel
Content-Type: image/png; name="logo.png"
Content-ID: <logo>
Content-Transfer-Encoding: base64

UE5H
--=_rel--

--=_alt--
)",
     "a <a@x.org>\nPage\nstyled [Café world]\nlogo.png [PNG]\n"},
    {"HTML as today's mailers write it",
     R"(From: a@x.org
Subject: News
MIME-Version: 1.0
Content-Type: text/html; charset=utf-8

<!DOCTYPE html><html><head><title>News</title>
<style type="text/css">p > a { color: red } </style>
<!--[if mso]><xml>x > y</xml><![endif]-->
<script>if (a < b) go();</script></head>
<body><p>Price&nbsp;&mdash; 5&euro;&hellip; &rsquo;ok&rsquo;</p></body></html>
)",
     R"(a <a@x.org>
News
styled [News|Price — 5€… ’ok’]
Text00.htm [<!DOCTYPE html><html><head><title>News</title>|
<style type="text/css">p > a { color: red } </style>|
<!--[if mso]><xml>x > y</xml><![endif]-->|
<script>if (a < b) go();</script></head>|
<body><p>Price&nbsp;&mdash; 5&euro;&hellip; &rsquo;ok&rsquo;</p></body></html>|
]
)"},
    {"HTML with bare ampersands and text behind a paragraph",
     R"(From: a@x.org
Subject: Page
MIME-Version: 1.0
Content-Type: text/html

<p>AT & T</p><b>R&D</b>
)",
     "a <a@x.org>\nPage\nstyled [AT & T|R&D]\n"},
    {"attachments with the names that mailers give them",
     R"(From: a@x.org
Subject: Files
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary=b

--b

See files
--b
Content-Type: application/pdf; name="=?UTF-8?B?w5xiZXI=?=
 =?UTF-8?B?c2ljaHQucGRm?="
Content-Transfer-Encoding: base64

UERG
--b
Content-Type: application/octet-stream
Content-Disposition: attachment; filename*=UTF-8''na%C3%AFve.txt; filename="na_ve.txt"

one
--b
Content-Disposition: attachment;
 filename*0*=iso-8859-1'fr'%E9t%E9%20;
 filename*1="2024.txt"
Content-Type: text/plain; charset=utf-8

two
--b
Content-Type: application/octet-stream; name="..\..\a/b.exe"

three
--b--
)",
     "a <a@x.org>\nFiles\n[See files]\nÜbersicht.pdf [PDF]\nnaïve.txt [one]\nété 2024.txt [two]\n"
     ".._.._a_b.exe [three]\n"},
    {"an invitation and a file among the alternatives of the text, and no MIME version",
     R"(From: a@x.org
Subject: Lunch
Content-Type: multipart/alternative; boundary=b

--b
Content-Type: text/calendar; method=REQUEST

BEGIN:VCALENDAR
--b
Content-Type: text/plain

At noon?
--b
Content-Type: application/pdf; name=map.pdf
Content-Transfer-Encoding: base64

UERG
--b--
)",
     "a <a@x.org>\nLunch\n[At noon?]\ninvite.ics [BEGIN:VCALENDAR]\nmap.pdf [PDF]\n"},
    {"attached texts and a picture among the alternatives",
     R"(From: a@x.org
Subject: Numbers
MIME-Version: 1.0
Content-Type: multipart/alternative; boundary=b

--b
Content-Type: text/plain

Hello
--b
Content-Type: text/csv; name=numbers.csv

1,2
--b
Content-Type: text/plain
Content-Disposition: attachment; filename=notes.txt

notes
--b
Content-Type: image/jpeg
Content-ID: <photo>

JPG
--b--
)",
     "a <a@x.org>\nNumbers\n[Hello]\nnumbers.csv [1,2]\nnotes.txt [notes]\nimage3 [JPG]\n"},
    {"files among the alternatives that are alike, and documents without names",
     R"(From: a@x.org
Subject: Week
MIME-Version: 1.0
Content-Type: multipart/alternative; boundary=b

--b
Content-Type: text/plain

Hello
--b
Content-Type: text/csv; name=monday.csv

1,2
--b
Content-Type: text/csv; name=tuesday.csv

1,2
--b
Content-Type: text/csv; name=tuesday.csv

1,2
--b
Content-Type: text/csv; name=tuesday.csv
Content-Transfer-Encoding: base64

MSwyCg==
--b
Content-Type: application/pdf

PDF
--b
Content-Type: application/octet-stream

DATA
--b
Content-Type: application/zip

ZIP
--b--
)",
     "a <a@x.org>\nWeek\n[Hello]\nmonday.csv [1,2]\ntuesday.csv [1,2]\ntuesday.csv [1,2\n]\n"
     "application4 [PDF]\napplication5 [DATA]\napplication6 [ZIP]\n"},
    {"files in forms of the text that aren't chosen",
     R"(From: a@x.org
Subject: Plan
MIME-Version: 1.0
Content-Type: multipart/alternative; boundary=a

--a
Content-Type: multipart/mixed; boundary=b

--b
Content-Type: text/enriched

The <bold>plan</bold>
--b
Content-Type: application/pdf; name=plan.pdf

PDF
--b--
--a
Content-Type: multipart/mixed; boundary=c

--c
Content-Type: multipart/related; boundary=d

--d
Content-Type: text/html

The <b>plan</b> <img src="cid:logo">
--d
Content-Type: image/png; name=logo.png
Content-ID: <logo>

PNG
--d
Content-Type: image/jpeg; name=photo.jpg

JPG
--d--
--c
Content-Type: application/pdf; name=plan.pdf

PDF
--c
Content-Type: application/pdf; name=plan.pdf

NEW
--c
Content-Type: text/calendar

BEGIN:VCALENDAR
--c--
--a
Content-Type: text/plain

The plan
--a--
)",
     "a <a@x.org>\nPlan\n[The plan]\nplan.pdf [PDF]\nphoto.jpg [JPG]\nplan.pdf [NEW]\ninvite.ics "
     "[BEGIN:VCALENDAR]\n"},
    {"files that are an alternative of their own",
     R"(From: a@x.org
Subject: Files
MIME-Version: 1.0
Content-Type: multipart/alternative; boundary=a

--a
Content-Type: text/plain

See files
--a
Content-Type: multipart/mixed; boundary=b

--b
Content-Type: application/pdf; name=plan.pdf

PDF
--b--
--a--
)",
     "a <a@x.org>\nFiles\n[See files]\nplan.pdf [PDF]\n"},
    {"alternatives that all have names",
     R"(From: a@x.org
Subject: Names
MIME-Version: 1.0
Content-Type: multipart/alternative; boundary=b

--b
Content-Type: text/plain; name=body.txt

Hello
--b
Content-Type: text/html; name=body.html
Content-Disposition: inline

<b>Hello</b> Ann
--b--
)",
     "a <a@x.org>\nNames\nstyled [Hello Ann]\n"},
    {"an alternative without a word behind the text",
     R"(From: a@x.org
Subject: Report
MIME-Version: 1.0
Content-Type: multipart/alternative; boundary=b

--b
Content-Type: text/plain

All went well
--b
Content-Type: text/html
Content-Transfer-Encoding: base64

DQog
--b--
)",
     "a <a@x.org>\nReport\n[All went well]\n"},
    {"a page without a word behind the text",
     R"(From: a@x.org
Subject: Order
MIME-Version: 1.0
Content-Type: multipart/alternative; boundary=b

--b
Content-Type: text/plain

Thank you
--b
Content-Type: multipart/mixed; boundary=c

--c
Content-Type: text/html; charset=utf-8
Content-Transfer-Encoding: quoted-printable

<html><head><title>Order</title></head><body><p>&nbsp;=C2=A0</p><br></body></html>
--c
Content-Type: application/pdf; name=order.pdf

PDF
--c--
--b--
)",
     "a <a@x.org>\nOrder\n[Thank you]\norder.pdf [PDF]\n"},
    {"text that doesn't declare its type before a file without a name",
     R"(From: a@x.org
Subject: Scans
MIME-Version: 1.0
Content-Type: multipart/alternative; boundary=b

--b

Here they are
--b
Content-Type: application/zip

ZIP
--b--
)",
     "a <a@x.org>\nScans\n[Here they are]\napplication1 [ZIP]\n"},
    {"an invitation behind the text, and one that is all there is",
     R"(From: a@x.org
Subject: Booking
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary=b

--b
Content-Type: text/html

<p>You are booked</p>
--b
Content-Type: text/calendar; method=REQUEST

BEGIN:VCALENDAR
--b
Content-Type: multipart/mixed; boundary=c

--c
Content-Type: text/calendar

BEGIN:OTHER
--c--
--b--
)",
     "a <a@x.org>\nBooking\nstyled [You are booked|BEGIN:OTHER]\ninvite.ics [BEGIN:VCALENDAR]\n"},
    {"an invitation that is attached as well",
     R"(From: a@x.org
Subject: Lunch
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary=m

--m
Content-Type: multipart/alternative; boundary=a

--a
Content-Type: text/plain

At noon?
--a
Content-Type: text/calendar; method=REQUEST

BEGIN:VCALENDAR
END:VCALENDAR
--a--
--m
Content-Type: application/ics; name="lunch.ics"
Content-Transfer-Encoding: base64

QkVHSU46VkNBTEVOREFSDQpFTkQ6VkNBTEVOREFSDQo=
--m--
)",
     "a <a@x.org>\nLunch\n[At noon?]\nlunch.ics [BEGIN:VCALENDAR|\nEND:VCALENDAR|\n]\n"},
    {"Base64 without a MIME version or a type",
     "From: a@x.org\nSubject: Old\nContent-Transfer-Encoding: base64\n\nSGkgdGhlcmU=\n",
     "a <a@x.org>\nOld\n[Hi there]\n"},
    {"a forwarded message with a file",
     R"(From: a@x.org
Subject: Fwd
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary=f

--f
Content-Type: message/rfc822

Subject: Inner
Content-Type: multipart/mixed; boundary=i

--i

Text
--i
Content-Type: image/png

PNG
--i--
--f--
)",
     "a <a@x.org>\nFwd\n[Subject: Inner|Content-Type: multipart/mixed; boundary=i||--i||Text|--i|"
     "Content-Type: image/png||PNG|--i--]\n"
     "Message.eml [Subject: Inner|\nContent-Type: multipart/mixed; boundary=i|\n|\n--i|\n|\nText|\n--i|\n"
     "Content-Type: image/png|\n|\nPNG|\n--i--]\n"},
    {"a digest with a file, and a forwarded message whose text is encoded",
     R"(From: list@x.org
Subject: Digest
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary=d

--d
Content-Type: multipart/digest; boundary=i

--i

Subject: One

First
--i
Content-Type: message/rfc822

Subject: Two
Content-Type: image/png

PNG
--i--
--d
Content-Type: message/rfc822

Content-Transfer-Encoding: base64

SGk=
--d--
)",
     "list <list@x.org>\nDigest\n[Subject: One||First|Subject: Two|Content-Type: image/png||PNG|"
     "Content-Transfer-Encoding: base64||SGk=]\n"
     "Message.eml [Subject: Two|\nContent-Type: image/png|\n|\nPNG]\n"
     "Message.eml [Content-Transfer-Encoding: base64|\n|\nSGk=]\n"},
    {"a digest with a page, whose boundary comes in pieces",
     R"(From: list@x.org
Subject: Digest
MIME-Version: 1.0
Content-Type: multipart/digest; boundary*0="=_"; boundary*1=d

--=_d
Content-Type: text/html

<b>Today</b>
--=_d

Subject: One

First
--=_d--
)",
     "list <list@x.org>\nDigest\nstyled [Today|Subject: One||First]\n"},
    {"a sender with an odd name", "From: [Foo] Bar <foo@x.org>\nSubject: \n\n",
     "[Foo] Bar <foo@x.org>\n\n[]\n"},
    {"a sender with a broken address", "From: Costco Team <noreply@costco,com>\nSubject: \n\n",
     "Costco Team <>\n\n[]\n"},
    {"a name that is too long, and one with a bar",
     "From: Notifications about your order at Example <a@x.org>, Anna | Firma <b@x.org>\nSubject: \n\n",
     "Notifications about your order <a@x.org>, Anna / Firma <b@x.org>\n\n[]\n"},
    {"a word that is split between two encoded ones, and a fold with a tab",
     "From: a@x.org\nSubject: =?utf-8?Q?transact?= =?utf-8?Q?ion?=\n\tdone\n\n",
     "a <a@x.org>\ntransaction done\n[]\n"},
    {"names in a charset that no table reads",
     R"(From: =?koi8-r?B?8NLJ18XU?= Ann <a@x.org>
Subject: =?windows-1251?Q?Re:_=CF=F0=E8?=
MIME-Version: 1.0
Content-Type: application/msword; name="=?koi8-r?Q?=CF=D4?=.doc"

DOC
)",
     "?????? Ann <a@x.org>\nRe: ???\n[]\n??.doc [DOC|\n]\n"},
    {"quoted-printable that forgets to escape its sign, and blanks at the end of a line",
     R"(From: a@x.org
Subject: Signs
MIME-Version: 1.0
Content-Transfer-Encoding: quoted-printable

===== a=b soft=  
 end
)",
     "a <a@x.org>\nSigns\n[===== a=b soft end|]\n"},
    {"a part without an empty line behind its header",
     R"(From: a@x.org
Subject: Header
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary=b

--b
Content-Type: text/plain
Dear all,
see: below
--b
Content-Type: text/plain
Bye)",
     "a <a@x.org>\nHeader\n[Dear all,|see: below|Bye]\n"},
    {"a header that a blank ends", "Subject: Blank\nFrom: a@x.org\n \nDear Ann,\n\nHello\n",
     "a <a@x.org>\nBlank\n[Dear Ann,||Hello|]\n"},
    {"a header that nothing ends", "From: a@x.org\nSubject: None\nDear Ann,\nHello",
     "a <a@x.org>\nNone\n[Dear Ann,|Hello]\n"},
    {"files from a Macintosh of today, whose header has a short entry or no name",
     R"(From: a@x.org
Subject: Mac
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary=b

--b
Content-Type: multipart/appledouble; boundary=c

--c
Content-Type: application/applefile
Content-Transfer-Encoding: base64

AAUWBwACAAAAAAAAAAAAAAAAAAAAAAAAAAIAAAAJAAAAMgAAAAoAAAADAAAAPAAAAA4AAAAAAAAAAAAAYnJhbmNoaW5nMS5wbmc=
--c
Content-Type: image/png; name="part.png"
Content-Transfer-Encoding: base64

UE5H
--c--
--b
Content-Type: multipart/appledouble; boundary=d

--d
Content-Type: application/applefile
Content-Transfer-Encoding: base64

AAUWBwACAAAAAAAAAAAAAAAAAAAAAAAAAAEAAAAJAAAAJgAAACBQTkdmAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA==
--d
Content-Type: image/png; name="part.png"
Content-Transfer-Encoding: base64

UE5H
--d--
--b--
)",
     "a <a@x.org>\nMac\n[]\nbranching1.png [PNG]\npart.png [PNG]\n"},
    {"links as pages write them",
     R"(From: a@x.org
Subject: Links
MIME-Version: 1.0
Content-Type: text/html

<a href="http://x.org/?a=1&amp;b=2">one</a> <a class=c href='/two'>two</a> <a href=/three>three</a>
<a title="x > y" href="/four">4 < 5 <3</a> <a href="/five>no quote</a> <b class="c">six</b>)",
     "a <a@x.org>\nLinks\nstyled [one <http://x.org/?a=1&b=2> two <two> three <three> 4 < 5 <3 <four> "
     "no quote <five> six]\n"},
    {"headings, lists, rules and tables",
     R"(From: a@x.org
Subject: Order
MIME-Version: 1.0
Content-Type: text/html; name=o.htm

<h1>Order 501</h1><table><tr><td>PayPal</td></tr></table><hr>Confirmed<ul><li>x</ul><div><div>y</div></div>z)",
     "a <a@x.org>\nOrder\nstyled [Order 501|PayPal|Confirmed|\u2022 x|y|z]\n"
     "o.htm [<h1>Order 501</h1><table><tr><td>PayPal</td></tr></table><hr>Confirmed<ul><li>x</ul>"
     "<div><div>y</div></div>z]\n"},
    {"a signed message",
     R"(From: a@x.org
Subject: Signed
MIME-Version: 1.0
Content-Type: multipart/signed; micalg=sha-256; protocol="application/pkcs7-signature"; boundary=s

--s
Content-Type: text/plain

I mean it
--s
Content-Type: application/pkcs7-signature; name=smime.p7s
Content-Transfer-Encoding: base64

U0lH
--s--
)",
     "a <a@x.org>\nSigned\n[I mean it]\nsmime.p7s [SIG]\n"},
    {"a forwarded message",
     R"(From: a@x.org
Subject: Fwd
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary=f

--f
Content-Type: text/plain

Look:
--f
Content-Type: message/rfc822

From: b@x.org
Subject: Inner

Inner text
--f
Content-Type: message/rfc822
Content-Disposition: attachment

Subject: File
--f--
)",
     "a <a@x.org>\nFwd\n[Look:|From: b@x.org|Subject: Inner||Inner text]\nMessage.eml [Subject: File]\n"},
    {"a delivery report",
     R"(From: MAILER-DAEMON@x.org
Subject: Undelivered
MIME-Version: 1.0
Content-Type: multipart/report; report-type=delivery-status; boundary=r

--r

Sorry
--r
Content-Type: message/delivery-status

Action: failed
--r--
)",
     "MAILER-DAEMON <MAILER-DAEMON@x.org>\nUndelivered\n[Sorry]\nDelivery Status [Action: failed]\n"},
    {"a mail with a file that came back",
     R"(From: MAILER-DAEMON@x.org
Subject: Undelivered
MIME-Version: 1.0
Content-Type: multipart/report; report-type=delivery-status; boundary=r

--r

Sorry
--r
Content-Type: message/rfc822

Subject: Photo
Content-Type: image/png

PNG
--r--
)",
     "MAILER-DAEMON <MAILER-DAEMON@x.org>\nUndelivered\n[Sorry]\n"
     "Message.eml [Subject: Photo|\nContent-Type: image/png|\n|\nPNG]\n"},
    {"a uuencoded file in the text",
     R"(From: a@x.org
Subject: Old

Before
begin 644 data.txt
#0V%T
`
end
After
)",
     "a <a@x.org>\nOld\n[Before||After|]\ndata.txt [Cat]\n"},
    {"a multipart whose delimiters are missing",
     R"(From: a@x.org
Subject: Broken
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary=gone

Still readable
)",
     "a <a@x.org>\nBroken\n[Still readable|]\n"},
    {"a multipart that never ends",
     R"(From: a@x.org
Subject: Cut
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary=b

--b
Content-Type: text/plain

Text
--b
Content-Type: application/zip; name=a.zip
Content-Transfer-Encoding: base64

WklQ)",
     "a <a@x.org>\nCut\n[Text]\na.zip [ZIP]\n"},
    {"nothing but text", "just words", "Unknown user <>\n\n[]\n"},
    {"nothing at all", "", "Unknown user <>\n\n[]\n"},
};

// Many of the mails settle which form of a text wins. Among alternatives it is the last one that
// has words: HTML behind plain text gives the page, and plain text behind HTML gives the text. In
// the mail Order the page holds nothing but blanks, so [Thank you] stays, yet order.pdf beside
// that page is kept. Named tables, attached texts, pictures and invitations among the alternatives
// don't compete and become enclosures. An invitation that is alone in its multipart is read as
// text, as BEGIN:OTHER is in the mail Booking.
TEST(ReceivedMail, ComesInAsItsSenderMeantIt) {
  for (const Letter& letter : kLetters) {
    // All mails share one comparison, so without the trace a failure wouldn't tell which of them
    // it belongs to.
    SCOPED_TRACE(letter.what);
    // Made anew in each turn, so that the work files counted below belong to this mail alone.
    InboundMail mail(letter.message);
    // A mismatch is noted and the loop goes on, so one run shows all mails that fail. Forwarded
    // messages need care when a result changes. One without files is read into the body, as Inner
    // is behind Look:. One that has a file or encoded text goes into the body and is enclosed as
    // Message.eml too, because its raw text alone would be of little use to a reader. One marked
    // as an attachment is enclosed and stays out of the body, and so is the mail Photo that comes
    // back in a delivery report.
    EXPECT_EQ(Describe(mail.Convert()), letter.stored);
    // Counted after the conversion and while the mail object still exists, so a work file that is
    // left behind shows up even where the stored text is right.
    EXPECT_EQ(mail.CountWorkFiles(), 0u);
  }
}

}  // namespace
}  // namespace lark
