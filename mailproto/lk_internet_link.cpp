/*
 * Sends the commands of a mail session, lets each judge its reply, and logs the dialogue without
 * its secrets. A BackgrounderCommand is itself the outgoing block and has another for the
 * response; the coordinator registers both with the distributor and keeps one command current.
 * LkInternetLink ties these to the connection. LogReceived relies on what LogSent remembered of
 * the last line, so a command must be logged before its answer.
 */
#include "mailproto/lk_internet_link.h"

#include <cctype>
#include <optional>
#include <utility>

#include "foundation/message_pump.h"
#include "mailproto/mail_texts.h"
#include "net/cs_connection_entry.h"

namespace lark {
namespace {

// Where the secret of a command line begins: behind "PASS ", or behind the user name of "APOP ".
std::optional<size_t> FindSecret(std::string_view line) {
  if (line.starts_with("PASS ")) return 5;
  // In "APOP ann 1f2e" the last blank is at 8, so the secret begins at 9.
  if (line.starts_with("APOP ")) return line.rfind(' ') + 1;
  return std::nullopt;
}

}  // namespace

bool BackgrounderCommand::Progress(CsDataBlock& block, const CxProgress& progress) {
  // Read before the pump, so the result tells the state at the call.
  const bool hasFailed = block.HasFailed();
  if (!hasFailed) PumpMessages();
  ReportProgress(block, progress);
  return hasFailed;
}

bool BackgrounderCommand::SendLine(LkInternetLink& link, std::string_view text) {
  // A line break within the text would end the command early and make another of the rest. The
  // length 3 keeps the zero character in the set.
  constexpr std::string_view kLineBreakers("\r\n\0", 3);
  if (text.find_first_of(kLineBreakers) != text.npos) return false;
  line_ = text;
  line_ += "\r\n";
  // The block points into line_, a member, so the text outlives this call.
  SetSendBuffer(line_.data(), static_cast<int32_t>(line_.size()));
  SetLength(static_cast<int64_t>(line_.size()));
  link.SendBlock(*this);
  return true;
}

void BackgrounderCommand::SetErrorText(std::string_view text) {
  constexpr size_t kReadableLength = 1000;
  errorText_.clear();
  for (const char c : text.substr(0, kReadableLength)) {
    const char shown = std::isspace(c) ? ' ' : c;
    // Runs of white space become one blank: "-ERR  busy\r\n" gives "-ERR busy", once the end is
    // stripped.
    if (shown != ' ' || !errorText_.ends_with(' ')) errorText_ += shown;
  }
  errorText_.StripChar(' ', kStripEnd);
}

void Pop3InboundCoordinator::StartTransaction(BackgrounderCommand& command, LkInternetLink& link) {
  // The previous command's blocks are withdrawn first. Trackers and current_ are set before Send,
  // so that they are ready for whatever it brings about.
  EndTransaction(link);
  distributor_->AddTracker(command, command);
  distributor_->AddTracker(command, command.Response());
  current_ = &command;
  command.Send(link);
}

void Pop3InboundCoordinator::EndTransaction(LkInternetLink& link) {
  if (!current_) return;
  // Both the distributor and the link must let go of each block, or they would still refer to a
  // command that is over.
  for (CsDataBlock* block : {static_cast<CsDataBlock*>(current_), &current_->Response()}) {
    distributor_->RemoveTracker(*block);
    link.ForgetBlock(*block);
  }
  current_ = nullptr;
}

CsDataBlock* Pop3InboundCoordinator::NextIncomingBlock() {
  return current_ ? &current_->Response() : nullptr;
}

Verdict Pop3InboundCoordinator::BlockDone(CsDataBlock& block, Direction direction) {
  if (!current_) return Verdict::kNobody;
  const Verdict verdict = current_->EvaluateReply(block);
  // Blocks of another mode have no buffer text to log.
  const bool isDialogue = block.SendMode() == CsDataBlock::Mode::kBuffer;
  if (logFile_ && logFile_->IsEnabled() && isDialogue) {
    if (direction == Direction::kSent) {
      LogSent({block.SendBuffer(), static_cast<size_t>(block.Length())});
    } else {
      LogReceived({block.SendBuffer(), static_cast<size_t>(block.Position())});
    }
  }
  return verdict;
}

void Pop3InboundCoordinator::FixedBlockDone(CsDataBlock& block, Direction direction) {
  BlockDone(block, direction);
}

void Pop3InboundCoordinator::LogSent(std::string_view line) {
  // The answer to "RETR 5" stays out of the log until the next line is sent.
  isRetrieving_ = line.size() > 4 && line.starts_with("RETR");
  secret_.clear();
  unlogged_.clear();
  std::string shown(line);
  if (const std::optional<size_t> start = FindSecret(line)) {
    // SendLine ends each line with CR LF, so "PASS abc" has its secret from 5 up to the CR at 8.
    const size_t length = line.find('\r') - *start;
    secret_ = line.substr(*start, length);
    shown.replace(*start, length, LoadString(MailText::kPasswordOmitted));
  }
  logFile_->WriteEntry(LoadString(MailText::kSentPrefix), shown);
}

void Pop3InboundCoordinator::LogReceived(std::string_view bytes) {
  if (isRetrieving_) return;
  unlogged_ += bytes;
  // A secret may come back in two pieces.
  if (!secret_.empty() && !unlogged_.ends_with('\n')) return;
  std::string shown = std::exchange(unlogged_, {});
  const std::string omitted = LoadString(MailText::kPasswordOmitted);
  // An empty secret would match everywhere. The search goes on behind the replacement, which may
  // itself contain the secret.
  for (size_t at = 0; !secret_.empty() && (at = shown.find(secret_, at)) != shown.npos;
       at += omitted.size()) {
    shown.replace(at, secret_.size(), omitted);
  }
  logFile_->WriteEntry(LoadString(MailText::kReceivedPrefix), shown);
}

LkInternetLink::LkInternetLink(CsConnectionEntry& entry, const CsWinPlatformData& platformData,
                               CsConnectionChooser& chooser, CxStateHandler& owner, ZnLogFile* logFile)
    : CsLink(entry, platformData, chooser, owner), coordinator_(logFile), distributor_(coordinator_) {
  // The two need each other: the distributor took the coordinator when it was built, so the way
  // back is set here.
  coordinator_.SetDistributor(distributor_);
  SetClient(&distributor_);
}

void LkInternetLink::NotifyState(StreamState state, const ZNString& text) {
  CsLink::NotifyState(state, text);
  if (state == StreamState::kOpen) Connect();
}

bool MailConnectionChooser::FillEntry(CsConnectionEntry& entry) {
  entry.SetConnectionType(ConnectionType::kTcpIp);
  CsWinSockDataParser parser(entry.Data());
  parser.SetPort(port_);
  parser.HostName() = host_;
  // Comes last, as it puts the port and host set above into the entry's data.
  return parser.WriteData();
}

}  // namespace lark
