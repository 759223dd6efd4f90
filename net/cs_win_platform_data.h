#pragma once

#include <cstdint>

#include "foundation/zn_string.h"

namespace lark {

// Whether a connection dials before a mail session and hangs up after it, and through which dial-up entry.
// Both switches follow the user's settings until somebody sets them.
class CsWinPlatformData {
 public:
  // Option bits of the user's settings.
  static constexpr uint32_t kOptionDial = 0x400;
  static constexpr uint32_t kOptionHangUp = 0x800;

  // Leaves the two switches as they are.
  void LoadDefaults(uint32_t optionBits, const ZNString& entryName);

  // On only when the settings allow it.
  void SetDialUp(bool on);
  void SetHangUp(bool on);

  // A dial switch that nobody has set goes on with a name and off without; a hang-up switch then follows it.
  void SetEntryName(const ZNString& name);
  const ZNString& EntryName() const { return entryName_; }

  bool ShouldDial() const;
  bool ShouldHangUp() const;

 private:
  enum class Switch { kOff, kOn, kDefault };
  static bool IsOn(Switch value, bool fallback);

  Switch dial_ = Switch::kDefault;
  Switch hangUp_ = Switch::kDefault;
  bool defaultDial_ = false;
  bool defaultHangUp_ = false;
  ZNString entryName_;
};

}  // namespace lark
