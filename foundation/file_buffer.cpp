#include "foundation/file_buffer.h"

#include <ios>

namespace lark {
namespace {

constexpr size_t kBlockSize = 8192;

}  // namespace

bool FileBuffer::Open(std::string_view path, FileAccess access, FileCreate create, bool isText,
                      bool isAppending) {
  isText_ = isText;
  isAppending_ = isAppending;
  hasLostBytes_ = false;
  return file_.Open(path, access, FileShare::kReadWrite, create) == FileError::kNone;
}

bool FileBuffer::Close() {
  WritePending();
  ForgetRead();
  return file_.Close() == FileError::kNone && !hasLostBytes_;
}

FileBuffer::int_type FileBuffer::underflow() {
  if (gptr() < egptr()) return traits_type::to_int_type(*gptr());
  if (!IsOpen() || !WritePending()) return traits_type::eof();
  rawStart_ = file_.Tell();
  raw_.clear();
  // A CR at the end belongs to the byte behind it, which says whether they are one line end.
  size_t wanted = kBlockSize;
  do {
    const size_t had = raw_.size();
    raw_.resize(had + wanted);
    const std::optional<size_t> count = file_.Read(raw_.data() + had, wanted);
    if (!count) throw std::ios_base::failure("can't read the file");  // sets the stream's bad state
    raw_.resize(had + *count);
    if (*count < wanted) break;
    wanted = 1;
  } while (isText_ && raw_.back() == '\r');

  std::string& text = isText_ ? text_ : raw_;
  if (isText_) {
    text_.clear();
    for (size_t i = 0; i < raw_.size(); i++) {
      if (raw_.compare(i, 2, "\r\n") != 0) text_ += raw_[i];
    }
  }
  setg(text.data(), text.data(), text.data() + text.size());
  return text.empty() ? traits_type::eof() : traits_type::to_int_type(text[0]);
}

FileBuffer::int_type FileBuffer::overflow(int_type c) {
  if (!IsOpen()) return traits_type::eof();
  if (eback() && file_.Seek(ReadPosition()) != FileError::kNone) return traits_type::eof();
  ForgetRead();
  if (!WritePending()) return traits_type::eof();
  pending_.resize(kBlockSize);
  setp(pending_.data(), pending_.data() + pending_.size());
  return traits_type::eq_int_type(c, traits_type::eof()) ? traits_type::not_eof(c)
                                                         : sputc(traits_type::to_char_type(c));
}

int FileBuffer::sync() { return WritePending() ? 0 : -1; }

FileBuffer::pos_type FileBuffer::seekoff(off_type offset, std::ios_base::seekdir from,
                                         std::ios_base::openmode) {
  const pos_type kFailed(off_type(-1));
  if (!IsOpen() || !WritePending()) return kFailed;
  off_type base = 0;
  if (from == std::ios_base::cur) base = static_cast<off_type>(eback() ? ReadPosition() : file_.Tell());
  if (from == std::ios_base::end) base = static_cast<off_type>(file_.Size().value_or(0));
  const off_type position = base + offset;
  const bool onlyAsks = from == std::ios_base::cur && offset == 0;
  if (onlyAsks) return position;
  if (position < 0 || file_.Seek(static_cast<uint64_t>(position)) != FileError::kNone) return kFailed;
  ForgetRead();
  return position;
}

FileBuffer::pos_type FileBuffer::seekpos(pos_type position, std::ios_base::openmode which) {
  return seekoff(position, std::ios_base::beg, which);
}

bool FileBuffer::WritePending() {
  const std::string_view pending(pbase(), static_cast<size_t>(pptr() - pbase()));
  setp(nullptr, nullptr);
  if (pending.empty() || WriteToDisk(pending)) return true;
  hasLostBytes_ = true;
  return false;
}

bool FileBuffer::WriteToDisk(std::string_view bytes) {
  if (isAppending_) {
    const std::optional<uint64_t> end = file_.Size();
    if (!end || file_.Seek(*end) != FileError::kNone) return false;
  }
  if (!isText_) return file_.Write(bytes.data(), bytes.size()) == FileError::kNone;
  std::string lines;
  for (char c : bytes) {
    if (c == '\n') lines += '\r';
    lines += c;
  }
  return file_.Write(lines.data(), lines.size()) == FileError::kNone;
}

void FileBuffer::ForgetRead() { setg(nullptr, nullptr, nullptr); }

uint64_t FileBuffer::ReadPosition() const {
  size_t taken = static_cast<size_t>(gptr() - eback());
  if (!isText_) return rawStart_ + taken;
  size_t onDisk = 0;
  for (; taken > 0; onDisk++) {
    if (raw_.compare(onDisk, 2, "\r\n") != 0) taken--;
  }
  return rawStart_ + onDisk;
}

}  // namespace lark
