/*
 * Picks the form that a received message is laid out in. FormForMail remembers the last form for
 * each thread and goes back to the disk only for another folder, another charset or after a
 * second. The file is read by OpenFormFile, and BuiltInForm steps in when there is no usable file,
 * when it has fewer than two edit fields, or on a mac_error other than a cancel.
 */
#include "convert/inbound/form_lookup.h"

#include "convert/coders/charset_registry.h"
#include "convert/core/errors.h"
#include "convert/core/file_stream.h"
#include "foundation/big_endian.h"
#include "platform/clock.h"

namespace lark {
namespace {

constexpr std::string_view kStandardFormType = "Lfrm";
constexpr int64_t kFormHeaderSize = 48;

// Writes 11 words, or 22 bytes, for an item. With 8 bytes of bounds and 2 for the item count, two
// items make a form of 54 bytes.
void AppendEditText(BigEndianWriter& form, uint16_t top, uint16_t bottom, bool hasScrollBar) {
  constexpr uint16_t kLeft = 8, kRight = 508, kLeftAligned = 0, kFirstFont = 0, kFontSize = 12, kNoStyle = 0;
  for (uint16_t side : {top, kLeft, bottom, kRight}) form.Word(side);
  form.Word(FormItem::kEditText);
  for (uint16_t attribute : {kLeftAligned, kFirstFont, kFontSize, kNoStyle}) form.Word(attribute);
  form.Word(hasScrollBar);
  form.Word(0);  // an empty text
}

std::string MakeBuiltInForm() {
  constexpr uint16_t kBottom = 430, kRight = 508, kItems = 2;
  BigEndianWriter form;
  for (uint16_t side : {uint16_t{0}, uint16_t{0}, kBottom, kRight}) form.Word(side);
  form.Word(kItems);
  AppendEditText(form, 102, 122, false);
  AppendEditText(form, 130, kBottom, true);
  return form.Record();
}

}  // namespace

std::optional<LKForm> OpenFormFile(const Str255& folder, std::string_view fileName, uint8_t charset) {
  Str255 name(fileName);
  if (charset == kCharsetIso2022Jp || charset == kCharsetJis0208) {
    // The name ends at its first dot, so "a.b.c" becomes "a.Jpn". Without a dot, find gives npos
    // and substr keeps the whole name.
    name.AssignBytes(fileName.substr(0, fileName.find('.')));
    name.Append(".Jpn");
  }
  Str255 path = folder;
  path.Append("\\");
  path.Append(name);

  VELLO_File file(path);
  if (!file.Exists()) return std::nullopt;
  file.Open(EngineOpen::kRead);
  FileStream content(file);
  char type[kStandardFormType.size()];
  // A file shorter than four bytes gives a shorter view, which can't equal the type.
  if (std::string_view(type, content.Read(type, sizeof type)) != kStandardFormType) return std::nullopt;
  content.Skip(kFormHeaderSize - content.Tell());
  return LKForm::LKFormFromStream(content, charset);
}

const LKForm& BuiltInForm() {
  static const LKForm form(MakeBuiltInForm());
  return form;
}

namespace {

LKForm ReadFormForMail(const Str255& folder, uint8_t charset) {
  constexpr int kSubjectAndBody = 2;
  try {
    const auto form = OpenFormFile(folder, kStandardForm, charset);
    if (form && form->CountItems(FormItem::kEditText) >= kSubjectAndBody) return *form;
  } catch (const mac_error& error) {
    // A cancel has to reach the caller; other errors of this kind only cost the installation's
    // form.
    if (error.number == kMacCancelled) throw;
  }
  return BuiltInForm();
}

}  // namespace

LKForm FormForMail(const Str255& folder, uint8_t charset) {
  constexpr uint32_t kLongestUse = 1000;
  struct KnownForm {
    std::string folder;
    uint8_t charset;
    uint32_t readAt;  // tick count
    LKForm form;
  };
  thread_local std::optional<KnownForm> known;
  // The unsigned difference stays right when the tick count wraps: from 0xFFFFFF00 to 0x100 it is
  // 512.
  const bool isKnown = known && known->folder == folder.View() && known->charset == charset &&
                       GetTickCount() - known->readAt < kLongestUse;
  // The built-in form is remembered like one from a file. If the read throws, the old entry stays.
  if (!isKnown) known = {folder.Text(), charset, GetTickCount(), ReadFormForMail(folder, charset)};
  return known->form;
}

}  // namespace lark
