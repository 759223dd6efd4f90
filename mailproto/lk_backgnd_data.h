#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/zn_string.h"
#include "net/cs_win_platform_data.h"

namespace lark {

// The working set of one transfer: the settings and folders of the logged-in user, and those of the account
// and mailbox whose turn it is. Whoever starts a session fills it in before; sessions, delivery and outbox
// read it. Folders are "C:\...\" with a backslash at the end, indexes the file names in them.
struct LkBackgndData {
  // Bits of `optionFlags`.
  static constexpr uint16_t kSoundForNewMail = 0x01;
  static constexpr uint16_t kFlashForNewMail = 0x02;
  static constexpr uint16_t kSendWithCheck = 0x20;
  static constexpr uint16_t kLeaveOnServer = 0x80;  // else a message that was fetched whole is deleted there
  // The inbox keeps the server's identifiers, and messages above the size limit are fetched in part.
  static constexpr uint16_t kTrackIdentifiers = 0x100;
  static constexpr uint16_t kWorkOffline = 0x200;
  static constexpr uint16_t kDial = CsWinPlatformData::kOptionDial;
  static constexpr uint16_t kHangUp = CsWinPlatformData::kOptionHangUp;

  bool HasOption(uint16_t bits) const { return (optionFlags & bits) != 0; }
  bool LeavesOnServer() const { return HasOption(kLeaveOnServer); }
  bool TracksIdentifiers() const { return HasOption(kLeaveOnServer | kTrackIdentifiers); }

  // Takes "user@host", ":" and a port, ":" and "n" for no APOP; both additions are optional, in any order.
  void SetPopServer(std::string_view text);

  uint16_t optionFlags = 0;
  int32_t sizeLimit = 0;            // bytes
  uint16_t notificationRepeat = 0;  // minutes; 0 for no repetition
  uint16_t errorBoxTimeout = 0;     // minutes

  ZNString accountName;
  ZNString mailboxName;  // the server folder whose turn it is
  ZNString popServer;    // "user@host"
  uint16_t popPort = 110;
  ZNString password;
  bool useApop = true;  // where the server offers it
  ZNString smtpServer;  // host name
  uint16_t smtpPort = 25;
  ZNString senderAddress;

  ZNString inboxFolder;
  ZNString inboxIndex;
  ZNString outboxFolder;
  ZNString outboxIndex;
  ZNString trashFolder;  // nothing reads it, nor its index
  ZNString trashIndex;
  ZNString sentMailFolder;
  ZNString sentMailIndex;
  ZNString workFolder;  // "BckgWork": work files and lists of identifiers
  ZNString installFolder;
  ZNString deadMailFolder;  // raw text of mail that can't be converted
  ZNString formName;        // handed to the conversion, which doesn't go by it
  ZNString newMailSound;
  ZNString urgentMailSound;
  ZNString programPath;  // nothing reads it
};

// Takes a server text apart: the host, then fields behind ":" of which one that starts with a digit is the
// port and "n" clears `flag` (which may be null). False when there is no host.
bool ParseServerText(std::string_view text, uint16_t defaultPort, ZNString& host, uint16_t& port, bool* flag);

}  // namespace lark
