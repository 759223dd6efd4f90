#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/windows.h"

namespace lark {

// What the programs of one user say to each other: the desktop client, the relay, the ticker and the form
// editor. Each has a hidden window where messages arrive; texts lie in blocks of memory that they share.

// Windows. Where there is one name, class and title are the same.
constexpr char kRelayWindow[] = "BckgndLkInterfaceWindow";
constexpr char kClientWindow[] = "LkBckgndInterfaceWindow";
constexpr char kClientMainWindowClass[] = "LarkspireMainWindow";  // the one that the user sees
constexpr char kFormEditorWindowClass[] = "LarkspireFormEditorClass";
constexpr char kTickerWindowClass[] = "LkTickerHiddenClass";
constexpr char kTickerWindowTitle[] = "LkHiddenWindow";

// To the relay and to the desktop client: wParam is a RelayCommand or a ClientCommand, lParam its value.
constexpr uint32_t kCommandMessage = kWmUser + 50;
// From the relay to the client: wParam is a RelayStatus, lParam holds its first value in the low half and its
// second in the high one.
constexpr uint32_t kStatusMessage = kWmUser + 51;
// To the client's main window and to the ticker: wParam is one of the notices below.
constexpr uint32_t kNoticeMessage = kWmUser;

enum class RelayCommand : uint32_t {
  kVerifyPopUser = 101,    // tries the login in the current-user file; answers a PopUserVerdict
  kWriteTickerUser = 250,  // the user's folder name, into kTickerUserBlock
  kIsLoggedIn = 400,       // answers kLoggedIn or kNobodyLoggedIn
  kReloadPrefs = 401,
  kLogOut = 402,
  kLogIn = 500,        // takes over the client's current user
  kStopRequest = 502,  // its value holds the bits of StopRequest
  kCheckAndSend = 503,
  kSendIfAllowed = 504,
  kAcknowledge = 505,  // the notice of new mail
  kSetHold = 506,      // no checks of its own any more
  kClearHold = 507,
  kFetchRequested = 508,  // only the mails that the user wants whole
  kCheckMail = 509,
  kSendMail = 510,
  kIsIdle = 512,  // answers 1, or 0 in the middle of a transfer
  kCheckInbox = 513,
  kReportStatus = 514,
  kInterfaceVersion = 515,
  kCheckSelected = 516,  // the entries in kSelectionBlock, like the next one and kCheckAndSendSelected
  kSendSelected = 517,
  kStopTransfer = 518,
  kCheckAndSendSelected = 519,
  kWriteCurrentCheck = 520,  // the account whose turn it is, into kCurrentCheckBlock
  kWriteLoggedUser = 521,    // the user's folder name, into kLoggedUserBlock
};

enum StopRequest : uint32_t { kStop = 1, kQuit = 2, kStopAndLogOut = 4 };

// Answers to RelayCommand::kIsLoggedIn and ClientCommand::kAttach.
constexpr uint32_t kLoggedIn = 300;
constexpr uint32_t kNobodyLoggedIn = 301;

enum PopUserVerdict : uint32_t {
  kUserAccepted = 200,
  kVerifyFailed = 201,
  kUserRefused = 202,
  kServerNotFound = 203,
};

enum class ClientCommand : uint32_t {
  kAttach = 204,  // the relay has started; answers whether a user is logged in to the client
  kNotificationDone = 205,
  kOutboxSent = 206,
  kOnlineSettingChanged = 207,
  kMailArrived = 208,
  kWriteLoggedUser = 209,  // the client's user, into kLoggedUserBlock
};

enum RelayStatus : uint16_t {
  kStatusNextCheck = 1,  // first and second value: low and high half of its time
  kStatusOffline = 2,
  kStatusReceiving = 3,
  kStatusSending = 4,
  kStatusReceived = 5,
  kStatusSent = 6,
  kStatusSendingMessage = 7,    // its number
  kStatusReceivingMessage = 8,  // its number, and how many there are
  kStatusListing = 10,
  kStatusDeleting = 11,
};

// Notices to the client's main window.
constexpr uint32_t kFormsChanged = 17;

// Notices to the ticker.
constexpr uint32_t kShowTicker = 1028;
constexpr uint32_t kRelayCloses = 1029;

// Shared blocks, for SharedText.
constexpr char kSelectionBlock[] = "LKBGSelectionGlobalData";
constexpr char kCurrentCheckBlock[] = "LKBGCurrentCheckData";
constexpr char kLoggedUserBlock[] = "LKBGLoggedUserData";
constexpr size_t kClientBlockSize = 4096;  // of these three
constexpr char kTickerUserBlock[] = "DOZOLoggedUserData";
constexpr size_t kTickerBlockSize = 512;

// The relay's pictures in the notification area, by their resource numbers.
constexpr uint16_t kIconIdle = 3000;
constexpr uint16_t kIconFlashOnline = 3001;  // the first of four
constexpr uint16_t kIconOffline = 3006;
constexpr uint16_t kIconApop = 3007;
constexpr uint16_t kIconConnect = 3008;
constexpr uint16_t kIconDelete = 3009;
constexpr uint16_t kIconList = 3010;
constexpr uint16_t kIconPassword = 3012;
constexpr uint16_t kIconQuit = 3013;
constexpr uint16_t kIconUserName = 3014;
constexpr uint16_t kIconSmtpStart = 3015;
constexpr uint16_t kIconSmtpEnd = 3016;
constexpr uint16_t kIconConvert = 3040;       // the first of three, like kIconReceive and kIconSend
constexpr uint16_t kIconFlashOffline = 3050;  // the first of four
constexpr uint16_t kIconReceive = 4000;
constexpr uint16_t kIconSend = 4003;
constexpr uint16_t kIconMessageBox = 4006;

}  // namespace lark
