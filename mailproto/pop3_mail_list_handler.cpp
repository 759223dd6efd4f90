#include "mailproto/pop3_mail_list_handler.h"

#include <unordered_set>
#include <utility>

#include "foundation/disk_helpers.h"
#include "foundation/program_messages.h"
#include "mailproto/identifier_files.h"
#include "mailproto/lk_internet_link.h"

namespace lark {
namespace {

constexpr std::string_view kIdentifierFile = "UIDLIST.DAT";
constexpr std::string_view kPreviousFile = "UIDPREV.DAT";
constexpr std::string_view kTemporaryFile = "TEMPLIST.DAT";

// An identifier as the inbox index keeps it, and the requests that come from there.
std::string StoredId(const ZNString& id) { return id.substr(0, kLongestStoredUid); }

// "17 2048": a message number and a size. Servers may say more behind them.
bool ParseSizeLine(std::string_view line, Pop3MailListEntry& entry) {
  const std::optional<int32_t> number = TakeListingNumber(line);
  const std::optional<int32_t> size = TakeListingNumber(line);
  if (!number || !size) return false;
  entry.number = *number;
  entry.size = *size;
  return true;
}

}  // namespace

Pop3MailListHandler::Pop3MailListHandler(LkInternetLink& link, const LkBackgndData& account,
                                         IncomingMail& inbox, BackgndStatusHandler& status)
    : link_(link),
      account_(account),
      inbox_(inbox),
      status_(status),
      serverIds_(WorkPath(kIdentifierFile)),
      listFile_(WorkPath("POPLIST.DAT")),
      requested_(WorkPath("DOWNLOAD.DAT")),
      toDelete_(WorkPath("TODELETE.DAT")) {}

void Pop3MailListHandler::Send(LkInternetLink&) {
  isServingRequests_ = folderFile_ || requested_.HasData();
  if (!account_.TracksIdentifiers() && !toDelete_.HasData()) return RequestSizes();
  RequestIdentifiers();
  if (!folderFile_) status_.PostStatus(kStatusListing, 0, 0);
}

void Pop3MailListHandler::Submit(std::unique_ptr<Pop3SendCommand> command, Phase phase) {
  phase_ = phase;
  const std::unique_ptr<Pop3SendCommand> previous = std::exchange(subCommand_, std::move(command));
  link_.Submit(*subCommand_);
}

void Pop3MailListHandler::RequestIdentifiers() {
  UseIdentifierFile(identifierOnly_ ? kTemporaryFile : kIdentifierFile);
  FileEntry entry;
  const bool keepsPrevious = !identifierOnly_ && account_.TracksIdentifiers();
  if (keepsPrevious && FindFileInfo(WorkPath(kIdentifierFile), entry) && entry.size > 0) {
    ReplaceFile(WorkPath(kIdentifierFile), WorkPath(kPreviousFile));
  }
  Submit(std::make_unique<Pop3MessageIdListRequest>(serverIds_.File()), Phase::kIdentifiers);
}

void Pop3MailListHandler::RequestSizes() {
  Submit(std::make_unique<Pop3MailListRequest>(listFile_), Phase::kSizes);
}

bool Pop3MailListHandler::Succeeded() {
  if (subCommand_->ResultCode() == Pop3Result::kNone) return true;
  SetResult(subCommand_->ResultCode());
  return false;
}

bool Pop3MailListHandler::AdvancePhase() {
  if (phase_ == Phase::kIdentifiers) {
    RequestSizes();
    return true;
  }
  ProcessListings();
  return ResultCode() != Pop3Result::kNone;  // what failed here is told at once
}

void Pop3MailListHandler::ProcessListings() {
  if (account_.TracksIdentifiers()) {
    downloadList_ = FindNewMessages();
  } else {
    ReadSizes(downloadList_);
  }
}

bool Pop3MailListHandler::ReadSizes(std::vector<Pop3MailListEntry>& entries) {
  entries.clear();
  if (!listFile_.Open(kOpenRead)) return false;
  std::string line;
  ListingLine kind;
  while ((kind = ReadListingLine(listFile_, line)) == ListingLine::kEntry) {
    Pop3MailListEntry entry;
    if (ParseSizeLine(line, entry)) entries.push_back(std::move(entry));
  }
  listFile_.Close();
  return kind == ListingLine::kLast;
}

// Without a whole list of what is there and what is known nothing counts as new: it would come twice.
std::vector<Pop3MailListEntry> Pop3MailListHandler::FindNewMessages() {
  std::vector<Pop3MailListEntry> sizes;
  const FileSpec index = folderFile_.value_or(FileSpec(account_.inboxFolder + account_.inboxIndex));
  const std::optional<std::vector<ZNString>> inboxIds = inbox_.CollectMessageUids(index);
  if (!inboxIds) SetResult(Pop3Result::kFileFailed);
  if (!ReadSizes(sizes) || !inboxIds || !serverIds_.Load()) return {};

  const std::unordered_set<std::string> known(inboxIds->begin(), inboxIds->end());
  std::unordered_map<int32_t, int32_t> sizeOf;
  for (const Pop3MailListEntry& entry : sizes) sizeOf.emplace(entry.number, entry.size);
  std::vector<Pop3MailListEntry> found;
  for (const LkPopUniqueMsgID& message : serverIds_.Entries()) {
    const auto size = sizeOf.find(message.number);
    const bool isKnown = known.contains(StoredId(message.id));
    if (isKnown || size == sizeOf.end()) continue;
    found.push_back({message.number, size->second, false, message.id});
  }
  return found;
}

void Pop3MailListHandler::UseIdentifierFile(std::string_view name) {
  serverIds_.File().SetPath(name);
  numbers_.reset();
}

std::optional<int32_t> Pop3MailListHandler::FindMessageNumber(const ZNString& id) {
  const bool hasIdentifiers =
      folderFile_ || identifierOnly_ || account_.TracksIdentifiers() || toDelete_.HasData();
  if (!hasIdentifiers) return std::nullopt;
  if (!numbers_) {
    numbers_.emplace();
    if (serverIds_.Load()) {
      for (const LkPopUniqueMsgID& message : serverIds_.Entries()) {
        numbers_->emplace(StoredId(message.id), message.number);
      }
    }
  }
  const auto found = numbers_->find(StoredId(id));
  return found == numbers_->end() ? std::nullopt : std::optional(found->second);
}

const Pop3MailListEntry* Pop3MailListHandler::TakeRequest(LkDownloadItem* item) {
  const std::optional<int32_t> number = item ? FindMessageNumber(item->id) : std::nullopt;
  if (!number) return nullptr;
  requestItem_ = item;
  requestEntry_ = {*number, 0, true, item->id};
  return &requestEntry_;
}

const Pop3MailListEntry* Pop3MailListHandler::FirstDownload() {
  nextDownload_ = 0;
  if (isServingRequests_) {
    const Pop3MailListEntry* entry = ScanRequests(requested_.First(DownloadWalk::kPending));
    downloadCount_ = requested_.Count();
    if (entry) return entry;
    EndRequests();
  }
  downloadCount_ = downloadList_.size();
  return NextNewMessage();
}

const Pop3MailListEntry* Pop3MailListHandler::NextDownload() {
  if (isServingRequests_) {
    requested_.WriteAll(*requestItem_);
    // When a session broke behind it, the inbox doesn't know the message, and it is among the new ones too.
    std::erase_if(downloadList_, [this](const auto& entry) { return entry.number == requestEntry_.number; });
    if (const auto* entry = ScanRequests(requested_.Next(DownloadWalk::kPending))) return entry;
    EndRequests();
  }
  return NextNewMessage();
}

const Pop3MailListEntry* Pop3MailListHandler::ScanRequests(LkDownloadItem* item) {
  for (; item; item = requested_.Next(DownloadWalk::kPending)) {
    if (const Pop3MailListEntry* entry = TakeRequest(item)) return entry;
    requested_.WriteAll(*item);
  }
  return nullptr;
}

void Pop3MailListHandler::EndRequests() {
  isServingRequests_ = false;
  requested_.DeleteWorkingFile();
  UseIdentifierFile(kIdentifierFile);
}

const Pop3MailListEntry* Pop3MailListHandler::NextNewMessage() {
  if (!identifierOnly_) {
    if (nextDownload_ < downloadList_.size()) return &downloadList_[nextDownload_++];
    if (account_.TracksIdentifiers()) DeleteFilePath(WorkPath("UIDDIFF.DAT"));
  }
  folderFile_.reset();
  return nullptr;
}

const Pop3MailListEntry* Pop3MailListHandler::FirstDeletion() {
  if (!HasDeletions()) return nullptr;
  status_.PostStatus(kStatusDeleting, 0, 0);
  return ScanDeletions(toDelete_.First(DownloadWalk::kAll));
}

const Pop3MailListEntry* Pop3MailListHandler::NextDeletion() {
  return ScanDeletions(toDelete_.Next(DownloadWalk::kAll));
}

const Pop3MailListEntry* Pop3MailListHandler::ScanDeletions(LkDownloadItem* item) {
  for (; item; item = toDelete_.Next(DownloadWalk::kAll)) {
    if (const Pop3MailListEntry* entry = TakeRequest(item)) return entry;
  }
  toDelete_.DeleteWorkingFile();
  return nullptr;
}

}  // namespace lark
