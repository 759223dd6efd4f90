/*
 * Plays the client's part towards the relay. Commands and statuses from the relay come to the
 * interface window, are noted, and are answered from what SetUser left; Ask and Tell go the other
 * way, to the relay's window. Longer texts pass through shared blocks, each with a mutex that
 * guards the bytes and an event that announces them. The thread has to serve messages for the
 * relay to get answers, and WaitUntil does so while it waits.
 */
#include "standin/desktop_client.h"

#include <algorithm>

#include "foundation/big_endian.h"
#include "foundation/errors.h"
#include "foundation/message_pump.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "prefs/tagged_scalar.h"

namespace lark {
namespace {

using std::chrono::milliseconds;

constexpr milliseconds kMutexPatience{1000};

// Looked up for each command, so a relay that starts later or again is found.
WindowHandle FindRelay() { return FindWindow(kRelayWindow, kRelayWindow); }

}  // namespace

// The blocks are declared before the windows, so they exist before a message can need them. The
// destructor removes the windows first for the same reason.
DesktopClient::DesktopClient()
    : selection_(kSelectionBlock, kClientBlockSize),
      currentCheck_(kCurrentCheckBlock, kClientBlockSize),
      loggedUser_(kLoggedUserBlock, kClientBlockSize),
      interfaceWindow_(CreateMessageWindow(
          kClientWindow, kClientWindow,
          [this](WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam) {
            return OnMessage(window, message, wParam, lParam);
          })),
      mainWindow_(CreateMessageWindow(kClientMainWindowClass, "Larkspire", DefWindowProc)) {
  ShowWindow(mainWindow_, Show::kNormal);
}

DesktopClient::~DesktopClient() {
  DestroyWindow(mainWindow_);
  DestroyWindow(interfaceWindow_);
}

uint32_t DesktopClient::OnMessage(WindowHandle window, uint32_t message, uint32_t wParam, uint32_t lParam) {
  if (message == kCommandMessage) return OnCommand(static_cast<ClientCommand>(wParam), lParam);
  // Only commands and statuses become notices; other messages get the default treatment.
  if (message != kStatusMessage) return DefWindowProc(window, message, wParam, lParam);
  notices_.push_back({true, wParam, lParam});
  return 0;
}

uint32_t DesktopClient::OnCommand(ClientCommand command, uint32_t value) {
  // Noted before it is answered, so a command shows up even when the client keeps silent about its
  // user.
  notices_.push_back({false, static_cast<uint32_t>(command), value});
  if (command == ClientCommand::kAttach) return user_.empty() ? kNobodyLoggedIn : kLoggedIn;
  // The zero byte ends the name, as the block may still hold a longer one from before. The flag
  // becomes true only if the write succeeded.
  if (command == ClientCommand::kWriteLoggedUser && answersForUser_)
    wasAskedForUser_ = loggedUser_.Write(user_ + '\0');
  return 0;
}

void DesktopClient::SetUser(std::string_view userFolder) {
  user_ = userFolder;
  // Forgets that the relay asked for the previous user, or WaitForLogin wouldn't wait for the new
  // one.
  wasAskedForUser_ = false;
}

bool DesktopClient::WaitForLogin(milliseconds limit) const {
  // Before that, the relay says that nobody is logged in.
  return WaitUntil([this] { return wasAskedForUser_; }, limit) && Ask(RelayCommand::kIsLoggedIn) == kLoggedIn;
}

bool DesktopClient::IsRelayThere() { return FindRelay() != kNoWindow; }

uint32_t DesktopClient::Ask(RelayCommand command, uint32_t value) {
  return SendMessage(FindRelay(), kCommandMessage, static_cast<uint32_t>(command), value);
}

bool DesktopClient::Tell(RelayCommand command, uint32_t value) {
  return PostMessage(FindRelay(), kCommandMessage, static_cast<uint32_t>(command), value);
}

bool DesktopClient::Block::Write(std::string_view bytes) {
  const std::span<uint8_t> target = memory.Bytes();
  // The size is tested first, so the mutex isn't taken for a text that can't fit. Bytes behind a
  // shorter text keep their old contents.
  if (bytes.size() > target.size() || !mutex.Wait(kMutexPatience)) return false;
  std::copy(bytes.begin(), bytes.end(), target.begin());
  mutex.Release();
  // Set after the release, so a reader that wakes up finds the text complete and the mutex given
  // back.
  return event.Set();
}

bool DesktopClient::WriteSelection(const std::vector<std::string>& entries) {
  TaggedValue list = TaggedValue::MakeList();
  for (const std::string& entry : entries) list.AppendItem(StringToTaggedText(entry));
  TaggedValue record = TaggedValue::MakeRecord();
  record.GetField("surl"_tag) = list;

  std::string bytes;
  const size_t size = record.SerializedSize();
  // Writes the length in four bytes, lowest first, as ReadSelection expects: 0x34 becomes 34 00 00
  // 00.
  for (int shift = 0; shift < 32; shift += 8) bytes += static_cast<char>(size >> shift & 0xFF);
  return selection_.Write(bytes.append(record.Data()));
}

std::string DesktopClient::ReadCurrentCheck() {
  // A signal left from an earlier answer would end the wait below before the new text is there.
  currentCheck_.event.Reset();
  Ask(RelayCommand::kWriteCurrentCheck);
  // The event comes first, because it tells that the relay has written. If it doesn't come in
  // time, the mutex isn't touched and the answer is empty.
  if (!currentCheck_.event.Wait(kMutexPatience) || !currentCheck_.mutex.Wait(kMutexPatience)) return {};
  const std::span<uint8_t> bytes = currentCheck_.memory.Bytes();
  // Without a zero byte the text is the whole block.
  std::string text(bytes.begin(), std::find(bytes.begin(), bytes.end(), 0));
  currentCheck_.mutex.Release();
  return text;
}

uint32_t DesktopClient::VerifyPopUser(std::string_view account, std::string_view password,
                                      std::string_view server, std::string_view dialUpEntry) {
  BigEndianWriter user;
  // Each text follows its length, so an empty dial-up entry still keeps its place, with length 0.
  for (std::string_view text : {account, password, server, dialUpEntry}) {
    user.Long(static_cast<uint32_t>(text.size()));
    user.Text(text);
  }
  constexpr unsigned kOwnerOnly = 0600;
  // The file has to be complete before the command goes out, since Ask returns only when the relay
  // is done.
  ThrowIfWinError(WriteWholeFile(GetWindowsDirectory() + "\\LKUSER.DAT", user.Record(), kOwnerOnly));
  return Ask(RelayCommand::kVerifyPopUser);
}

bool DesktopClient::WaitUntil(const std::function<bool()>& condition, milliseconds limit) {
  // Some conditions change without a message, such as files.
  constexpr milliseconds kLookAgain{50};
  const auto end = std::chrono::steady_clock::now() + limit;
  // The condition is tested before the time, so one that already holds succeeds even with a limit
  // of 0. The answer false can come a little after the limit, because a round of waiting isn't cut
  // short.
  while (!condition()) {
    if (std::chrono::steady_clock::now() > end) return false;
    WaitAndPump(kLookAgain);
  }
  return true;
}

}  // namespace lark
