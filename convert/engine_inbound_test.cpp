/*
 * Runs ConvertInbound on real files in a temporary home and checks its result number, the stored
 * message and the directory record. The fixture writes a complete message and fills in the
 * parameters; a test then changes the message or a parameter and converts again to the same paths.
 * Stored gives the raw file, and StoredBody reads the second field through ReadLKRemote.
 */
#include <gtest/gtest.h>

#include <array>

#include "convert/core/errors.h"
#include "convert/desktopmsg/read_lk_remote.h"
#include "convert/engine.h"
#include "convert/full_disk_test_support.h"
#include "platform/files.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

constexpr std::string_view kMessage =
    "From: Ann Lee <ann@x.org>\r\nTo: bob@x.org\r\nSubject: Hello\r\n"
    "Date: Wed, 9 Dec 1998 13:05:07 +0000\r\nX-Priority: 1\r\n\r\nHi there\r\n.\r\n";

class ConvertInboundTest : public testing::Test {
 protected:
  ConvertInboundTest() {
    params_.internetMessagePath = home_.Write("1.QIM", kMessage);
    params_.desktopMessagePath = home_.Path("1.EML");
    params_.workFolder = home_.MakeFolder("Work");
    params_.supportFolder = home_.Path("Install");
    params_.defaultCharset = 2;
    // The parameters refer to this array, so what a conversion reports can be read from record_
    // afterwards.
    params_.directoryRecord = record_;
  }

  std::string Stored() const { return home_.Read("1.EML"); }
  std::string StoredBody() const {
    VELLO_File file(params_.desktopMessagePath);
    file.Open(EngineOpen::kRead);
    return ReadLKRemote(std::make_unique<FileStream>(file)).OpenNthItem(2)->ReadToEnd();
  }

  TemporaryHome home_;
  ConversionParams params_;
  std::array<uint8_t, DirectoryRecord::kSize> record_{};
};

TEST_F(ConvertInboundTest, StoresAMessageAndItsRecord) {
  ASSERT_EQ(ConvertInbound(params_), 0);
  const std::string stored = Stored();
  EXPECT_EQ(stored.size(), 1105u);
  // The file begins with the same 316 bytes that the caller gets as the record.
  EXPECT_EQ(stored.substr(0, 316), std::string(record_.begin(), record_.end()));
  EXPECT_EQ(StoredBody(), "Hi there\r");
  const DirectoryRecord record(stored);
  EXPECT_EQ(record.GetPriority(), 1);
  EXPECT_EQ(record.GetCorrespondent(), "Lee|Ann");
  // The message has no attachment, so this one enclosure was added by the conversion itself.
  EXPECT_EQ(record.GetEnclosureCount(), 1);
}

TEST_F(ConvertInboundTest, LeavesOutTheEndOfDataAlone) {
  struct Case {
    std::string_view message, body;
  };
  // Only a dot that stands alone on the last line ends the data. A dot after other text stays, and
  // a doubled dot at the start of a line becomes a single one.
  const Case cases[] = {
      {"\r\n\r\na\r\n.\r\n", "a\r"},
      {"\r\n\r\na\r\n", "a\r"},
      {"\r\n\r\na.\r\n", "a.\r"},
      {"\r\n\r\na\r\n..\r\n", "a\r.\r"},
      {".\r\n", ""},
      {"", ""},
  };
  for (const Case& c : cases) {
    home_.Write("1.QIM", c.message);
    ASSERT_EQ(ConvertInbound(params_), 0) << c.message;
    EXPECT_EQ(StoredBody(), c.body) << c.message;
  }
}

TEST_F(ConvertInboundTest, StoresTheFileAsItCameOnDemand) {
  params_.conversionMode = ConversionParams::kWriteUndecoded;
  home_.Write("1.QIM", "Subject: =?utf-8?Q?x?=\r\n..\n\r\n\r\n.\r\n");
  ASSERT_EQ(ConvertInbound(params_), 0);
  // In this mode nothing is decoded: the encoded word, the doubled dot and even the last line with
  // its dot are kept. Only the line ends change, CR LF and a lone LF both becoming CR.
  EXPECT_EQ(StoredBody(), "Subject: =?utf-8?Q?x?=\r..\r\r\r.\r");
}

TEST_F(ConvertInboundTest, ReportsADiskThatIsFullAtAnyPlace) {
  // An HTML part and an attachment of 2000 bytes, so that the disk also fills up in the styled
  // text and the enclosure.
  home_.Write(
      "1.QIM",
      "Subject: Files\r\nMIME-Version: 1.0\r\nContent-Type: multipart/mixed; boundary=b\r\n\r\n--b\r\n"
      "Content-Type: text/html\r\n\r\n<B>Text</B>\r\n--b\r\nContent-Type: a/b; name=c\r\n\r\n" +
          std::string(2000, 'f') + "\r\n--b--\r\n");
  ASSERT_EQ(ConvertInbound(params_), 0);
  const size_t size = Stored().size();
  // The first run, without a limit, gave the size to aim for. Steps of 23 bytes let the writing
  // fail in many different places.
  for (size_t limit = 0; limit < size; limit += 23) {
    FullDisk disk(limit);
    EXPECT_EQ(ConvertInbound(params_), kMacDiskFull)
        << "with room for " << limit << " of " << size << " bytes";
  }
  EXPECT_TRUE(FindFiles(home_.Path("Work\\*.tmp"))->empty());
  // Room for exactly the whole message is enough, which shows that the failures above came from
  // the limit alone.
  FullDisk disk(size);
  EXPECT_EQ(ConvertInbound(params_), 0);
}

TEST_F(ConvertInboundTest, ReportsWhatEndedTheConversion) {
  // A callback that answers false asks for the conversion to stop.
  params_.progressCallback = [] { return false; };
  EXPECT_EQ(ConvertInbound(params_), kMacCancelled);
  params_.progressCallback = {};

  home_.Write("1.QIM", "Subject: Long\r\n\r\n" + std::string(100'000, 'x'));
  params_.workFolder = home_.Path("Gone");
  home_.Write("1.QIM", "\r\n\r\n" + std::string(100'000, 'x'));
  EXPECT_LT(ConvertInbound(params_), 0);
  EXPECT_EQ(Stored(), "");
  EXPECT_EQ(record_[4], 0) << "the record is only for messages that were stored";

  params_.desktopMessagePath = home_.Path("new.EML");
  params_.internetMessagePath = home_.Path("missing.QIM");
  EXPECT_EQ(ConvertInbound(params_), kMacFileNotFound);
  // Holds because the source is opened first: a missing message must not leave an empty
  // destination behind.
  EXPECT_FALSE(DoesPathExist(params_.desktopMessagePath));
  params_.desktopMessagePath = home_.Path(std::string(256, 'a'));
  // The source is still missing here, yet the path of 256 characters is what gets reported, so its
  // length is checked before the source is opened.
  EXPECT_EQ(ConvertInbound(params_), kMacTextTooLong);
}

}  // namespace
}  // namespace lark
