/*
 * Measures the conversion of received messages from file to file: a large attachment, small plain
 * and HTML messages, and a text of some length. Each benchmark builds its message in memory and
 * hands it to Receive, which writes it to a folder of its own once and then converts that file in
 * every iteration. The folder goes away at the end.
 */
#include <benchmark/benchmark.h>

#include <filesystem>
#include <memory>
#include <random>
#include <string>

#include "convert/coders/base64.h"
#include "convert/core/file_stream.h"
#include "convert/core/memory_stream.h"
#include "convert/engine.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace lark {
namespace {

// One received message on the disk, converted again and again.
void Receive(benchmark::State& state, ByteStream& message) {
  // The random number keeps two runs at the same time out of each other's files.
  const auto folder =
      std::filesystem::temp_directory_path() / ("lark-bench-" + std::to_string(std::random_device()()));
  std::filesystem::create_directories(folder);
  ConversionParams params;
  params.workFolder = PathFromHost(folder.string());
  params.internetMessagePath = params.workFolder + "\\1.QIM";
  params.desktopMessagePath = params.workFolder + "\\1.EML";
  params.defaultCharset = 2;
  VELLO_File file(params.internetMessagePath);
  file.Open(EngineOpen::kWrite);
  CopyStreamToFile(message, file);
  // The rate counts the bytes of the message as received, not those of the result.
  const int64_t size = file.GetSize();
  file.Close();

  for (auto _ : state) {
    if (ConvertInbound(params) != 0) state.SkipWithError("the conversion failed");
    DeleteFile(params.desktopMessagePath);  // each message gets a new file
  }
  state.SetItemsProcessed(state.iterations());
  state.SetBytesProcessed(state.iterations() * size);
  std::filesystem::remove_all(folder);
}

// Ends without the empty line that closes a header, because each benchmark adds its own
// Content-Type first.
constexpr std::string_view kHeader =
    "Received: from mail.example.org (mail.example.org [192.0.2.1])\r\n\tby mx.example.net; "
    "Wed, 9 Dec 1998 13:05:08 +0000\r\n"
    "From: =?utf-8?Q?Ren=C3=A9?= Lee <rene@example.org>\r\nTo: Bob <bob@example.net>\r\n"
    "Subject: The =?utf-8?Q?caf=C3=A9?=\r\nDate: Wed, 9 Dec 1998 13:05:07 +0000\r\nMIME-Version: 1.0\r\n";

void BM_ReceiveLargeAttachment(benchmark::State& state) {
  // The argument counts units of 1 << 20 bytes before encoding. Base64 makes four characters of
  // three bytes, so 15 becomes a message of more than 20.
  std::string data(static_cast<size_t>(state.range(0)) << 20, '\0');
  std::mt19937 random(1);
  for (char& byte : data) byte = static_cast<char>(random());
  Base64Encoder encoder(std::make_unique<ByteStreamOnMemory>(data));
  std::string lines;
  // The encoder ends its lines with CR alone, while a message on the wire has CR LF.
  for (char c : encoder.ReadToEnd()) c == '\r' ? lines.append("\r\n") : lines.append(1, c);
  ByteStreamOnMemory message(lines.insert(
      0, std::string(kHeader) +
             "Content-Type: multipart/mixed; boundary=b\r\n\r\n--b\r\n\r\nHere it is.\r\n--b\r\n"
             "Content-Type: application/zip; name=a.zip\r\nContent-Transfer-Encoding: base64\r\n\r\n"));
  Receive(state, message);
}
// Real time, because the work includes files, and waiting for the disk doesn't show in processor
// time.
BENCHMARK(BM_ReceiveLargeAttachment)->ArgName("MB")->Arg(15)->Arg(150)->UseRealTime();

void BM_ReceiveSmallMessage(benchmark::State& state) {
  const std::string_view bodies[] = {
      "Content-Type: text/plain; charset=utf-8\r\n\r\nDear all,\r\n\r\nthe caf\xC3\xA9 is open again.\r\n",
      "Content-Type: text/html; charset=utf-8\r\n\r\n<P>Dear all,<P>the caf&eacute; is <B>open</B> again."};
  // Argument 0 takes the plain body and 1 the HTML one, as the name "html" says in the results.
  const std::string text = std::string(kHeader).append(bodies[state.range(0)]);
  ByteStreamOnMemory message(text);
  Receive(state, message);
}
BENCHMARK(BM_ReceiveSmallMessage)->ArgName("html")->Arg(0)->Arg(1)->UseRealTime();

void BM_ReceiveText(benchmark::State& state) {
  std::string text = std::string(kHeader).append("Content-Type: text/plain; charset=utf-8\r\n\r\n");
  // The size is that of the body, without the header: 10 gives 10240 bytes, and at most part of
  // one line more.
  const size_t size = text.size() + static_cast<size_t>(state.range(0)) * 1024;
  while (text.size() < size) text += "The caf\xC3\xA9 is open again from nine to five, but for Mondays.\r\n";
  ByteStreamOnMemory message(text);
  Receive(state, message);
}
BENCHMARK(BM_ReceiveText)->ArgName("KB")->Arg(10)->UseRealTime();

}  // namespace
}  // namespace lark
