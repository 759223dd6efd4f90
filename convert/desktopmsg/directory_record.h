#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <iosfwd>
#include <string>
#include <string_view>

#include "convert/core/four_char_code.h"

namespace lark {

// What a program knows of a stored message when it looks for its record. Texts but the file name are
// Windows-1252.
struct MessageSummary {
  uint32_t stamp = 0;
  uint16_t priority = 0;
  std::string subject;
  std::string correspondent;  // "Ann Lee"
  std::string fileName;
};

// The 316 bytes that describe one stored message: they open its file and stand once more in the index file of
// its mailbox folder. Other programs share both, so the record is kept byte for byte as it is stored, and
// bytes that nobody here knows are carried unchanged.
//
// Texts are Macintosh Roman. Whatever a length byte claims, a text never leaves its field; a text that is set
// is cut to it.
class DirectoryRecord {
 public:
  static constexpr size_t kSize = 316;
  static constexpr size_t kMaxSubject = 27;  // of its first part
  // The most that the record of an index file may claim. Message files hold up to 64.
  static constexpr uint16_t kMaxIndexedEnclosures = 16;

  enum State : uint8_t {
    kFree = 0,
    kInUse = 1,
    kDeleteFromServer = 0xFF,  // the desktop client wants it gone
    kNotFiled = 0xFF,          // in a message file that is being written
  };
  enum Status : uint8_t {
    kRead = 0x01,
    kReceiptRequested = 0x02,
    kClientMark = 0x08,  // the desktop client's own
    kHasStyledText = 0x10,
    kPartial = 0x20,  // only the beginning was downloaded
    kRefused = 0x40,  // the server didn't take it
  };
  enum Request : uint8_t { kFetchWhole = 0x20, kUnsend = 0x80 };

  DirectoryRecord() = default;
  // Missing bytes are 0, further ones are left out.
  explicit DirectoryRecord(std::string_view bytes);
  std::string_view Bytes() const { return {reinterpret_cast<const char*>(image_.data()), kSize}; }

  // A record that isn't valid is a free slot of its index file.
  bool IsValid() const;
  // Mends what would make a record in use invalid. To be called before one is written or searched for.
  void Repair();
  // Brings the fields of a damaged index record into their limits. False when there was something to correct.
  bool Sanitise();
  // What the last Sanitise answered.
  bool IsClean() const { return clean_; }

  // Byte for byte the same time, subject, priority and file name, both in use.
  static bool SameMessage(const DirectoryRecord& a, const DirectoryRecord& b);
  static bool MatchesMessage(const DirectoryRecord& record, const MessageSummary& summary);

  // One of State; any other value counts as in use.
  uint8_t GetState() const { return image_[kStateAt]; }
  void SetState(uint8_t state) { image_[kStateAt] = state; }

  bool Has(Status bit) const { return image_[kStatusAt] & bit; }
  void Set(Status bit, bool on = true) { SetBit(kStatusAt, bit, on); }
  // Drops all marks but these.
  void KeepStatus(uint8_t bits) { image_[kStatusAt] &= bits; }
  bool Has(Request bit) const { return image_[kRequestsAt] & bit; }
  void Set(Request bit, bool on = true) { SetBit(kRequestsAt, bit, on); }

  // The subject's first 27 characters, and the next 31.
  std::string_view GetSubject() const { return Text(kSubject); }
  void SetSubject(std::string_view text) { SetText(kSubject, text); }
  std::string_view GetSubjectContinuation() const { return Text(kSubjectContinuation); }
  void SetSubjectContinuation(std::string_view text) { SetText(kSubjectContinuation, text); }

  // The message's file, which lies beside the index file. Empty in the message file itself.
  std::string_view GetFileName() const { return Text(kFileName); }
  void SetFileName(std::string_view name) { SetText(kFileName, name); }

  // As it is stored: "Lee|Ann".
  std::string_view GetCorrespondent() const { return Text(kCorrespondent); }
  void SetCorrespondent(std::string_view name) { SetText(kCorrespondent, name); }

  // The identifier of the message on its POP3 server; empty when it has none.
  std::string_view GetUid() const { return Text(kUid); }
  void SetUid(std::string_view uid) { SetText(kUid, uid); }

  // Seconds since 1904; 0 for none.
  uint32_t GetStamp() const { return Long(kStampAt); }
  void SetStamp(uint32_t macSeconds) { SetLong(kStampAt, macSeconds); }
  uint32_t GetDeliveryTime() const { return Long(kDeliveryTimeAt); }
  void SetDeliveryTime(uint32_t macSeconds) { SetLong(kDeliveryTimeAt, macSeconds); }

  // 1 is the most urgent, 5 the least; 0 marks a receipt.
  uint16_t GetPriority() const { return Word(kPriorityAt); }
  void SetPriority(uint16_t priority) { SetWord(kPriorityAt, priority); }

  uint16_t GetEnclosureCount() const { return Word(kEnclosureCountAt); }
  void SetEnclosureCount(uint16_t count) { SetWord(kEnclosureCountAt, count); }
  // How many of the enclosures hold a text of the conversion itself.
  uint8_t GetConverterTextCount() const { return image_[kConverterTextCountAt]; }
  void SetConverterTextCount(uint8_t count) { image_[kConverterTextCountAt] = count; }

  // The message reports that another one couldn't be delivered.
  void SetFailedDelivery(bool failed) { image_[kFailedDeliveryAt] = failed; }

  FourCharCode GetHeaderCode() const { return Long(kHeaderCodeAt); }
  void SetHeaderCode(FourCharCode code) { SetLong(kHeaderCodeAt, code); }

  // Forgets what a desktop client noted in the record while it had the message: requests, states, the rest of
  // the subject.
  void ClearClientFields();

  // The desktop client's marks of the message.
  uint16_t GetFlagsWord() const { return Word(kFlagsWordAt); }
  void SetFlagsWord(uint16_t flags) { SetWord(kFlagsWordAt, flags); }

  // Means something only while the desktop client has the record in memory; 0 in every record that is written
  // to an index file.
  void ClearTransientWord() { SetLong(kTransientWordAt, 0); }

 private:
  struct TextField {
    size_t offset;
    size_t size;
  };

  static constexpr size_t kCheckWordAt = 0;
  static constexpr size_t kStateAt = 2;
  static constexpr size_t kStatusAt = 3;
  static constexpr TextField kSubject{4, kMaxSubject + 1};
  static constexpr size_t kDeliveryTimeAt = 32;
  static constexpr size_t kFlagsWordAt = 36;
  static constexpr TextField kFileName{38, 34};
  static constexpr TextField kCorrespondent{72, 32};
  static constexpr size_t kTransientWordAt = 104;
  static constexpr size_t kHeaderCodeAt = 108;
  static constexpr TextField kUid{112, 74};
  static constexpr size_t kConverterTextCountAt = 223;
  static constexpr size_t kRequestsAt = 225;
  static constexpr size_t kFailedDeliveryAt = 226;
  static constexpr TextField kSubjectContinuation{232, 32};
  static constexpr size_t kClientFieldsAt = 224;
  static constexpr size_t kClientFieldsEnd = 300;
  static constexpr size_t kStampAt = 300;
  static constexpr size_t kEnclosureCountAt = 308;
  static constexpr size_t kPriorityAt = 310;

  std::string_view Text(TextField field) const;
  void SetText(TextField field, std::string_view text);
  bool ClampLength(TextField field);
  bool ReplaceAbove(size_t offset, uint16_t highest, uint16_t replacement);

  uint16_t Word(size_t offset) const;
  void SetWord(size_t offset, uint16_t value);
  uint32_t Long(size_t offset) const;
  void SetLong(size_t offset, uint32_t value);
  void SetBit(size_t offset, uint8_t bit, bool on);

  std::array<uint8_t, kSize> image_{};
  bool clean_ = true;
};

// Reads a record of an index file and sanitises it. Bytes that the stream doesn't have are 0; its state
// tells.
std::istream& ReadDirectoryRecord(std::istream& stream, DirectoryRecord& record);
std::ostream& WriteDirectoryRecord(std::ostream& stream, const DirectoryRecord& record);

// "Lee|Ann" as "Ann Lee" or "Lee, Ann". A name without a bar stays as it is.
std::string FormatUserName(std::string_view storedName, bool givenNameFirst);

}  // namespace lark
