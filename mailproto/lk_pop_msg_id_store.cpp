#include "mailproto/lk_pop_msg_id_store.h"

#include "mailproto/listing_line.h"

namespace lark {

bool LkPopMsgIDStore::Load() {
  entries_.clear();
  if (!file_.Open(kOpenRead)) return false;
  std::string line;
  ListingLine kind;
  while ((kind = ReadListingLine(file_, line)) == ListingLine::kEntry) {
    LkPopUniqueMsgID entry;
    if (entry.ParseLine(line)) entries_.push_back(std::move(entry));
  }
  file_.Close();
  return kind == ListingLine::kLast;
}

}  // namespace lark
