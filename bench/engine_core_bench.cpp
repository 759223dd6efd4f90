/*
 * Measures the filters that message text passes: the line end converter alone in three settings,
 * and a chain with decoding and charset conversion behind it. The text is built once before the
 * loop. The filters are made anew in each iteration, as reading uses them up.
 */
#include <benchmark/benchmark.h>

#include "convert/coders/byte_converter.h"
#include "convert/coders/quoted_printable.h"
#include "convert/core/crlf_converter.h"
#include "convert/core/memory_stream.h"

namespace lark {
namespace {

// Message text as it arrives: lines of different lengths, some of them quoted, beginning with a dot, or
// empty.
std::string MessageText(size_t size) {
  constexpr std::string_view kLines[] = {
      "Dear all,\r\n",
      "\r\n",
      "the figures for the first quarter are in the attached file. Please look at them by=20\r\n",
      "Friday; Caf=E9 Central has kept the large table for us.\r\n",
      "> And what about the second quarter?\r\n",
      "...\r\n",
  };
  std::string text;
  // Adds whole rounds of lines, so the text may be longer than `size` by less than one round. The
  // rate is taken from its real length.
  while (text.size() < size) {
    for (std::string_view line : kLines) text += line;
  }
  return text;
}

void ReadThrough(ByteStream& stream) {
  while (!stream.AtEnd()) benchmark::DoNotOptimize(stream.TakeBlock().data());
}

constexpr size_t kTextSize = 16 << 20;

void BM_LineEnds(benchmark::State& state) {
  std::string text = MessageText(kTextSize);
  // Benchmark arguments are plain numbers, so the two enums travel as their values.
  auto lineEnd = static_cast<LineEnd>(state.range(0));
  auto dots = static_cast<DotHandling>(state.range(1));
  for (auto _ : state) {
    CRLFConverter converter(std::make_unique<ByteStreamOnMemory>(text), lineEnd, dots);
    ReadThrough(converter);
  }
  state.SetBytesProcessed(state.iterations() * std::ssize(text));
}
// Three chosen pairs, not all combinations.
BENCHMARK(BM_LineEnds)->ArgNames({"lineEnd", "dots"})->Args({0, 2})->Args({1, 0})->Args({2, 1});

// The way of a received text part into the engine.
void BM_ChainOfThree(benchmark::State& state) {
  std::string text = MessageText(kTextSize);
  for (auto _ : state) {
    auto lines = std::make_unique<CRLFConverter>(std::make_unique<ByteStreamOnMemory>(text), LineEnd::kCr,
                                                 DotHandling::kRemove);
    // The order matters: the decoder gets lines that already end in CR and have their dots
    // handled, and the charset conversion needs the bytes that the escapes stood for.
    auto decoded = std::make_unique<QPDecoder>(std::move(lines), QuotedPrintable::kBody);
    ByteConverter converter(std::move(decoded), ConversionTableToMac(2), Unmapped::kDrop);
    ReadThrough(converter);
  }
  state.SetBytesProcessed(state.iterations() * std::ssize(text));
}
BENCHMARK(BM_ChainOfThree);

}  // namespace
}  // namespace lark
