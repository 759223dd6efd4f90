#include "prefs/lk_prefs_data.h"

#include <memory>

namespace lark {
namespace {

std::unique_ptr<LkPrefsData> current;

template <PrefRecord Record>
void LoadSection(PrefStore store, std::string_view name, Record& record) {
  const TaggedValue stored = ReadPrefSection(store, name);
  if (stored.IsEmpty()) {
    WritePrefSection(store, name, ToTagged(record));
  } else {
    FromTagged(record, stored);
  }
}

}  // namespace

LkPrefsData* LkPrefsData::Current() { return current.get(); }

void LkPrefsData::Create() {
  if (current) throw assert_error();
  current = std::make_unique<LkPrefsData>();
  current->Load();
}

void LkPrefsData::Destroy() { current.reset(); }

void LkPrefsData::Load() {
  LoadSection(PrefStore::kRelay, "System", relaySystem_);
  LoadSection(PrefStore::kRelay, "Accounts", accounts_);
  LoadSection(PrefStore::kRelay, "Send & Receive", relaySendReceive_);
  hasRelaySections_ = true;
  LoadSection(PrefStore::kClient, "System", clientSystem_);
  LoadSection(PrefStore::kClient, "Send & Receive", clientSendReceive_);
  LoadSection(PrefStore::kClient, "Pager & Fax", pagerFax_);
  LoadSection(PrefStore::kClient, "Signatures", signatures_);
  LoadSection(PrefStore::kClient, "Personal vCards", vCards_);
  LoadSection(PrefStore::kClient, "Display", display_);
  LoadSection(PrefStore::kClient, "Reading", reading_);
  LoadSection(PrefStore::kClient, "Behavior", behavior_);
  LoadSection(PrefStore::kClient, "Composition", composition_);
  LoadSection(PrefStore::kClient, "Return Receipts", returnReceipts_);
  LoadSection(PrefStore::kClient, "Printing", printing_);
  LoadSection(PrefStore::kClient, "Mailer Encodings", mailerEncodings_);
  LoadSection(PrefStore::kClient, "X-Mailer Mappings", xMailerMappings_);
  LoadSection(PrefStore::kClient, "Form Font Mappings", formFontMappings_);
}

}  // namespace lark
