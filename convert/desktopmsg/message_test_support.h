/*
 * Gives tests a stored message to work on: the bytes of a form, addresses, and a temporary message
 * file with a conversion set up around it. A test has the file written, changes its bytes if it
 * wants to, and then takes a reader over it. A reader keeps what it has read, so after Replace a
 * new one is needed.
 */
#pragma once

#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "convert/core/conversion_params.h"
#include "convert/core/file_stream.h"
#include "convert/core/vello_file.h"
#include "convert/desktopmsg/lk_form.h"
#include "convert/desktopmsg/read_lk_remote.h"
#include "convert/mime/address_list.h"
#include "foundation/big_endian.h"
#include "platform/files.h"
#include "testing/temporary_home.h"

namespace lark {

// Callers name the fields that they set, and designators must follow this order, so moving a field
// breaks them.
struct TestItem {
  uint16_t type;
  std::string_view text = {};
  bool hasScrollBar = false;
  int16_t top = 0;
  int16_t left = 0;
  int16_t bottom = 20;
  int16_t right = 120;
};

// The stored bytes of a form with these items.
inline std::string FormBlock(std::initializer_list<TestItem> items) {
  BigEndianWriter form;
  form.FillTo(8);
  form.Word(static_cast<uint16_t>(items.size()));
  for (const TestItem& item : items) {
    // Fillers count from here, since the items before this one vary in length.
    const size_t start = form.Size();
    for (int16_t side : {item.top, item.left, item.bottom, item.right})
      form.Word(static_cast<uint16_t>(side));
    form.Word(item.type);
    if (item.type == FormItem::kStaticText || item.type == FormItem::kEditText) form.FillTo(start + 18);
    if (item.type == FormItem::kEditText || item.type == FormItem::kCheckbox) form.Word(item.hasScrollBar);
    if (item.type == FormItem::kPictureTile) form.FillTo(start + 138);
    if (item.type == FormItem::kShape || item.type == FormItem::kLine) form.FillTo(start + 14);
    if (item.type == FormItem::kTwoByteRecord) form.FillTo(start + 12);
    if (!item.text.empty() || item.type == FormItem::kStaticText || item.type == FormItem::kEditText ||
        item.type == FormItem::kCheckbox) {
      form.PascalText(item.text, item.text.size() + 1);
    }
    // Keeps the length of an item even: a checkbox "Urgent" takes 10 bytes, 2 for the flag and 7
    // for its text, 19 in all, and gets one more.
    form.FillTo(form.Size() + form.Size() % 2);
  }
  return form.Record();
}

// A subject and a body: the smallest form that mail is written with.
inline std::string SmallForm(std::string_view bodyTemplate = {}) {
  // The order matters: the reader takes the first edit text for the subject and the last for the
  // body.
  return FormBlock({{.type = FormItem::kEditText},
                    {.type = FormItem::kEditText, .text = bodyTemplate, .hasScrollBar = true, .top = 30}});
}

inline AddressEntry MakeAddress(std::string_view name, std::string_view address) {
  AddressEntry entry;
  entry.displayName.FromMacString(Str255(name), 1);
  entry.addressText.AssignBytes(address);
  return entry;
}

// The file of one stored message, and a conversion that runs while it is written.
class MessageFile {
 public:
  // `partialOf` is the size of the whole message when only its start was downloaded.
  explicit MessageFile(std::string uniqueId = {}, std::optional<uint32_t> partialOf = {})
      : conversion_([&] {
          ConversionParams params;
          params.workFolder = workFolder_;
          params.uniqueId = std::move(uniqueId);
          // A partialOf of 0 still marks the message as large; leaving it out does not.
          params.largeMessage = partialOf.has_value();
          params.messageSize = partialOf.value_or(0);
          return params;
        }()) {
    file_.Open(EngineOpen::kReadWrite);
  }

  VELLO_File& File() { return file_; }
  std::string Bytes() const { return FileStream(file_).ReadToEnd(); }
  void Replace(std::string_view bytes) {
    // Emptied first, so that shorter bytes leave no old ones behind them.
    file_.SetSize(0);
    file_.Seek(SeekFrom::kStart, 0);
    file_.Write(bytes);
  }
  ReadLKRemote Reader() const { return ReadLKRemote(std::make_unique<FileStream>(file_)); }
  size_t CountWorkFiles() const { return FindFiles(workFolder_ + "*.tmp").value().size(); }

 private:
  // Members are built in this order, and conversion_ reads workFolder_, so the folder has to stand
  // before it.
  TemporaryHome home_;
  std::string workFolder_ = home_.MakeFolder("Work");
  Conversion conversion_;
  VELLO_File file_{home_.Path("1.EML")};
};

}  // namespace lark
