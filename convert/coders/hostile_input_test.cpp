/*
 * Throws damaged data at the decoders and text searches to see that they end in bytes or in a
 * known error. Valid samples are made with the engine's own encoders, harmed at random, and each
 * result goes to every decoder, including those for other formats. Input arrives in blocks of
 * random size, so that breaks fall in awkward places. At the end no work file may be left behind.
 */
#include <functional>

#include "convert/coders/apple_single.h"
#include "convert/coders/base64.h"
#include "convert/coders/binhex.h"
#include "convert/coders/encoded_words.h"
#include "convert/coders/japanese_text.h"
#include "convert/coders/line_break_stream.h"
#include "convert/coders/quoted_printable.h"
#include "convert/coders/tool_test_support.h"
#include "convert/coders/uuencode.h"
#include "convert/core/errors.h"
#include "convert/core/file_stream.h"
#include "convert/core/filter_test_support.h"
#include "convert/core/vello_file.h"

namespace lark {
namespace {

using Decoder = std::function<void(std::unique_ptr<ByteStream>)>;

// The lambda holds copies of the arguments, so one decoder can run again and again. Its filter is
// a temporary and is gone before the call returns, also when reading throws.
template <typename Filter, typename... Arguments>
Decoder ReadAll(Arguments... arguments) {
  return [=](std::unique_ptr<ByteStream> source) { Filter(std::move(source), arguments...).ReadToEnd(); };
}

void ReadBothForks(MacFileStream& file) {
  file.ReadToEnd();
  file.SwitchToResourceFork();
  file.ReadToEnd();
}

// Does up to three kinds of harm: cutting off the end, changing a byte, repeating up to 40 bytes
// elsewhere or erasing up to 39. About a quarter of the texts stay whole. The loop stops at an
// empty text, since the remainder by its size would divide by zero.
std::string Damaged(std::string text, std::mt19937& random) {
  for (int i = random() % 4; i > 0 && !text.empty(); --i) {
    size_t at = random() % text.size();
    switch (random() % 4) {
      case 0:
        text.resize(at);
        break;
      case 1:
        text[at] = static_cast<char>(random());
        break;
      case 2:
        text.insert(at, text.substr(random() % text.size(), 40));
        break;
      case 3:
        text.erase(at, random() % 40);
        break;
    }
  }
  return text;
}

// Whatever comes in: a decoder gives some bytes or one of the engine's own errors, and the sanitizers of the
// test build find nothing.
TEST(Decoders, SurviveDamagedInput) {
  TestConversion conversion;
  // The fixed seed repeats the same damage in each run, so a failure can be reproduced.
  std::mt19937 random(7);
  const std::string data = RandomBytes(random, 300), resource(200, '\x90');
  const std::string seeds[] = {
      AppleSingleEncoder(MakeMacFile(data, resource), AppleForm::kSingle).ReadToEnd(),
      "Text\r\n" + BinHexEncoder(MakeMacFile(data, resource)).ReadToEnd(),
      UUEncoder(std::make_unique<ByteStreamOnMemory>(data), Str255("a")).ReadToEnd(),
      QPEncoder(std::make_unique<ByteStreamOnMemory>(data)).ReadToEnd(),
      MacToISO2022JP(std::make_unique<ByteStreamOnMemory>(data)).ReadToEnd(),
      "(=?iso-8859-1?Q?=E9?=\r =?iso-2022-jp?B?GyRCJCIbKEI=?= (x) \\) =?us-ascii?Q?a?=)",
      data,
  };
  const Decoder decoders[] = {
      [](auto source) {
        AppleSingleDecoder file(std::move(source));
        ReadBothForks(file);
      },
      [](auto source) { ReadBothForks(*MakeBinHexDecoder(std::move(source))); },
      ReadAll<UUDecoder>(),
      ReadAll<QPDecoder>(QuotedPrintable::kWord),
      ReadAll<Base64Decoder>(),
      ReadAll<ByteRunDecoder>(),
      ReadAll<LineBreakStream>(int16_t{10}),
      ReadAll<MacToISO2022JP>(),
      ReadAll<ISO2022JPToMac>(kCharsetJisEscapes),
      ReadAll<ISO2022JPToMac>(kCharsetEucJp),
      [](auto source) { DetectJapaneseEncoding(*source, "EJS"); },
      [](auto source) {
        ScratchFile file;
        CopyStreamToFile(*source, file.GetFile());
        FileStream text(file.GetFile());
        while (FindUUEncodeBegin(text)) continue;
        // The first search has moved the position, so the second must start again from the
        // beginning.
        text.Reset();
        while (FindBinHexStart(text)) continue;
      },
      [](auto source) { DecodeEncodedWords(source->ReadToEnd()).Text().ToMacString(); },
      [](auto source) { DecodeCommentText(source->ReadToEnd()); },
  };
  // 100 rounds of 7 seeds and 14 decoders make 9800 calls.
  for (int round = 0; round < 100; ++round) {
    for (const std::string& seed : seeds) {
      std::string input = Damaged(seed, random);
      for (const Decoder& decode : decoders) {
        // Any other exception escapes and fails the test.
        try {
          decode(std::make_unique<BlockSource>(input, 1 + random() % 100));
        } catch (const mac_error&) {
        } catch (const vello_stream_no_data&) {
        }
      }
    }
  }
  // Counted after all rounds, so a file that a decoder leaves behind when it throws shows up here.
  EXPECT_EQ(conversion.CountWorkFiles(), 0u);
}

}  // namespace
}  // namespace lark
