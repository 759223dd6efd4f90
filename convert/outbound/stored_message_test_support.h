/*
 * Builds stored messages for tests. An OutboxMessage starts as a small complete message, the test
 * changes its members, and Store writes it with WriteLKRemote: first the form with the texts, then
 * the enclosures in the order of the list, then Finish.
 */
#pragma once

#include <string>
#include <vector>

#include "convert/core/four_char_code.h"
#include "convert/core/memory_stream.h"
#include "convert/core/vello_file.h"
#include "convert/desktopmsg/lk_form.h"
#include "convert/desktopmsg/message_test_support.h"
#include "convert/desktopmsg/write_lk_remote.h"
#include "convert/mime/message_envelope.h"

namespace lark {

// Both forks are handed to the writer even when they are empty; a type or creator that isn't set
// goes as kUnknownCode.
struct EnclosedFile {
  std::string name;
  FourCharCode type = kUnknownCode;
  FourCharCode creator = kUnknownCode;
  std::string dataFork;
  std::string resourceFork;
};

// A message that waits to be sent. Texts are in the Macintosh set with CR line ends.
struct OutboxMessage {
  OutboxMessage() {
    envelope.from = {MakeAddress("Ann Lee", "ann@example.org")};
    envelope.to = {MakeAddress("Bob", "bob@example.net")};
    envelope.subject = Str255("Hello");
    envelope.priority = 4;
  }

  // Writes the message to an empty file.
  void Store(VELLO_File& file) const {
    WriteLKRemote writer(file);
    ByteStreamOnMemory bodyStream(body);
    ByteStreamOnMemory rtf(styledText);
    const LKForm usedForm(form);
    // An empty styledText is passed as null, so that the message has no styled text at all instead
    // of an empty one.
    writer.WriteForm({.form = usedForm,
                      .envelope = envelope,
                      .body = &bodyStream,
                      .styledText = styledText.empty() ? nullptr : &rtf,
                      .overflowNotice = {}});
    for (const EnclosedFile& enclosed : files) {
      EnclosureInfo info;
      info.name = Str255(enclosed.name);
      info.fileType = enclosed.type;
      info.creator = enclosed.creator;
      ByteStreamOnMemory dataFork(enclosed.dataFork);
      ByteStreamOnMemory resourceFork(enclosed.resourceFork);
      writer.AddEnclosure(info, &dataFork, &resourceFork);
    }
    writer.Finish();
  }

  MessageEnvelope envelope;
  std::string form = SmallForm();
  std::string body = "Hi there\r";
  std::string styledText;
  std::vector<EnclosedFile> files;
};

}  // namespace lark
