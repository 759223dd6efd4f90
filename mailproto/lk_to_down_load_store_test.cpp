#include "mailproto/lk_to_down_load_store.h"

#include <gtest/gtest.h>

#include <sstream>

#include "platform/files.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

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
