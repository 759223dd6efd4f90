/*
 * Measures how fast the coders pass bytes, alone and in a chain. A Chain is a recipe that puts
 * filters around a source; Run builds one for each iteration and pulls blocks until an empty one
 * marks the end. Input, including the coded input of the decoders, is prepared as an argument of
 * Run and so stays outside the timed loop.
 */
#include <benchmark/benchmark.h>

#include <functional>
#include <memory>
#include <random>
#include <string>

#include "convert/coders/base64.h"
#include "convert/coders/byte_converter.h"
#include "convert/coders/charset_registry.h"
#include "convert/coders/line_break_stream.h"
#include "convert/coders/quoted_printable.h"
#include "convert/coders/uuencode.h"
#include "convert/core/memory_stream.h"

namespace lark {
namespace {

using Chain = std::function<std::unique_ptr<ByteStream>(std::unique_ptr<ByteStream>)>;

constexpr size_t kSize = 8 << 20;

std::string Data() {
  // A fixed seed gives the same bytes in every run, so that results can be compared.
  std::mt19937 random(1);
  std::string bytes(kSize, '\0');
  for (char& byte : bytes) byte = static_cast<char>(random());
  return bytes;
}

// Paragraphs of words, one letter in twenty with an accent, in the Macintosh set.
std::string Text() {
  // Twenty characters, the last an é in the Macintosh set. One place in 400 becomes a paragraph
  // end instead, so paragraphs are far longer than a line of 76.
  constexpr std::string_view kLetters = "etaoinshrdlu etaoi \x8E";
  std::mt19937 random(2);
  std::string text(kSize, '\0');
  for (char& letter : text) letter = random() % 400 == 0 ? '\r' : kLetters[random() % kLetters.size()];
  return text;
}

// Counts the bytes that go in.
void Run(benchmark::State& state, const std::string& input, const Chain& makeChain) {
  for (auto _ : state) {
    // A stream that was read to its end is used up, so each iteration needs a new chain; building
    // it is part of the measured time.
    auto chain = makeChain(std::make_unique<ByteStreamOnMemory>(input));
    for (std::string_view block; !(block = chain->TakeBlock()).empty();) benchmark::DoNotOptimize(block);
  }
  // For a decoder this is the coded size: Base64 input is more than 4/3 of kSize, so its rate
  // isn't that of the bytes that come out.
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(input.size()));
}

// The arguments are captured by value and passed as copies, because the recipe is used once per
// iteration and outlives this call.
template <typename Filter, typename... Arguments>
Chain Through(Arguments... arguments) {
  return [=](std::unique_ptr<ByteStream> source) {
    return std::make_unique<Filter>(std::move(source), arguments...);
  };
}

std::string Coded(const std::string& input, const Chain& makeChain) {
  return makeChain(std::make_unique<ByteStreamOnMemory>(input))->ReadToEnd();
}

void Base64Encode(benchmark::State& state) { Run(state, Data(), Through<Base64Encoder>()); }
void Base64Decode(benchmark::State& state) {
  Run(state, Coded(Data(), Through<Base64Encoder>()), Through<Base64Decoder>());
}

void UUEncode(benchmark::State& state) { Run(state, Data(), Through<UUEncoder>(Str255("a"))); }
void UUDecode(benchmark::State& state) {
  Run(state, Coded(Data(), Through<UUEncoder>(Str255("a"))), Through<UUDecoder>());
}

void QuotedPrintableEncode(benchmark::State& state) { Run(state, Text(), Through<QPEncoder>()); }
void QuotedPrintableDecode(benchmark::State& state) {
  Run(state, Coded(Text(), Through<QPEncoder>()), Through<QPDecoder>(QuotedPrintable::kBody));
}
// Nothing but escapes and soft line ends.
void QuotedPrintableDecodeBinary(benchmark::State& state) {
  // Each byte E9 becomes the three characters =E9, so the decoder reads more than three times
  // kSize.
  Run(state, Coded(std::string(kSize, '\xE9'), Through<QPEncoder>()),
      Through<QPDecoder>(QuotedPrintable::kBody));
}

void BreakLines(benchmark::State& state) { Run(state, Text(), Through<LineBreakStream>(int16_t{76})); }

// A text part on its way out.
void ChainOfThree(benchmark::State& state) {
  // The innermost filter works first: the text is changed to Latin-1, then broken into lines, and
  // encoded last, so that the escapes stand for Latin-1 bytes.
  Run(state, Text(), [](std::unique_ptr<ByteStream> source) {
    auto latin = std::make_unique<ByteConverter>(std::move(source), ConversionTableFromMac(kCharsetLatin1),
                                                 Unmapped::kDrop);
    return std::make_unique<QPEncoder>(std::make_unique<LineBreakStream>(std::move(latin), 76));
  });
}

BENCHMARK(Base64Encode);
BENCHMARK(Base64Decode);
BENCHMARK(UUEncode);
BENCHMARK(UUDecode);
BENCHMARK(QuotedPrintableEncode);
BENCHMARK(QuotedPrintableDecode);
BENCHMARK(QuotedPrintableDecodeBinary);
BENCHMARK(BreakLines);
BENCHMARK(ChainOfThree);

}  // namespace
}  // namespace lark
