#pragma once

#include <cstdint>
#include <functional>
#include <string_view>
#include <vector>

#include "convert/coders/charset_registry.h"
#include "convert/core/byte_stream.h"
#include "convert/core/vello_file.h"
#include "convert/desktopmsg/directory_record.h"
#include "convert/desktopmsg/field_template.h"
#include "convert/desktopmsg/lk_form.h"
#include "convert/desktopmsg/message_sections.h"
#include "convert/mime/mail_part.h"
#include "convert/mime/message_envelope.h"

namespace lark {

// What a stored message is composed of.
struct ComposedMessage {
  const LKForm& form;
  const MessageEnvelope& envelope;
  ByteStream* body = nullptr;            // plain text
  ByteStream* styledText = nullptr;      // the same as RTF
  std::string_view overflowNotice = {};  // stands before a body that had to be cut
  uint8_t charset = kCharsetLatin1;      // for the texts that the writer adds itself
  const HeaderValueTable* headerValues = nullptr;
};

// Writes one message in the desktop client's own format.
//
// The file is open and empty, and stays the caller's. The message is written once, by WriteForm or
// WriteMessage; enclosures follow; Finish completes the file. Whatever fails is thrown, and the caller then
// drops the file. The destructor writes nothing.
class WriteLKRemote : public EnclosureWriter {
 public:
  explicit WriteLKRemote(const VELLO_File& file) : file_(file) {}

  // Composes a message. True when the body didn't fit: its edit text then holds the notice and the start of
  // the body, the styled text is left out, and the caller encloses the complete text.
  bool WriteForm(const ComposedMessage& message);

  // Stores a message that came in the desktop format. Its form and values stay; addresses, subject and date
  // are those of the envelope. Styled text that isn't RTF is made anew from `htmlText`, if there is one.
  void WriteMessage(ByteStream& source, MessageEnvelope envelope, uint8_t charset, ByteStream* htmlText);

  // A failure leaves the file as it was before. mac_error -1 for the 65th enclosure.
  void AddEnclosure(const EnclosureInfo& info, ByteStream* dataFork, ByteStream* resourceFork) override;
  void AddMacFileEnclosure(const EnclosureInfo& info, MacFileStream& file) override;
  size_t EnclosureCount() const override { return enclosures_.size(); }
  bool IsFull() const override { return EnclosureCount() == kMaxEnclosures; }
  // Takes the last one out again.
  void DropLastEnclosure();
  void MarkFailedDelivery() override { header_.SetFailedDelivery(true); }

  // The record for the mailbox index.
  const DirectoryRecord& FinishHeaderRecord();
  // Writes the finished record and where the enclosures lie. To be called once, after the last of them;
  // without any, the file stays as it is, with the record that it began with.
  void Finish();

 private:
  void BuildHeaderRecord(const MessageEnvelope& envelope, bool hasStyledText);
  void ResetHeaderFields();
  void SetHeaderSubject(std::string_view subject);

  // True when the body didn't fit.
  bool WriteEditValues(const ComposedMessage& message);
  void WriteEditValue(std::string_view value);
  void WriteStyledTextBlock(ByteStream& styledText, uint16_t editText);

  void TakeCarriedHeader(std::string_view bytes, const MessageEnvelope& envelope);
  bool WriteCarriedStyledText(ByteStream& source, uint16_t bodyField, uint8_t charset, ByteStream* htmlText);

  void AppendEnclosure(const EnclosureInfo& info, ByteStream* dataFork,
                       const std::function<ByteStream*()>& openResourceFork);
  void WriteEnclosure(const EnclosureInfo& info, int64_t start, ByteStream* dataFork,
                      const std::function<ByteStream*()>& openResourceFork);
  uint32_t CopyFork(ByteStream* fork);

  VELLO_File file_;
  DirectoryRecord header_;
  uint32_t bodySize_ = 0;  // of the plain text, as it stands in its edit text
  struct Enclosure {
    EnclosureDirectoryEntry entry;
    bool isConverterText;
  };
  std::vector<Enclosure> enclosures_;
};

}  // namespace lark
