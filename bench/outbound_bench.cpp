/*
 * Measures how fast a stored message is converted to its internet form. Outbox writes one message
 * to a temporary folder, and its Send converts that same file in a loop, deleting the result each
 * round. One benchmark sends a large enclosure in several formats and encodings, the other a short
 * styled text with and without HTML.
 */
#include <benchmark/benchmark.h>

#include <filesystem>
#include <random>
#include <string>

#include "convert/engine.h"
#include "convert/outbound/attachment_part.h"
#include "convert/outbound/stored_message_test_support.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace lark {
namespace {

// One stored message on the disk, sent again and again.
class Outbox {
 public:
  explicit Outbox(const OutboxMessage& message) {
    std::filesystem::create_directories(folder_);
    params_.workFolder = PathFromHost(folder_.string());
    params_.desktopMessagePath = params_.workFolder + "\\1.EML";
    params_.internetMessagePath = params_.workFolder + "\\1.txt";
    VELLO_File file(params_.desktopMessagePath);
    file.Open(EngineOpen::kReadWrite);
    message.Store(file);
    // Closed before Send runs, since the conversion is given paths and not this open file.
    file.Close();
  }
  ~Outbox() { std::filesystem::remove_all(folder_); }

  void Send(benchmark::State& state, const OutboundOptions& options) const {
    constexpr OutboundFlags kFlags{.enclosureFlag = 1};
    for (auto _ : state) {
      if (ConvertOutbound(params_, &kFlags, &options) != 0) state.SkipWithError("the conversion failed");
      DeleteFile(params_.internetMessagePath);  // as when it is sent: each message gets a new file
    }
    state.SetItemsProcessed(state.iterations());
  }

 private:
  // The random number keeps runs apart, so that the destructor's remove_all doesn't take another
  // run's files.
  std::filesystem::path folder_ =
      std::filesystem::temp_directory_path() / ("lark-bench-" + std::to_string(std::random_device()()));
  ConversionParams params_;
};

void BM_SendLargeEnclosure(benchmark::State& state) {
  constexpr size_t kSize = 20 << 20;
  OutboxMessage message;
  message.files = {{"data", kUnknownCode, kUnknownCode, std::string(kSize, '\0'), ""}};
  // A fixed seed gives the same bytes in each run, so timings can be compared.
  std::mt19937 random(1);
  for (char& byte : message.files[0].dataFork) byte = static_cast<char>(random());
  Outbox(message).Send(state, {.fileFormat = static_cast<uint8_t>(state.range(0)),
                               .fileEncoding = static_cast<uint8_t>(state.range(1))});
  // Counts the enclosure's own 20,971,520 bytes per round, not the size of the coded result.
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(kSize));
}
BENCHMARK(BM_SendLargeEnclosure)
    ->ArgNames({"format", "encoding"})
    ->Args({kAppleDoublePair, 4})
    ->Args({kDataForkOnly, 6})
    ->Args({kBinHexFile, 4})
    ->UseRealTime();

void BM_SendSmallMessage(benchmark::State& state) {
  OutboxMessage message;
  message.body = "Dear all,\r\rthe caf\x8E is open again.\r";
  message.styledText = "{\\rtf1 Dear all,\\par\\par the caf\\'e9 is \\b open\\b0  again.}";
  const bool asHtml = state.range(0) != 0;
  Outbox(message).Send(state, {.textFormatFlag = asHtml, .textEncoding = 5, .textCharset = 2});
}
// Real time includes waits for the disk, which CPU time would leave out.
BENCHMARK(BM_SendSmallMessage)->ArgName("html")->Arg(0)->Arg(1)->UseRealTime();

}  // namespace
}  // namespace lark
