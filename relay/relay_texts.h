#pragma once

#include <cstdint>

#include "platform/resources.h"

namespace lark {

// Names and texts of the program itself; those of mail sessions are in mail_texts.h.
enum class RelayText : uint32_t {
  kMainWindowClass = 33001,
  kAlreadyRunning = 33016,
  kMenuOpenClient = 33033,
  kMenuAcknowledge = 33034,
  kMenuAbout = 33035,
  kMenuUserInformation = 33036,
  kMenuWorkOffline = 33037,
  kMenuWorkOnline = 33038,
  kMenuCancel = 33039,
  kMenuClose = 33040,
  kMenuOpenTicker = 33041,
  kCantInitialize = 33200,
  kClientNotFound = 33210,
  kCredits = 33240,
  kVersion = 33241,
  kProgramName = 33249,
  kMenuCheckMail = 33250,
  kMenuSendMail = 33251,
  kAboutLibrary = 33300,
  kAboutExport = 33301,
  kTickerProgram = 33302,
  kSmtpErrorTitle = 33408,
  kServerTooSimple = 33409,
  kServicing = 33411,
  kAskToStop = 33415,
  kErrorTitle = 33426,
  kPopErrorTitle = 33427,
  kServerNotFound = 33428,
  kCouldNotConnect = 33429,
  kLoginRefused = 33430,
  kSettingsUnreadable = 33432,
};

inline std::string LoadString(RelayText text) { return LoadString(static_cast<uint32_t>(text)); }

inline const StringTable kRelayTexts{
    {33001, "VERerevide 3.7"},
    {33016, "An instance of the Larkspire Relaymate is already running."},
    {33033, "Open Larkspire\tCtrl+O"},
    {33034, "&Acknowledge Notification\tCtrl+A"},
    {33035, "About &Larkspire Relaymate..."},
    {33036, "Current User &Information..."},
    {33037, "&Work Offline"},
    {33038, "&Work Online"},
    {33039, "Immediately Cancel"},
    {33040, "&Close"},
    {33041, "Open LK Pro Scrollbell"},
    {33200, "Error initializing Larkspire for Windows!  Closing Larkspire Relaymate."},
    {33210,
     "The Larkspire application could not be found to launch.\n Ensure that the application and the LK "
     "Relaymate are located in the same directory."},
    {33240,
     "Larkspire Relaymate|Fetches and sends your mail while you work.|Message conversion|Turns Internet "
     "mail into Larkspire messages and back.|Qt|Windows, menus and pictures are drawn by Qt, which may be "
     "used "
     "under the GNU Lesser General Public License, version 3.|"},
    {33241, "2.0.2"},
    {33249, "Larkspire Relaymate"},
    {33250, "C&heck Mail Now"},
    {33251, "Se&nd Mail Now"},
    {33300, "LARKCREDITS.DLL"},
    {33301, "ShowAnyAbout"},
    {33302, "LARKMARQUEE.EXE"},
    {33408, "Larkspire SMTP Error!"},
    {33409,
     "This POP3 server does not support the UIDL or TOP command.  The leave mail on server until deleted and "
     "do not download large messages preferences can not be supported"},
    {33411, "Servicing: "},
    {33415, "Performing this action will stop the current message transfer.  Do you want to continue?"},
    {33426, "Larkspire Pro Relaymate Error"},
    {33427, "POP3 Error: "},
    {33428, "The POP3 server cannot be found. Make sure that the server address is correct."},
    {33429, "Could not connect. Please check your account settings."},
    {33430, "Bad user name or password. Please check your account settings."},
    {33432, "The settings of the current user could not be read."},
};

}  // namespace lark
