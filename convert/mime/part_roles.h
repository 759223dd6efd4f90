#pragma once

#include <memory>
#include <vector>

#include "convert/mime/mail_part.h"

namespace lark {

// Judges what each part of a multipart is to whoever reads the message, and gives the multipart its children.
// Of the forms of a text only the best one stays, with the files of all; where it is the only child, the
// multipart turns into it. A page that gives way to a message in the desktop client's own format goes to
// `textPart`.
void SettleParts(CMailPart& multipart, std::vector<std::unique_ptr<CMailPart>> parts,
                 CurrentTextPart& textPart);

}  // namespace lark
