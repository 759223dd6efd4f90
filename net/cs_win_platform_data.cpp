#include "net/cs_win_platform_data.h"

namespace lark {

void CsWinPlatformData::LoadDefaults(uint32_t optionBits, const ZNString& entryName) {
  defaultDial_ = (optionBits & kOptionDial) != 0;
  defaultHangUp_ = (optionBits & kOptionHangUp) != 0;
  entryName_ = entryName;
}

void CsWinPlatformData::SetDialUp(bool on) { dial_ = on && defaultDial_ ? Switch::kOn : Switch::kOff; }

void CsWinPlatformData::SetHangUp(bool on) { hangUp_ = on && defaultHangUp_ ? Switch::kOn : Switch::kOff; }

void CsWinPlatformData::SetEntryName(const ZNString& name) {
  if (dial_ == Switch::kDefault) dial_ = name.IsEmpty() ? Switch::kOff : Switch::kOn;
  if (hangUp_ == Switch::kDefault) hangUp_ = dial_;
  entryName_ = name;
}

bool CsWinPlatformData::ShouldDial() const { return IsOn(dial_, defaultDial_) && !entryName_.IsEmpty(); }

bool CsWinPlatformData::ShouldHangUp() const { return IsOn(hangUp_, defaultHangUp_); }

bool CsWinPlatformData::IsOn(Switch value, bool fallback) {
  return value == Switch::kDefault ? fallback : value == Switch::kOn;
}

}  // namespace lark
