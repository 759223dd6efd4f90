#pragma once

#include <cstdint>

#include "platform/resources.h"

namespace lark {

enum class TickerText : uint32_t {
  kMenuAbout = 101,
  kMenuPreferences = 102,
  kMenuShow = 103,
  kMenuHide = 104,
  kClientProgram = 105,
  kRelayProgram = 106,
  kCantRunClient = 107,
  kBoxTitle = 108,
  kLoggingIn = 110,
  kNoRelay = 111,
  kNoUserData = 112,
  kRelayProblem = 113,
};

inline std::string LoadString(TickerText text) { return LoadString(static_cast<uint32_t>(text)); }

inline const StringTable kTickerTexts{
    {101, "&About LK Pro Scrollbell..."},
    {102, "&Preferences..."},
    {103, "Show LK Pro Scrollbell"},
    {104, "Hide LK Pro Scrollbell"},
    {105, "LARKDESK.EXE"},
    {106, "larkrelay.exe"},
    {107, "\"Can't run Larkspire Pro\""},
    {108, "\"Larkspire Scrollbell\""},
    {110, "Logging into Larkspire..."},
    {111, "Error: can't find larkrelay.exe."},
    {112, "Error: can't get user data from Larkspire."},
    {113, "Error: Larkspire Relaymate has a problem... "},
};

}  // namespace lark
