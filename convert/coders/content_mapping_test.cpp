/*
 * Checks how the lines of a Content.map become answers. The first test writes good, broken and odd
 * lines and asks in all four directions; the second names a path where nothing was written, so the
 * built-in table answers. The temporary home has to outlive the mapping, which opens its file only
 * at the first question.
 */
#include "convert/coders/content_mapping.h"

#include <gtest/gtest.h>

#include "testing/temporary_home.h"

namespace lark {
namespace {

using MimeType = ContentMapping::MimeType;
using MacType = ContentMapping::MacType;

constexpr FourCharCode kText = FourChars("TEXT"), kTeachText = FourChars("ttxt");

TEST(ContentMapping, AnswersInAllDirections) {
  TemporaryHome home;
  ContentMapping map(home.Write("Content.map",
                                "TXT,ttxt,TEXT,Text,Plain\r\n"
                                "txt,XXXX,XXXX,second,line\r\n"
                                "\r\nno record\r\n"
                                "doc,MSWD,WDBN, application ,msword,x\r\n"
                                "gap, ttxt,GAPS,text,gap\r\n"
                                ",,,text,html"));
  // The later "txt" record would give second/line, so this also proves that the first match wins.
  EXPECT_EQ(map.MimeTypeForExtension("Txt"), (MimeType{"text", "plain"}));
  // Only the first four commas split a line, so the last field keeps its own, while the blanks
  // around "application" go.
  EXPECT_EQ(map.MimeTypeForExtension("doc"), (MimeType{"application", "msword,x"}));
  EXPECT_EQ(map.MimeTypeForExtension("xyz"), (MimeType{"application", "octet-stream"}));

  EXPECT_EQ(map.MimeTypeForMacType(kText, kTeachText), (MimeType{"text", "plain"}));
  EXPECT_EQ(map.MimeTypeForMacType(FourChars("text"), kTeachText), MimeType());
  // Code fields keep their blanks and end after four characters: " ttxt" counts as " ttx".
  EXPECT_EQ(map.MimeTypeForMacType(FourChars("GAPS"), FourChars(" ttx")), (MimeType{"text", "gap"}));
  EXPECT_EQ(map.MimeTypeForMacType(kUnknownCode, kUnknownCode), MimeType()) << "an empty field is no code";

  EXPECT_EQ(map.MacTypeForExtension("TXT"), (MacType{kText, kTeachText}));
  EXPECT_EQ(map.MacTypeForMimeType("TEXT", "Plain"), (MacType{kText, kTeachText}));
  // This record matches, but its code fields are empty, so the answer equals that of no match.
  EXPECT_EQ(map.MacTypeForMimeType("text", "html"), MacType());
  EXPECT_EQ(map.MacTypeForMimeType("text", "none"), MacType());
}

TEST(ContentMapping, KnowsCommonFilesWithoutItsOwn) {
  TemporaryHome home;
  const ContentMapping map(home.Path("Content.map"));
  EXPECT_EQ(map.MimeTypeForExtension("PDF"), (MimeType{"application", "pdf"}));
  EXPECT_EQ(map.MacTypeForExtension("pdf"), MacType()) << "received files keep their codes";
  EXPECT_EQ(map.MimeTypeForExtension("xyz"), MimeType());
}

}  // namespace
}  // namespace lark
