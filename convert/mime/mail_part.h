#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "convert/coders/charset_registry.h"
#include "convert/coders/content_mapping.h"
#include "convert/coders/text_to_rtf.h"
#include "convert/core/byte_stream.h"
#include "convert/core/file_stream.h"
#include "convert/core/four_char_code.h"
#include "convert/core/mac_file_stream.h"
#include "convert/core/str255.h"
#include "convert/header/mail_header.h"

namespace lark {

// What a stored message keeps about a file that is enclosed in it.
struct EnclosureInfo {
  Str255 name;
  FourCharCode fileType = kUnknownCode;
  FourCharCode creator = kUnknownCode;
  uint16_t finderFlags = 0;
  int64_t creationTime = 0;      // Unix seconds
  int64_t modificationTime = 0;  // Unix seconds
  bool isConverterText = false;  // holds text of the message itself
};

// Where the files of a received message go: the writer of the stored message.
class EnclosureWriter {
 public:
  virtual ~EnclosureWriter() = default;

  // Reads each fork to its end; null is an empty fork. A failure leaves the message as it was before.
  virtual void AddEnclosure(const EnclosureInfo& info, ByteStream* dataFork, ByteStream* resourceFork) = 0;
  // Reads the data fork of the file and then its resource fork.
  virtual void AddMacFileEnclosure(const EnclosureInfo& info, MacFileStream& file) = 0;

  virtual size_t EnclosureCount() const = 0;
  // No further one can be added.
  virtual bool IsFull() const { return false; }
  // The message reports that another one couldn't be delivered.
  virtual void MarkFailedDelivery() = 0;
};

class CurrentTextPart;

// What a part is to whoever reads the message.
enum class PartRole : uint8_t { kText, kFile };

// One entity of a received message. A multipart has its body parts as children; every other part is a leaf,
// whose body is a stream of decoded bytes over the message file.
//
// The inbound conversion fills a root with ReadContentParams or, for a message that doesn't describe its
// body, with DecodeLeaf. Two walks then use the leaves up: CollectBodyParts takes those that are the text of
// the message, CollectEnclosures makes enclosures of the others.
class CMailPart {
 public:
  explicit CMailPart(int partDepth = 0) : depth(partDepth) {}

  // Reads the body that begins where the message stands. However broken its structure is, no byte of a body
  // is lost: a multipart whose parts can't be found is kept as text, a part that can't be decoded as it came.
  // A message in the desktop client's own format may be taken for a file like any other.
  void ReadContentParams(const MailHeader& header, FileStream& message, CurrentTextPart& textPart,
                         bool ignoresNativeCopy = false);

  // Cuts a body into text, BinHex files and uuencoded files. Text that doesn't show its charset gets the
  // default one.
  void DecodeLeaf(FileStream& body, uint8_t defaultCharset);

  // Offers every text leaf to the sink. What it refuses stays for CollectEnclosures, under a name of its own.
  // The charset becomes the highest code that was met, but that of no foreign charset. The first message in
  // the desktop client's own format goes to `desktopMessage`, and ends the search for text.
  void CollectBodyParts(TextToLkStyled& sink, uint8_t& bodyCharset,
                        std::unique_ptr<ByteStream>& desktopMessage);

  // What the writer has no room for stays in the tree.
  void CollectEnclosures(EnclosureWriter& writer, const ContentMapping& mapping);
  bool IsUsedUp() const;

  // For an enclosed message or a digest, which may show as its source: whether it holds anything that can't be
  // read there. Ask before the walks.
  bool HoldsFiles() const;

  // Takes the role from type, name and disposition. Only a multipart may overrule it afterwards.
  void SettleRole();

  // The file in a uuencoded body. Its name becomes the part's, and its first bytes tell whether the part is a
  // Macintosh file.
  std::unique_ptr<ByteStream> DecodeUUEncodedFile(std::unique_ptr<ByteStream> body);

  void AddChild(std::unique_ptr<CMailPart> child);
  bool Is(std::string_view aType, std::string_view aSubtype) const {
    return type == aType && subtype == aSubtype;
  }
  // A whole message, which may show as text.
  bool IsMessage() const { return Is("message", "rfc822") || Is("message", "news"); }

  // What is known of the part; the readers fill it in and the walks use it.
  PartRole role = PartRole::kText;
  std::string name;     // of the file, if it came with one
  std::string type;     // in lower case, empty when the part doesn't say
  std::string subtype;  // in lower case
  FourCharCode macType = kUnknownCode;
  FourCharCode macCreator = kUnknownCode;
  TransferEncoding transferEncoding = TransferEncoding::k7Bit;
  uint8_t charset = kCharsetUsAscii;
  int depth;
  size_t index = 0;              // among the parent's children, from 1; 0 for the root
  int64_t bodyLength = 0;        // in the message file
  bool isAttachment = false;     // marked as a file by the sender
  bool isPictureOfText = false;  // HTML beside it may show it
  bool mayBeCopy = false;        // of another file of the message
  bool enclosesFiles = false;    // a message that shows as text, but came with files
  std::optional<bool> isBlank;   // for the reader, so that it searches a text for words only once
  std::unique_ptr<ByteStream> decodedStream;
  std::vector<std::unique_ptr<CMailPart>> children;

 private:
  void AddTextLeaf(const FileStream& body, int64_t start, int64_t end, uint8_t defaultCharset);
  void AddBinHexLeaf(const FileStream& body, int64_t start, int64_t end);
  void AddUUEncodedLeaf(const FileStream& body, int64_t start, int64_t end);

  void HandleBodyPart(TextToLkStyled& sink, uint8_t& bodyCharset, std::unique_ptr<ByteStream>& desktopMessage,
                      bool isAppleDouble);
  bool OfferText(TextToLkStyled& sink, uint8_t& bodyCharset);

  void HandleEnclosurePart(EnclosureWriter& writer, const ContentMapping& mapping);
  std::unique_ptr<MacFileStream> OpenMacFile();
  void HandleAppleDoublePair(EnclosureWriter& writer, const ContentMapping& mapping, CMailPart& header,
                             CMailPart& data);
  EnclosureInfo MakeEnclosureInfo() const;
  void CompleteEnclosureInfo(EnclosureInfo& info, const EnclosureWriter& writer,
                             const ContentMapping& mapping) const;
  void ExamineDeliveryReport(EnclosureInfo& info, EnclosureWriter& writer);
};

// A message has at most this many parts; the last one takes whatever follows.
inline constexpr size_t kMaxMailParts = 1000;

// Of a message that is enclosed and came without a name.
inline constexpr std::string_view kMessageFileName = "Message.eml";

// A message in the desktop client's own format may come with the same text as HTML. That part isn't in the
// part tree; it waits here for the conversion, which may still want its text.
class CurrentTextPart {
 public:
  void Keep(std::unique_ptr<CMailPart> part);

  // us-ascii when there is no part. Ask before the stream is taken.
  uint8_t CurrentPartCharset() const { return part_ ? part_->charset : kCharsetUsAscii; }
  // The text with CR LF line ends, Japanese as Shift-JIS; null when there is no part or it was taken before.
  std::unique_ptr<ByteStream> TakeCurrentTextPartStream();

 private:
  std::unique_ptr<CMailPart> part_;
};

}  // namespace lark
