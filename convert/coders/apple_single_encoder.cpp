/*
 * Turns a Macintosh file into a stream in AppleSingle form, or into the header part of an
 * AppleDouble pair. The constructor builds the header, with its table, Finder information, dates
 * and name, and offers it as the first window. Refill then hands on the blocks of the file's forks
 * without copying them together first, so the lengths the file states must agree with the bytes it
 * gives.
 */
#include "convert/coders/apple_single_encoder.h"

#include <algorithm>
#include <limits>
#include <utility>
#include <vector>

#include "convert/coders/apple_single_format.h"
#include "foundation/big_endian.h"

namespace lark {
namespace {

// Times too far off to be written become the nearest that aren't the mark for "never set".
uint32_t DateNumber(int64_t time) {
  constexpr int64_t kLatest = std::numeric_limits<int32_t>::max();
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
  // Stands for the backup and access dates, which the entry has room for but are not filled from
  // the file.
  header.Long(kDateNeverSet);
  header.Long(kDateNeverSet);
}

}  // namespace

AppleSingleEncoder::AppleSingleEncoder(std::unique_ptr<MacFileStream> file, AppleForm form)
    : file_(std::move(file)), header_(MakeHeader(form)) {
  SetWindow(header_);
  // The data fork is passed over unread. Setting onResourceFork_ here also keeps Refill from
  // switching again.
  if (form == AppleForm::kDoubleHeader) SwitchToResourceFork();
}

std::string AppleSingleEncoder::MakeHeader(AppleForm form) const {
  const bool isSingle = form == AppleForm::kSingle;
  struct Entry {
    AppleSingleEntry id;
    uint32_t length;
  };
  std::vector<Entry> entries = {{kFinderInfoEntry, kFinderInfoSize},
                                {kFileDatesEntry, kFileDatesSize},
                                {kFileNameEntry, static_cast<uint32_t>(file_->name.Length())}};
  // An empty fork gets no entry, and an AppleDouble header has none for the data fork even when it
  // holds bytes.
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
  // The data begins right after the table: with four entries at 26 + 4 * 12 = 74, with five at 86.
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
  // The flag allows one switch, so an empty block from the resource fork ends the stream.
  if (block.empty() && !onResourceFork_) {
    SwitchToResourceFork();
    block = file_->TakeBlock();
  }
  SetWindow(block);
  return !block.empty();
}

}  // namespace lark
