#include "convert/desktopmsg/write_lk_remote.h"

#include "convert/core/conversion_params.h"
#include "convert/core/errors.h"
#include "convert/core/file_names.h"
#include "convert/core/file_stream.h"
#include "convert/desktopmsg/stored_recipient.h"

namespace lark {
namespace {

constexpr FourCharCode kHeaderCode = FourChars("LKP3");

std::string StoredNameOfAuthor(const MessageEnvelope& envelope) {
  std::string records;
  for (const AddressList* list : {&envelope.from, &envelope.sender, &envelope.replyTo}) {
    if (records.empty() && !list->empty()) list->StoreAll(records, 0);
  }
  return ExtractStoredRecipient(records).name.Text();
}

// A plain name, whatever the sender wrote: it must lead to no other folder.
Str255 StoredFileName(const Str255& name, size_t maximum) {
  std::string plain;
  bool isTrail = false;  // the second half of a Japanese letter may look like a backslash
  for (const uint8_t c : name.View()) {
    if (c >= ' ' && c != '/' && (c != '\\' || isTrail)) plain.push_back(static_cast<char>(c));
    isTrail = !isTrail && IsShiftJisLead(c);
  }
  Str255 stored(plain);
  StripColons(stored);
  return ShortenFileName(stored, maximum);
}

}  // namespace

void WriteLKRemote::BuildHeaderRecord(const MessageEnvelope& envelope, bool hasStyledText) {
  header_ = DirectoryRecord();
  ResetHeaderFields();
  header_.SetState(DirectoryRecord::kNotFiled);
  header_.Set(DirectoryRecord::kReceiptRequested, envelope.receiptRequested);
  header_.Set(DirectoryRecord::kHasStyledText, hasStyledText);
  header_.Set(DirectoryRecord::kPartial, GetLargeMessageFlag());
  header_.SetPriority(envelope.isReport ? 0 : static_cast<uint16_t>(envelope.priority));
  header_.SetCorrespondent(StoredNameOfAuthor(envelope));
  header_.SetStamp(envelope.date.ToSeconds());
  SetHeaderSubject(envelope.subject.View());
}

void WriteLKRemote::ResetHeaderFields() {
  header_.ClearClientFields();
  header_.SetFileName({});
  header_.SetUid(GetUniqueId());
}

void WriteLKRemote::SetHeaderSubject(std::string_view subject) {
  header_.SetSubject(subject);
  if (subject.size() <= DirectoryRecord::kMaxSubject) return;
  header_.SetSubjectContinuation(subject.substr(DirectoryRecord::kMaxSubject));
}

void WriteLKRemote::AddEnclosure(const EnclosureInfo& info, ByteStream* dataFork, ByteStream* resourceFork) {
  AppendEnclosure(info, dataFork, [resourceFork] { return resourceFork; });
}

void WriteLKRemote::AddMacFileEnclosure(const EnclosureInfo& info, MacFileStream& file) {
  AppendEnclosure(info, &file, [&file] {
    file.SwitchToResourceFork();
    return &file;
  });
}

void WriteLKRemote::AppendEnclosure(const EnclosureInfo& info, ByteStream* dataFork,
                                    const std::function<ByteStream*()>& openResourceFork) {
  if (EnclosureCount() == kMaxEnclosures) throw mac_error(kMacFailure);
  const int64_t start = file_.Seek(SeekFrom::kEnd, 0);
  try {
    WriteEnclosure(info, start, dataFork, openResourceFork);
  } catch (...) {
    file_.SetSize(start);
    throw;
  }
  directory_.push_back({.recordPosition = static_cast<uint32_t>(start),
                        .name = StoredFileName(info.name, EnclosureDirectoryEntry::kMaxName),
                        .fileType = info.fileType});
  if (info.isMessageBody) ++converterTexts_;
}

void WriteLKRemote::WriteEnclosure(const EnclosureInfo& info, int64_t start, ByteStream* dataFork,
                                   const std::function<ByteStream*()>& openResourceFork) {
  // What the desktop client keeps of the flags; the others belong to the sender's disk.
  constexpr uint16_t kKeptFinderFlags = 0x3D8E;
  EnclosureRecord record{
      .name = StoredFileName(info.name, EnclosureRecord::kMaxName),
      .fileType = info.fileType,
      .creator = info.creator,
      .finderFlags = static_cast<uint16_t>(info.finderFlags & kKeptFinderFlags),
      .creationDate = StoredDateFromUnix(info.creationTime),
      .modificationDate = StoredDateFromUnix(info.modificationTime),
  };
  file_.Write(record.ToBytes());
  record.dataForkLength = CopyFork(dataFork);
  record.resourceForkLength = CopyFork(openResourceFork());

  // Once more, now that the lengths are known.
  file_.Seek(SeekFrom::kStart, start);
  file_.Write(record.ToBytes());
}

uint32_t WriteLKRemote::CopyFork(ByteStream* fork) {
  if (!fork) return 0;
  const int64_t start = file_.Tell();
  CopyStreamToFile(*fork, file_);
  // Readers count in signed 32-bit numbers.
  if (file_.Tell() > INT32_MAX) throw mac_error(kMacDiskFull);
  return static_cast<uint32_t>(file_.Tell() - start);
}

const DirectoryRecord& WriteLKRemote::FinishHeaderRecord() {
  header_.SetEnclosureCount(static_cast<uint16_t>(directory_.size()));
  header_.SetConverterTextCount(static_cast<uint8_t>(converterTexts_));
  header_.SetHeaderCode(kHeaderCode);
  return header_;
}

void WriteLKRemote::Finish() {
  if (directory_.empty()) return;
  file_.Seek(SeekFrom::kStart, 0);
  file_.Write(FinishHeaderRecord().Bytes());
  file_.Seek(SeekFrom::kEnd, 0);
  for (const EnclosureDirectoryEntry& entry : directory_) file_.Write(entry.ToBytes());
}

}  // namespace lark
