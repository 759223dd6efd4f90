/*
 * Checks how server listings and request files are read, resumed and rewritten, with files in a
 * temporary directory. The fixture RequestFiles writes records and then reads the outcome through
 * a store of its own, so a test compares what lies on the disk and not what an earlier store
 * remembers. An interruption is played by opening another store on the same path. Identifiers are
 * joined into one string, which shows order, duplicates and gaps in a single comparison.
 */
#include "mailproto/identifier_files.h"

#include <gtest/gtest.h>

#include <sstream>

#include "foundation/md5.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

TEST(LkPopMsgIDStore, ReadsWellFormedLinesAndTellsWhetherTheListIsWhole) {
  struct Case {
    const char* what;
    std::string file;
    bool isWhole;
    std::string entries;
  };
  const std::string longId(70000, 'x');
  // 41 characters and the 32 hex digits of the digest make 73, which is kLongestStoredUid.
  const std::string shortened = std::string(41, 'x') + MD5HexDigest(longId);
  // " 7" is no entry, for no blank follows its number. In "+17  A" the first blank separates, and
  // the second belongs to the identifier. A listing that is cut off still shows the entries read
  // so far, so callers must go by the result of Load.
  const Case cases[] = {
      {"plain", "1 A\r\n2 b c\r\n.\r\n", true, "1=A,2=b c,"},
      {"line feeds alone", "1 A\n.\n", true, "1=A,"},
      {"bad lines in the middle", "1 A\r\nnonsense\r\nx B\r\n 7\r\n\r\n2 B\r\n.\r\n", true, "1=A,2=B,"},
      {"sign and second blank", "+17  A\r\n.\r\n", true, "17= A,"},
      {"long identifier", "1 " + longId + "\r\n2 B\r\n.\r\n", true, "1=" + shortened + ",2=B,"},
      {"cut off", "1 A\r\n2 B\r\n", false, "1=A,2=B,"},
      {"empty file", "", false, ""},
      {"nothing on the server", ".\r\n", true, ""},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TemporaryHome home;
    LkPopMsgIDStore store(home.Write("UIDLIST.DAT", c.file));
    EXPECT_EQ(store.Load(), c.isWhole);
    std::string entries;
    for (const LkPopUniqueMsgID& entry : store.Entries()) {
      entries += std::to_string(entry.number) + "=" + entry.id + ",";
    }
    EXPECT_EQ(entries, c.entries);
  }
}

TEST(LkPopMsgIDStore, IsNotWholeWithoutAFile) {
  TemporaryHome home;
  EXPECT_FALSE(LkPopMsgIDStore(home.Path("UIDLIST.DAT")).Load());
}

TEST(LkPopUniqueMsgID, ComparesWithCase) {
  LkPopUniqueMsgID upper, lower;
  upper.id = "AB";
  lower.id = "Ab";
  EXPECT_FALSE(upper.IsEqual(lower));
  EXPECT_TRUE(upper.IsLess(lower));
}

// Some servers give identifiers that an index has no room for, and which differ only at their ends.
TEST(LkPopMsgIDStore, TellsLongIdentifiersApartWithinTheLengthThatAnIndexHolds) {
  TemporaryHome home;
  // The second and third identifiers have 74 characters and differ in the last one alone. Cutting
  // them at 73 would make all three equal.
  const std::string longest(kLongestStoredUid, 'x');
  LkPopMsgIDStore store(
      home.Write("UIDLIST.DAT", "1 " + longest + "\r\n2 " + longest + "1\r\n3 " + longest + "2\r\n.\r\n"));
  ASSERT_TRUE(store.Load());
  // Exactly 73 characters still fit, so this one stays as it came.
  EXPECT_EQ(store.Entries()[0].id, longest);
  // The digest is taken of the whole identifier, its end included, which keeps the two long ones
  // apart.
  EXPECT_EQ(store.Entries()[1].id, longest.substr(0, 41) + MD5HexDigest(longest + "1"));
  EXPECT_EQ(store.Entries()[2].id.size(), kLongestStoredUid);
  EXPECT_FALSE(store.Entries()[1].IsEqual(store.Entries()[2]));
}

class RequestFiles : public testing::Test {
 protected:
  // "a*" stands for the handled item "a".
  void Write(std::string_view name, const std::vector<std::string>& items) {
    std::ostringstream records;
    // A copy of each string, since the star is taken off below.
    for (std::string id : items) {
      LkDownloadItem item;
      if (id.ends_with('*')) {
        item.done = 1;
        id.pop_back();
      }
      item.id = id;
      WriteDownloadItem(records, item);
    }
    home_.Write(name, records.str());
  }

  // Handles the items.
  std::string Walk() {
    LkToDownLoadStore store(home_.Path("DOWNLOAD.DAT"));
    std::string ids;
    for (LkDownloadItem* item = store.First(); item; item = store.Next()) {
      ids += item->id;
      // Marking an item during the walk must not disturb the walk: Next is called after it on the
      // same store.
      EXPECT_TRUE(store.WriteAll(*item));
    }
    return ids;
  }

  std::string ToDelete() {
    // A store of its own, which knows only the files, even while the test's store is still open
    // with its notes.
    LkToDeleteStore store(home_.Path("TODELETE.DAT"));
    EXPECT_TRUE(store.Load());
    std::string ids;
    for (const ZNString& id : store.Ids()) ids += id;
    return ids;
  }

  bool Exists(std::string_view name) { return FileExists(home_.Path(name)); }

  TemporaryHome home_;
};

TEST_F(RequestFiles, HoldRecordsInTheirLayout) {
  std::ostringstream record;
  LkDownloadItem item(ZNString("ab"));
  // 513 is 0x0201, so the low byte 1 comes first and then 2.
  item.done = 513;
  WriteDownloadItem(record, item);
  // The literal is split because "a" and "b" are hex digits and would be taken into the escape
  // before them. The length 8 is given because of the zero bytes within.
  EXPECT_EQ(record.str(), std::string("\x01\x02\0\0\0\x02"
                                      "ab",
                                      8));
}

TEST_F(RequestFiles, LoseOnlyARecordThatIsCutOffOrClaimsTooMuch) {
  // The first record claims 5 bytes and has 2, the second claims 0xFFFFFFFF, and the third ends
  // within its mark. The lengths are given because the data holds zero bytes.
  for (std::string_view damage : {std::string_view("\0\0\0\0\0\x05"
                                                   "ab",
                                                   8),
                                  std::string_view("\0\0\xFF\xFF\xFF\xFF"
                                                   "ab",
                                                   8),
                                  std::string_view("\0", 1)}) {
    // Written anew for each damage, since Walk uses up the request files.
    Write("DOWNLOAD.DAT", {"a"});
    home_.Write("DOWNLOAD.DAT", home_.Read("DOWNLOAD.DAT").append(damage));
    EXPECT_EQ(Walk(), "a");
  }
}

TEST_F(RequestFiles, ResumeDownloadsWhereTheyWereInterrupted) {
  Write("DOWNLOAD.DAT", {"a", "b*", "c", "d"});
  {
    LkToDownLoadStore store(home_.Path("DOWNLOAD.DAT"));
    // Handles "a" alone. The working file then holds "c" and "d" as open items, while "a" and "b"
    // are marked.
    store.WriteAll(*store.First());
  }
  Write("DOWNLOAD.DAT", {"d", "a", "e"});
  // "c" and "d" are left from the first session. The new "d" is a duplicate of an open item and
  // drops out, but "a" was already handled, so the new request for it counts and follows with "e".
  EXPECT_EQ(Walk(), "cdae") << "each once; what is asked for again counts";
  EXPECT_FALSE(Exists("DOWNLOAD.DAT") || Exists("DOWNLOAD.DA_"));
}

TEST_F(RequestFiles, KeepDeletionsThatASessionHasNoted) {
  Write("TODELETE.DAT", {"a", "b"});
  LkToDeleteStore store(home_.Path("TODELETE.DAT"));
  ASSERT_TRUE(store.Load());
  store.Note("c");
  store.Note("d");
  EXPECT_EQ(ToDelete(), "abcd") << "as after a crash of the program";
  EXPECT_TRUE(store.HasNotes());
  // Save replaces the whole list: "a", "b" and the noted "c" go because they aren't given again.
  EXPECT_TRUE(store.Save({"d"}));
  EXPECT_FALSE(store.HasNotes() || Exists("TODELETE.DA_"));
  EXPECT_EQ(ToDelete(), "d");
  EXPECT_TRUE(store.Save({}));
  EXPECT_FALSE(Exists("TODELETE.DAT"));
}

// The clock may have lost the time, so that the note seems to be newer.
TEST_F(RequestFiles, TrustNoNoteThatIsOlderThanThePowerFailure) {
  Write("TODELETE.DAT", {"a"});
  // The first record stands where the start identifier belongs. It differs from the current one,
  // so "b" behind it doesn't count, while the list file needs no such mark.
  Write("TODELETE.DA_", {"an earlier start", "b"});
  EXPECT_EQ(ToDelete(), "a") << "the inbox may have lost the other";
}

TEST_F(RequestFiles, AreEmptiedWhenTheyCannotBeDeleted) {
  Write("TODELETE.DAT", {"a"});
  LkToDeleteStore store(home_.Path("TODELETE.DAT"));
  ASSERT_TRUE(store.Load());
  // The note also creates the working file, which the first reader needs to open.
  store.Note("b");
  // Both readers stay open to the end of the test and keep the files from being deleted, so
  // ForgetNotes and Save have to empty them.
  ZnFile readers[2];
  ASSERT_TRUE(readers[0].OpenPath(home_.Path("TODELETE.DA_"), kOpenRead));
  ASSERT_TRUE(readers[1].OpenPath(home_.Path("TODELETE.DAT"), kOpenRead));
  store.ForgetNotes();
  EXPECT_EQ(ToDelete(), "a") << "the inbox may have lost the other";
  EXPECT_TRUE(store.Save({}));
  EXPECT_EQ(ToDelete(), "") << "the server may soon give the identifier to another message";
}

}  // namespace
}  // namespace lark
