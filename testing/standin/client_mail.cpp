/*
 * Turns a ClientMail into a stored message file and such a file back into a ClientMail. Names,
 * subject and text pass through ToStored on the way out and through FromStored on the way in,
 * while addresses and attachment contents skip that conversion. Writing keeps a fixed order: the
 * form with its text, then the enclosures, then Finish, and the file is closed last. Both
 * directions report failure by exception.
 */
#include "testing/standin/client_mail.h"

#include <algorithm>
#include <memory>
#include <stdexcept>
#include <string_view>

#include "convert/core/file_stream.h"
#include "convert/core/memory_stream.h"
#include "convert/desktopmsg/read_lk_remote.h"
#include "convert/desktopmsg/write_lk_remote.h"
#include "convert/inbound/form_lookup.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

std::string ToStored(std::string_view text) {
  std::string stored = Utf8ToWindows(text);
  // The line end is picked out before the table is asked, so "a\nb" is stored as "a\rb". The cast
  // to uint8_t keeps bytes above 127 from becoming negative indexes where char is signed.
  for (char& c : stored) c = c == '\n' ? '\r' : static_cast<char>(kWindowsToMac[static_cast<uint8_t>(c)]);
  return stored;
}

std::string FromStored(std::string_view stored) {
  std::string text = MacToUtf8(stored);
  // In UTF-8 the byte of a carriage return is never part of a longer character, so replacing it
  // after the conversion can't damage other text.
  std::replace(text.begin(), text.end(), '\r', '\n');
  return text;
}

AddressEntry ToEntry(const ClientMail::Person& person) {
  AddressEntry entry;
  entry.displayName.FromMacString(Str255(ToStored(person.name)), kCharsetLatin1);
  entry.addressText.AssignBytes(person.address);
  return entry;
}

ClientMail::Person FromEntry(const AddressEntry& entry) {
  return {FromStored(entry.GetNameAsMacString().View()), entry.addressText.Text()};
}

}  // namespace

void WriteStoredMail(const std::string& path, const ClientMail& mail) {
  MessageEnvelope envelope;
  envelope.from = {ToEntry(mail.sender)};
  for (const ClientMail::Person& person : mail.recipients) envelope.to.push_back(ToEntry(person));
  envelope.subject = Str255(ToStored(mail.subject));
  constexpr int16_t kNormalPriority = 4;
  envelope.priority = kNormalPriority;

  VELLO_File file(path);
  file.Open(EngineOpen::kReadWrite);
  WriteLKRemote writer(file);
  const std::string text = ToStored(mail.text);
  ByteStreamOnMemory body(text);
  // A true result is the failure here, the reverse of Close below.
  if (writer.WriteForm({.form = BuiltInForm(), .envelope = envelope, .body = &body})) {
    throw std::length_error("the text is too long for a message");
  }
  for (const ClientMail::Attachment& attachment : mail.attachments) {
    EnclosureInfo info;
    info.name = Str255(ToStored(attachment.name));
    ByteStreamOnMemory contents(attachment.contents);
    writer.AddEnclosure(info, &contents, nullptr);
  }
  writer.Finish();
  if (!file.Close()) throw std::runtime_error("can't write " + path);
}

ClientMail ReadStoredMail(const std::string& path) {
  VELLO_File file(path);
  file.Open(EngineOpen::kRead);
  ReadLKRemote reader(std::make_unique<FileStream>(file));
  const MessageEnvelope envelope = reader.ReadMessageInfo(kCharsetLatin1);

  ClientMail mail;
  // Without a sender in the envelope, the name and address stay empty.
  if (!envelope.from.empty()) mail.sender = FromEntry(envelope.from.front());
  for (const AddressEntry& entry : envelope.to) mail.recipients.push_back(FromEntry(entry));
  mail.subject = FromStored(envelope.subject.View());
  // Items are numbered from 1, so the count is also the number of the last item, and that one is
  // taken as the text.
  mail.text = FromStored(reader.OpenNthItem(reader.FormItemCount())->ReadToEnd());
  for (int n = 1; n <= reader.EnclosureCount(); n++) {
    mail.attachments.push_back(
        {FromStored(reader.GetEnclosureName(n).View()), reader.OpenEnclosure(n)->ReadToEnd()});
  }
  return mail;
}

}  // namespace lark
