/*
 * Runs the index class against real files in a test mailbox and mostly judges the raw bytes it
 * leaves there. A test lays out the inbox index through the folder fixture, calls an operation,
 * then reads the file back. Positions in the tables are file offsets: the header takes the first
 * 316 bytes, so record n begins at 316 * (n + 1). Some tests add an outside influence: a file size
 * limit that makes writes fail, another holder of the file, or a second process writing to it.
 */
#include "store/base_dir_file.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <fstream>

#include "foundation/lk_timer.h"
#include "platform/windows.h"
#include "store/mail_folders_test_support.h"

namespace lark {
namespace {

using Change = BaseDirFile::FlagChange;

class BaseDirFileTest : public testing::Test {
 protected:
  static DirectoryRecord Free() { return {}; }

  // So many records in use, "0.EML" and so on.
  static std::vector<DirectoryRecord> Used(int count) {
    std::vector<DirectoryRecord> records;
    for (int i = 0; i < count; i++) records.push_back(MakeRecord(std::to_string(i) + ".EML"));
    return records;
  }

  std::string Bytes() const { return folders_.home.Read("InBox\\DFile"); }

  // Must stay ahead of the index, whose initializer takes the inbox folder from it: members are
  // constructed in the order of their declaration.
  MailFolders folders_;
  BaseDirFile index_{folders_.account.inboxFolder, "DFile"};
};

TEST_F(BaseDirFileTest, MarksTheBlockOfARecordAndNothingElse) {
  struct Case {
    int64_t record;
    int markedByte;  // 0 for none
    char bits;
  };
  // The byte is 248 + record / 64 / 8, the bit record / 64 % 8. Record 512 is in block 8, so bit 0
  // of byte 249; 32767 is in block 511, the top bit of byte 311. Record 32768 would need a 65th
  // byte, so the file stays as it was.
  const Case cases[] = {{0, 248, 1}, {64, 248, 2}, {512, 249, 1}, {32767, 311, '\x80'}, {32768, 0, 0}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.record);
    folders_.SetRecords("InBox", {});
    std::string expected = Bytes();
    if (c.markedByte != 0) expected[static_cast<size_t>(c.markedByte)] = c.bits;
    ASSERT_TRUE(index_.Open(kOpenRead | kOpenWrite | kOpenBinary));
    BlockMap block;
    block.Mark(c.record);
    EXPECT_TRUE(index_.MarkChanged(block));
    index_.Close();
    EXPECT_EQ(Bytes(), expected);
  }
}

TEST_F(BaseDirFileTest, FindsARecordByItselfOrByASummary) {
  DirectoryRecord wanted = MakeRecord("2.EML");
  wanted.SetSubject("Caf\x8E");  // Macintosh Roman
  wanted.SetCorrespondent("Doe|Ann");
  folders_.SetRecords("InBox", {MakeRecord("1.EML"), Free(), wanted});
  // The free slot counts too: the third record begins at 316 * 3.
  EXPECT_EQ(index_.Find(wanted), 948);
  EXPECT_EQ(index_.Find(wanted, BaseDirFile::Answer::kWhetherItMatches), BaseDirFile::kMatches);
  EXPECT_FALSE(index_.IsOpen());

  // The same message in another form: the accented letter is 0xE9 here but 0x8E in the record, and
  // the two parts of the name are swapped.
  MessageSummary summary{0xB0000000, 3, "Caf\xE9", "Ann Doe", "2.EML"};
  EXPECT_EQ(index_.Find(summary), 948);
  // There is a record with this file name, but the name alone makes no match.
  summary.fileName = "1.EML";
  EXPECT_EQ(index_.Find(summary), BaseDirFile::kNoMatch);

  folders_.SetRecords("InBox", {});
  EXPECT_EQ(index_.Find(wanted), BaseDirFile::kNoMatch);
  // Eight bytes can't even hold the header. That is a different answer from an index without
  // records.
  folders_.home.Write("InBox\\DFile", "no index");
  EXPECT_EQ(index_.Find(wanted), BaseDirFile::kUnreadable);
  EXPECT_EQ(BaseDirFile(folders_.account.inboxFolder, "Absent").Find(wanted), BaseDirFile::kUnreadable);
}

TEST_F(BaseDirFileTest, AppendReusesOnlySlotsAmongTheLastRecords) {
  struct Case {
    int records;
    size_t freeRecord;
    int64_t position;
  };
  // Record 10 of 100 is too far from the end to be reused, so the new one goes behind the last, at
  // 316 * 101 = 31916. Record 36, 64 places before the end, is reused at 316 * 37 = 11692.
  for (const Case& c : {Case{100, 10, 31916}, Case{100, 36, 11692}, Case{10, 3, 1264}}) {
    SCOPED_TRACE(c.position);
    std::vector<DirectoryRecord> records = Used(c.records);
    records[c.freeRecord] = Free();
    folders_.SetRecords("InBox", records);
    const std::string before = Bytes();
    folders_.home.Write("InBox\\new.EML", MakeRecord("").Bytes());
    ZnFile message(folders_.home.Path("InBox\\new.EML"));
    EXPECT_TRUE(index_.Append(message));

    const auto position = static_cast<size_t>(c.position);
    std::string expected = before;
    expected.resize(std::max(before.size(), position + 316));
    expected.replace(position, 316, MakeRecord("").Bytes());
    // The record at the start of the message file has no name. Append fills in that of the file
    // itself: a length byte, 7, and the text.
    expected.replace(position + 38, 8, "\7new.EML");
    EXPECT_EQ(Bytes(), expected) << "the block map stays as it was";
  }
}

TEST_F(BaseDirFileTest, InsertsIntoTheFirstFreeSlotFromTheHintOn) {
  // A hint that is no record position, such as 0 or 1000, or that lies behind the end counts as
  // none, and the search begins at the first record. 1580 is the last of five records and still
  // valid; nothing is free from there on, so the new record goes to 316 * 6 = 1896, although slots
  // before the hint are free.
  struct Case {
    const char* what;
    int64_t hint;
    size_t recordsInFile;
    size_t surplusBytes;
    int64_t position;
  };
  // Records 1 and 3 are free.
  const Case cases[] = {
      {"no hint", 0, 5, 0, 632},
      {"hint behind the first free slot", 948, 5, 0, 1264},
      {"nothing free behind the hint", 1580, 5, 0, 1896},
      {"hint behind the end", 316 * 50, 5, 0, 632},
      {"hint between two records", 1000, 5, 0, 632},
      {"no records yet", 0, 0, 0, 316},
      {"half a record at the end", 1580, 5, 100, 1896},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    std::vector<DirectoryRecord> records = Used(5);
    // Freed before the resize, as the case without records has no such elements afterwards.
    records[1] = records[3] = Free();
    records.resize(c.recordsInFile);
    folders_.home.Write("InBox\\DFile", IndexBytes(records) + std::string(c.surplusBytes, 'x'));
    int64_t hint = c.hint;
    EXPECT_TRUE(index_.InsertRecord(MakeRecord("new.EML"), "uid", {}, hint));
    // The hint comes back as the place just used, so that the next call can go on from there.
    EXPECT_EQ(hint, c.position);
    const std::string bytes = Bytes();
    // The 100 surplus bytes begin at 1896, where the new record overwrites them.
    EXPECT_EQ(bytes.size() % 316, 0u);
    EXPECT_EQ(bytes.substr(static_cast<size_t>(c.position), 316), MakeRecord("new.EML").Bytes());
    EXPECT_EQ(bytes[248], 1);
  }
}

TEST_F(BaseDirFileTest, AddsManyMessagesWithoutReadingALargeIndexEachTime) {
  // Linux counts here what the process got from read calls, whether it came from the disk or the
  // cache.
  const auto bytesRead = [] {
    std::ifstream counters("/proc/self/io");
    std::string name;
    size_t count = 0;
    counters >> name >> count;
    EXPECT_EQ(name, "rchar:");
    return count;
  };
  folders_.SetRecords("InBox", Used(10000));
  const size_t before = bytesRead();
  int64_t hint = 0;
  for (int i = 0; i < 100; i++) EXPECT_TRUE(index_.InsertRecord(MakeRecord("new.EML"), "", {}, hint));
  // The index has about 3.16 MB, so a full scan for each message would read 316 MB. The limit of
  // 9.48 MB allows for a first search and holds only if the hint spares the later ones.
  EXPECT_LT(bytesRead() - before, 3 * 10000 * 316u);
}

TEST_F(BaseDirFileTest, ACompleteMessageReplacesThePartialOne) {
  folders_.SetRecords("InBox",
                      {MakeRecord("0.EML", "A"), MakeRecord("1.EML", "B"), MakeRecord("2.EML", "B")});
  for (const char* name : {"InBox\\0.EML", "InBox\\1.EML", "InBox\\2.EML"}) folders_.home.Write(name, "");
  int64_t hint = 0;
  // The candidates are, in turn, behind the end, between two records, a record with another
  // identifier, and the one that fits. The record at 632 has the identifier "B" as well, but isn't
  // offered.
  EXPECT_TRUE(index_.InsertRecord(MakeRecord("new.EML", "B"), "B", {316 * 90, 333, 316, 948}, hint));
  const auto records = folders_.Records("InBox");
  ASSERT_EQ(records.size(), 3u);
  EXPECT_EQ(records[1].GetFileName(), "1.EML") << "no candidate";
  EXPECT_EQ(records[2].GetFileName(), "new.EML");
  // The file of the replaced message goes with its record. The new one isn't listed because the
  // test doesn't create it.
  EXPECT_EQ(folders_.Files("InBox\\*.EML"), (std::vector<std::string>{"0.EML", "1.EML"}));
}

TEST_F(BaseDirFileTest, AFailedWriteIsNoSuccessAndDeletesNothing) {
  folders_.SetRecords("InBox", {MakeRecord("0.EML", "A")});
  folders_.home.Write("InBox\\0.EML", "");
  // Files can't grow beyond this, as on a full disk.
  const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
  // With the signal ignored, a write beyond the limit fails with an error instead of ending the
  // process.
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  const auto insertWithin = [&](rlim_t size, const std::vector<int64_t>& candidates) {
    // Only the soft limit is lowered, so that it can be raised again. It goes back up before
    // anything is checked, since it applies to every file the process writes.
    const rlimit low{size, limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &low);
    int64_t hint = 0;
    const bool isInserted = index_.InsertRecord(MakeRecord("new.EML"), "A", candidates, hint);
    setrlimit(RLIMIT_FSIZE, &limit);
    return isInserted;
  };
  // 632 bytes hold the header and one record, so a second can't be added. 316 bytes hold the
  // header alone, so even overwriting the first record fails.
  EXPECT_FALSE(insertWithin(632, {})) << "no room for one more";
  EXPECT_FALSE(insertWithin(316, {316})) << "the record can't be replaced";
  std::signal(SIGXFSZ, oldHandler);
  EXPECT_TRUE(FileExists(folders_.home.Path("InBox\\0.EML")));
  EXPECT_EQ(folders_.Records("InBox")[0].GetFileName(), "0.EML");
}

TEST_F(BaseDirFileTest, DeletesAMessageWithItsFile) {
  folders_.SetRecords("InBox", Used(3));
  folders_.home.Write("InBox\\1.EML", "");
  DirectoryRecord gone = MakeRecord("2.EML");
  DirectoryRecord there = MakeRecord("1.EML");
  EXPECT_TRUE(index_.DeleteMessage(there));
  EXPECT_TRUE(index_.DeleteMessage(gone)) << "its file is missing";
  // A missing file doesn't hinder the deletion, but a freed record is no longer found. Its slot
  // remains, so there are still three records below.
  EXPECT_FALSE(index_.DeleteMessage(gone)) << "deleted before";
  EXPECT_FALSE(FileExists(folders_.home.Path("InBox\\1.EML")));
  const auto records = folders_.Records("InBox");
  ASSERT_EQ(records.size(), 3u);
  EXPECT_EQ(records[0].GetState(), 1);
  EXPECT_EQ(records[1].GetState(), 0);
  EXPECT_EQ(records[2].GetState(), 0);
}

TEST_F(BaseDirFileTest, ARecordNamesNoFileButAMessageOfItsFolder) {
  folders_.home.Write("secret", "");
  folders_.home.Write("InBox\\Sub\\x.EML", "");
  const std::string full = folders_.home.Path("secret");
  // Refused are spellings that Windows takes for the index, references to folders, and names with
  // a separator or a drive. The last name needs its length because of the zero byte: it ends in
  // ".EML", yet a path cut off at the zero would be the index.
  for (const std::string& name :
       {std::string(), std::string("DFile"), std::string("dfile"), std::string("DFile."), std::string("."),
        std::string(".."), std::string("..\\secret"), std::string("../secret"), std::string("Sub\\x.EML"),
        full.substr(0, 33), std::string("C:secret"), std::string("DFile\0.EML", 10)}) {
    SCOPED_TRACE(name);
    EXPECT_FALSE(index_.MessageFile(MakeRecord(name)));
  }
  // A record without a usable file name can still be deleted; there is just no file to go with it.
  DirectoryRecord nameless = MakeRecord("");
  folders_.SetRecords("InBox", {nameless});
  EXPECT_TRUE(index_.DeleteMessage(nameless));
  EXPECT_EQ(folders_.Records("InBox").size(), 1u) << "the index is still there";
  EXPECT_EQ(index_.MessageFile(MakeRecord("1.EML"))->GetFullPath(), folders_.home.Path("InBox\\1.EML"));
}

TEST_F(BaseDirFileTest, CountsMessagesAndCollectsTheirIdentifiers) {
  std::vector<DirectoryRecord> records = Used(3);
  records[0].Set(DirectoryRecord::kRead);
  records[0].SetStamp(0xC0000000);
  records[1].SetPriority(1);
  records[1].SetUid("one");
  records.push_back(MakeRecord("free.EML", "two"));
  records.back().SetState(DirectoryRecord::kFree);
  // Neither the free record, which still has an identifier, nor the incomplete tail may show up in
  // the results.
  folders_.home.Write("InBox\\DFile", IndexBytes(records) + "half a record");

  const auto counts = index_.ScanCounts();
  ASSERT_TRUE(counts);
  EXPECT_EQ(counts->valid, 3u);
  EXPECT_EQ(counts->unread, 2u);
  EXPECT_EQ(counts->highestStamp, 0xC0000000);
  EXPECT_TRUE(counts->hasUrgentUnread);
  EXPECT_EQ(index_.CollectMessageUids(), std::vector<ZNString>{"one"});

  BaseDirFile absent(folders_.account.inboxFolder, "Absent");
  // No value at all, which differs from the zero counts of an empty index.
  EXPECT_FALSE(absent.ScanCounts());
  EXPECT_FALSE(absent.CollectMessageUids());
}

TEST_F(BaseDirFileTest, ChangesTheFlagsOfAMessage) {
  struct Case {
    Change change;
    uint8_t state, status;
    uint16_t flags;
  };
  // Each case starts with status 0x03, read (0x01) and receipt requested (0x02), and with the
  // marks 1, 2 and 4 set, 0x0700. Marking as read also drops the receipt request, which leaves
  // 0x01. Replacing mark 4 by 1 gives 0x0300, as 1 was set before.
  const Case cases[] = {
      {Change::kMarkRead, 1, 0x01, 0x0700},
      {Change::kMarkUnread, 1, 0x02, 0x0700},
      {Change::kFree, 0, 0x03, 0x0700},
      {Change::kSetMark4, 1, 0x03, 0x0700},
      {Change::kClearMark4, 1, 0x03, 0x0300},
      {Change::kReplaceMark4By1, 1, 0x03, 0x0300},
      {Change::kReplaceMarksBy2, 1, 0x03, 0x0200},
      {Change::kClearReceiptRequest, 1, 0x01, 0x0700},
      {Change::kClearMarks, 1, 0x03, 0x0000},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(static_cast<int>(c.change));
    DirectoryRecord record = MakeRecord("1.EML");
    record.Set(DirectoryRecord::kRead);
    record.Set(DirectoryRecord::kReceiptRequested);
    record.SetFlagsWord(0x0700);
    folders_.SetRecords("InBox", {record});
    EXPECT_TRUE(index_.ChangeFlags(record, c.change));
    const std::string bytes = Bytes().substr(316);
    EXPECT_EQ(bytes[2], c.state);
    EXPECT_EQ(bytes[3], c.status);
    // The flags word is stored with its high byte first.
    EXPECT_EQ(bytes[36] << 8 | bytes[37], c.flags);
  }
  DirectoryRecord other = MakeRecord("2.EML");
  EXPECT_FALSE(index_.ChangeFlags(other, Change::kMarkRead));
}

TEST_F(BaseDirFileTest, WaitsForAnotherProgramWithItsWindowsAlive) {
  LkTimer timer(TimerKind::kBackground);
  File other;
  ASSERT_EQ(
      other.Open(index_.GetFullPath(), FileAccess::kReadWrite, FileShare::kNone, FileCreate::kOpenExisting),
      FileError::kNone);
  // The file gets free only when this window is served.
  WindowHandle window = CreateMessageWindow("test", "", [&](auto, auto, auto, auto) {
    other.Close();
    return 0u;
  });
  // Posted rather than sent, so the handler doesn't run until messages are served, and that has to
  // happen inside InsertRecord. Waiting without serving them would keep the file locked.
  PostMessage(window, kWmUser, 0, 0);
  int64_t hint = 0;
  EXPECT_TRUE(index_.InsertRecord(MakeRecord("1.EML"), "", {}, hint));
  EXPECT_EQ(folders_.Records("InBox").size(), 1u);
  DestroyWindow(window);
}

TEST_F(BaseDirFileTest, SharesTheFileWithAProgramThatWritesRecordsMeanwhile) {
  constexpr int kRecords = 200;
  folders_.SetRecords("InBox", Used(kRecords));
  const pid_t client = fork();
  // The child doesn't leave this loop, so it can't go on into the checks below; the parent has to
  // kill it.
  if (client == 0) {
    // Another program marks messages as read and unread until it is killed.
    File file;
    file.Open(index_.GetFullPath(), FileAccess::kReadWrite, FileShare::kReadWrite, FileCreate::kOpenExisting);
    for (uint64_t i = 0;; i++) {
      char record[316];
      // Goes round the first 200 records only; the inserted ones come to lie behind them.
      const uint64_t position = 316 * (1 + i % kRecords);
      file.Seek(position);
      file.Read(record, sizeof record);
      record[3] ^= 1;
      file.Seek(position);
      file.Write(record, sizeof record);
    }
  }
  int64_t hint = 0;
  for (int i = 0; i < 300; i++) {
    EXPECT_TRUE(index_.InsertRecord(MakeRecord(std::to_string(kRecords + i) + ".EML"), "", {}, hint));
  }
  kill(client, SIGKILL);
  waitpid(client, nullptr, 0);
  auto records = folders_.Records("InBox");
  ASSERT_EQ(records.size(), 500u);
  for (size_t i = 0; i < records.size(); i++) {
    // The client may have left the read bit either way, so it is cleared throughout. All other
    // bytes must be as they were made, with the new records in the order of their insertion.
    records[i].Set(DirectoryRecord::kRead, false);
    EXPECT_EQ(records[i].Bytes(), MakeRecord(std::to_string(i) + ".EML").Bytes());
  }
}

}  // namespace
}  // namespace lark
