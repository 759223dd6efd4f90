/*
 * Puts lambdas in the engine's place to see what LkrMessageConvert gives it and gets back from it.
 * One test records the parameters of both directions and compares them field by field. The other
 * calls the progress callback as a working engine would.
 */
#include "store/message_convert.h"

#include <gtest/gtest.h>

#include "platform/windows.h"
#include "store/mail_folders_test_support.h"

namespace lark {
namespace {

TEST(LkrMessageConvert, GivesTheEngineWhatEachDirectionNeeds) {
  std::vector<ConversionParams> params;
  // The trailing pack lets one lambda fit both signatures: it is empty inbound and takes flags and
  // options outbound. The answer -39 must come back unchanged.
  const auto note = [&](const ConversionParams& given, auto...) {
    params.push_back(given);
    return -39;
  };
  SilentStatus status;
  LkrMessageConvert convert(status, {note, note});
  Pop3Message message;
  message.uid = "uid";
  message.file.SetPath("C:\\D\\W\\1.QIM");
  message.headersOnly = true;
  message.serverSize = 500;
  EXPECT_EQ(convert.ConvertInbound("C:\\Program", "form", message, "C:\\In\\1.EML"), -39);
  EXPECT_EQ(convert.ConvertOutbound({}, {}, "C:\\Program", "C:\\Out\\2.EML", "C:\\2.QIM"), -39);

  ASSERT_EQ(params.size(), 2u);
  EXPECT_EQ(params[0].internetMessagePath, "C:\\D\\W\\1.QIM");
  EXPECT_EQ(params[0].workFolder, "C:\\D\\W");
  EXPECT_EQ(params[0].desktopMessagePath, "C:\\In\\1.EML");
  EXPECT_EQ(params[0].accountText, "form");
  EXPECT_EQ(params[0].uniqueId, "uid");
  EXPECT_TRUE(params[0].largeMessage);
  EXPECT_EQ(params[0].messageSize, 500u);

  EXPECT_EQ(params[1].internetMessagePath, "C:\\2.QIM");
  // For a file in the root the folder keeps its backslash, unlike "C:\D\W" above.
  EXPECT_EQ(params[1].workFolder, "C:\\");
  EXPECT_EQ(params[1].supportFolder, "C:\\Program");
  EXPECT_EQ(params[1].accountText + params[1].uniqueId, "");
  EXPECT_FALSE(params[1].largeMessage);
  EXPECT_EQ(params[1].messageSize, 0u);
  EXPECT_EQ(params[1].defaultCharset, 2);
}

TEST(LkrMessageConvert, ServesMessagesDuringAConversion) {
  TemporaryHome home;
  int served = 0;
  WindowHandle window = CreateMessageWindow("test", "", [&](auto, auto, auto, auto) { return served++, 0u; });
  const auto work = [&](const ConversionParams& params, auto...) {
    // A posted message waits in the queue, so it is served only if the callback pumps. A callback
    // that answered false would turn the result into -6.
    PostMessage(window, kWmUser, 0, 0);
    return params.progressCallback() ? 0 : -6;
  };
  SilentStatus status;
  LkrMessageConvert convert(status, {work, work});
  EXPECT_EQ(convert.ConvertOutbound({}, {}, "", "", ""), 0);
  EXPECT_EQ(served, 1);
  EXPECT_EQ(status.frames, 1);
  DestroyWindow(window);
}

}  // namespace
}  // namespace lark
