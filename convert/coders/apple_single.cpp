/*
 * Reads and writes Macintosh files in AppleSingle and AppleDouble form. The decoder works in its
 * constructor: it sorts the table of entries by offset and goes through the source once, taking
 * name, dates and Finder information as they come. A fork in the last entry takes over the source
 * as its stream, while an earlier one is copied to a work file. The encoder builds the whole
 * header in its constructor, and Refill then passes on the forks block by block.
 */
#include "convert/coders/apple_single.h"

#include <algorithm>
#include <limits>
#include <utility>
#include <vector>

#include "convert/coders/charset_registry.h"
#include "convert/coders/latin1_text.h"
#include "convert/core/errors.h"
#include "convert/core/file_stream.h"
#include "convert/core/memory_stream.h"
#include "foundation/big_endian.h"
#include "platform/text_tables.h"

namespace lark {

struct EntryDescriptor {
  uint32_t entryId;
  uint32_t offset;  // from the first byte of the header
  uint32_t length;
};

namespace {

constexpr uint32_t kAppleSingleMagic = 0x00051600;
constexpr uint32_t kAppleDoubleMagic = 0x00051607;
constexpr uint32_t kAppleSingleVersion = 0x00020000;
constexpr int kAppleSingleFiller = 16;       // zeros between version and entry count
// 4 bytes of magic number, 4 of version, 16 of filler and 2 for the entry count.
constexpr uint32_t kAppleSingleHeader = 26;  // up to the entry table
constexpr uint32_t kEntryDescriptorSize = 12;

enum AppleSingleEntry : uint32_t {
  kDataForkEntry = 1,
  kResourceForkEntry = 2,
  kFileNameEntry = 3,
  kFileDatesEntry = 8,   // creation, modification, backup, access
  kFinderInfoEntry = 9,  // type, creator, flags, location, folder, extended information
};
constexpr uint32_t kFileDatesSize = 16;
constexpr uint32_t kFinderInfoSize = 32;
constexpr int kExtendedFinderInfo = 16;
constexpr uint32_t kDateNeverSet = 0x80000000;

constexpr int kMostEntries = 32;
constexpr uint32_t kLongestEntry = std::numeric_limits<int32_t>::max();

void CheckMagic(ByteStream& source) {
  uint32_t magic = source.ReadUInt32BE();
  if (magic != kAppleSingleMagic && magic != kAppleDoubleMagic) ThrowStreamDamaged();
}

// The table of entries, sorted by where their data lies.
std::vector<EntryDescriptor> ReadHeader(ByteStream& source) {
  CheckMagic(source);
  source.ReadUInt32BE();  // any version will do
  source.Skip(kAppleSingleFiller);
  int count = source.ReadInt16BE();
  // The count is read as signed, so 0x8000 and above come out negative. Checking it here also
  // keeps a damaged count from sizing the vector.
  if (count < 0 || count > kMostEntries) ThrowStreamDamaged();

  std::vector<EntryDescriptor> entries(static_cast<size_t>(count));
  for (EntryDescriptor& entry : entries) {
    entry.entryId = source.ReadUInt32BE();
    entry.offset = source.ReadUInt32BE();
    entry.length = source.ReadUInt32BE();
    if (entry.length > kLongestEntry) ThrowStreamDamaged();
  }
  // The source is read forwards, so entries must come in the order of their data. Entries with
  // equal offsets, such as an empty one and its neighbour, keep their table order.
  std::stable_sort(entries.begin(), entries.end(),
                   [](const EntryDescriptor& a, const EntryDescriptor& b) { return a.offset < b.offset; });
  return entries;
}

// The caller's optional owns the scratch file that the returned stream reads, so it must be kept
// for as long as the stream is read.
std::unique_ptr<ByteStream> CopyToWorkFile(ByteStream& source, uint32_t length,
                                           std::optional<ScratchFile>& workFile) {
  CopyStreamToFile(source, workFile.emplace().GetFile(), length);
  return std::make_unique<FileStream>(workFile->GetFile());
}

}  // namespace

AppleSingleDecoder::AppleSingleDecoder(std::unique_ptr<ByteStream> source) {
  name.Clear();
  // Offsets count from here, so the header needn't be at the very beginning of the source.
  const int64_t start = source->Tell();
  std::vector<EntryDescriptor> entries = ReadHeader(*source);
  std::vector<uint32_t> known;
  for (const EntryDescriptor& entry : entries) {
    // An entry that begins inside the one before it is read from where that ended.
    source->Skip(start + entry.offset - source->Tell());
    // The first entry of a kind, in data order, counts; a repeated one can't replace a fork
    // already taken.
    if (std::find(known.begin(), known.end(), entry.entryId) != known.end()) {
      source->Skip(entry.length);
      continue;
    }
    known.push_back(entry.entryId);
    // The address comparison works because the loop goes by reference. On the last entry ReadEntry
    // may move the source away, so nothing after this call may use it.
    ReadEntry(source, entry, &entry == &entries.back());
  }
  StartFork(false);
}

void AppleSingleDecoder::ReadEntry(std::unique_ptr<ByteStream>& source, const EntryDescriptor& entry,
                                   bool isLast) {
  // The length comes from the table, whatever the source really holds. An empty fork that isn't
  // last gets neither work file nor stream.
  auto takeFork = [&](int64_t& length, std::unique_ptr<ByteStream>& stream,
                      std::optional<ScratchFile>& workFile) {
    length = entry.length;
    if (isLast) {
      stream = std::move(source);
    } else if (length > 0) {
      stream = CopyToWorkFile(*source, entry.length, workFile);
    }
  };
  switch (entry.entryId) {
    case kDataForkEntry:
      return takeFork(dataForkLength, forkStream_, dataWorkFile_);
    case kResourceForkEntry:
      return takeFork(resourceForkLength, resourceStream_, resourceWorkFile_);
    case kFileNameEntry:
      return ReadName(*source, entry.length);
    case kFileDatesEntry:
      return ReadDates(*source, entry.length);
    case kFinderInfoEntry:
      return ReadFinderInfo(*source, entry.length);
    default:
      source->Skip(entry.length);
  }
}

// Leaves the name in the Mac character set. A length beyond the capacity of Str255 throws before
// any of the name is read; a source that ends early gives a shorter name.
void AppleSingleDecoder::ReadName(ByteStream& source, uint32_t length) {
  if (length == 0) return;
  if (length > Str255::kCapacity) ThrowTextTooLong();
  std::string text(length, '\0');
  text.resize(source.Read(text.data(), length));
  if (IsUtf8(text)) {  // as newer systems write it
    uint8_t charset = kCharsetUtf8;
    text = ReadAsLatin1(std::move(text), charset);
    // Each byte is now one letter in the Windows set. A u with the combining U+0308, three bytes
    // in the source, ends as the single byte 0x9F.
    for (char& letter : text) letter = static_cast<char>(kWindowsToMac[static_cast<uint8_t>(letter)]);
  }
  name.AssignBytes(text);
}

// With fewer than 16 bytes both dates stay as they were. The backup and access dates are read but
// not kept.
void AppleSingleDecoder::ReadDates(ByteStream& source, uint32_t length) {
  char bytes[kFileDatesSize];
  if (source.Read(bytes, std::min<size_t>(length, sizeof bytes)) < sizeof bytes) return;
  ByteStreamOnMemory dates({bytes, sizeof bytes});
  const int64_t base = AppleSingleBaseTime();
  creationTime = base + dates.ReadInt32BE();
  modificationTime = base + dates.ReadInt32BE();
}

// Newer systems write a shorter one, often with zeros for type and creator.
void AppleSingleDecoder::ReadFinderInfo(ByteStream& source, uint32_t length) {
  // Zeros stand in for what a short entry lacks: 10 bytes give type, creator and flags, and
  // location and folder become 0.
  char bytes[kFinderInfoSize] = {};
  source.Read(bytes, std::min<size_t>(length, sizeof bytes));
  ByteStreamOnMemory info({bytes, sizeof bytes});
  auto readCode = [&info] {
    const FourCharCode code = info.ReadUInt32BE();
    return code == 0 ? kUnknownCode : code;
  };
  fileType = readCode();
  creator = readCode();
  finderFlags = static_cast<uint16_t>(info.ReadInt16BE());
  locationV = info.ReadInt16BE();
  locationH = info.ReadInt16BE();
  folder = info.ReadInt16BE();
}

namespace {

// Times too far off to be written become the nearest that aren't the mark for "never set".
uint32_t DateNumber(int64_t time) {
  constexpr int64_t kLatest = std::numeric_limits<int32_t>::max();
  // One second before the base gives 0xFFFFFFFF; a time far too early gives 0x80000001, one above
  // kDateNeverSet.
  return static_cast<uint32_t>(std::clamp(time - AppleSingleBaseTime(), -kLatest, kLatest));
}

void WriteFinderInfo(const MacFileStream& file, BigEndianWriter& header) {
  header.Long(file.fileType);
  header.Long(file.creator);
  header.Word(file.finderFlags);
  header.Word(static_cast<uint16_t>(file.locationV));
  header.Word(static_cast<uint16_t>(file.locationH));
  header.Word(static_cast<uint16_t>(file.folder));
  header.FillTo(header.Size() + kExtendedFinderInfo);
}

void WriteFileDates(const MacFileStream& file, BigEndianWriter& header) {
  header.Long(DateNumber(file.creationTime));
  header.Long(DateNumber(file.modificationTime));
  header.Long(kDateNeverSet);
  header.Long(kDateNeverSet);
}

}  // namespace

// MakeHeader reads file_, so the class must go on declaring file_ before header_.
AppleSingleEncoder::AppleSingleEncoder(std::unique_ptr<MacFileStream> file, AppleForm form)
    : file_(std::move(file)), header_(MakeHeader(form)) {
  SetWindow(header_);
  if (form == AppleForm::kDoubleHeader) SwitchToResourceFork();
}

std::string AppleSingleEncoder::MakeHeader(AppleForm form) const {
  const bool isSingle = form == AppleForm::kSingle;
  struct Entry {
    AppleSingleEntry id;
    uint32_t length;
  };
  // The offsets are summed from these lengths alone, so this order must match the order in which
  // the data is written below and the forks follow in Refill.
  std::vector<Entry> entries = {{kFinderInfoEntry, kFinderInfoSize},
                                {kFileDatesEntry, kFileDatesSize},
                                {kFileNameEntry, static_cast<uint32_t>(file_->name.Length())}};
  if (isSingle && file_->dataForkLength != 0) {
    entries.push_back({kDataForkEntry, static_cast<uint32_t>(file_->dataForkLength)});
  }
  if (file_->resourceForkLength != 0) {
    entries.push_back({kResourceForkEntry, static_cast<uint32_t>(file_->resourceForkLength)});
  }

  BigEndianWriter header;
  header.Long(isSingle ? kAppleSingleMagic : kAppleDoubleMagic);
  header.Long(kAppleSingleVersion);
  header.FillTo(header.Size() + kAppleSingleFiller);
  header.Word(static_cast<uint16_t>(entries.size()));
  // With five entries the data starts at 26 + 5 * 12 = 86; after 32 bytes of Finder information
  // the dates lie at 118, and the name at 134.
  auto offset = static_cast<uint32_t>(kAppleSingleHeader + kEntryDescriptorSize * entries.size());
  for (const Entry& entry : entries) {
    header.Long(entry.id);
    header.Long(offset);
    header.Long(entry.length);
    offset += entry.length;
  }
  WriteFinderInfo(*file_, header);
  WriteFileDates(*file_, header);
  header.Text(file_->name.View());
  return header.Record();
}

void AppleSingleEncoder::SwitchToResourceFork() {
  file_->SwitchToResourceFork();
  onResourceFork_ = true;
}

bool AppleSingleEncoder::Refill() {
  std::string_view block = file_->TakeBlock();
  // An empty block means the data fork has ended. The resource fork is tried in the same call,
  // since returning false would end the stream.
  if (block.empty() && !onResourceFork_) {
    SwitchToResourceFork();
    block = file_->TakeBlock();
  }
  SetWindow(block);
  return !block.empty();
}

}  // namespace lark
