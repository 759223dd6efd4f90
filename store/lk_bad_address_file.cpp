/*
 * Appends refused recipients to a file, one tab-separated line for each, and tells whether that
 * file exists.
 */
#include "store/lk_bad_address_file.h"

#include <algorithm>

#include "platform/files.h"

namespace lark {
namespace {

std::string OnOneLine(std::string_view text) {
  // For a text of nothing but line ends, npos + 1 wraps to 0 and the line is empty.
  std::string line(text.substr(0, text.find_last_not_of("\r\n") + 1));
  std::ranges::replace_if(
      line, [](char c) { return c == '\r' || c == '\n'; }, ' ');
  return line;
}

}  // namespace

LkBadAddressFile::LkBadAddressFile(std::string_view path, std::string_view extension) : file_(path) {
  if (!extension.empty()) file_.SetPath(extension);
}

bool LkBadAddressFile::Exists() const { return FileExists(file_.GetFullPath()); }

bool LkBadAddressFile::AppendEntry(ZnFile& file, std::string_view address, std::string_view reply) {
  if (!file.Open(kOpenWrite | kOpenAppend)) return false;
  file << OnOneLine(address) << '\t' << OnOneLine(reply) << std::endl;
  // Taken before closing, so that a failed write counts even if Close succeeds.
  const bool isWritten = file.good();
  return file.Close() && isWritten;
}

}  // namespace lark
