#include "convert/mime/part_roles.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "convert/coders/latin1_text.h"
#include "convert/coders/rtf_document.h"

namespace lark {
namespace {

// Whether we can show a part as the text of a message.
bool IsMessageText(const CMailPart& part) {
  return part.Is("text", "html") || part.Is("text", "enriched") || part.Is("text", "plain") ||
         part.Is("application", "larkspire") || part.type == "multipart";
}

// Text that stands in a multipart to be read there. An invitation is more than that.
bool IsText(const CMailPart& part) {
  const bool isText = part.type.empty() || (part.type == "text" && part.subtype != "calendar");
  return isText && part.role == PartRole::kText && !part.isAttachment;
}

bool HoldsText(const CMailPart& part) {
  if (part.type != "multipart") return IsText(part) || part.Is("application", "larkspire");
  return std::ranges::any_of(part.children, [](const auto& child) { return HoldsText(*child); });
}

bool IsBlankText(const CMailPart& text) {
  bool isBlank = true;
  if (text.subtype == "html") {
    uint8_t charset = text.charset;
    const auto page = ReadAsLatin1(std::make_unique<BorrowedStream>(*text.decodedStream), charset);
    VELLO_File noOutput;
    VelloConvertorStream input(*page, noOutput);
    isBlank = !HasHtmlWords(input, charset);
  }
  for (std::string_view block; isBlank && !(block = text.decodedStream->TakeBlock()).empty();) {
    isBlank = block.find_first_not_of(" \t\r\n") == std::string_view::npos;
  }
  text.decodedStream->Reset();
  return isBlank;
}

// Whether nobody would see anything in a form of the text.
bool IsBlank(CMailPart& form) {
  if (form.type == "multipart") {
    return std::ranges::all_of(form.children, [](const auto& child) {
      return IsBlank(*child) || !(HoldsText(*child) || child->isPictureOfText);
    });
  }
  if (!(form.type.empty() || form.type == "text") || !form.decodedStream) return false;
  if (!form.isBlank) form.isBlank = IsBlankText(form);
  return *form.isBlank;
}

bool HasWords(CMailPart& part) { return HoldsText(part) && !IsBlank(part); }

// Some mailers put files among the alternatives of the text, and some give the text a name. A copy in the
// client's own format has none.
bool IsFileAmongAlternatives(const CMailPart& part) {
  const bool isNamedText = part.type == "text" && IsMessageText(part);
  const bool isDamagedCopy = part.Is("application", "x-damaged") && part.name.empty();
  const bool isForm = (isNamedText || isDamagedCopy) && !part.isAttachment;
  return !isForm && !HoldsText(part);
}

using Parts = std::vector<std::unique_ptr<CMailPart>>;

// Takes the files out of a form of the text that isn't shown. The pictures that it alone shows stay in it.
void TakeFiles(CMailPart& form, Parts& files) {
  for (auto& child : form.children) {
    const bool isWhole = child->children.empty() || child->Is("multipart", "appledouble");
    const bool isShownInText = child->isPictureOfText && form.Is("multipart", "related");
    if (!isWhole) {
      TakeFiles(*child, files);
    } else if (!IsText(*child) && !isShownInText) {
      files.push_back(std::move(child));
    }
  }
}

// The last alternative of a kind that we can show wins, unless there is nothing in it. Answers the other one.
std::unique_ptr<CMailPart> ChooseAlternative(std::unique_ptr<CMailPart>& choice,
                                             std::unique_ptr<CMailPart> candidate,
                                             CurrentTextPart& textPart) {
  if (choice && !choice->type.empty() && !IsMessageText(*candidate)) return candidate;
  if (choice && IsBlank(*candidate) && !IsBlank(*choice)) return candidate;
  if (choice && choice->Is("text", "html") && candidate->Is("application", "larkspire")) {
    textPart.Keep(std::move(choice));
  }
  return std::exchange(choice, std::move(candidate));
}

}  // namespace

void SettleParts(CMailPart& multipart, Parts parts, CurrentTextPart& textPart) {
  const bool isAlternative = multipart.subtype == "alternative";
  std::unique_ptr<CMailPart> choice, undeclaredText;
  Parts others;
  for (auto& part : parts) {
    if (isAlternative && !IsFileAmongAlternatives(*part)) {
      auto unchosen = ChooseAlternative(choice, std::move(part), textPart);
      if (unchosen) TakeFiles(*unchosen, others);
      if (unchosen && unchosen->type.empty() && HasWords(*unchosen)) undeclaredText = std::move(unchosen);
    } else {
      others.push_back(std::move(part));
    }
  }
  // The chosen form is the text, even where a mailer gives names to all of them.
  if (choice && choice->type == "text") choice->role = PartRole::kText;
  // Text that doesn't declare its type gives way even to an empty page or a damaged copy.
  if (undeclaredText && !HasWords(*choice)) others.push_back(std::move(undeclaredText));
  if (choice && others.empty()) {
    multipart = std::move(*choice);
    return;
  }
  const bool hasText =
      choice || std::ranges::any_of(others, [](const auto& other) { return IsMessageText(*other); });
  if (choice) multipart.AddChild(std::move(choice));
  const bool isReport = multipart.Is("multipart", "report") &&
                        std::ranges::any_of(others, [](const auto& other) { return HasWords(*other); });
  for (auto& other : others) {
    if (hasText && other->Is("text", "calendar")) other->role = PartRole::kFile;
    if (isReport && other->enclosesFiles) other->role = PartRole::kFile;  // the mail that came back
    other->mayBeCopy = isAlternative && other->decodedStream && other->role == PartRole::kFile;
    multipart.AddChild(std::move(other));
  }
}

}  // namespace lark
