#include "convert/coders/apple_single_encoder.h"

#include <algorithm>
#include <limits>
#include <utility>
#include <vector>

#include "convert/coders/apple_single_format.h"
#include "convert/coders/big_endian_text.h"

namespace lark {
namespace {

// Times too far off to be written become the nearest that aren't the mark for "never set".
uint32_t DateNumber(int64_t time) {
  constexpr int64_t kLatest = std::numeric_limits<int32_t>::max();
  return static_cast<uint32_t>(std::clamp(time - AppleSingleBaseTime(), -kLatest, kLatest));
}

std::string FinderInfo(const MacFileStream& file) {
  std::string info;
  AppendLong(info, file.fileType);
  AppendLong(info, file.creator);
  AppendWord(info, file.finderFlags);
  AppendWord(info, static_cast<uint16_t>(file.locationV));
  AppendWord(info, static_cast<uint16_t>(file.locationH));
  AppendWord(info, static_cast<uint16_t>(file.folder));
  return info.append(kExtendedFinderInfo, '\0');
}

std::string FileDates(const MacFileStream& file) {
  std::string dates;
  AppendLong(dates, DateNumber(file.creationTime));
  AppendLong(dates, DateNumber(file.modificationTime));
  AppendLong(dates, kDateNeverSet);
  AppendLong(dates, kDateNeverSet);
  return dates;
}

}  // namespace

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
  std::vector<Entry> entries = {{kFinderInfoEntry, kFinderInfoSize},
                                {kFileDatesEntry, kFileDatesSize},
                                {kFileNameEntry, static_cast<uint32_t>(file_->name.Length())}};
  if (isSingle && file_->dataForkLength != 0) {
    entries.push_back({kDataForkEntry, static_cast<uint32_t>(file_->dataForkLength)});
  }
  if (file_->resourceForkLength != 0) {
    entries.push_back({kResourceForkEntry, static_cast<uint32_t>(file_->resourceForkLength)});
  }

  std::string header;
  AppendLong(header, isSingle ? kAppleSingleMagic : kAppleDoubleMagic);
  AppendLong(header, kAppleSingleVersion);
  header.append(kAppleSingleFiller, '\0');
  AppendWord(header, static_cast<uint16_t>(entries.size()));
  auto offset = static_cast<uint32_t>(kAppleSingleHeader + kEntryDescriptorSize * entries.size());
  for (const Entry& entry : entries) {
    AppendLong(header, entry.id);
    AppendLong(header, offset);
    AppendLong(header, entry.length);
    offset += entry.length;
  }
  return header + FinderInfo(*file_) + FileDates(*file_) + file_->name.Text();
}

void AppleSingleEncoder::SwitchToResourceFork() {
  file_->SwitchToResourceFork();
  onResourceFork_ = true;
}

bool AppleSingleEncoder::Refill() {
  std::string_view block = file_->TakeBlock();
  if (block.empty() && !onResourceFork_) {
    SwitchToResourceFork();
    block = file_->TakeBlock();
  }
  SetWindow(block);
  return !block.empty();
}

}  // namespace lark
