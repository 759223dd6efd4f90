#include "mailproto/pop3_handler.h"

#include <chrono>
#include <optional>
#include <utility>

#include "foundation/message_pump.h"
#include "foundation/program_messages.h"
#include "mailproto/mail_texts.h"
#include "mailproto/pop3_commands.h"
#include "platform/message_box.h"
#include "platform/paths.h"
#include "platform/processes.h"

namespace lark {
namespace {

// All that a session waits for comes as a message.
constexpr std::chrono::seconds kLongestSleep{10};

// Then nothing is wrong with the message, and the next ones would fail as well.
bool IsFaultOfStore(DeliveryResult result) {
  return result == DeliveryResult::kNotIndexed || result == DeliveryResult::kNotStored ||
         result == DeliveryResult::kDiskFull;
}

}  // namespace

Pop3Handler::Pop3Handler(const LkBackgndData& data, IncomingMail& inbox,
                         const CsWinPlatformData& platformData, BackgndStatusHandler& status,
                         const ZNString& mailboxSelector, ZnLogFile* logFile)
    : data_(data), status_(status), inbox_(&inbox), mailboxSelector_(mailboxSelector) {
  MakeLink(platformData, logFile);
  if (!link_) return;
  listHandler_ = std::make_unique<Pop3MailListHandler>(*link_, data, inbox, status);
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
    const Pop3Command::Poll poll = CurrentCommand().PollStatus();
    if (isFinished_) break;  // aborted while the lists were compared
    if (poll == Pop3Command::Poll::kDone) {
      NextStep();
    } else if (poll == Pop3Command::Poll::kFailed) {
      OnFailure();
    } else if (linkFailure_) {
      // Only now: what the server said before still counts. A message that has come is delivered, and a
      // refusal tells more than the end of the connection.
      KeepFirstError(linkFailure_->code, linkFailure_->text);
      BreakOff();
    } else if (WaitAndPump(kLongestSleep)) {
      Abort();
    }
  }
  if (listHandler_) {
    // Some servers refuse a message and close at the next command. Then the message comes last the next time.
    if (refusedId_ && !isQuitAnswered_) listHandler_->NoteBrokenDownload(*refusedId_);
    listHandler_->EndSession(isQuitAnswered_);
  }
  return outcome_.errorCode == Pop3Result::kNone;
}

void Pop3Handler::NextStep() {
  switch (step_) {
    case Step::kStart:
      return LogIn();
    case Step::kUserName:
      status_.SetTrayIcon(kIconPassword);
      return IssueCommand(std::make_unique<Pop3SendPassword>(data_.password), Step::kPassword);
    case Step::kPassword:
      if (mailboxSelector_.empty()) return OnLoggedIn();
      return IssueCommand(std::make_unique<Pop3SendXSel>(mailboxSelector_), Step::kMailbox);
    case Step::kMailbox:
      return OnLoggedIn();
    case Step::kList:
      return OnListed();
    case Step::kDeleteListed:
      hasDeleted_ |= command_->ResultCode() == Pop3Result::kNone;
      return DeleteListed(listHandler_->NextDeletion());
    case Step::kRetrieve:
      return OnMessageRetrieved();
    case Step::kDeleteRetrieved:
      hasDeleted_ |= command_->ResultCode() == Pop3Result::kNone;
      if (outcome_.errorCode == Pop3Result::kCancelled) return Quit();  // the user wants no more mail
      return Retrieve(listHandler_->NextDownload());
    case Step::kQuit:
      isQuitAnswered_ = command_->IsDone();
      status_.PostStatus(kStatusReceived, 0, 0);
      return Close();
  }
}

void Pop3Handler::OnFailure() {
  const Pop3Result code = CurrentCommand().ResultCode();
  if (code == Pop3Result::kDeleteRefused) {
    listHandler_->NoteRefusedDeletion(deletedId_);
    return NextStep();
  }
  const bool isRefused = code == Pop3Result::kRetrieveRefused || code == Pop3Result::kNotSupported;
  if (step_ == Step::kRetrieve && isRefused) return OnRetrieveRefused();
  if (code != Pop3Result::kListRefused || mode_ == Pop3Mode::kRequestedOnly) {
    KeepFirstError(code, CurrentCommand().ErrorText());
  }
  if (CurrentCommand().Response().IsCutOff()) return BreakOff();
  step_ == Step::kQuit ? Close() : Quit();
}

// One message that the server can't read mustn't keep back the others. But some servers hand out only so many
// in one session: once a message has come, the second refusal in a row leaves the rest to the next session.
void Pop3Handler::OnRetrieveRefused() {
  const Pop3Result code = command_->ResultCode();
  const ZNString text = command_->ErrorText();
  const bool isOver = refusedId_ && outcome_.retrieved;
  refusedId_ = message_.uid;
  const Pop3MailListEntry* next = isOver ? nullptr : listHandler_->NextDownload();
  const bool nothingCame = !next && !outcome_.retrieved;
  if (nothingCame || code == Pop3Result::kNotSupported || mode_ == Pop3Mode::kRequestedOnly) {
    KeepFirstError(code, text);
  }
  Retrieve(next);
}

// The command is current before it is sent, since the link may report a state within that call. The one
// before must live until then.
void Pop3Handler::IssueCommand(std::unique_ptr<Pop3Command> command, Step step) {
  step_ = step;
  const std::unique_ptr<Pop3Command> previous = std::exchange(command_, std::move(command));
  link_->Submit(*command_);
}

Pop3Command& Pop3Handler::CurrentCommand() { return step_ == Step::kList ? *listHandler_ : *command_; }

void Pop3Handler::Start() {
  status_.PostStatus(kStatusReceiving, 0, 0);
  status_.SetTrayIcon(kIconConnect);
  IssueCommand(std::make_unique<Pop3StartCommand>(), Step::kStart);
}

void Pop3Handler::LogIn() {
  const std::optional<ZNString> digest = MakeApopDigest(command_->Response().ReplyText(), data_.password);
  if (digest && data_.useApop) {
    status_.SetTrayIcon(kIconApop);
    return IssueCommand(std::make_unique<Pop3APOP>(userName_, *digest), Step::kPassword);
  }
  status_.SetTrayIcon(kIconUserName);
  IssueCommand(std::make_unique<Pop3SendUserName>(userName_), Step::kUserName);
}

void Pop3Handler::OnLoggedIn() {
  outcome_.loggedIn = true;
  mode_ == Pop3Mode::kVerify ? Quit() : List();
}

void Pop3Handler::List() {
  status_.SetTrayIcon(kIconList);
  listHandler_->SetIdentifierOnly(mode_ == Pop3Mode::kRequestedOnly && data_.TracksIdentifiers());
  if (mode_ == Pop3Mode::kCheckInbox) {
    listHandler_->SetFolderFile(FileSpec(data_.inboxFolder + data_.inboxIndex));
  }
  step_ = Step::kList;
  listHandler_->Send(*link_);
}

// What is to be deleted goes first, so that it isn't fetched as new mail.
void Pop3Handler::OnListed() {
  if (mode_ == Pop3Mode::kRequestedOnly) listHandler_->SetIdentifierOnly(true);
  hasListedAgain_ ? Retrieve(listHandler_->FirstDownload()) : DeleteListed(listHandler_->FirstDeletion());
}

void Pop3Handler::DeleteListed(const Pop3MailListEntry* entry) {
  if (entry) return Delete(entry->number, entry->id, Step::kDeleteListed);
  if (step_ != Step::kDeleteListed) return Retrieve(listHandler_->FirstDownload());
  hasListedAgain_ = true;
  List();
}

void Pop3Handler::Delete(int32_t number, const ZNString& id, Step step) {
  deletedId_ = id;
  status_.SetTrayIcon(kIconDelete);
  IssueCommand(std::make_unique<Pop3DeleteRequest>(number), step);
}

void Pop3Handler::Retrieve(const Pop3MailListEntry* entry) {
  const bool isForLater = entry && entry->isFirstLate && hasDeleted_;
  outcome_.isUnfinished |= isForLater;
  if (!entry || isForLater) return Quit();
  if (!Prepare(*entry)) return QuitWithFileError();
  if (message_.headersOnly) {
    return IssueCommand(std::make_unique<Pop3MessageTopRequest>(messageNumber_, 0, message_),
                        Step::kRetrieve);
  }
  IssueCommand(std::make_unique<Pop3MailRequest>(messageNumber_, message_, status_), Step::kRetrieve);
  link_->SendNow();  // the client is told while the server looks for the message
  status_.PostStatus(kStatusReceivingMessage, ++messageCount_,
                     static_cast<uint16_t>(listHandler_->DownloadCount()));
}

bool Pop3Handler::Prepare(const Pop3MailListEntry& entry) {
  // The file of a message that was refused serves the next one.
  if (!isDownloading_ && !inbox_->MakeUniqueQimName(message_)) return false;
  isDownloading_ = true;
  messageNumber_ = entry.number;
  message_.uid = entry.id;
  message_.serverSize = entry.size;
  message_.headersOnly =
      !entry.isRequested && data_.HasOption(LkBackgndData::kTrackIdentifiers) && entry.size > data_.sizeLimit;
  return true;
}

void Pop3Handler::OnMessageRetrieved() {
  outcome_.retrieved = true;
  refusedId_.reset();
  isDownloading_ = false;  // from here on the file belongs to the mail store
  const DeliveryResult result = inbox_->DeliverDownloadedMessage(message_);
  outcome_.hasUrgentMail = message_.urgentMailFiled;
  if (result == DeliveryResult::kDelivered) {
    OnDelivered();
  } else {
    OnNotDelivered(result);
  }
}

// The server deletes the message while it is cleared away here. Its work file goes before the note is made
// that it needn't come again: nobody would look for the file after that.
void Pop3Handler::OnDelivered() {
  const bool isToGo = IsToGo();
  if (isToGo && !isFinished_) {
    Delete(messageNumber_, message_.uid, Step::kDeleteRetrieved);
    link_->SendNow();
  }
  message_.file.Delete();
  if (isToGo) listHandler_->NoteDeletion(message_.uid);
  if (!isToGo && !isFinished_) Retrieve(listHandler_->NextDownload());
}

// A message whose text was kept goes from the server even when the user wants no more mail then: it would
// stand in front of all others with every check. That is noted at once, since the session may end at any
// point from here on.
void Pop3Handler::OnNotDelivered(DeliveryResult result) {
  const bool isToGo = result == DeliveryResult::kKeptAsText && IsToGo();
  if (isToGo) listHandler_->NoteDeletion(message_.uid);
  if (result == DeliveryResult::kKeptAsText && StaysOnServer()) listHandler_->NoteDeadMail(message_.uid);
  // A small message may unfold to more than the disk can hold. It comes last the next time.
  if (result == DeliveryResult::kDiskFull) {
    message_.file.Delete();  // first, since the note needs room as well
    listHandler_->NoteBrokenDownload(message_.uid);
  }

  if (isFinished_) return;  // aborted meanwhile, as may happen during the question below
  if (IsFaultOfStore(result)) return QuitWithFileError();
  const bool isWanted = AskToViewAsText();
  if (isFinished_) return;
  if (!isWanted) outcome_.errorCode = Pop3Result::kCancelled;
  if (isToGo) return Delete(messageNumber_, message_.uid, Step::kDeleteRetrieved);
  isWanted ? Retrieve(listHandler_->NextDownload()) : Quit();
}

bool Pop3Handler::StaysOnServer() const { return message_.headersOnly || data_.LeavesOnServer(); }

// Only a message that is here whole goes, and only when the server has sent nothing behind its end.
bool Pop3Handler::IsToGo() const { return !StaysOnServer() && command_->ResultCode() == Pop3Result::kNone; }

bool Pop3Handler::AskToViewAsText() {
  const int answer = MessageBox(kNoWindow, LoadString(MailText::kAskToViewAsText),
                                LoadString(MailText::kInboundErrorTitle), kBoxYesNoCancel | kBoxTaskModal);
  // Without a viewer the file is still there.
  if (answer == kAnswerYes) StartProcess("xdg-open", {HostPath(message_.file.GetFullPath())});
  return answer != kAnswerCancel;
}

void Pop3Handler::Quit() {
  if (outcome_.retrieved && !listHandler_->FlushInbox()) {
    KeepFirstError(Pop3Result::kFileFailed, LoadString(MailText::kFileError));
    return Close();  // without QUIT the server deletes nothing
  }
  status_.SetTrayIcon(kIconQuit);
  IssueCommand(std::make_unique<Pop3Quit>(), Step::kQuit);
}

void Pop3Handler::QuitWithFileError() {
  KeepFirstError(Pop3Result::kFileFailed, LoadString(MailText::kFileError));
  Quit();
}

void Pop3Handler::Close() {
  link_->Close();
  isFinished_ = true;
}

// The connection is of no more use. The message that was on its way comes last the next time, or one that
// always fails would keep back the others.
void Pop3Handler::BreakOff() {
  Close();
  if (step_ != Step::kRetrieve) return;
  message_.file.Delete();  // first, if the disk is full
  isDownloading_ = false;
  if (!command_->Response().StatusLine().empty()) refusedId_.reset();  // the server has gone on since
  if (!refusedId_) listHandler_->NoteBrokenDownload(message_.uid);
}

void Pop3Handler::KeepFirstError(Pop3Result code, const ZNString& text) {
  if (outcome_.errorCode != Pop3Result::kNone) return;
  outcome_.errorCode = code;
  outcome_.errorText = text;
}

void Pop3Handler::OnLinkState(StreamState state, const ZNString& text) {
  if (isFinished_) return;
  if (state == StreamState::kOpen) hasOpened_ = true;
  if (state == StreamState::kClosed) isFinished_ = true;
  if (linkFailure_) return;  // the first one tells the reason
  if (state == StreamState::kDisconnected) {
    // A server may end the connection instead of answering QUIT.
    if (step_ == Step::kQuit && !command_->IsDone()) return NextStep();
    linkFailure_ = {Pop3Result::kLinkClosed, LoadString(MailText::kSessionTerminated)};
  }
  if (state == StreamState::kError) {
    outcome_.connectFailed = step_ == Step::kStart && hasOpened_;
    linkFailure_ = {Pop3Result::kLinkFailed, text};
  }
}

void Pop3Handler::Abort() {
  if (isFinished_ || !link_) return;
  outcome_.errorCode = Pop3Result::kCancelled;
  link_->Close();
  while (!isFinished_) WaitAndPump(kLongestSleep);
}

}  // namespace lark
