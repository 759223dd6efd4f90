/*
 * Carries messages between the relay and the desktop client. Commands arrive at a hidden window
 * and go to the handler given at construction, whose number is the answer. Messages to the client
 * go to a window found by name and kept in partner_, which FindClientWindow refreshes.
 * ReadSelection takes the user's picks from a shared block and accepts them only as a complete,
 * readable record.
 */
#include "relay/backgrnd_lk_comm.h"

#include "prefs/data_folders.h"
#include "prefs/tagged_scalar.h"

namespace lark {
namespace {

// The lowest byte comes first, so the loop runs from the fourth byte down. The caller must have
// made sure of four bytes.
uint32_t LittleEndianLong(std::string_view bytes) {
  uint32_t number = 0;
  for (size_t i = 4; i-- > 0;) number = number << 8 | static_cast<uint8_t>(bytes[i]);
  return number;
}

}  // namespace

BackgrndLkComm::BackgrndLkComm(CommandHandler onCommand) : onCommand_(std::move(onCommand)) {
  // The window calls back into this object, so the destructor has to destroy it while the object
  // still stands.
  window_ = CreateMessageWindow(kRelayWindow, kRelayWindow,
                                std::bind_front(&BackgrndLkComm::InterfaceWndProc, this));
}

BackgrndLkComm::~BackgrndLkComm() {
  if (IsReady()) DestroyWindow(window_);
}

uint32_t BackgrndLkComm::InterfaceWndProc(WindowHandle window, uint32_t message, uint32_t wParam,
                                          uint32_t lParam) {
  if (message == kCommandMessage) return onCommand_(static_cast<RelayCommand>(wParam), lParam);
  return DefWindowProc(window, message, wParam, lParam);
}

bool BackgrndLkComm::FindClientWindow() {
  partner_ = FindWindow(kClientWindow, kClientWindow);
  return partner_ != kNoWindow;
}

bool BackgrndLkComm::ClientWindowExists() const {
  // Unlike FindClientWindow, this leaves partner_ as it was.
  return FindWindow(kClientWindow, kClientWindow) != kNoWindow;
}

bool BackgrndLkComm::PostIfClientPresent(ClientCommand command) {
  return FindClientWindow() && Post(static_cast<uint32_t>(command), 0);
}

bool BackgrndLkComm::AttachClient() {
  // Any answer but kNobodyLoggedIn counts as a user to be logged in. Without a client window
  // nothing is sent and the result is false.
  return FindClientWindow() && Send(static_cast<uint32_t>(ClientCommand::kAttach), 0) != kNobodyLoggedIn;
}

void BackgrndLkComm::PostToClient(uint16_t code, uint16_t first, uint16_t second) {
  // The second value fills the upper half: 0x5678 and 0x1234 travel as 0x12345678. A failed post
  // leads to one new lookup and one more try, after which the report is dropped.
  const auto post = [&] {
    return PostMessage(partner_, kStatusMessage, code, uint32_t{second} << 16 | first);
  };
  // The window that was there the last time is mostly still there.
  if (!post() && FindClientWindow()) post();
}

bool BackgrndLkComm::RaiseClientWindow() {
  const WindowHandle mainWindow = FindWindow(kClientMainWindowClass, "");
  if (!FindClientWindow() || mainWindow == kNoWindow) return false;
  if (IsIconic(mainWindow)) PostMessage(mainWindow, kWmSysCommand, kScRestore, 0);
  if (IsWindowVisible(mainWindow)) BringWindowToTop(mainWindow);
  return true;
}

bool BackgrndLkComm::StartClient() { return StartCompanion("LARKDESK.EXE"); }

void BackgrndLkComm::NotifyTickerClosing() {
  const WindowHandle ticker = FindWindow(kTickerWindowClass, kTickerWindowTitle);
  if (ticker != kNoWindow) PostMessage(ticker, kNoticeMessage, kRelayCloses, 0);
}

std::optional<SelectionList> ReadSelection(SharedText& block) {
  constexpr size_t kLengthSize = 4;
  const std::optional<std::string> contents = block.Read();
  if (!contents || contents->size() < kLengthSize) return std::nullopt;
  const std::string_view record = std::string_view(*contents).substr(kLengthSize);
  const uint32_t length = LittleEndianLong(*contents);
  // The length is only the writer's claim and is compared unsigned, so a negative one is refused
  // as too large.
  if (length > record.size()) return std::nullopt;
  try {
    TaggedValue selection;
    // Just the stated bytes are parsed. What an earlier, longer record left behind them is
    // ignored.
    selection.Attach(record.substr(0, length));
    if (!selection.IsRecord() || !selection.HasField("surl"_tag)) return std::nullopt;
    const TaggedValue entries = selection.GetField("surl"_tag);
    SelectionList list;
    for (size_t i = 0; i < entries.Count(); ++i) list.push_back(TaggedValueToString(entries.GetItem(i)));
    return list;
  } catch (const data_error&) {
    return std::nullopt;
  }
}

}  // namespace lark
