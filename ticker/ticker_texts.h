/*
 * Ties the numbers of the ticker's texts to their wording and lets callers load a text by its
 * enumerator.
 */
#pragma once

#include <cstdint>

#include "platform/resources.h"

namespace lark {

// Each value has a row in kTickerTexts, and a new one needs its own. The numbers may have gaps, as
// at 109.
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

// The cast selects the overload that takes a plain number; without it this function would call
// itself forever.
inline std::string LoadString(TickerText text) { return LoadString(static_cast<uint32_t>(text)); }

inline const StringTable kTickerTexts{
    {TickerText::kMenuAbout, "&About LK Pro Scrollbell..."},
    {TickerText::kMenuPreferences, "&Preferences..."},
    {TickerText::kMenuShow, "Show LK Pro Scrollbell"},
    {TickerText::kMenuHide, "Hide LK Pro Scrollbell"},
    {TickerText::kClientProgram, "LARKDESK.EXE"},
    {TickerText::kRelayProgram, "larkrelay.exe"},
    {TickerText::kCantRunClient, "\"Can't run Larkspire Pro\""},
    {TickerText::kBoxTitle, "\"Larkspire Scrollbell\""},
    {TickerText::kLoggingIn, "Logging into Larkspire..."},
    {TickerText::kNoRelay, "Error: can't find larkrelay.exe."},
    {TickerText::kNoUserData, "Error: can't get user data from Larkspire."},
    {TickerText::kRelayProblem, "Error: Larkspire Relaymate has a problem... "},
};

}  // namespace lark
