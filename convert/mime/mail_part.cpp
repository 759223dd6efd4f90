/*
 * Reads a received message into a tree of parts and hands out its texts and files.
 * ReadContentParams lets PartTreeReader build the tree and then drops files that came twice;
 * DecodeLeaf cuts encoded files out of a body. Afterwards CollectBodyParts offers the texts to a
 * sink, and CollectEnclosures gives what is left to the writer of the stored message. The two are
 * joined by decodedStream: a text that is used up or a file that is enclosed loses its stream, and
 * a part without one is passed over. So the texts have to be collected first.
 */
#include "convert/mime/mail_part.h"

#include <algorithm>
#include <array>
#include <optional>
#include <set>
#include <string>

#include "convert/coders/apple_single.h"
#include "convert/coders/binhex.h"
#include "convert/coders/japanese_text.h"
#include "convert/coders/latin1_text.h"
#include "convert/coders/uuencode.h"
#include "convert/core/byte_filter.h"
#include "convert/core/char_ports.h"
#include "convert/core/crlf_converter.h"
#include "convert/core/errors.h"
#include "convert/mime/part_tree_reader.h"
#include "foundation/md5.h"
#include "platform/clock.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

// The same for all copies of a file. An invitation comes once as a text and once as a file, which may differ
// in their names and line ends.
std::string FileDigest(const CMailPart& file) {
  const bool isInvitation = file.subtype == "calendar" || LowerCase(file.name).ends_with(".ics");
  const std::string_view leftOut = isInvitation ? "\r\n" : "";
  MD5Context context;
  MD5Init(context);
  for (std::string_view block; !(block = file.decodedStream->TakeBlock()).empty();) {
    // For an invitation with the block a, CR, LF, b the first turn hashes a and drops it with the
    // CR, the second hashes nothing and drops the LF, and the third hashes b. The smaller value
    // keeps remove_prefix inside the block when no line end is left.
    for (size_t size; !block.empty(); block.remove_prefix(std::min(size + 1, block.size()))) {
      size = std::min(block.find_first_of(leftOut), block.size());
      MD5Update(context, block.data(), size);
    }
  }
  file.decodedStream->Reset();
  std::array<uint8_t, 16> digest;
  MD5Final(digest, context);
  // With the name in front, two files of the same bytes under different names both stay.
  return (isInvitation ? "" : file.name) + std::string(digest.begin(), digest.end());
}

// A file among the alternatives of the text is often attached too, or stands in several of them.
bool MayHoldCopies(const CMailPart& part) {
  return part.mayBeCopy ||
         std::ranges::any_of(part.children, [](const auto& child) { return MayHoldCopies(*child); });
}

void FindFiles(const CMailPart& part, std::set<std::string>& digests) {
  // Files that aren't marked as possible copies go in first, over the whole tree, so a copy is
  // dropped even if it stands before its original.
  const bool isFile = part.decodedStream && part.role == PartRole::kFile && !part.mayBeCopy;
  if (isFile) digests.insert(FileDigest(part));
  for (const auto& child : part.children) FindFiles(*child, digests);
}

void DropCopies(CMailPart& part, std::set<std::string>& digests) {
  // The insertion fails for a digest that is known already, from an original or from an earlier
  // copy; without an original the first copy stays. FileDigest reads the stream, so a part marked
  // mayBeCopy must have one. The children that stay keep their old index.
  std::erase_if(part.children, [&digests](const auto& child) {
    return child->mayBeCopy && !digests.insert(FileDigest(*child)).second;
  });
  for (const auto& child : part.children) DropCopies(*child, digests);
}

}  // namespace

void CMailPart::ReadContentParams(const MailHeader& header, FileStream& message, CurrentTextPart& textPart,
                                  bool ignoresNativeCopy) {
  PartTreeReader(message, textPart, 0, ignoresNativeCopy).ReadEntity(*this, header);
  std::set<std::string> digests;
  // A digest takes a read through the whole file, which is spared when nothing is marked as a
  // possible copy.
  if (MayHoldCopies(*this)) FindFiles(*this, digests);
  DropCopies(*this, digests);
}

void CMailPart::AddChild(std::unique_ptr<CMailPart> child) {
  child->index = children.size() + 1;
  children.push_back(std::move(child));
}

namespace {

// The length has to be given, as the first byte is zero and would end a C string.
constexpr std::string_view kAppleSingleStart("\x00\x05\x16\x00", 4);

// Looks for encoded files of one kind. A file that was found waits until its turn comes, and what isn't there
// is looked for once, so that a body is read about once for each kind.
class FileSearch {
 public:
  using Find = std::optional<EncodedBlock> (*)(FileStream&);

  explicit FileSearch(Find find) : find_(find) {}

  // The next file from `position` on.
  const std::optional<EncodedBlock>& Next(FileStream& body, int64_t position, int64_t end) {
    if (found_ ? found_->begin < position : !finished_) {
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
  // The leaf has no name yet; DecodeUUEncodedFile settles the role again when it has found one.
  leaf->SettleRole();
  return leaf;
}

}  // namespace

void CMailPart::DecodeLeaf(FileStream& body, uint8_t defaultCharset) {
  int64_t position = body.Tell();
  const int64_t end = position + body.Available();
  FileSearch binHexFiles(FindBinHexStart);
  FileSearch uuencodedFiles(FindUUEncodeBegin);
  while (position < end && children.size() + 2 < kMaxMailParts) {
    const auto& binHex = binHexFiles.Next(body, position, end);
    const auto& uuencoded = uuencodedFiles.Next(body, position, end);
    if (!binHex && !uuencoded) break;
    bool takeUuencoded = uuencoded && (!binHex || uuencoded->begin < binHex->begin);
    const EncodedBlock& file = takeUuencoded ? *uuencoded : *binHex;

    if (file.begin > position) AddTextLeaf(body, position, file.begin, defaultCharset);
    if (takeUuencoded) {
      AddUUEncodedLeaf(body, file.begin, file.end);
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
  // OpenMacFile decodes this when the leaf is enclosed; if that fails, the coded text is enclosed.
  leaf->decodedStream = body.MakeSubStream(start, end - start);
  AddChild(std::move(leaf));
}

void CMailPart::AddUUEncodedLeaf(const FileStream& body, int64_t start, int64_t end) {
  auto leaf = MakeLeaf(*this, "application", "octet-stream", end - start);
  const bool isDecoded = TryDecoding(
      [&] { leaf->decodedStream = leaf->DecodeUUEncodedFile(body.MakeSubStream(start, end - start)); });
  // The first substream went into the decoder that failed, so the coded lines get a fresh one.
  if (!isDecoded) leaf->decodedStream = body.MakeSubStream(start, end - start);
  AddChild(std::move(leaf));
}

std::unique_ptr<ByteStream> CMailPart::DecodeUUEncodedFile(std::unique_ptr<ByteStream> body) {
  auto file = std::make_unique<UUDecoder>(
      std::make_unique<CRLFConverter>(std::move(body), LineEnd::kCr, DotHandling::kRemove));
  name = file->Name().Text();
  char magic[kAppleSingleStart.size()];
  // The view is as long as what was read, so a file of fewer than four bytes doesn't match.
  if (std::string_view(magic, file->Read(magic, sizeof magic)) == kAppleSingleStart) {
    type = "application";
    subtype = "applefile";
  }
  // Whoever reads the leaf needs these first bytes again.
  file->Reset();
  SettleRole();
  return file;
}

namespace {

struct TextKind {
  TextFormat format;
  LineEnd lineEnd;
  std::string_view extension;  // of a text that becomes a file
};

TextKind KindOfText(std::string_view subtype) {
  if (subtype == "html") return {TextFormat::kHtml, LineEnd::kCrLf, ".htm"};
  if (subtype == "enriched") return {TextFormat::kEnriched, LineEnd::kCrLf, ".etf"};
  return {TextFormat::kPlain, LineEnd::kCr, ".txt"};
}

// Reads from the stream, so the caller has to rewind it.
bool IsAllAscii(ByteStream& text) { return DetectJapaneseEncoding(text) == kCharsetUsAscii; }

}  // namespace

void CMailPart::CollectBodyParts(TextToLkStyled& sink, uint8_t& bodyCharset,
                                 std::unique_ptr<ByteStream>& desktopMessage) {
  for (auto& child : children) {
    if (child->children.empty()) {
      child->HandleBodyPart(sink, bodyCharset, desktopMessage, subtype == "appledouble");
    } else {
      child->CollectBodyParts(sink, bodyCharset, desktopMessage);
    }
  }
  // A message of a single part has no parent to offer it, so the root does that itself. A
  // multipart has its text in its children.
  if (type != "multipart") HandleBodyPart(sink, bodyCharset, desktopMessage, false);
}

void CMailPart::HandleBodyPart(TextToLkStyled& sink, uint8_t& bodyCharset,
                               std::unique_ptr<ByteStream>& desktopMessage, bool isAppleDouble) {
  // Once a desktop message was found, the parts after it are left as they are and can still be
  // enclosed.
  if (!decodedStream || desktopMessage) return;
  if (!isAppleDouble && role == PartRole::kText) {
    // The text is offered even when it encloses files, but then its stream stays and the part is
    // enclosed as well. Dropping the stream is what marks a text as used up.
    if (OfferText(sink, bodyCharset) && !enclosesFiles) {
      decodedStream = nullptr;
      return;
    }
    if (name.empty() && !enclosesFiles) {
      // An HTML part that is the second child at depth 1 becomes Text12.htm. The remainders keep
      // both numbers to two digits, so the name has at most 12 characters.
      name = "Text" + std::to_string(depth % 100) + std::to_string(index % 100);
      name += KindOfText(subtype).extension;
    }
    decodedStream->Reset();
  } else if (Is("application", "larkspire") && !decodedStream->AtEnd()) {  // its header may be all that came
    desktopMessage = std::move(decodedStream);
  }
}

// A text with a name is a file, except for the message itself. So is an attached message without one, whose
// source would show in the text.
void CMailPart::SettleRole() {
  // The root has depth 0 and so isn't attached, whatever its name. A text/plain part called a.txt
  // is a text there and a file one level down.
  const bool isText = type.empty() || type == "text" || type == "multipart" || IsMessage();
  const bool isNamed = !name.empty() && name != "Message Body";
  const bool isAttached = depth > 0 && (isNamed || (isAttachment && IsMessage()));
  role = isText && !isAttached ? PartRole::kText : PartRole::kFile;
}

// False when somebody may need the part itself, because its text couldn't be shown as it is meant.
bool CMailPart::OfferText(TextToLkStyled& sink, uint8_t& bodyCharset) {
  TextKind kind = KindOfText(subtype);
  bool isJapanese = IsJapaneseText(charset);
  // The converters read through a borrowed stream, so the part keeps its own and can rewind it
  // when the text isn't taken.
  std::unique_ptr<ByteStream> text = std::make_unique<CRLFConverter>(
      std::make_unique<BorrowedStream>(*decodedStream), isJapanese ? LineEnd::kCr : kind.lineEnd);
  // A foreign charset loses nothing while its bytes are plain ASCII. The check reads the shared
  // stream, which must be back at its start before the text is converted.
  bool lostWords = IsForeignCharset(charset) && !IsAllAscii(*decodedStream);
  decodedStream->Reset();
  text = ReadAsLatin1(std::move(text), charset, &lostWords);
  // The body gets the highest charset code among its texts. A foreign one has no say, and a
  // Japanese text sets its own code outright.
  if (!IsForeignCharset(charset)) bodyCharset = std::max(bodyCharset, charset);
  if (isJapanese) {
    text = std::make_unique<ISO2022JPToMac>(std::move(text), charset);
    bodyCharset = charset = kCharsetIso2022Jp;
  }
  VELLO_File noOutput;
  VelloConvertorStream input(*text, noOutput);
  // The flag is tested after Convert, because ReadAsLatin1 was given its address and a loss may be
  // noted as late as during reading.
  return sink.Convert(input, charset, kind.format) && !lostWords;
}

namespace {

constexpr size_t kExaminedReportBytes = 8192;
constexpr size_t kLongestNameWithExtension = 254;

void TakeMacFileInfo(EnclosureInfo& info, const MacFileStream& file) {
  // A file without a name keeps the one of its part, while codes, flags and dates are replaced in
  // any case.
  if (!file.name.IsEmpty()) info.name = file.name;
  info.fileType = file.fileType;
  info.creator = file.creator;
  info.finderFlags = file.finderFlags;
  info.creationTime = file.creationTime;
  info.modificationTime = file.modificationTime;
}

// Nothing is looked up where either code is known.
void FillMacTypeAndCreator(EnclosureInfo& info, const CMailPart& part, const ContentMapping& mapping) {
  auto isKnown = [&info] { return info.fileType != kUnknownCode || info.creator != kUnknownCode; };
  auto take = [&info](ContentMapping::MacType codes) {
    info.fileType = codes.type;
    info.creator = codes.creator;
  };
  // The map is asked by media type first, and by extension only if both codes are still unknown.
  if (!isKnown()) take(mapping.MacTypeForMimeType(part.type, part.subtype));
  if (isKnown() || info.name.Length() > kLongestNameWithExtension) return;
  std::string_view name = info.name.View();
  size_t dot = name.rfind('.');
  if (dot != std::string_view::npos && dot + 1 < name.size())
    take(mapping.MacTypeForExtension(name.substr(dot + 1)));
}

}  // namespace

void CMailPart::CollectEnclosures(EnclosureWriter& writer, const ContentMapping& mapping) {
  if (children.empty()) return HandleEnclosurePart(writer, mapping);
  // A pair needs exactly two children with the header first; anything else under appledouble is
  // enclosed child by child.
  if (Is("multipart", "appledouble") && children.size() == 2 && children[0]->Is("application", "applefile")) {
    return HandleAppleDoublePair(writer, mapping, *children[0], *children[1]);
  }
  for (auto& child : children) child->CollectEnclosures(writer, mapping);
}

bool CMailPart::IsUsedUp() const {
  return !decodedStream && std::ranges::all_of(children, [](const auto& child) { return child->IsUsedUp(); });
}

bool CMailPart::HoldsFiles() const {
  const bool isReadable =
      role == PartRole::kText && !enclosesFiles && transferEncoding != TransferEncoding::kBase64;
  const bool isFile = decodedStream && !isReadable;
  return isFile || std::ranges::any_of(children, [](const auto& child) { return child->HoldsFiles(); });
}

void CMailPart::HandleEnclosurePart(EnclosureWriter& writer, const ContentMapping& mapping) {
  // A full writer leaves the stream in place, so IsUsedUp still tells that something is left.
  if (!decodedStream || writer.IsFull()) return;
  EnclosureInfo info = MakeEnclosureInfo();
  if (auto file = OpenMacFile()) {
    // MakeEnclosureInfo put the current time here. TakeMacFileInfo overwrites it, and for BinHex
    // it is put back.
    int64_t now = info.creationTime;
    TakeMacFileInfo(info, *file);
    if (subtype != "applefile") info.creationTime = info.modificationTime = now;  // BinHex keeps no dates
    CompleteEnclosureInfo(info, writer, mapping);
    writer.AddMacFileEnclosure(info, *file);
  } else {
    CompleteEnclosureInfo(info, writer, mapping);
    // Comes after the info is complete, as it replaces name and codes, and before the writer, as
    // it rewinds the stream.
    if (subtype == "delivery-status") ExamineDeliveryReport(info, writer);
    writer.AddEnclosure(info, decodedStream.get(), nullptr);
  }
  // The Macintosh file that borrowed this stream is gone with the end of the if.
  decodedStream.reset();
}

// The Macintosh file that the part holds, read through its stream. Null when it holds none, whatever its type
// says.
std::unique_ptr<MacFileStream> CMailPart::OpenMacFile() {
  bool isBinHex = Is("application", "mac-binhex40") || Is("application", "mac-binhex-40");
  if (!decodedStream || !(isBinHex || Is("application", "applefile"))) return nullptr;
  std::unique_ptr<MacFileStream> file;
  const bool isDecoded = TryDecoding([&] {
    auto source = std::make_unique<BorrowedStream>(*decodedStream);
    if (isBinHex) {
      file = MakeBinHexDecoder(std::move(source));
    } else {
      file = std::make_unique<AppleSingleDecoder>(std::move(source));
    }
  });
  // A decoder that failed may have read some of the stream, which is now needed from its start.
  // After a success the returned file goes on reading through decodedStream and must not outlive
  // it.
  if (!isDecoded) decodedStream->Reset();
  return file;
}

// The data fork comes from the data part, everything else from the header part.
void CMailPart::HandleAppleDoublePair(EnclosureWriter& writer, const ContentMapping& mapping,
                                      CMailPart& header, CMailPart& data) {
  if (writer.IsFull()) return;
  auto headerFile = header.OpenMacFile();
  if (!headerFile) {
    header.HandleEnclosurePart(writer, mapping);
    return data.HandleEnclosurePart(writer, mapping);
  }
  EnclosureInfo info = data.MakeEnclosureInfo();
  info.isConverterText = false;
  TakeMacFileInfo(info, *headerFile);
  headerFile->SwitchToResourceFork();
  data.CompleteEnclosureInfo(info, writer, mapping);
  writer.AddEnclosure(info, data.decodedStream.get(), headerFile.get());
  // It reads through the stream of the header part and has to go before it.
  headerFile.reset();
  header.decodedStream.reset();
  data.decodedStream.reset();
}

EnclosureInfo CMailPart::MakeEnclosureInfo() const {
  EnclosureInfo info;
  info.name.AssignBytes(std::string_view(name).substr(0, Str255::kCapacity));
  info.fileType = macType;
  info.creator = macCreator;
  info.creationTime = info.modificationTime = UnixSeconds();
  info.isConverterText = name == "Message_body.txt";
  return info;
}

// Most files without a name are called after their media type and their number in the message.
void CMailPart::CompleteEnclosureInfo(EnclosureInfo& info, const EnclosureWriter& writer,
                                      const ContentMapping& mapping) const {
  if (info.name.IsEmpty() && IsMessage()) info.name = Str255(kMessageFileName);
  if (info.name.IsEmpty() && Is("text", "calendar")) info.name = Str255("invite.ics");
  if (info.name.IsEmpty()) {
    std::string number = std::to_string(writer.EnclosureCount());
    // The type gives way to the number so that both fit: with a number of two digits, up to 253
    // characters of the type stay.
    info.name.AssignBytes(type.substr(0, Str255::kCapacity - number.size()) + number);
  }
  // Comes last, because the extension is looked up in the finished name.
  FillMacTypeAndCreator(info, *this, mapping);
}

// A report that names no success in its first lines tells of a failure.
void CMailPart::ExamineDeliveryReport(EnclosureInfo& info, EnclosureWriter& writer) {
  info.name.AssignBytes("Delivery Status");
  info.fileType = info.creator = FourChars("DELI");

  std::string start(kExaminedReportBytes, '\0');
  // A short report fills less than the 8192 bytes, so the string is cut to what was read. The
  // rewind lets the writer enclose the report from its start.
  start.resize(decodedStream->Read(start.data(), start.size()));
  decodedStream->Reset();
  start = LowerCase(start);
  bool namesSuccess = false;
  for (const char* word : {"delivered", "relayed", "unsent"})
    namesSuccess |= start.find(word) != std::string::npos;
  if (!namesSuccess) writer.MarkFailedDelivery();
}

void CurrentTextPart::Keep(std::unique_ptr<CMailPart> part) {
  // A part that was kept before is given up here. The new one must not be null.
  part_ = std::move(part);
  if (part_->decodedStream) {
    part_->decodedStream = ReadAsLatin1(std::move(part_->decodedStream), part_->charset);
  }
}

std::unique_ptr<ByteStream> CurrentTextPart::TakeCurrentTextPartStream() {
  // Moving the part out empties the member, so a second call returns null until Keep is called
  // again.
  std::unique_ptr<CMailPart> part = std::move(part_);
  if (!part || !part->decodedStream) return nullptr;
  auto text = std::make_unique<CRLFConverter>(std::move(part->decodedStream), LineEnd::kCrLf);
  if (!IsJapaneseText(part->charset)) return text;
  return std::make_unique<ISO2022JPToMac>(std::move(text), part->charset);
}

}  // namespace lark
