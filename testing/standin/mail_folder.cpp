/*
 * Plays the client's part in a mail folder: it leaves messages to be sent, counts those that wait,
 * and reads back what the index lists. A message in the outbox consists of three things made in
 * this order: the stored message, its record in the index, and an address file of tagged values.
 * CountWaitingMail looks at the address files alone, whereas ReadMailFolder goes by the index
 * alone.
 */
#include "testing/standin/mail_folder.h"

#include <stdexcept>

#include "foundation/zn_file.h"
#include "platform/files.h"
#include "prefs/mapping_sections.h"
#include "prefs/tagged_scalar.h"
#include "store/base_dir_file.h"
#include "store/dir_file_layout.h"

namespace lark {
namespace {

constexpr char kIndexName[] = "DFile";

// The settings that the client gives to recipients of whom it knows nothing.
EncodingSettings DefaultEncoding() {
  const MailerEncodingsPrefs encodings;
  for (const EncodingSettings& settings : encodings.builtIn) {
    if (settings.id == encodings.defaultId) return settings;
  }
  // Reached when no built-in entry has the default id; the answer is then a value-initialised
  // object.
  return {};
}

// Name and address are taken as they stand in ClientMail, without the conversion that the stored
// message gets.
TaggedValue MakeAddress(const ClientMail::Person& person) {
  TaggedValue address = TaggedValue::MakeRecord();
  address.GetField("atyp"_tag) = MakeTaggedInteger<int16_t>(0, "shor"_tag);
  address.GetField("addr"_tag) = StringToTaggedText(person.address);
  address.GetField("phrs"_tag) = StringToTaggedText(person.name);
  address.GetField("enco"_tag) = MakeTaggedInteger<int32_t>(DefaultEncoding().id, "long"_tag);
  address.GetField("watt"_tag) = MakeTaggedInteger<uint8_t>(1, "bool"_tag);
  address.GetField("wnot"_tag) = MakeTaggedInteger<uint8_t>(1, "bool"_tag);
  return address;
}

// The list has one item for each recipient, in their order; duplicates stay, and no recipients
// give an empty list.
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

std::string PutIntoOutbox(const std::string& outbox, const ClientMail& mail) {
  FileSpec message(outbox, true);
  if (!MakeUniqueFileSpec(message, message, ".EML")) throw std::runtime_error("no name is free in " + outbox);
  WriteStoredMail(message.GetFullPath(), mail);

  // The index record is made from the file itself, so the message has to be written before this. A
  // failure here leaves the message without an address file, and CountWaitingMail doesn't count
  // it.
  ZnFile file(message.GetFullPath());
  if (!BaseDirFile(outbox, kIndexName).Append(file)) throw std::runtime_error("can't change the index");
  // It comes last: with it the relay may take the message.
  FileSpec addresses = message;
  // Only the copy changes; `message` must keep its own name for the answer.
  addresses.SetPath(".ADR");
  ThrowIfWinError(WriteWholeFile(addresses.GetFullPath(), MakeAddressFile(mail.recipients).Data()));
  return message.GetFullPath();
}

size_t CountWaitingMail(const std::string& outbox) {
  // The folder needs its backslash at the end: "C:\Out\" gives the pattern "C:\Out\*.ADR".
  const auto files = FindFiles(outbox + "*.ADR");
  if (!files) throw std::runtime_error("can't read " + outbox);
  return files->size();
}

std::vector<ClientMail> ReadMailFolder(const std::string& folder) {
  BaseDirFile index(folder, kIndexName);
  std::vector<std::string> files;
  const bool isRead = index.OpenPath(folder + kIndexName, kOpenRead | kOpenBinary) &&
                      index.ForEachRecord(kFirstDirRecord, [&](const DirectoryRecord& record, int64_t) {
                        // Records that aren't valid are passed over without ending the walk
                        // through the index.
                        if (record.IsValid()) files.push_back(folder + std::string(record.GetFileName()));
                        return true;
                      });
  if (!isRead) throw std::runtime_error("can't read the index of " + folder);
  // All names are collected by now, so the index needn't stay open while the messages are read.
  // One message that can't be read makes the whole call throw.
  index.Close();

  std::vector<ClientMail> mails;
  for (const std::string& file : files) mails.push_back(ReadStoredMail(file));
  return mails;
}

}  // namespace lark
