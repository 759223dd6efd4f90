/*
 * Gives texts fixed numbers and enters them in a string table, from which LoadString fetches them
 * by number. A new text takes two steps, an enumerator and an entry in kRelayTexts; each
 * enumerator here has its entry. The numbers are written out one by one, so one put in between
 * shifts no other.
 */
#pragma once

#include <cstdint>

#include "platform/resources.h"

namespace lark {

// Names and texts of the program, and what it says of a check or a sending that failed. What the sessions
// themselves say is in mailproto/mail_texts.h.
enum class RelayText : uint32_t {
  // Not for display: the relay's window is looked up by this class name, as the test support does,
  // so both sides must change together.
  kMainWindowClass = 33001,
  kAlreadyRunning = 33016,
  // In the menu texts '&' stands before the letter that is underlined, and a tab parts the name
  // from its shortcut.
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
  // Pieces that end in '|', a heading and its text by turns: three pairs.
  kCredits = 33240,
  kVersion = 33241,
  kProgramName = 33249,
  kMenuCheckMail = 33250,
  kMenuSendMail = 33251,
  // This and the next two name files and a function, and are not words for the user; a translation
  // must leave them alone.
  kAboutLibrary = 33300,
  kAboutExport = 33301,
  kTickerProgram = 33302,
  kSmtpErrorTitle = 33408,
  kServerTooSimple = 33409,
  // Ends in a blank, as kPopErrorTitle does, so that more text can follow directly.
  kServicing = 33411,
  kAskToStop = 33415,
  kErrorTitle = 33426,
  kPopErrorTitle = 33427,
  kServerNotFound = 33428,
  kCouldNotConnect = 33429,
  kLoginRefused = 33430,
  kSettingsUnreadable = 33432,
};

// A scoped enum doesn't turn into a number by itself. The cast picks the overload for numbers, so
// this one doesn't call itself.
inline std::string LoadString(RelayText text) { return LoadString(static_cast<uint32_t>(text)); }

// Being inline, it is one object for the whole program, however many files include this header.
inline const StringTable kRelayTexts{
    {RelayText::kMainWindowClass, "VERerevide 3.7"},
    {RelayText::kAlreadyRunning, "An instance of the Larkspire Relaymate is already running."},
    {RelayText::kMenuOpenClient, "Open Larkspire\tCtrl+O"},
    {RelayText::kMenuAcknowledge, "&Acknowledge Notification\tCtrl+A"},
    {RelayText::kMenuAbout, "About &Larkspire Relaymate..."},
    {RelayText::kMenuUserInformation, "Current User &Information..."},
    {RelayText::kMenuWorkOffline, "&Work Offline"},
    {RelayText::kMenuWorkOnline, "&Work Online"},
    {RelayText::kMenuCancel, "Immediately Cancel"},
    {RelayText::kMenuClose, "&Close"},
    {RelayText::kMenuOpenTicker, "Open LK Pro Scrollbell"},
    {RelayText::kCantInitialize, "Error initializing Larkspire for Windows!  Closing Larkspire Relaymate."},
    {RelayText::kClientNotFound,
     "The Larkspire application could not be found to launch.\n Ensure that the application and the LK "
     "Relaymate are located in the same directory."},
    {RelayText::kCredits,
     "Larkspire Relaymate|Fetches and sends your mail while you work.|Message conversion|Turns Internet "
     "mail into Larkspire messages and back.|Qt|Windows, menus and pictures are drawn by Qt, which may be "
     "used "
     "under the GNU Lesser General Public License, version 3.|"},
    {RelayText::kVersion, "2.0.2"},
    {RelayText::kProgramName, "Larkspire Relaymate"},
    {RelayText::kMenuCheckMail, "C&heck Mail Now"},
    {RelayText::kMenuSendMail, "Se&nd Mail Now"},
    {RelayText::kAboutLibrary, "LARKCREDITS.DLL"},
    {RelayText::kAboutExport, "ShowAnyAbout"},
    {RelayText::kTickerProgram, "LARKMARQUEE.EXE"},
    {RelayText::kSmtpErrorTitle, "Larkspire SMTP Error!"},
    {RelayText::kServerTooSimple,
     "This POP3 server does not support the UIDL or TOP command.  The leave mail on server until deleted and "
     "do not download large messages preferences can not be supported"},
    {RelayText::kServicing, "Servicing: "},
    {RelayText::kAskToStop,
     "Performing this action will stop the current message transfer.  Do you want to continue?"},
    {RelayText::kErrorTitle, "Larkspire Pro Relaymate Error"},
    {RelayText::kPopErrorTitle, "POP3 Error: "},
    {RelayText::kServerNotFound,
     "The POP3 server cannot be found. Make sure that the server address is correct."},
    {RelayText::kCouldNotConnect, "Could not connect. Please check your account settings."},
    {RelayText::kLoginRefused, "Bad user name or password. Please check your account settings."},
    {RelayText::kSettingsUnreadable, "The settings of the current user could not be read."},
};

}  // namespace lark
