/*
 * Hands the parts that still have a decoded stream to an EnclosureWriter as files.
 * CollectEnclosures goes down to the leaves, but takes a matching AppleDouble pair as one file.
 * The details of a file come in a fixed order: first from the part, then from a Macintosh file
 * inside it, and last from the ContentMapping for codes that are still unknown. Streams are
 * dropped after they are written, so a part isn't written twice, and body texts that were already
 * taken are passed over.
 */
#include <algorithm>
#include <string>

#include "convert/coders/apple_single_decoder.h"
#include "convert/coders/binhex_text.h"
#include "convert/mime/borrowed_stream.h"
#include "convert/mime/mail_part.h"
#include "convert/mime/try_decoding.h"
#include "platform/clock.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

constexpr size_t kExaminedReportBytes = 8192;
constexpr size_t kLongestNameWithExtension = 254;

void TakeMacFileInfo(EnclosureInfo& info, const MacFileStream& file) {
  // A file that doesn't carry a name keeps the one of its part.
  if (!file.name.IsEmpty()) info.name = file.name;
  info.fileType = file.fileType;
  info.creator = file.creator;
  info.finderFlags = file.finderFlags;
  info.creationTime = file.creationTime;
  info.modificationTime = file.modificationTime;
}

// A code that is known isn't overruled, not even by half.
void FillMacTypeAndCreator(EnclosureInfo& info, const CMailPart& part, const ContentMapping& mapping) {
  auto isKnown = [&info] { return info.fileType != kUnknownCode || info.creator != kUnknownCode; };
  auto take = [&info](ContentMapping::MacType codes) {
    info.fileType = codes.type;
    info.creator = codes.creator;
  };
  // The media type is asked first; the extension counts only if both codes are still unknown after
  // that.
  if (!isKnown()) take(mapping.MacTypeForMimeType(part.type, part.subtype));
  if (isKnown() || info.name.Length() > kLongestNameWithExtension) return;
  std::string_view name = info.name.View();
  size_t dot = name.rfind('.');
  // "a.tar.gz" is looked up as "gz"; a name that ends with its dot has no extension.
  if (dot != std::string_view::npos && dot + 1 < name.size())
    take(mapping.MacTypeForExtension(name.substr(dot + 1)));
}

}  // namespace

void CMailPart::CollectEnclosures(EnclosureWriter& writer, const ContentMapping& mapping) {
  if (children.empty()) return HandleEnclosurePart(writer, mapping);
  // If the pair isn't complete or doesn't begin with its header, the children are written one by
  // one.
  if (Is("multipart", "appledouble") && children.size() == 2 && children[0]->Is("application", "applefile")) {
    return HandleAppleDoublePair(writer, mapping, *children[0], *children[1]);
  }
  for (auto& child : children) child->CollectEnclosures(writer, mapping);
}

void CMailPart::HandleEnclosurePart(EnclosureWriter& writer, const ContentMapping& mapping) {
  if (!decodedStream) return;
  EnclosureInfo info = MakeEnclosureInfo();
  if (auto file = OpenMacFile()) {
    // MakeEnclosureInfo has put the current time here. It is saved because the next call
    // overwrites it.
    int64_t now = info.creationTime;
    TakeMacFileInfo(info, *file);
    if (subtype != "applefile") info.creationTime = info.modificationTime = now;  // BinHex keeps no dates
    CompleteEnclosureInfo(info, writer, mapping);
    writer.AddMacFileEnclosure(info, *file);
  } else {
    CompleteEnclosureInfo(info, writer, mapping);
    // Comes after the details are completed, so that the name and codes of a report replace what
    // was found before.
    if (subtype == "delivery-status") ExamineDeliveryReport(info, writer);
    writer.AddEnclosure(info, decodedStream.get(), nullptr);
  }
  decodedStream.reset();
}

// The Macintosh file that the part holds, read through its stream. Null when it holds none, whatever its type
// says.
std::unique_ptr<MacFileStream> CMailPart::OpenMacFile() {
  bool isBinHex = Is("application", "mac-binhex40") || Is("application", "mac-binhex-40");
  if (!decodedStream || !(isBinHex || Is("application", "applefile"))) return nullptr;
  std::unique_ptr<MacFileStream> file;
  const bool isDecoded = TryDecoding([&] {
    // The decoder only borrows the stream, so the part still has it if decoding fails.
    auto source = std::make_unique<BorrowedStream>(*decodedStream);
    if (isBinHex) {
      file = MakeBinHexDecoder(std::move(source));
    } else {
      file = std::make_unique<AppleSingleDecoder>(std::move(source));
    }
  });
  // The failed attempt may have read some of the stream. From its start the part can still be
  // written as an ordinary file.
  if (!isDecoded) decodedStream->Reset();
  return file;
}

// The data fork comes from the data part, everything else from the header part.
void CMailPart::HandleAppleDoublePair(EnclosureWriter& writer, const ContentMapping& mapping,
                                      CMailPart& header, CMailPart& data) {
  auto headerFile = header.OpenMacFile();
  // Without a readable header the two halves become separate enclosures.
  if (!headerFile) {
    header.HandleEnclosurePart(writer, mapping);
    return data.HandleEnclosurePart(writer, mapping);
  }
  EnclosureInfo info = data.MakeEnclosureInfo();
  // The data part may be named like a message body, but as half of a pair it is a file.
  info.isMessageBody = false;
  TakeMacFileInfo(info, *headerFile);
  headerFile->SwitchToResourceFork();
  data.CompleteEnclosureInfo(info, writer, mapping);
  writer.AddEnclosure(info, data.decodedStream.get(), headerFile.get());
  // The file reads through the header's stream, so it has to go before that stream does.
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
  info.isMessageBody = name == "Message_body.txt";
  return info;
}

// A file without a name is called after its media type and its number in the message.
void CMailPart::CompleteEnclosureInfo(EnclosureInfo& info, const EnclosureWriter& writer,
                                      const ContentMapping& mapping) const {
  if (info.name.IsEmpty()) {
    std::string number = std::to_string(writer.EnclosureCount());
    // With three enclosures written so far, a nameless image becomes "image3". The type is cut, if
    // need be, so that the number always fits.
    info.name.AssignBytes(type.substr(0, Str255::kCapacity - number.size()) + number);
  }
  FillMacTypeAndCreator(info, *this, mapping);
}

// A report that names no success in its first lines tells of a failure.
void CMailPart::ExamineDeliveryReport(EnclosureInfo& info, EnclosureWriter& writer) {
  info.name.AssignBytes("Delivery Status");
  info.fileType = info.creator = FourChars("DELI");

  std::string start(kExaminedReportBytes, '\0');
  start.resize(decodedStream->Read(start.data(), start.size()));
  // The writer still needs the whole report, so the stream goes back to its start.
  decodedStream->Reset();
  CharLowerBuff(start.data(), start.size());
  bool namesSuccess = false;
  for (const char* word : {"delivered", "relayed", "unsent"})
    namesSuccess |= start.find(word) != std::string::npos;
  // A word that first appears after the 8192 bytes doesn't count, and an empty report is marked as
  // a failure too.
  if (!namesSuccess) writer.MarkFailedDelivery();
}

}  // namespace lark
