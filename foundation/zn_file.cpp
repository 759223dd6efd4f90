/*
 * Carries a standard stream's reads and writes to a disk file through a buffer that holds either
 * bytes read ahead or bytes waiting to be written, not both at once. A switch from reading to
 * writing first moves the file back to where the reader stands; a switch the other way first
 * writes what is waiting. Line ends are translated only at the disk, so seeking has to count disk
 * bytes. Above the buffer, ZnFile ties a name to the stream, a search finds unused names, and
 * ZnFileRetryOpen repeats a failed open from a timer while messages are served.
 */
#include "foundation/zn_file.h"

#include <algorithm>
#include <ios>
#include <iterator>

#include "foundation/disk_helpers.h"
#include "foundation/message_pump.h"
#include "platform/clock.h"

namespace lark {
namespace {

constexpr size_t kBlockSize = 8192;

struct OpenMode {
  int bits;  // without kOpenAtEnd and kOpenBinary
  FileAccess access;
  FileCreate create;
};
// The bits must equal one of these rows exactly. Read with append (8 | 1 = 9) or truncate alone
// (32) has no row, so the open fails before the disk is touched.
constexpr OpenMode kOpenModes[] = {
    {kOpenRead, FileAccess::kRead, FileCreate::kOpenExisting},
    {kOpenWrite, FileAccess::kWrite, FileCreate::kCreateAlways},
    {kOpenWrite | kOpenTruncate, FileAccess::kWrite, FileCreate::kCreateAlways},
    {kOpenWrite | kOpenAppend, FileAccess::kWrite, FileCreate::kOpenAlways},
    {kOpenRead | kOpenWrite, FileAccess::kReadWrite, FileCreate::kOpenExisting},
    {kOpenRead | kOpenWrite | kOpenTruncate, FileAccess::kReadWrite, FileCreate::kCreateAlways},
};

bool OpenBuffer(FileBuffer& buffer, std::string_view path, int mode) {
  const int bits = mode & ~(kOpenAtEnd | kOpenBinary);
  const auto* found = std::find_if(std::begin(kOpenModes), std::end(kOpenModes),
                                   [bits](const OpenMode& known) { return known.bits == bits; });
  if (found == std::end(kOpenModes)) return false;
  const bool isText = (mode & kOpenBinary) == 0;
  const bool isAppending = (mode & kOpenAppend) != 0;
  if (!buffer.Open(path, found->access, found->create, isText, isAppending)) return false;
  // An appending open also starts at the end, so that a position asked for before the first write
  // is the file's size and not 0.
  const bool startsAtEnd = isAppending || (mode & kOpenAtEnd) != 0;
  return !startsAtEnd || buffer.pubseekoff(0, std::ios_base::end) >= 0;
}

using namespace std::chrono_literals;

constexpr auto kRetryInterval = 500ms;
constexpr int kMaxRetries = 60;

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
  // Waiting bytes must go out first: they belong before the position from which the file is now
  // read.
  if (!IsOpen() || !WritePending()) return traits_type::eof();
  rawStart_ = file_.Tell();
  raw_.clear();
  // A CR at the end belongs to the byte behind it, which says whether they are one line end.
  size_t wanted = kBlockSize;
  do {
    const size_t had = raw_.size();
    // The first turn asks for 8192 bytes, later ones for a single byte. If a text block ends in
    // CR, the next byte is fetched too, and so on through a run of CRs, so a CR LF pair is never
    // split between two blocks.
    raw_.resize(had + wanted);
    const std::optional<size_t> count = file_.Read(raw_.data() + had, wanted);
    if (!count) throw std::ios_base::failure("can't read the file");  // sets the stream's bad state
    raw_.resize(had + *count);
    // A short count means the end of the file. Leaving here also keeps raw_.back() from being
    // called on an empty string.
    if (*count < wanted) break;
    wanted = 1;
  } while (isText_ && raw_.back() == '\r');

  std::string& text = isText_ ? text_ : raw_;
  if (isText_) {
    text_.clear();
    for (size_t i = 0; i < raw_.size(); i++) {
      // Only a CR directly before an LF is dropped; the LF itself is added in the next turn. CR CR
      // LF thus becomes CR LF, and a lone CR stays.
      if (raw_.compare(i, 2, "\r\n") != 0) text_ += raw_[i];
    }
  }
  setg(text.data(), text.data(), text.data() + text.size());
  return text.empty() ? traits_type::eof() : traits_type::to_int_type(text[0]);
}

FileBuffer::int_type FileBuffer::overflow(int_type c) {
  if (!IsOpen()) return traits_type::eof();
  // The file stands behind everything read ahead, not where the reader is. With two of ten bytes
  // taken it stands at 10, and this seek brings it back to 2. It must precede ForgetRead, which
  // discards the pointers that ReadPosition counts with.
  if (eback() && file_.Seek(ReadPosition()) != FileError::kNone) return traits_type::eof();
  ForgetRead();
  if (!WritePending()) return traits_type::eof();
  pending_.resize(kBlockSize);
  setp(pending_.data(), pending_.data() + pending_.size());
  // Called with eof, this only empties and prepares the buffer, and not_eof reports success.
  // Otherwise sputc finds room now and doesn't come back here.
  return traits_type::eq_int_type(c, traits_type::eof()) ? traits_type::not_eof(c)
                                                         : sputc(traits_type::to_char_type(c));
}

// Bytes that would fill the buffer are written at once, without a copy in there.
std::streamsize FileBuffer::xsputn(const char* bytes, std::streamsize size) {
  const auto length = static_cast<size_t>(size);
  if (length < kBlockSize) return std::streambuf::xsputn(bytes, size);
  // Bytes already waiting must reach the disk before this block, and a reader's position must be
  // taken over. Calling overflow with eof does both without storing a character.
  if (traits_type::eq_int_type(overflow(traits_type::eof()), traits_type::eof())) return 0;
  if (WriteToDisk({bytes, length})) return size;
  hasLostBytes_ = true;
  return 0;
}

int FileBuffer::sync() { return WritePending() ? 0 : -1; }

FileBuffer::pos_type FileBuffer::seekoff(off_type offset, std::ios_base::seekdir from,
                                         std::ios_base::openmode) {
  const pos_type kFailed(off_type(-1));
  // Written first, so that both the file's position and its size include the waiting bytes.
  if (!IsOpen() || !WritePending()) return kFailed;
  off_type base = 0;
  if (from == std::ios_base::cur) base = static_cast<off_type>(eback() ? ReadPosition() : file_.Tell());
  if (from == std::ios_base::end) base = static_cast<off_type>(file_.Size().value_or(0));
  const off_type position = base + offset;
  const bool onlyAsks = from == std::ios_base::cur && offset == 0;
  // A mere question returns before the seek and so keeps what was read ahead.
  if (onlyAsks) return position;
  // The sign is checked before the cast, which would turn a negative position into a huge one.
  if (position < 0 || file_.Seek(static_cast<uint64_t>(position)) != FileError::kNone) return kFailed;
  ForgetRead();
  return position;
}

FileBuffer::pos_type FileBuffer::seekpos(pos_type position, std::ios_base::openmode which) {
  return seekoff(position, std::ios_base::beg, which);
}

// Empties the buffer whether or not the disk takes the bytes: a failed write is not repeated, but
// hasLostBytes_ remembers it until the next Open, so that Close can report it. Without a put area
// the next character goes through overflow, which settles the reading side first.
bool FileBuffer::WritePending() {
  const std::string_view pending(pbase(), static_cast<size_t>(pptr() - pbase()));
  setp(nullptr, nullptr);
  if (pending.empty() || WriteToDisk(pending)) return true;
  hasLostBytes_ = true;
  return false;
}

bool FileBuffer::WriteToDisk(std::string_view bytes) {
  if (isAppending_) {
    // The size is asked for at each write, because another program may have made the file longer
    // since the last one.
    const std::optional<uint64_t> end = file_.Size();
    if (!end || file_.Seek(*end) != FileError::kNone) return false;
  }
  if (!isText_) return file_.Write(bytes.data(), bytes.size()) == FileError::kNone;
  std::string lines;
  for (char c : bytes) {
    // Every LF gets a CR, even one that already has a CR before it: CR LF from the stream becomes
    // CR CR LF and reads back as CR LF.
    if (c == '\n') lines += '\r';
    lines += c;
  }
  return file_.Write(lines.data(), lines.size()) == FileError::kNone;
}

void FileBuffer::ForgetRead() { setg(nullptr, nullptr, nullptr); }

// Translates characters taken from the buffer into bytes on the disk by walking through raw_ and
// not counting a CR that stands before an LF. After "1\n\n" was read from "1\r\n\r\nlast", taken
// is 3 and the walk stops at 5.
uint64_t FileBuffer::ReadPosition() const {
  size_t taken = static_cast<size_t>(gptr() - eback());
  if (!isText_) return rawStart_ + taken;
  size_t onDisk = 0;
  for (; taken > 0; onDisk++) {
    if (raw_.compare(onDisk, 2, "\r\n") != 0) taken--;
  }
  return rawStart_ + onDisk;
}

// The stream base is built before buffer_, so it starts with no buffer and gets it here; rdbuf
// also clears the bad state that the null buffer caused.
ZnFile::ZnFile() : std::iostream(nullptr) { rdbuf(&buffer_); }

ZnFile::ZnFile(std::string_view path) : FileSpec(path), std::iostream(nullptr) { rdbuf(&buffer_); }

// Whoever must know that the last bytes were written has called Close.
ZnFile::~ZnFile() { buffer_.Close(); }

bool ZnFile::OpenPath(std::string_view path, int mode) {
  const std::string wanted(path);  // the text may be part of this object's own name
  // If bytes of the former file were lost, the object keeps its old name and fail state, and
  // nothing new is opened.
  if (IsOpen() && !Close()) return false;
  // Errors from earlier use would otherwise make good() false after a successful open.
  clear();
  *this = wanted.size() <= kMaxPathLength ? FileSpec(wanted) : FileSpec();
  if (GetFileName().empty() || !OpenBuffer(buffer_, wanted, mode)) setstate(failbit);
  return good();
}

bool ZnFile::Close() {
  if (!IsOpen() || !buffer_.Close()) {
    setstate(failbit);
    return false;
  }
  return true;
}

RemoveResult ZnFile::CloseAndDelete() {
  if (IsOpen()) Close();
  switch (DeleteFile(GetFullPath())) {
    case FileError::kNone:
      return RemoveResult::kRemoved;
    case FileError::kNotFound:
    case FileError::kPathNotFound:
      return RemoveResult::kNotFound;
    default:
      return RemoveResult::kFailed;
  }
}

bool ZnFile::RenameToBackup(FileSpec* backup) {
  FileSpec renamed = *this;
  // Only the suffix changes: INDEX.DAT gives INDEX.BAK. The object itself keeps its old name,
  // which no longer has a file after the rename.
  renamed.SetPath(".BAK");
  if (ReplaceFile(GetFullPath(), renamed.GetFullPath()) != FileError::kNone) return false;
  if (backup) *backup = renamed;
  return true;
}

void ZnFileRead(ZnFile& file, void* buffer, size_t length) {
  file.read(static_cast<char*>(buffer), static_cast<std::streamsize>(length));
}

void ZnFileWrite(ZnFile& file, const void* buffer, size_t length) {
  file.write(static_cast<const char*>(buffer), static_cast<std::streamsize>(length));
}

void ZnFileSeek(ZnFile& file, int64_t offset, ZnSeekFrom from) {
  const auto direction = from == ZnSeekFrom::kBeginning ? std::ios_base::beg
                         : from == ZnSeekFrom::kCurrent ? std::ios_base::cur
                                                        : std::ios_base::end;
  // seekg moves writing too, since the buffer has one position. It clears an end-of-file state by
  // itself but does nothing after a failure.
  file.seekg(offset, direction);
}

int64_t ZnFileTell(ZnFile& file) {
  // Asks the buffer directly, because tellg would fail once the end of the file was met, even if
  // the last read succeeded.
  return file.fail() ? -1 : static_cast<int64_t>(file.rdbuf()->pubseekoff(0, std::ios_base::cur));
}

namespace {

// Offers `take` one name after another, made of a number that starts at the clock's time and counts up, until
// it answers something else than that the file exists.
bool TakeUniqueName(FileSpec& out, const FileSpec& folder, std::string_view suffix,
                    FileError (*take)(const FileSpec& name)) {
  constexpr uint32_t kMaxTries = 32767;
  constexpr size_t kNameLength = 8;
  // Works on a copy, since `out` and `folder` may be one object; `out` changes only on success.
  FileSpec candidate = folder;
  if (!suffix.empty()) candidate.SetPath(suffix);
  const auto now = static_cast<uint32_t>(UnixMilliseconds() + int64_t{LocalOffsetMinutes()} * 60 * 1000);
  uint32_t counter = now;
  // Remembered per thread when the first number was taken. The unsigned difference below is small
  // only if this lies slightly ahead of the counter: 3 ahead, the second try uses 4 ahead. A value
  // behind the clock wraps to a huge difference and is ignored.
  thread_local uint32_t lastAhead = 0;
  for (uint32_t i = 0; i < kMaxTries; i++) {
    // Backwards, so that the digit that changes with each count comes first and stays when the name is cut.
    std::string name = std::to_string(static_cast<int32_t>(++counter));
    // 577548193 becomes 391845775 and is cut to 39184577; the next count gives 49184577. A minus
    // sign ends up last and is cut off behind eight digits.
    std::reverse(name.begin(), name.end());
    candidate.SetPath(name.substr(0, kNameLength));
    const FileError result = take(candidate);
    if (result == FileError::kNone) {
      if (i > 0) lastAhead = counter;
      out = candidate;
      return true;
    }
    // Any other error, such as a missing folder, would meet the next names as well, so the search
    // ends.
    if (result != FileError::kExists) return false;
    // When files are made faster than one in a millisecond, their numbers run ahead of the clock: goes on
    // behind the last one, instead of trying all that are taken.
    if (i == 0 && lastAhead - counter < kMaxTries) counter = lastAhead;
  }
  return false;
}

}  // namespace

bool MakeUniqueFileSpec(FileSpec& out, const FileSpec& folder, std::string_view suffix) {
  return TakeUniqueName(out, folder, suffix, [](const FileSpec& name) {
    return name.Exists() ? FileError::kExists : FileError::kNone;
  });
}

bool MakeUniqueFile(FileSpec& out, const FileSpec& folder, std::string_view suffix) {
  return TakeUniqueName(out, folder, suffix,
                        [](const FileSpec& name) { return CreateNewFile(name.GetFullPath()); });
}

ZnFileRetryOpen::~ZnFileRetryOpen() { RemoveTimerItem(); }

bool ZnFileRetryOpen::OpenPath(std::string_view path, int mode) {
  const std::string wanted(path);  // messages that come meanwhile may change what the text was borrowed from
  bool isOpen = ZnFile::OpenPath(wanted, mode);
  // The first attempt has already given the object its new name, so Exists asks about the wanted
  // path.
  if (isOpen || !Exists()) return isOpen;
  LkTimer* timer = LkTimer::ForCurrentProcess();
  if (!timer || !timer->IsReady()) return false;

  // The timer's item must go also when a message that is served meanwhile throws.
  struct Remover {
    ZnFileRetryOpen& file;
    ~Remover() { file.RemoveTimerItem(); }
  } remover{*this};
  int retries = 0;
  timerItem_ = timer->AddItem(
      [&] {
        // Names the base class, because the virtual OpenPath would begin another wait inside this
        // one.
        isOpen = ZnFile::OpenPath(wanted, mode);
        retries++;
      },
      kRetryInterval);
  // Counts attempts made by the timer's callback, not turns of this loop, which may wake more
  // often for messages.
  while (!isOpen && retries < kMaxRetries) {
    const bool isQuitting = WaitAndPump(kRetryInterval);
    if (isQuitting) break;
  }
  return isOpen;
}

// May run repeatedly, from the end of a wait and from the destructor, because the pointer is
// cleared each time.
void ZnFileRetryOpen::RemoveTimerItem() {
  LkTimer* timer = LkTimer::ForCurrentProcess();
  if (timerItem_ && timer) timer->RemoveItem(timerItem_);
  timerItem_ = nullptr;
}

}  // namespace lark
