#include "convert/mime/mail_part.h"

#include "convert/mime/part_tree_reader.h"

namespace lark {

void CMailPart::ReadContentParams(const MailHeader& header, FileStream& message, CurrentTextPart& textPart) {
  PartTreeReader(message, textPart).ReadEntity(*this, header);
}

void CMailPart::AddChild(std::unique_ptr<CMailPart> child) {
  child->index = children.size() + 1;
  children.push_back(std::move(child));
}

}  // namespace lark
