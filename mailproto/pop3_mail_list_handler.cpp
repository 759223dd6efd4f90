/*
 * Works out from the server's UIDL and LIST answers which messages to delete and which to fetch.
 * Send starts UIDL, AdvancePhase follows it with LIST, and ProcessListings then compares both
 * listings with the inbox and the mark files. FirstDeletion and FirstDownload start the walks over
 * the results, so they need a finished step. Files know messages by identifier, commands by
 * number, and numbers_ leads from one to the other. EndSession writes back which deletions are
 * still due.
 */
#include "mailproto/pop3_mail_list_handler.h"

#include <algorithm>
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
constexpr std::string_view kBrokenFile = "LATER.DAT";
constexpr std::string_view kDeadMailFile = "DEADMAIL.DAT";

// "17 2048": a message number and a size. Servers may say more behind them.
bool ParseSizeLine(std::string_view line, Pop3MailListEntry& entry) {
  // The calls take their numbers off the front of the line, so their order counts. " 2 5 bytes"
  // gives number 2 and size 5; the rest isn't looked at.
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
      toDelete_(WorkPath("TODELETE.DAT")),
      requested_(WorkPath("DOWNLOAD.DAT")) {}

Pop3MailListHandler::~Pop3MailListHandler() {
  ZnFile& listing = phase_ == Phase::kIdentifiers ? serverIds_.File() : listFile_;
  // Without a sub-command Send never ran: UIDLIST.DAT is then the list of an earlier session and
  // has to stay.
  if (subCommand_ && (listing.IsOpen() || Response().IsCutOff())) listing.Delete();
}

void Pop3MailListHandler::Send(LkInternetLink&) {
  RequestIdentifiers();
  if (!folderFile_) status_.PostStatus(kStatusListing, 0, 0);
}

void Pop3MailListHandler::Submit(std::unique_ptr<Pop3SendCommand> command, Phase phase) {
  phase_ = phase;
  // Response, EvaluateReply and IsDone go through subCommand_, so the new command is in place
  // before the link gets it. The old one lives until this returns.
  const std::unique_ptr<Pop3SendCommand> previous = std::exchange(subCommand_, std::move(command));
  link_.Submit(*subCommand_);
}

void Pop3MailListHandler::RequestIdentifiers() {
  serverIds_.File().SetPath(identifierOnly_ ? kTemporaryFile : kIdentifierFile);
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
  const Pop3Result result = subCommand_->ResultCode();
  const bool canDoWithout = result == Pop3Result::kNotSupported && !account_.TracksIdentifiers();
  if (result == Pop3Result::kNone || canDoWithout) return true;
  SetResult(result);
  return false;
}

bool Pop3MailListHandler::AdvancePhase() {
  if (phase_ == Phase::kIdentifiers) {
    // Has to be read before RequestSizes, which puts the LIST command in the place of this one.
    hasIdentifiers_ = subCommand_->ResultCode() == Pop3Result::kNone;
    if (!hasIdentifiers_) serverIds_.File().Delete();  // an earlier listing, which tells nothing any more
    RequestSizes();
    return true;
  }
  if (ProcessListings()) return false;
  SetResult(Pop3Result::kFileFailed);
  return true;  // PollStatus looks again, and finds the failure
}

// The order counts: ReadDeletions looks up numbers that ReadIdentifiers has filled in, and
// FindNewMessages leaves out what ReadDeletions has loaded. The first failure ends the rest.
bool Pop3MailListHandler::ProcessListings() {
  std::vector<Pop3MailListEntry> sizes;
  return ReadSizes(sizes) && (!hasIdentifiers_ || (ReadIdentifiers() && ReadDeletions())) &&
         FindNewMessages(sizes);
}

bool Pop3MailListHandler::ReadSizes(std::vector<Pop3MailListEntry>& entries) {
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

bool Pop3MailListHandler::ReadIdentifiers() {
  if (!serverIds_.Load()) return false;
  numbers_.clear();
  for (const LkPopUniqueMsgID& message : serverIds_.Entries()) numbers_.emplace(message.id, message.number);
  return true;
}

// Only the first listing of a session tells what is gone for good. What the session itself deletes is back
// when the connection breaks before its end.
bool Pop3MailListHandler::ReadDeletions() {
  if (std::exchange(hasReadDeletions_, true)) return true;
  if (!toDelete_.Load()) return false;
  std::vector<ZNString> left;
  for (const ZNString& id : toDelete_.Ids()) {
    const auto number = numbers_.find(id);
    // What the server no longer lists drops out of the file as well, since just left is saved.
    // With "gone", "b" and "A" on file, b being 2 and A being 1, deletions_ gets 2, then 1.
    if (number == numbers_.end()) continue;
    left.push_back(id);
    deletions_.push_back({number->second, 0, true, id});
  }
  return (!toDelete_.HasNotes() || FlushInbox()) && toDelete_.Save(left);
}

// The identifiers of messages that the server has, but which are no new mail. None when the inbox can't be
// read: without it, all mail would come again.
std::optional<std::unordered_set<std::string>> Pop3MailListHandler::KnownIds() const {
  std::unordered_set<std::string> known(toDelete_.Ids().begin(), toDelete_.Ids().end());
  if (!account_.TracksIdentifiers()) return known;
  const FileSpec index = folderFile_.value_or(FileSpec(account_.inboxFolder + account_.inboxIndex));
  const std::optional<std::vector<ZNString>> inboxIds = inbox_.CollectMessageUids(index);
  if (!inboxIds) return std::nullopt;
  known.insert(inboxIds->begin(), inboxIds->end());
  for (const LkDownloadItem& item : ReadMarks(kDeadMailFile)) known.insert(item.id);
  return known;
}

bool Pop3MailListHandler::FindNewMessages(const std::vector<Pop3MailListEntry>& sizes) {
  const std::optional<std::unordered_set<std::string>> known = KnownIds();
  if (!known) return false;
  newMessages_.clear();
  std::unordered_map<int32_t, int32_t> sizeOf;  // messages leave it once their identifier is found
  for (const Pop3MailListEntry& entry : sizes) sizeOf.emplace(entry.number, entry.size);
  if (hasIdentifiers_) {
    for (const LkPopUniqueMsgID& message : serverIds_.Entries()) {
      // Taking the size out means that a number listed twice is offered once, and that a known
      // message leaves sizeOf too. Otherwise the loop below would offer it as one without an
      // identifier.
      const auto size = sizeOf.extract(message.number);
      if (size.empty() || known->contains(message.id)) continue;
      newMessages_.push_back({message.number, size.mapped(), false, message.id});
    }
  }
  // What is left in sizeOf has a size but no identifier: if LIST gives 1 to 4 and UIDL 2 to 4,
  // message 1 is left. A tracking account passes it over, since it couldn't be recognised the next
  // time.
  if (account_.TracksIdentifiers()) return true;
  for (const Pop3MailListEntry& entry : sizes) {
    if (sizeOf.contains(entry.number)) newMessages_.push_back(entry);
  }
  return true;
}

const Pop3MailListEntry* Pop3MailListHandler::FirstDownload() {
  downloads_.clear();
  nextDownload_ = 0;
  AddRequests();
  if (!identifierOnly_) AddNewMessages();
  // Reorders the whole list, so both kinds have to be in it. After this downloads_ must not
  // change, because TakeDownload hands out pointers into it.
  PutBrokenLast();
  return TakeDownload();
}

const Pop3MailListEntry* Pop3MailListHandler::NextDownload() {
  // Call this only after a call that returned an entry, so that nextDownload_ is at least 1.
  // Writing off a request as soon as it is dealt with lets a later session go on with the others.
  const auto request = requests_.find(downloads_[nextDownload_ - 1].number);
  if (request != requests_.end()) requested_.WriteAll(*request->second);
  return TakeDownload();
}

const Pop3MailListEntry* Pop3MailListHandler::TakeDownload() {
  if (nextDownload_ < downloads_.size()) return &downloads_[nextDownload_++];
  // Nothing here writes that file. One that lies there is out of date now.
  if (!identifierOnly_ && account_.TracksIdentifiers()) DeleteFilePath(WorkPath("UIDDIFF.DAT"));
  return nullptr;
}

// A message that has gone from the server counts as handled.
void Pop3MailListHandler::AddRequests() {
  requests_.clear();
  for (LkDownloadItem* item = requested_.First(); item; item = requested_.Next()) {
    const auto number = numbers_.find(item->id);
    // A message that is to be deleted isn't fetched, even on request. A second request for the
    // same number can't be added to requests_ and is written off at once.
    const bool isThere = number != numbers_.end() && std::ranges::count(toDelete_.Ids(), item->id) == 0;
    if (isThere && requests_.emplace(number->second, item).second) {
      downloads_.push_back({number->second, 0, true, item->id});
    } else {
      requested_.WriteAll(*item);
    }
  }
}

void Pop3MailListHandler::AddNewMessages() {
  for (const Pop3MailListEntry& entry : newMessages_) {
    if (!requests_.contains(entry.number)) downloads_.push_back(entry);
  }
}

void Pop3MailListHandler::PutBrokenLast() {
  const std::vector<LkDownloadItem> brokenBefore = ReadMarks(kBrokenFile);
  if (brokenBefore.empty()) return;
  std::unordered_map<std::string, size_t> places;
  // Places count from 0 in the order of the file, so the latest mark has the highest place and
  // ends up last. If downloads_ holds 2 and 4 and message 2 is marked, the walk gives 4, then 2.
  for (const LkDownloadItem& item : brokenBefore) places.emplace(item.id, places.size());
  const auto broken = std::ranges::stable_partition(
      downloads_, [&](const Pop3MailListEntry& entry) { return !places.contains(entry.id); });
  std::ranges::sort(broken, {}, [&](const Pop3MailListEntry& entry) { return places.at(entry.id); });
  if (!broken.empty()) broken.front().isFirstLate = true;
}

const Pop3MailListEntry* Pop3MailListHandler::FirstDeletion() {
  nextDeletion_ = 0;
  if (!deletions_.empty()) status_.PostStatus(kStatusDeleting, 0, 0);
  return NextDeletion();
}

const Pop3MailListEntry* Pop3MailListHandler::NextDeletion() {
  return nextDeletion_ < deletions_.size() ? &deletions_[nextDeletion_++] : nullptr;
}

void Pop3MailListHandler::NoteDeletion(const ZNString& id) {
  if (!id.empty()) toDelete_.Note(id);
}

void Pop3MailListHandler::NoteRefusedDeletion(const ZNString& id) {
  if (!id.empty()) refusedDeletions_.push_back(id);
}

void Pop3MailListHandler::NoteBrokenDownload(const ZNString& id) { Mark(kBrokenFile, id); }

void Pop3MailListHandler::NoteDeadMail(const ZNString& id) { Mark(kDeadMailFile, id); }

// A mark has a meaning as long as the server has the message.
std::vector<LkDownloadItem> Pop3MailListHandler::ReadMarks(std::string_view file) const {
  std::vector<LkDownloadItem> marks = ReadRequestFile(WorkPath(file)).value_or(std::vector<LkDownloadItem>());
  // numbers_ has to hold the current listing: against an empty map all marks would count as gone,
  // and the file would be rewritten without them.
  const auto isGone = [this](const LkDownloadItem& item) { return !numbers_.contains(item.id); };
  if (std::erase_if(marks, isGone) > 0) WriteRequestFile(WorkPath(file), marks);
  return marks;
}

void Pop3MailListHandler::Mark(std::string_view file, const ZNString& id) const {
  if (id.empty()) return;
  std::vector<LkDownloadItem> marks = ReadMarks(file);
  // Taking out an old mark first moves the identifier to the end and keeps it single.
  // PutBrokenLast relies on that order.
  std::erase_if(marks, [&](const LkDownloadItem& item) { return item.id == id; });
  marks.emplace_back(id);
  WriteRequestFile(WorkPath(file), marks);
}

// The system reports only once that the disk has lost something: the next flush succeeds without it.
bool Pop3MailListHandler::FlushInbox() {
  const bool isOnDisk = inbox_.FlushInbox();
  // If the notes were kept, a later flush that succeeds would confirm them, and the server could
  // lose mail that isn't on disk here.
  if (!isOnDisk) toDelete_.ForgetNotes();
  return isOnDisk;
}

void Pop3MailListHandler::EndSession(bool isQuitAnswered) {
  // The loop goes on where the deletion walk stopped and counts the rest as refused. If the server
  // deleted A but refused b, just b is saved for the next session.
  if (isQuitAnswered) {
    while (const Pop3MailListEntry* skipped = NextDeletion()) NoteRefusedDeletion(skipped->id);
    toDelete_.Save(refusedDeletions_);
  } else if (toDelete_.HasNotes() && FlushInbox()) {
    // Without an answer nobody can tell what the server has deleted, so the full list is kept. The
    // next ReadDeletions drops what has gone.
    toDelete_.Save(toDelete_.Ids());
  }
}

}  // namespace lark
