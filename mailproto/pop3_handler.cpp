#include "mailproto/pop3_handler.h"

#include <chrono>
#include <optional>
#include <utility>

#include "foundation/message_pump.h"
#include "mailproto/apop.h"
#include "mailproto/mail_texts.h"
#include "mailproto/pop3_commands.h"
#include "platform/files.h"
#include "platform/message_box.h"
#include "platform/paths.h"
#include "platform/processes.h"

namespace lark {
namespace {

constexpr uint16_t kIconApop = 3007;
constexpr uint16_t kIconConnect = 3008;
constexpr uint16_t kIconDelete = 3009;
constexpr uint16_t kIconList = 3010;
constexpr uint16_t kIconPassword = 3012;
constexpr uint16_t kIconQuit = 3013;
constexpr uint16_t kIconUserName = 3014;

constexpr uint16_t kStatusStart = 3;
constexpr uint16_t kStatusEnd = 5;
constexpr uint16_t kStatusMessage = 8;

// All that a session waits for comes as a message.
constexpr std::chrono::seconds kLongestSleep{10};

// A mail that can't be delivered stays on the server and comes again with each check. That it has come again
// is the proof that it was still there, so the copies beside the new one are of no use any more.
void DeleteEarlierCopies(const FileSpec& mail) {
  const std::string folder = mail.GetDirectoryWithSlash();
  const auto files = FindFiles(folder + "*" + mail.GetExtension());
  const std::optional<FileInfo> info = GetFileInfo(mail.GetFullPath());
  if (!files || !info) return;
  for (const FileInfo& file : *files) {
    if (file.size != info->size || file.name == info->name) continue;
    const std::optional<std::string> text = ReadWholeFile(folder + file.name);
    if (text && text == ReadWholeFile(mail.GetFullPath())) DeleteFile(folder + file.name);
  }
}

}  // namespace

Pop3Handler::Pop3Handler(const LkBackgndData& data, IncomingMail& inbox,
                         const CsWinPlatformData& platformData, BackgndStatusHandler& status,
                         const ZNString& mailboxSelector, ZnLogFile* logFile)
    : data_(data), status_(status), inbox_(&inbox), mailboxSelector_(mailboxSelector) {
  MakeLink(platformData, logFile);
  if (!link_) return;
  listHandler_ = std::make_unique<Pop3MailListHandler>(*link_, data, inbox, status);
  unconfirmed_.emplace(data.workFolder + "FETCHED.DAT");
}

Pop3Handler::Pop3Handler(const LkBackgndData& data, const CsWinPlatformData& platformData,
                         BackgndStatusHandler& status)
    : data_(data), status_(status) {
  MakeLink(platformData, nullptr);
}

Pop3Handler::~Pop3Handler() {
  if (isDownloading_) message_.file.Delete();
}

// User names may hold an "@" themselves; host names don't.
void Pop3Handler::MakeLink(const CsWinPlatformData& platformData, ZnLogFile* logFile) {
  const size_t at = data_.popServer.rfind('@');
  if (at != data_.popServer.npos) {
    userName_ = data_.popServer.substr(0, at);
    chooser_ = std::make_unique<MailConnectionChooser>(data_.popServer.substr(at + 1), data_.popPort);
    link_ = std::make_unique<LkInternetLink>(entry_, platformData, *chooser_, *this, logFile);
    if (link_->IsOk()) return;
    link_.reset();
  }
  KeepFirstError(Pop3Result::kBadAddress, LoadString(MailText::kBadServerAddress));
}

bool Pop3Handler::RunSession(Pop3Mode mode) {
  if (!link_) return false;
  mode_ = mode;
  Start();
  while (!isFinished_) {
    const Pop3Command::Poll poll = command_->PollStatus();
    if (isFinished_) break;
    if (poll == Pop3Command::Poll::kBusy && linkFailure_) {
      // The list step has gone on by itself, to a server that isn't there any more.
      EndWithError(linkFailure_->code, linkFailure_->text);
    } else if (poll == Pop3Command::Poll::kBusy) {
      if (WaitAndPump(kLongestSleep)) Abort();
    } else if (poll == Pop3Command::Poll::kDone || CanGoOnAfterRefusal()) {
      NextStep();
    }
  }
  return outcome_.errorCode == Pop3Result::kNone;
}

void Pop3Handler::NextStep() {
  switch (step_) {
    case Step::kStart:
      return LogIn();
    case Step::kUserName:
      status_.SetTrayIcon(kIconPassword);
      return Issue(std::make_unique<Pop3SendPassword>(data_.password), Step::kPassword);
    case Step::kPassword:
      if (mailboxSelector_.empty()) return OnLoggedIn();
      return Issue(std::make_unique<Pop3SendXSel>(mailboxSelector_), Step::kMailbox);
    case Step::kMailbox:
      return OnLoggedIn();
    case Step::kList:
      return OnListed();
    case Step::kRetrieve:
      return OnRetrieved();
    case Step::kDeleteRetrieved:
      return OnRetrievedDeleted();
    case Step::kDeleteListed:
      return Delete(listHandler_->NextDeletion());
    case Step::kQuit:
      if (HasDeletedAll()) unconfirmed_->Forget();
      return End();
  }
}

// The command is current before it is sent: a link may fail within that call, and the failure belongs to it.
void Pop3Handler::Issue(std::unique_ptr<Pop3Command> command, Step step) {
  if (linkFailure_) return EndWithError(linkFailure_->code, linkFailure_->text);
  step_ = step;
  const std::unique_ptr<Pop3Command> previous = std::exchange(ownCommand_, std::move(command));
  command_ = ownCommand_.get();
  link_->Submit(*command_);
}

void Pop3Handler::Start() {
  status_.PostStatus(kStatusStart, 0, 0);
  status_.SetTrayIcon(kIconConnect);
  Issue(std::make_unique<Pop3StartCommand>(), Step::kStart);
}

void Pop3Handler::LogIn() {
  const std::optional<ZNString> digest = MakeApopDigest(command_->Response().ReplyText(), data_.password);
  if (digest && data_.useApop) {
    status_.SetTrayIcon(kIconApop);
    return Issue(std::make_unique<Pop3APOP>(userName_, *digest), Step::kPassword);
  }
  status_.SetTrayIcon(kIconUserName);
  Issue(std::make_unique<Pop3SendUserName>(userName_), Step::kUserName);
}

void Pop3Handler::OnLoggedIn() {
  outcome_.loggedIn = true;
  if (mode_ == Pop3Mode::kVerify) return Quit();
  List();
}

void Pop3Handler::List() {
  if (linkFailure_) return EndWithError(linkFailure_->code, linkFailure_->text);
  phase_ = Phase::kList;
  status_.SetTrayIcon(kIconList);
  listHandler_->SetIdentifierOnly(mode_ == Pop3Mode::kRequestedOnly && data_.TracksIdentifiers());
  if (mode_ == Pop3Mode::kCheckInbox) {
    listHandler_->SetFolderFile(FileSpec(data_.inboxFolder + data_.inboxIndex));
  }
  step_ = Step::kList;
  const std::unique_ptr<Pop3Command> previous = std::move(ownCommand_);
  command_ = listHandler_.get();
  listHandler_->Send(*link_);
}

void Pop3Handler::OnListed() {
  if (mode_ == Pop3Mode::kRequestedOnly) listHandler_->SetIdentifierOnly(true);
  ChooseNextPhase();
}

// What is to be deleted goes first, so that it isn't fetched as new mail. Then the server is asked again what
// it has, but only once in a session: a request file that can't be deleted must not keep it going.
void Pop3Handler::ChooseNextPhase() {
  switch (phase_) {
    case Phase::kList:
      return listHandler_->HasDeletions() ? BeginDeleting() : BeginRetrieving();
    case Phase::kRetrieve:
      hasRetrievedAll_ = true;
      return data_.TracksIdentifiers() && mode_ != Pop3Mode::kRequestedOnly ? BeginDeleting() : Quit();
    case Phase::kDelete:
      if (hasRetrievedAll_) return Quit();
      return hasDeleted_ && !std::exchange(hasListedAgain_, true) ? List() : BeginRetrieving();
  }
}

void Pop3Handler::BeginDeleting() {
  phase_ = Phase::kDelete;
  hasDeleted_ = false;
  Delete(listHandler_->FirstDeletion());
}

void Pop3Handler::Delete(const Pop3MailListEntry* entry) {
  if (!entry) return ChooseNextPhase();
  hasDeleted_ = true;
  status_.SetTrayIcon(kIconDelete);
  Issue(std::make_unique<Pop3DeleteRequest>(entry->number), Step::kDeleteListed);
}

void Pop3Handler::BeginRetrieving() {
  phase_ = Phase::kRetrieve;
  messageCount_ = 0;
  Retrieve(listHandler_->FirstDownload());
}

void Pop3Handler::Retrieve(const Pop3MailListEntry* entry) {
  if (!entry) return ChooseNextPhase();
  if (!inbox_->MakeUniqueQimName(message_)) return QuitWithFileError();
  isDownloading_ = true;
  messageNumber_ = entry->number;
  message_.uid = entry->id;
  message_.serverSize = entry->size;
  message_.headersOnly = !entry->isRequested && data_.HasOption(LkBackgndData::kTrackIdentifiers) &&
                         entry->size > data_.sizeLimit;
  if (message_.headersOnly) {
    return Issue(std::make_unique<Pop3MessageTopRequest>(messageNumber_, 0, message_), Step::kRetrieve);
  }
  status_.PostStatus(kStatusMessage, ++messageCount_, static_cast<uint16_t>(listHandler_->DownloadCount()));
  Issue(std::make_unique<Pop3MailRequest>(messageNumber_, message_, status_), Step::kRetrieve);
}

void Pop3Handler::OnRetrieved() {
  const bool staysOnServer = message_.headersOnly || data_.LeavesOnServer();
  const std::string digest = staysOnServer ? "" : UnconfirmedMail::DigestOf(message_.file.GetFullPath());
  isRepeating_ = unconfirmed_->Recognise(digest);
  if (isRepeating_) {
    message_.file.Delete();
    return DeleteRetrieved();
  }
  outcome_.retrieved = true;
  isDownloading_ = false;  // from here on the file belongs to the mail store
  DeleteEarlierCopies(message_.file);
  const DeliveryResult result = inbox_->DeliverDownloadedMessage(message_);
  if (result == DeliveryResult::kDiskFull) return OnDiskFull();
  const bool isSafe = result == DeliveryResult::kDelivered || result == DeliveryResult::kKeptAsText;
  const bool isToBeDeleted = isSafe && !staysOnServer;
  if (isToBeDeleted) unconfirmed_->Add(digest);
  if (result == DeliveryResult::kKeptAsText) DeleteEarlierCopies(message_.file);
  if (message_.newMailFiled) outcome_.newMail = true;
  const bool isWanted = isFinished_ || result == DeliveryResult::kDelivered || AskToViewAsText();
  if (isFinished_) return;  // both calls above serve messages, and anything may have happened
  if (!isWanted) {
    leavesKnownMail_ = true;
    KeepFirstError(Pop3Result::kCancelled, {});
    return Quit();
  }
  isToBeDeleted ? DeleteRetrieved() : Retrieve(listHandler_->NextDownload());
}

void Pop3Handler::OnDiskFull() {
  message_.file.Delete();
  if (!isFinished_) QuitWithFileError();
}

void Pop3Handler::DeleteRetrieved() {
  if (command_->ResultCode() != Pop3Result::kNone) {
    leavesKnownMail_ = true;
    return Retrieve(listHandler_->NextDownload());
  }
  status_.SetTrayIcon(kIconDelete);
  Issue(std::make_unique<Pop3DeleteRequest>(messageNumber_), Step::kDeleteRetrieved);
}

// Once the server has deleted for good what it has sent twice, the next session gets further than the one
// that broke off. With some servers none comes to its end otherwise.
void Pop3Handler::OnRetrievedDeleted() {
  const Pop3MailListEntry* next = listHandler_->NextDownload();
  outcome_.hasMore = next && isRepeating_ && !leavesKnownMail_ && unconfirmed_->HasAllAgain();
  outcome_.hasMore ? Quit() : Retrieve(next);
}

bool Pop3Handler::AskToViewAsText() {
  const int answer = MessageBox(kNoWindow, LoadString(MailText::kAskToViewAsText),
                                LoadString(MailText::kInboundErrorTitle), kBoxYesNoCancel | kBoxTaskModal);
  // Without a viewer the file is still there.
  if (answer == kAnswerYes) StartProcess("xdg-open", {HostPath(message_.file.GetFullPath())});
  return answer != kAnswerCancel;
}

void Pop3Handler::Quit() {
  status_.SetTrayIcon(kIconQuit);
  Issue(std::make_unique<Pop3Quit>(), Step::kQuit);
}

void Pop3Handler::QuitWithFileError() {
  KeepFirstError(Pop3Result::kFileFailed, LoadString(MailText::kFileError));
  Quit();
}

// Whether nothing is left on the server that is here already.
bool Pop3Handler::HasDeletedAll() const {
  if (!unconfirmed_ || leavesKnownMail_) return false;
  return unconfirmed_->HasAllAgain() || (hasRetrievedAll_ && mode_ != Pop3Mode::kRequestedOnly);
}

void Pop3Handler::End() {
  status_.PostStatus(kStatusEnd, 0, 0);
  link_->Close();
  isFinished_ = true;
}

bool Pop3Handler::CanGoOnAfterRefusal() {
  const Pop3Result code = command_->ResultCode();
  if (code == Pop3Result::kDeleteRefused) return leavesKnownMail_ = true;
  const bool givesNoMore = code == Pop3Result::kRetrieveRefused || code == Pop3Result::kListRefused;
  // Some servers hand out only so many messages in one session: the next one gets the rest.
  const bool isHarmless = givesNoMore && mode_ != Pop3Mode::kRequestedOnly;
  if (!isHarmless) KeepFirstError(code, command_->ErrorText());
  if (givesNoMore && mode_ == Pop3Mode::kRequestedOnly) {
    OnListed();
  } else if (step_ == Step::kQuit) {
    EndWithError(code, command_->ErrorText());
  } else {
    Quit();
  }
  return false;
}

void Pop3Handler::KeepFirstError(Pop3Result code, const ZNString& text) {
  if (outcome_.errorCode != Pop3Result::kNone) return;
  outcome_.errorCode = code;
  outcome_.errorText = text;
}

void Pop3Handler::EndWithError(Pop3Result code, const ZNString& text) {
  KeepFirstError(code, text);
  link_->Close();
  isFinished_ = true;
}

// Every state comes twice; the second time it has a text.
void Pop3Handler::OnLinkState(StreamState state, const ZNString* text) {
  if (!text || isFinished_) return;
  switch (state) {
    case StreamState::kOpen:
      hasOpened_ = true;
      return;
    case StreamState::kClosed:
      KeepFirstError(Pop3Result::kLinkClosed, LoadString(MailText::kSessionTerminated));
      isFinished_ = true;
      return;
    case StreamState::kDisconnected:
      if (step_ == Step::kQuit && !command_->IsDone()) return End();
      return OnLinkFailure(Pop3Result::kLinkClosed, LoadString(MailText::kSessionTerminated));
    case StreamState::kError:
      outcome_.connectFailed = step_ == Step::kStart && hasOpened_;
      return OnLinkFailure(Pop3Result::kLinkFailed, *text);
    default:
      return;
  }
}

// What the server has said before still counts: a message that has come is delivered, a refusal tells more
// than the end of the connection. The next command finds out.
void Pop3Handler::OnLinkFailure(Pop3Result code, const ZNString& text) {
  if (outcome_.cancelled) return;
  if (!linkFailure_) linkFailure_ = {code, text};
  if (!command_->IsDone()) EndWithError(code, text);
}

void Pop3Handler::Abort() {
  if (isFinished_ || !link_) return;
  outcome_.errorCode = Pop3Result::kCancelled;
  outcome_.cancelled = true;
  link_->Close();
  while (!isFinished_) WaitAndPump(kLongestSleep);
}

}  // namespace lark
