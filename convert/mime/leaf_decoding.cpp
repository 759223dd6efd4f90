/*
 * Cuts a body that may hold BinHex and uuencoded files among its text into leaves, which become
 * children of the part in the order of the body. DecodeLeaf runs one FileSearch per coding over
 * the same stream, takes the file that begins first and makes a text leaf of what lies before it.
 * The leaves read through substreams of their own. Uuencoded data is decoded while its leaf is
 * read, but BinHex stays coded.
 */
#include <algorithm>
#include <optional>

#include "convert/coders/binhex_text.h"
#include "convert/coders/japanese_text.h"
#include "convert/coders/uuencode.h"
#include "convert/core/crlf_converter.h"
#include "convert/mime/current_text_part.h"
#include "convert/mime/mail_part.h"
#include "convert/mime/try_decoding.h"

namespace lark {
namespace {

constexpr std::string_view kAppleSingleMagic("\x00\x05\x16\x00", 4);

// Looks for encoded files of one kind. A file that was found waits until its turn comes, and what isn't there
// is looked for once, so that a body is read about once for each kind.
class FileSearch {
 public:
  using Find = std::optional<EncodedBlock> (*)(FileStream&);

  explicit FileSearch(Find find) : find_(find) {}

  // The next file from `position` on.
  const std::optional<EncodedBlock>& Next(FileStream& body, int64_t position, int64_t end) {
    // A waiting file is good as long as it doesn't begin before the position. With BinHex at 100
    // and a uuencoded file from 20 to 60, the calls for position 60 look for uuencoded data again
    // but return the BinHex file without a search. Had the other file reached to 120, the BinHex
    // start at 100 would lie inside it, and a new one would be looked for.
    if (found_ ? found_->begin < position : !finished_) {
      // Both searches move the same stream, so the range is set anew and the place behind the file
      // is noted at once.
      body.SetRange(position, end - position);
      found_ = find_(body);
      behind_ = body.Tell();
      finished_ = !found_;
    }
    return found_;
  }
  // Where the text goes on behind that file.
  int64_t Behind() const { return behind_; }

 private:
  const Find find_;
  std::optional<EncodedBlock> found_;
  int64_t behind_ = 0;
  bool finished_ = false;
};

std::unique_ptr<CMailPart> MakeLeaf(const CMailPart& parent, std::string_view type, std::string_view subtype,
                                    int64_t bodyLength) {
  auto leaf = std::make_unique<CMailPart>(parent.depth + 1);
  leaf->type = type;
  leaf->subtype = subtype;
  leaf->bodyLength = bodyLength;
  return leaf;
}

}  // namespace

void CMailPart::DecodeLeaf(FileStream& body, uint8_t defaultCharset) {
  int64_t position = body.Tell();
  const int64_t end = position + body.Available();
  FileSearch binHexFiles(FindBinHexStart);
  FileSearch uuencodedFiles(FindUUEncodeBegin);
  // A round adds at most two leaves, and the text after the loop one more. With at most
  // kMaxMailParts - 3 children before a round there are at most kMaxMailParts in the end; what the
  // loop doesn't reach stays text.
  while (position < end && children.size() + 2 < kMaxMailParts) {
    const auto& binHex = binHexFiles.Next(body, position, end);
    const auto& uuencoded = uuencodedFiles.Next(body, position, end);
    if (!binHex && !uuencoded) break;
    bool takeUuencoded = uuencoded && (!binHex || uuencoded->begin < binHex->begin);
    const EncodedBlock& file = takeUuencoded ? *uuencoded : *binHex;

    if (file.begin > position) AddTextLeaf(body, position, file.begin, defaultCharset);
    if (takeUuencoded) {
      AddUUEncodedLeaf(body, file.begin, file.end);
      // The position has to move beyond the begin of the file, or the next round would take the
      // same one again.
      position = uuencodedFiles.Behind();
    } else {
      AddBinHexLeaf(body, file.begin, file.end);
      position = binHexFiles.Behind();
    }
  }
  if (position < end) AddTextLeaf(body, position, end, defaultCharset);
}

void CMailPart::AddTextLeaf(const FileStream& body, int64_t start, int64_t end, uint8_t defaultCharset) {
  uint8_t detected = DetectJapaneseEncoding(*body.MakeSubStream(start, end - start));
  // This is the charset of the part, not of the leaf, so the last text decides it. Bytes that are
  // neither Japanese nor plain ASCII get the default.
  charset = IsJapaneseText(detected) || detected == kCharsetUsAscii ? detected : defaultCharset;
  auto leaf = MakeLeaf(*this, "text", "plain", end - start);
  // Text that nobody declared may as well be UTF-8, which is read as Latin-1 where it isn't.
  leaf->charset = charset == kCharsetLatin1 ? kCharsetUtf8 : charset;
  leaf->decodedStream = std::make_unique<CRLFConverter>(body.MakeSubStream(start, end - start), LineEnd::kCr,
                                                        DotHandling::kRemove);
  AddChild(std::move(leaf));
}

void CMailPart::AddBinHexLeaf(const FileStream& body, int64_t start, int64_t end) {
  auto leaf = MakeLeaf(*this, "application", "mac-binhex40", end - start);
  leaf->decodedStream = body.MakeSubStream(start, end - start);
  AddChild(std::move(leaf));
}

void CMailPart::AddUUEncodedLeaf(const FileStream& body, int64_t start, int64_t end) {
  auto leaf = MakeLeaf(*this, "application", "octet-stream", end - start);
  const bool isDecoded = TryDecoding(
      [&] { leaf->decodedStream = leaf->DecodeUUEncodedFile(body.MakeSubStream(start, end - start)); });
  if (!isDecoded) leaf->decodedStream = body.MakeSubStream(start, end - start);
  AddChild(std::move(leaf));
}

std::unique_ptr<ByteStream> CMailPart::DecodeUUEncodedFile(std::unique_ptr<ByteStream> body) {
  auto file = std::make_unique<UUDecoder>(
      std::make_unique<CRLFConverter>(std::move(body), LineEnd::kCr, DotHandling::kRemove));
  name = file->Name().Text();
  char magic[kAppleSingleMagic.size()];
  if (std::string_view(magic, file->Read(magic, sizeof magic)) == kAppleSingleMagic) {
    type = "application";
    subtype = "applefile";
  }
  file->Reset();
  return file;
}

}  // namespace lark
