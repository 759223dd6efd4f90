/*
 * Turns ClientMail into message files in the client's format and back, and keeps a mail folder's
 * index and address files beside them. Names, subjects and body texts pass through ToStored on the
 * way out and FromStored on the way in, while addresses and attachment contents skip both.
 * PutIntoOutbox builds on WriteStoredMail and has a fixed order: message file, index record,
 * address file. ReadMailFolder goes the other way, from the index records to the files that they
 * name.
 */
#include "standin/mail_folder.h"

#include <algorithm>
#include <memory>
#include <stdexcept>
#include <string_view>

#include "convert/core/file_stream.h"
#include "convert/core/memory_stream.h"
#include "convert/desktopmsg/read_lk_remote.h"
#include "convert/desktopmsg/write_lk_remote.h"
#include "convert/inbound/form_lookup.h"
#include "foundation/zn_file.h"
#include "platform/files.h"
#include "platform/text_tables.h"
#include "prefs/data_folders.h"
#include "prefs/mapping_sections.h"
#include "prefs/tagged_scalar.h"
#include "store/base_dir_file.h"

namespace lark {
namespace {

// Goes from UTF-8 to the Windows code page and from there byte by byte through a table to the Mac
// one. The cast to uint8_t matters where char is signed: byte 0xE9 would otherwise index the table
// at -23.
std::string ToStored(std::string_view text) {
  std::string stored = Utf8ToWindows(text);
  for (char& c : stored) c = c == '\n' ? '\r' : static_cast<char>(kWindowsToMac[static_cast<uint8_t>(c)]);
  return stored;
}

std::string FromStored(std::string_view stored) {
  std::string text = MacToUtf8(stored);
  // A CR byte in UTF-8 is always a whole character, so replacing after the conversion can't damage
  // a longer one.
  std::replace(text.begin(), text.end(), '\r', '\n');
  return text;
}

AddressEntry ToEntry(const ClientMail::Person& person) {
  AddressEntry entry;
  entry.displayName.FromMacString(Str255(ToStored(person.name)), kCharsetLatin1);
  // The address goes in byte for byte, without the conversion that the name gets.
  entry.addressText.AssignBytes(person.address);
  return entry;
}

ClientMail::Person FromEntry(const AddressEntry& entry) {
  return {FromStored(entry.GetNameAsMacString().View()), entry.addressText.Text()};
}

constexpr char kIndexName[] = "DFile";

// The settings that the client gives to recipients of whom it knows nothing.
EncodingSettings DefaultEncoding() {
  const MailerEncodingsPrefs encodings;
  for (const EncodingSettings& settings : encodings.builtIn) {
    if (settings.id == encodings.defaultId) return settings;
  }
  // When no built-in entry has the default id, the callers get value-initialized settings instead
  // of an error.
  return {};
}

TaggedValue MakeAddress(const ClientMail::Person& person) {
  TaggedValue address = TaggedValue::MakeRecord();
  // The integer type and the tag go in pairs: int16_t with "shor", int32_t with "long", uint8_t
  // with "bool". Change both together.
  address.GetField("atyp"_tag) = MakeTaggedInteger<int16_t>(0, "shor"_tag);
  address.GetField("addr"_tag) = StringToTaggedText(person.address);
  address.GetField("phrs"_tag) = StringToTaggedText(person.name);
  address.GetField("enco"_tag) = MakeTaggedInteger<int32_t>(DefaultEncoding().id, "long"_tag);
  address.GetField("watt"_tag) = MakeTaggedInteger<uint8_t>(1, "bool"_tag);
  address.GetField("wnot"_tag) = MakeTaggedInteger<uint8_t>(1, "bool"_tag);
  return address;
}

// One record for each recipient, in the order of the mail; no recipients give an empty list. The
// encoding appears twice: here with all its settings, and in MakeAddress by its id alone.
TaggedValue MakeAddressFile(const std::vector<ClientMail::Person>& recipients) {
  TaggedValue list = TaggedValue::MakeList();
  for (const ClientMail::Person& person : recipients) {
    TaggedValue item = TaggedValue::MakeRecord();
    item.GetField("encd"_tag) = ToTagged(DefaultEncoding());
    item.GetField("encl"_tag) = MakeTaggedInteger<uint8_t>(1, "bool"_tag);  // wants the attachments
    item.GetField("wdsn"_tag) = MakeTaggedInteger<uint8_t>(0, "bool"_tag);
    item.GetField("wmdn"_tag) = MakeTaggedInteger<uint8_t>(0, "bool"_tag);
    item.GetField("recp"_tag) = MakeAddress(person);
    list.AppendItem(item);
  }
  return list;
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
  const LKForm form = FormForMail(Str255(RecordedInstallPath()), kCharsetLatin1);
  // True means failure here, the reverse of file.Close() below.
  if (writer.WriteForm({.form = form, .envelope = envelope, .body = &body})) {
    throw std::length_error("the text is too long for a message");
  }
  for (const ClientMail::Attachment& attachment : mail.attachments) {
    EnclosureInfo info;
    info.name = Str255(ToStored(attachment.name));
    ByteStreamOnMemory contents(attachment.contents);
    writer.AddEnclosure(info, &contents, nullptr);
  }
  writer.Finish();
  // A false answer from Close is thrown, so that a failed close doesn't pass for a stored message.
  if (!file.Close()) throw std::runtime_error("can't write " + path);
}

ClientMail ReadStoredMail(const std::string& path) {
  VELLO_File file(path);
  file.Open(EngineOpen::kRead);
  ReadLKRemote reader(std::make_unique<FileStream>(file));
  const MessageEnvelope envelope = reader.ReadMessageInfo(kCharsetLatin1);

  ClientMail mail;
  if (!envelope.from.empty()) mail.sender = FromEntry(envelope.from.front());
  for (const AddressEntry& entry : envelope.to) mail.recipients.push_back(FromEntry(entry));
  mail.subject = FromStored(envelope.subject.View());
  // The body is the form's last item, so the item count serves as its number.
  mail.text = FromStored(reader.OpenNthItem(reader.FormItemCount())->ReadToEnd());
  // Enclosures are numbered from 1: two of them are read as 1 and 2. The name is converted, the
  // contents stay as they are.
  for (int n = 1; n <= reader.EnclosureCount(); n++) {
    mail.attachments.push_back(
        {FromStored(reader.GetEnclosureName(n).View()), reader.OpenEnclosure(n)->ReadToEnd()});
  }
  return mail;
}

std::string PutIntoOutbox(const std::string& outbox, const ClientMail& mail) {
  FileSpec message(outbox, true);
  // The same object is input and output: it goes in as the folder and comes out as the path of the
  // new message.
  if (!MakeUniqueFileSpec(message, message, ".EML")) throw std::runtime_error("no name is free in " + outbox);
  WriteStoredMail(message.GetFullPath(), mail);

  // Append copies the record that the message file begins with, so the file must be complete by
  // now.
  ZnFile file(message.GetFullPath());
  if (!BaseDirFile(outbox, kIndexName).Append(file)) throw std::runtime_error("can't change the index");
  // It comes last: with it the relay may take the message.
  FileSpec addresses = message;
  // Only the copy changes its path; `message` still names the stored mail for the answer.
  addresses.SetPath(".ADR");
  ThrowIfWinError(WriteWholeFile(addresses.GetFullPath(), MakeAddressFile(mail.recipients).Data()));
  return message.GetFullPath();
}

// Counts address files, not index records, so a message counts only after the last step of
// PutIntoOutbox. The folder must end with a backslash, because the pattern is simply joined to it.
size_t CountWaitingMail(const std::string& outbox) {
  const auto files = FindFiles(outbox + "*.ADR");
  if (!files) throw std::runtime_error("can't read " + outbox);
  return files->size();
}

std::vector<ClientMail> ReadMailFolder(const std::string& folder) {
  BaseDirFile index(folder, kIndexName);
  std::vector<std::string> files;
  // ForEachRecord doesn't open the file itself, so it is opened here first.
  const bool isRead = index.OpenPath(folder + kIndexName, kOpenRead | kOpenBinary) &&
                      index.ForEachRecord(kFirstDirRecord, [&](const DirectoryRecord& record, int64_t) {
                        // Freed slots stay in the index and are skipped. As new records can fill
                        // them, the result follows the slots, not the order of arrival.
                        if (record.IsValid()) files.push_back(folder + std::string(record.GetFileName()));
                        return true;
                      });
  if (!isRead) throw std::runtime_error("can't read the index of " + folder);
  // The names are collected first, so the shared index isn't held open while the message files are
  // read.
  index.Close();

  std::vector<ClientMail> mails;
  for (const std::string& file : files) mails.push_back(ReadStoredMail(file));
  return mails;
}

}  // namespace lark
