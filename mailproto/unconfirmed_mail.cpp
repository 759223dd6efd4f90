/*
 * Keeps MD5 digests of delivered messages in a file, so that a later session can recognise them.
 * The constructor loads them into earlier_, from which Recognise takes them one by one. Add writes
 * to the file alone, so a message added in this session isn't recognised in it.
 */
#include "mailproto/unconfirmed_mail.h"

#include <array>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/md5.h"
#include "platform/files.h"

namespace lark {
namespace {

constexpr size_t kDigestSize = 16;  // the file is a row of digests

}  // namespace

UnconfirmedMail::UnconfirmedMail(std::string path) : path_(std::move(path)) {
  const std::string digests = ReadWholeFile(path_).value_or("");
  // An incomplete digest at the end isn't counted, and the next Add overwrites it: 40 bytes give
  // two digests, and the third goes to offset 32.
  for (; (count_ + 1) * kDigestSize <= digests.size(); count_++) {
    earlier_.insert(digests.substr(count_ * kDigestSize, kDigestSize));
  }
}

std::string UnconfirmedMail::DigestOf(std::string_view path) {
  File file;
  if (file.Open(path, FileAccess::kRead, FileShare::kReadWrite, FileCreate::kOpenExisting) !=
      FileError::kNone) {
    return {};
  }
  MD5Context context;
  MD5Init(context);
  std::vector<char> block(64 * 1024);
  // A block that isn't full ends the loop; a file of exactly 64 KB takes a second read, which gets
  // nothing.
  for (size_t size = block.size(); size == block.size();) {
    const std::optional<size_t> count = file.Read(block.data(), block.size());
    if (!count) return {};
    size = *count;
    MD5Update(context, block.data(), size);
  }
  std::array<uint8_t, kDigestSize> digest;
  MD5Final(digest, context);
  return {digest.begin(), digest.end()};
}

bool UnconfirmedMail::Recognise(const std::string& digest) {
  const auto found = earlier_.find(digest);
  if (found == earlier_.end()) return false;
  // Erases by iterator, as erasing by value would remove all equal digests at once.
  earlier_.erase(found);
  return true;
}

// Without room for the list the message may come twice, which is better than not at all.
void UnconfirmedMail::Add(const std::string& digest) {
  File file;
  // The size check turns away the empty digest of an unreadable file.
  const bool isAdded = digest.size() == kDigestSize &&
                       file.Open(path_, FileAccess::kWrite, FileShare::kReadWrite, FileCreate::kOpenAlways) ==
                           FileError::kNone &&
                       file.Seek(count_ * kDigestSize) == FileError::kNone &&
                       file.Write(digest.data(), digest.size()) == FileError::kNone;
  if (isAdded) count_++;
}

void UnconfirmedMail::Forget() {
  if (count_ > 0) DeleteFile(path_);
  count_ = 0;
}

}  // namespace lark
