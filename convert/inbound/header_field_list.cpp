#include "convert/inbound/header_field_list.h"

#include "convert/core/errors.h"

namespace lark {
namespace {

constexpr std::string_view kDate = "date";

}  // namespace

HeaderValueTable MapHeaderFields(const MailHeader& rawHeader, const MailHeader& header) {
  HeaderValueTable values;
  for (size_t position = 1; position <= rawHeader.FieldCount(); ++position) {
    if (rawHeader.FieldKind(position) != HeaderNodeKind::ExtensionField) continue;
    try {
      auto [name, value] = rawHeader.GetExtensionField(position);
      if (name == kDate || value.TotalSize() >= CharsetString::kCapacity) continue;
      values.emplace(name, value.ToMacString().View());
    } catch (const mac_error&) {
      // A field that can't be shown leaves the others alone.
    }
  }
  if (size_t position = header.FindField(HeaderNodeKind::DateField)) {
    try {
      values.emplace(kDate, header.GetDate(position).ToText());
    } catch (const mac_error&) {
      // A date that nobody understands counts as none.
    }
  }
  return values;
}

}  // namespace lark
