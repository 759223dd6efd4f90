#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "convert/core/errors.h"
#include "mailproto/backgnd_status_handler.h"
#include "mailproto/lk_backgnd_data.h"
#include "platform/files.h"
#include "prefs/tagged_scalar.h"
#include "store/base_dir_file.h"
#include "store/message_convert.h"
#include "testing/temporary_home.h"

namespace lark {

inline DirectoryRecord MakeRecord(std::string_view fileName, std::string_view uid = {}) {
  DirectoryRecord record;
  record.SetState(DirectoryRecord::kInUse);
  record.SetSubject("About " + std::string(fileName));
  record.SetFileName(fileName);
  record.SetUid(uid);
  record.SetStamp(0xB0000000);
  record.SetPriority(3);
  return record;
}

// An index file with these records. Its header is full of "h", which shows when anything but the block map
// changes there.
inline std::string IndexBytes(const std::vector<DirectoryRecord>& records) {
  std::string bytes(316, 'h');
  std::fill_n(bytes.begin() + 248, 64, '\0');
  for (const DirectoryRecord& record : records) bytes += record.Bytes();
  return bytes;
}

// The mail folders of an account, with empty index files, in a temporary home.
struct MailFolders {
  TemporaryHome home;
  LkBackgndData account;

  MailFolders() {
    account.inboxFolder = home.MakeFolder("InBox");
    account.outboxFolder = home.MakeFolder("OutBox");
    account.sentMailFolder = home.MakeFolder("SentMail");
    account.workFolder = home.MakeFolder("BckgWork");
    account.deadMailFolder = home.MakeFolder("DeadMail");
    account.installFolder = home.MakeFolder("Program");
    account.inboxIndex = account.outboxIndex = account.sentMailIndex = "DFile";
    account.formName = "SHOW822.SCF";
    for (const char* folder : {"InBox", "OutBox", "SentMail"}) SetRecords(folder, {});
  }

  void SetRecords(const std::string& folder, const std::vector<DirectoryRecord>& records) const {
    home.Write(folder + "\\DFile", IndexBytes(records));
  }

  // All slots, free ones too. The file must consist of whole records.
  std::vector<DirectoryRecord> Records(const std::string& folder) const {
    const std::string bytes = home.Read(folder + "\\DFile");
    EXPECT_EQ(bytes.size() % 316, 0u);
    std::vector<DirectoryRecord> records;
    for (size_t at = 316; at < bytes.size(); at += 316) records.emplace_back(bytes.substr(at, 316));
    return records;
  }

  // A message in the outbox, as the desktop client leaves it. Recipients are letters; those in capitals want
  // another charset.
  void AddMessage(const std::string& name, std::string_view recipients,
                  const std::string& text = "text") const {
    DirectoryRecord record = MakeRecord(name + ".EML");
    DirectoryRecord header = record;  // of the message itself, which needn't name its file
    header.SetFileName("");
    header.SetEnclosureCount(20);  // more than an index record tells
    home.Write("OutBox\\" + name + ".EML", std::string(header.Bytes()) + text);
    auto records = Records("OutBox");
    records.push_back(record);
    SetRecords("OutBox", records);

    TaggedValue list = TaggedValue::MakeList();
    for (const char recipient : recipients) {
      TaggedValue encoding = TaggedValue::MakeRecord();
      encoding.GetField("tecs"_tag) = StringToTaggedText(recipient < 'a' ? "sjis" : "");
      TaggedValue address = TaggedValue::MakeRecord();
      address.GetField("addr"_tag) = StringToTaggedText({&recipient, 1});
      TaggedValue item = TaggedValue::MakeRecord();
      item.GetField("encd"_tag) = encoding;
      item.GetField("recp"_tag) = address;
      list.AppendItem(item);
    }
    home.Write("OutBox\\" + name + ".adr", list.Data());
  }

  // Texts behind the header record of all messages that the folder's index lists and that are there.
  std::vector<std::string> ListedMessages(const std::string& folder) const {
    std::vector<std::string> texts;
    for (const DirectoryRecord& record : Records(folder)) {
      const std::string file = folder + "\\" + std::string(record.GetFileName());
      if (record.IsValid() && FileExists(home.Path(file))) texts.push_back(home.Read(file).substr(316));
    }
    return texts;
  }

  // Names of the files that match, such as "BckgWork\\*.QIM".
  std::vector<std::string> Files(const std::string& pattern) const {
    std::vector<std::string> names;
    const auto files = FindFiles(home.Path(pattern));
    for (const FileInfo& file : files.value()) names.push_back(file.name);
    return names;
  }
};

class SilentStatus : public BackgndStatusHandler {
 public:
  void SetStatusText(std::string_view) override {}
  void SetTrayIcon(uint16_t) override {}
  void PostStatus(uint16_t, uint16_t, uint16_t) override {}
  void AnimateIcons4003() override {}
  void AnimateIcons4000() override {}
  void AnimateIcons3040() override { frames++; }

  int frames = 0;
};

// Stands in for the conversion engine: a stored message is its header record and the text as it came. A text
// with "urgent" in it has priority 1, one with "bad" can't be converted, one with "short" gives half a file.
struct StandInEngine {
  std::vector<ConversionParams> conversions;
  std::vector<OutboundOptions> outboundOptions;

  ConversionEngine Engine() {
    return {[this](const ConversionParams& params) { return ConvertInbound(params); },
            [this](const ConversionParams& params, const OutboundFlags*, const OutboundOptions* options) {
              outboundOptions.push_back(*options);
              return ConvertOutbound(params);
            }};
  }

 private:
  int32_t ConvertInbound(const ConversionParams& params) {
    conversions.push_back(params);
    const std::string text = ReadWholeFile(params.internetMessagePath).value();
    DirectoryRecord record;
    record.SetState(DirectoryRecord::kDeleteFromServer);  // as the engine leaves it
    record.SetSubject(text.substr(0, 20));
    record.SetUid(params.uniqueId);
    record.Set(DirectoryRecord::kPartial, params.largeMessage);
    record.SetPriority(text.find("urgent") == text.npos ? 3 : 1);
    std::string stored = std::string(record.Bytes()) + text;
    if (text.find("short") != text.npos) stored.resize(100);
    if (!Write(params.desktopMessagePath, stored)) return kMacDiskFull;
    return text.find("bad") == text.npos ? 0 : -39;
  }

  int32_t ConvertOutbound(const ConversionParams& params) {
    conversions.push_back(params);
    const std::optional<std::string> stored = ReadWholeFile(params.desktopMessagePath);
    if (!stored) return kMacInputOutput;
    const std::string text = stored->substr(316);
    if (!Write(params.internetMessagePath, text)) return kMacDiskFull;
    return text.find("bad") == text.npos ? 0 : -39;
  }

  static bool Write(const std::string& path, const std::string& contents) {
    File file;
    return file.Open(path, FileAccess::kWrite, FileShare::kReadWrite, FileCreate::kCreateAlways) ==
               FileError::kNone &&
           file.Write(contents.data(), contents.size()) == FileError::kNone;
  }
};

}  // namespace lark
