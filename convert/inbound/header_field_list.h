#pragma once

#include "convert/desktopmsg/field_template.h"
#include "convert/header/mail_header.h"

namespace lark {

// The fields of a received header that a form may show. `rawHeader` is the header read in HeaderMode::kRaw,
// `header` the same one in HeaderMode::kFields; only its date is used, as "09-Dec-1998 13:05:07 -0500".
//
// Of several fields with one name the first counts. Values that don't fit a short string are left out.
HeaderValueTable MapHeaderFields(const MailHeader& rawHeader, const MailHeader& header);

}  // namespace lark
