#include "mailproto/identifier_files.h"

#include <gtest/gtest.h>

#include <sstream>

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
  const Case cases[] = {
      {"plain", "1 A\r\n2 b c\r\n.\r\n", true, "1=A,2=b c,"},
      {"line feeds alone", "1 A\n.\n", true, "1=A,"},
      {"bad lines in the middle", "1 A\r\nnonsense\r\nx B\r\n 7\r\n\r\n2 B\r\n.\r\n", true, "1=A,2=B,"},
      {"sign and second blank", "+17  A\r\n.\r\n", true, "17= A,"},
      {"long identifier", "1 " + longId + "\r\n2 B\r\n.\r\n", true, "1=" + longId + ",2=B,"},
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

class ToDownLoadStore : public testing::Test {
 protected:
  // "a*" stands for the handled item "a".
  void Write(std::string_view name, const std::vector<std::string>& items) {
    std::ostringstream records;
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

  // Marks the items when only pending ones are asked for.
  std::string Walk(DownloadWalk walk) {
    LkToDownLoadStore store(home_.Path("DOWNLOAD.DAT"));
    std::string ids;
    for (LkDownloadItem* item = store.First(walk); item; item = store.Next(walk)) {
      ids += item->id;
      EXPECT_TRUE(walk == DownloadWalk::kAll || store.WriteAll(*item));
    }
    return ids;
  }

  bool Exists(std::string_view name) { return FileExists(home_.Path(name)); }

  TemporaryHome home_;
};

TEST_F(ToDownLoadStore, WritesRecordsInTheirLayout) {
  std::ostringstream record;
  LkDownloadItem item(ZNString("ab"));
  item.done = 513;
  WriteDownloadItem(record, item);
  EXPECT_EQ(record.str(), std::string("\x01\x02\0\0\0\x02"
                                      "ab",
                                      8));
}

TEST_F(ToDownLoadStore, HandsOutPendingOrAllItems) {
  Write("DOWNLOAD.DAT", {"a", "b*", "c"});
  EXPECT_EQ(Walk(DownloadWalk::kAll), "abc");
  EXPECT_EQ(Walk(DownloadWalk::kPending), "ac");
  EXPECT_FALSE(Exists("DOWNLOAD.DA_")) << "all are handled";
}

TEST_F(ToDownLoadStore, ResumesWhereItWasInterrupted) {
  Write("DOWNLOAD.DAT", {"a", "b", "c"});
  {
    LkToDownLoadStore store(home_.Path("DOWNLOAD.DAT"));
    store.WriteAll(*store.First(DownloadWalk::kPending));
  }
  Write("DOWNLOAD.DAT", {"d"});
  EXPECT_TRUE(LkToDownLoadStore(home_.Path("DOWNLOAD.DAT")).HasData());
  EXPECT_EQ(Walk(DownloadWalk::kPending), "bcd");
  EXPECT_FALSE(LkToDownLoadStore(home_.Path("DOWNLOAD.DAT")).HasData());
}

TEST_F(ToDownLoadStore, GoesOnWithAListThatComesDuringAWalkOverAll) {
  Write("DOWNLOAD.DA_", {"a"});
  Write("DOWNLOAD.DAT", {"b*", "c"});
  LkToDownLoadStore store(home_.Path("DOWNLOAD.DAT"));
  EXPECT_EQ(store.First(DownloadWalk::kAll)->id, "a");
  EXPECT_EQ(store.Next(DownloadWalk::kAll)->id, "c");
}

TEST_F(ToDownLoadStore, DropsARecordThatIsCutOffOrClaimsTooMuch) {
  for (std::string_view damage : {std::string_view("\0\0\0\0\0\x05"
                                                   "ab",
                                                   8),
                                  std::string_view("\0\0\xFF\xFF\xFF\xFF"
                                                   "ab",
                                                   8),
                                  std::string_view("\0", 1)}) {
    Write("DOWNLOAD.DAT", {"a"});
    home_.Write("DOWNLOAD.DAT", home_.Read("DOWNLOAD.DAT").append(damage));
    EXPECT_EQ(Walk(DownloadWalk::kAll), "a");
    LkToDownLoadStore(home_.Path("DOWNLOAD.DAT")).DeleteWorkingFile();
  }
}

}  // namespace
}  // namespace lark
