#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "convert/core/file_stream.h"
#include "convert/core/mac_file_stream.h"
#include "convert/core/str255.h"
#include "convert/desktopmsg/directory_record.h"
#include "convert/desktopmsg/form_field_cursor.h"
#include "convert/desktopmsg/lk_form.h"
#include "convert/desktopmsg/message_sections.h"
#include "convert/mime/message_envelope.h"

namespace lark {

// Reads one message in the desktop client's own format.
//
// Nothing is read before it is asked for; bodies and enclosures are handed out as streams over the file,
// which may outlive the reader. Edit texts and enclosures count from 1. A damaged file throws vello_failure
// {-1, 'Strm'} or, where it concerns enclosures, mac_error -39.
class ReadLKRemote {
 public:
  // A stream over the whole file.
  explicit ReadLKRemote(std::unique_ptr<FileStream> source);

  const DirectoryRecord& LoadHeaderRecord();
  // Names of addresses are marked as texts of that charset. The form is read by it too, so this comes first.
  MessageEnvelope ReadMessageInfo(uint8_t charset);

  const LKForm& ReadForm();
  // The number of edit texts. The last one holds the body.
  int FormItemCount() { return ReadForm().CountItems(FormItem::kEditText); }
  std::unique_ptr<FileStream> OpenNthItem(int n);
  // The form and its values as plain text, without the body; null when there is nothing to show. It stays the
  // reader's.
  FormFieldCursor* GetFormFields();

  // The RTF document; null when the message has none.
  std::unique_ptr<FileStream> OpenStyledText();
  // The message without its styled text and enclosures, to be sent along to other users of the desktop
  // client.
  std::unique_ptr<ByteStream> OpenNativeStream();

  int EnclosureCount();
  Str255 GetEnclosureName(int n);
  std::unique_ptr<MacFileStream> OpenEnclosure(int n);
  // Null for an empty fork.
  struct EnclosureForks {
    std::unique_ptr<FileStream> data;
    std::unique_ptr<FileStream> resource;
  };
  EnclosureForks GetEnclosureForks(int n);

 private:
  // Where the sections behind the form begin.
  struct Positions {
    int64_t editValues = 0;
    int64_t originators = 0;
    int64_t styledText = 0;
  };

  FileStream& SourceAt(int64_t position);
  const Positions& FindSections();
  Str255 ReadNthItemText(int n);

  const std::vector<EnclosureDirectoryEntry>& LoadEnclosureDirectory();
  const EnclosureDirectoryEntry& DirectoryEntry(int n);
  int64_t ForksPosition(int n);
  EnclosureRecord ReadEnclosureRecord(int n);

  std::unique_ptr<FileStream> source_;
  int64_t fileLength_;
  std::optional<DirectoryRecord> header_;
  uint8_t charset_ = kCharsetLatin1;
  LKForm form_;
  std::unique_ptr<FormFieldCursor> formFields_;
  std::optional<Positions> positions_;
  std::optional<std::vector<EnclosureDirectoryEntry>> directory_;
};

}  // namespace lark
