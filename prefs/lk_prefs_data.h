#pragma once

#include "prefs/account_sections.h"
#include "prefs/client_sections.h"
#include "prefs/mapping_sections.h"
#include "prefs/pref_store.h"
#include "prefs/system_sections.h"

namespace lark {

// All preferences of the logged-in user. There is one object at most: made at login, thrown away when the
// user changes or the stores are to be read again.
class LkPrefsData {
 public:
  // Reads all sections, those of the relay first, and writes the defaults of those that were never stored. A
  // section that can't be read ends that with the error of pref_store.h or section_fields.h; the object is
  // there all the same, with defaults from that section on. assert_error when there already is one.
  static void Create();
  static void Destroy();
  // None before the first login.
  static LkPrefsData* Current();

  // Whether the relay's own three sections, which follow, could be read. Else some hold only defaults.
  bool HasRelaySections() const { return hasRelaySections_; }
  const lark::RelaySystemPrefs& RelaySystemPrefs() const { return relaySystem_; }
  // Changes this object alone. The client stores the setting.
  void SetWorkOnline(bool on) { relaySystem_.workOnline = on; }
  const lark::AccountsPrefs& AccountsPrefs() const { return accounts_; }
  const lark::RelaySendReceivePrefs& RelaySendReceivePrefs() const { return relaySendReceive_; }

 private:
  void Load();

  bool hasRelaySections_ = false;
  lark::RelaySystemPrefs relaySystem_;
  lark::AccountsPrefs accounts_;
  lark::RelaySendReceivePrefs relaySendReceive_;
  ClientSystemPrefs clientSystem_;
  ClientSendReceivePrefs clientSendReceive_;
  PagerFaxPrefs pagerFax_;
  SignaturesPrefs signatures_;
  VCardsPrefs vCards_;
  DisplayPrefs display_;
  ReadingPrefs reading_;
  BehaviorPrefs behavior_;
  CompositionPrefs composition_;
  ReturnReceiptPrefs returnReceipts_;
  PrintingPrefs printing_;
  MailerEncodingsPrefs mailerEncodings_;
  XMailerMappingsPrefs xMailerMappings_;
  FormFontMappingsPrefs formFontMappings_;
};

}  // namespace lark
