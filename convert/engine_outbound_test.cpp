/*
 * Runs ConvertOutbound from end to end on files in a temporary folder. The fixture stores a
 * message with styled text and one attachment as 1.EML; the tests change paths, options or stored
 * bytes, convert, and check the number returned or the text sent. The members are shared within a
 * test, so a change stays in force for the conversions after it.
 */
#include <gtest/gtest.h>

#include "convert/core/errors.h"
#include "convert/engine.h"
#include "convert/full_disk_test_support.h"
#include "convert/outbound/attachment_part.h"
#include "convert/outbound/stored_message_test_support.h"

namespace lark {
namespace {

class ConvertOutboundTest : public testing::Test {
 protected:
  ConvertOutboundTest() {
    OutboxMessage message;
    message.styledText = "{\\rtf1 Hi \\b there}";
    message.files = {{"a.txt", FourChars("TEXT"), FourChars("ttxt"), std::string(3000, 'a'), "RESOURCE"}};
    params_.desktopMessagePath = home_.Path("1.EML");
    params_.internetMessagePath = home_.Path("1.txt");
    params_.workFolder = home_.MakeFolder("Work");
    VELLO_File file(params_.desktopMessagePath);
    file.Open(EngineOpen::kReadWrite);
    message.Store(file);
    file.Close();
  }

  int32_t Convert() const { return ConvertOutbound(params_, &flags_, &options_); }
  std::string Sent() const { return home_.Read("1.txt"); }

  TemporaryHome home_;
  ConversionParams params_;
  OutboundFlags flags_{.enclosureFlag = 1};
  OutboundOptions options_{.textFormatFlag = 1, .fileFormat = kAppleDoublePair, .fileEncoding = 4};
};

TEST_F(ConvertOutboundTest, NamesTheGenerator) {
  ASSERT_EQ(Convert(), 0);
  EXPECT_NE(Sent().find("\r\nX-Mailer: Larkspire Pro 2.0.2 (Windows32)\r\n"), std::string::npos);
  EXPECT_NE(Sent().find("a.txt"), std::string::npos);
}

TEST_F(ConvertOutboundTest, IdentifiesAMessageThatHasNoIdentifier) {
  auto identifier = [this] {
    EXPECT_EQ(Convert(), 0);
    const std::string sent = Sent();
    const size_t start = sent.find("\r\nMessage-ID: <");
    // Stops in front of the '>', so that the check below can look at how the identifier ends.
    // Empty means that the field is missing.
    return start == std::string::npos ? "" : sent.substr(start, sent.find('>', start) - start);
  };
  const std::string first = identifier();
  EXPECT_TRUE(first.ends_with("@example.org")) << first;
  options_ = {};
  EXPECT_EQ(identifier(), first) << "a copy in another form";
  SetFileTimes(params_.desktopMessagePath, 0, 1000);
  const std::string later = identifier();
  EXPECT_NE(later, first) << "the same text, sent again";
  params_.desktopMessagePath = home_.Write("2.EML", home_.Read("1.EML"));
  // Gives the copy the same time as 1.EML. The bytes are equal too, so only the path can make the
  // identifiers differ.
  SetFileTimes(params_.desktopMessagePath, 0, 1000);
  EXPECT_NE(identifier(), later) << "the same text in the same second, maybe with another file";

  // The byte is replaced in the stored form, so this offset must follow a change of that layout.
  constexpr size_t kRequestsAt = 225;
  std::string unsend = home_.Read("2.EML");
  unsend[kRequestsAt] = static_cast<char>(DirectoryRecord::kUnsend);
  home_.Write("2.EML", unsend);
  EXPECT_EQ(identifier(), "");
  EXPECT_EQ(Sent().find("X-Unsend"), std::string::npos);
}

TEST_F(ConvertOutboundTest, SendsTextAloneWithoutOptions) {
  ASSERT_EQ(ConvertOutbound(params_, nullptr, nullptr), 0);
  EXPECT_TRUE(Sent().ends_with("\r\n\r\nHi there\r\n"));
}

TEST_F(ConvertOutboundTest, ReportsADiskThatIsFullAtAnyPlace) {
  ASSERT_EQ(Convert(), 0);
  const size_t size = Sent().size();
  for (size_t limit = 0; limit < size; limit += 61) {
    // Lives for one turn only, so the old limit is back before the next one is set.
    FullDisk disk(limit);
    EXPECT_LT(Convert(), 0) << "with room for " << limit << " of " << size << " bytes";
  }
  EXPECT_TRUE(FindFiles(home_.Path("Work\\*.tmp"))->empty());
  // The limit counts for each file by itself, so room for exactly the finished size must be
  // enough.
  FullDisk disk(size);
  EXPECT_EQ(Convert(), 0);
}

TEST_F(ConvertOutboundTest, ReportsWhatEndedTheConversion) {
  int32_t inner = 0;
  params_.progressCallback = [&] {
    // Runs while the outer conversion is still active. The false behind it then cancels the outer
    // one.
    inner = Convert();
    return false;
  };
  EXPECT_EQ(Convert(), kMacCancelled);
  EXPECT_EQ(inner, kMacFailure) << "a second conversion can't begin inside the first";

  // Without this the callback would stay in force for the conversions below.
  params_.progressCallback = {};
  params_.internetMessagePath = home_.Path(std::string(256, 'a'));
  EXPECT_EQ(Convert(), kMacTextTooLong);
  params_.internetMessagePath = home_.Path("new.txt");
  params_.desktopMessagePath = home_.Path("missing.EML");
  EXPECT_EQ(Convert(), kMacFileNotFound);
  EXPECT_FALSE(DoesPathExist(params_.internetMessagePath));
}

TEST_F(ConvertOutboundTest, RefusesAMessageThatIsCutShort) {
  const std::string whole = home_.Read("1.EML");
  for (size_t size : {size_t{0}, size_t{200}, size_t{330}, size_t{500}, whole.size() - 48 - 3000}) {
    // Cuts the text read before the loop, not the file that the last turn shortened.
    home_.Write("1.EML", whole.substr(0, size));
    EXPECT_LT(Convert(), 0) << size;
  }
}

}  // namespace
}  // namespace lark
