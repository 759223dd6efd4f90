/*
 * Checks the record against byte images written out by hand, so that a field that moves or changes
 * its byte order is noticed. The other tests feed such images in as free, damaged or truncated
 * records and look at what validation, repair and sanitising make of them. The last ones cover the
 * search for a message and the two forms of a name.
 */
#include "convert/desktopmsg/directory_record.h"

#include <gtest/gtest.h>

#include <sstream>

namespace lark {
namespace {

// Each piece replaces as many bytes as it has, which keeps the image at 316 as long as it fits.
// Pieces containing a zero byte need the sv suffix, because a plain literal would end at the zero.
std::string Image(std::initializer_list<std::pair<size_t, std::string_view>> fields) {
  std::string image(DirectoryRecord::kSize, '\0');
  for (const auto& [offset, bytes] : fields) image.replace(offset, bytes.size(), bytes);
  return image;
}

using std::string_view_literals::operator""sv;

TEST(DirectoryRecord, KeepsEveryFieldAtItsPlace) {
  DirectoryRecord record;
  record.SetState(DirectoryRecord::kInUse);
  record.Set(DirectoryRecord::kRefused);
  record.SetSubject("Hi");
  record.SetDeliveryTime(0x01020304);
  record.SetFlagsWord(0x0700);
  record.SetFileName("1.EML");
  record.SetCorrespondent("Lee|Ann");
  record.SetHeaderCode(FourChars("LKP3"));
  record.SetUid("U1");
  record.SetConverterTextCount(2);
  record.Set(DirectoryRecord::kFetchWhole);
  record.SetFailedDelivery(true);
  record.SetSubjectContinuation("there");
  record.SetStamp(0x05060708);
  record.SetEnclosureCount(9);
  record.SetPriority(4);
  // The piece at 2 is state 1, status 0x40 and the subject with its length 2. The one at 32 runs
  // through the delivery time and the flags word into the file name at 38; its literal is split
  // because "\x05" would otherwise take the 1 as another hex digit.
  EXPECT_EQ(record.Bytes(), Image({{2, "\x01\x40\x02Hi"},
                                   {32,
                                    "\x01\x02\x03\x04\x07\0\x05"
                                    "1.EML"sv},
                                   {72, "\x07Lee|Ann"},
                                   {108, "LKP3\x02U1"},
                                   {223, "\x02"},
                                   {225, "\x20\x01"},
                                   {232, "\x05there"},
                                   {300, "\x05\x06\x07\x08"},
                                   {308, "\0\x09\0\x04"sv}}));
}

TEST(DirectoryRecord, TellsFreeSlotsFromMessages) {
  struct Case {
    const char* what;
    std::string image;
    bool valid;
    bool validAfterRepair;
  };
  // An all-zero record has the state free, which Repair leaves, so it is the one case that stays
  // invalid.
  const Case cases[] = {
      {"new", Image({}), false, false},
      {"without subject", Image({{2, "\x01"}}), true, true},
      {"control character", Image({{2, "\x01\0\x01\x0A"sv}}), false, true},
      {"marked unusable",
       Image({{0,
               "\xFF\xFF\x01\0\x01"
               "a"sv}}),
       false, true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    DirectoryRecord record(c.image);
    EXPECT_EQ(record.IsValid(), c.valid);
    record.Repair();
    EXPECT_EQ(record.IsValid(), c.validAfterRepair);
  }
}

TEST(DirectoryRecord, TamesDamagedRecordsOfAnIndex) {
  // The subject claims 40 characters, the file name 60, the correspondent and the identifier 255
  // each; there are 20 enclosures and the priority is 9.
  std::istringstream damaged(
      Image({{2, "\x01\0\x28"sv}, {38, "\x3C"}, {72, "\xFF"}, {112, "\xFF"}, {308, "\0\x14\0\x09"sv}}));
  DirectoryRecord record;
  EXPECT_TRUE(ReadDirectoryRecord(damaged, record).good());
  EXPECT_FALSE(record.IsClean());
  EXPECT_EQ(record.GetSubject().size(), 27u);
  EXPECT_EQ(record.GetFileName().size(), 33u);
  // Sanitise doesn't correct this length or the next one; the limit comes from reading the text,
  // which stops at the end of its field.
  EXPECT_EQ(record.GetCorrespondent().size(), 31u);
  EXPECT_EQ(record.GetUid().size(), 73u);
  EXPECT_EQ(record.GetEnclosureCount(), 16);
  EXPECT_EQ(record.GetPriority(), 6);
  EXPECT_FALSE(record.Sanitise()) << "the priority stays unknown";
  record.SetPriority(5);
  EXPECT_TRUE(record.Sanitise());

  // Ten bytes are too few for a record, so the stream fails, and the rest must be zeros instead of
  // remains of the record read before.
  std::istringstream cut(std::string(10, '\x01'));
  EXPECT_FALSE(ReadDirectoryRecord(cut, record).good());
  EXPECT_EQ(record.Bytes().substr(10), std::string(306, '\0'));
}

TEST(DirectoryRecord, CutsTextsThatAreSetToTheirFields) {
  DirectoryRecord record;
  record.SetUid(std::string(200, 'u'));
  // 0x49 is 73, the field's 74 bytes less the one for the length.
  EXPECT_EQ(record.Bytes(), Image({{112, "\x49" + std::string(73, 'u')}}));
}

TEST(DirectoryRecord, FindsAMessageByWhatIsKnownOfIt) {
  DirectoryRecord record;
  record.SetState(DirectoryRecord::kInUse);
  record.SetStamp(77);
  // The same é is 0x8E here and 0xE9 in the summary, so a match proves that the summary was
  // translated.
  record.SetSubject("Caf\x8E");  // Macintosh
  record.SetPriority(4);
  record.SetCorrespondent("Lee|Ann");
  record.SetFileName("1.EML");
  const MessageSummary summary{77, 4, "Caf\xE9", "Ann Lee", "1.EML"};  // Windows
  EXPECT_TRUE(DirectoryRecord::MatchesMessage(record, summary));
  EXPECT_TRUE(DirectoryRecord::SameMessage(record, record));

  // Each change spoils one field and must prevent the match by itself. The plus signs turn the
  // lambdas into function pointers, which gives the list a single element type.
  for (auto change : {+[](MessageSummary& s) { s.stamp = 78; }, +[](MessageSummary& s) { s.priority = 3; },
                      +[](MessageSummary& s) { s.subject = "caf\xE9"; },
                      +[](MessageSummary& s) { s.correspondent = "Lee|Ann"; },
                      +[](MessageSummary& s) { s.fileName = "2.EML"; }}) {
    MessageSummary other = summary;
    change(other);
    EXPECT_FALSE(DirectoryRecord::MatchesMessage(record, other));
  }
  // A free record matches nothing, not even itself, although its other fields are still filled.
  record.SetState(DirectoryRecord::kFree);
  EXPECT_FALSE(DirectoryRecord::MatchesMessage(record, summary));
  EXPECT_FALSE(DirectoryRecord::SameMessage(record, record));
}

TEST(FormatUserName, PutsThePartsInOrder) {
  EXPECT_EQ(FormatUserName("Lee|Ann", true), "Ann Lee");
  EXPECT_EQ(FormatUserName("Lee|Ann", false), "Lee, Ann");
  EXPECT_EQ(FormatUserName("Ann Lee", true), "Ann Lee");
}

}  // namespace
}  // namespace lark
