#include "prefs/account_sections.h"

namespace lark {

// Accounts of older clients know neither the common check nor the expiry of mail.
void AccountRecord::Complete(const TaggedValue& tagged) {
  if (!tagged.HasField("inCA"_tag)) checkWithAll = true;
  if (ExIT == 0) {
    ExIM = false;
    ExIT = 30;
    ExRM = true;
  }
  if (ExSD == 0) {
    ExSM = false;
    ExSD = 30;
  }
}

void AccountsPrefs::Complete(const TaggedValue& tagged) {
  if (!tagged.HasField("mPas"_tag)) masterPassword = mainAccount.popPassword;
}

}  // namespace lark
