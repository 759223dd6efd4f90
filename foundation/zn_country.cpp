/*
 * Asks the system for its code page at the first call and answers later ones from the stored
 * result.
 */
#include "foundation/zn_country.h"

#include "platform/text_tables.h"

namespace lark {

ZnCountry& ZnCountry::Instance() {
  static ZnCountry country;
  return country;
}

bool ZnCountry::IsSingleByte() {
  constexpr int kJapanese = 932;
  if (!isSingleByte_) isSingleByte_ = AnsiCodePage() != kJapanese;
  return *isSingleByte_;
}

}  // namespace lark
