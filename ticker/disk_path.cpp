/*
 * Splits and rebuilds Windows paths as text, and creates files and folders without replacing an
 * existing entry. CreateNewFile and CreateNewDirectory first settle clashes by the policy, then
 * leave the rest to CreateUnderFreeName, which makes missing parents by calling CreateNewDirectory
 * again and tries random names when the wanted one can't be created. OpenFile stands apart from
 * this: its "w" modes do empty an existing file.
 */
#include "ticker/disk_path.h"

#include <functional>
#include <random>

namespace lark::disk {
namespace {

char RandomDigit() {
  thread_local std::minstd_rand generator{std::random_device{}()};
  // The added zeros turn the bounds into int, because the standard distribution isn't defined for
  // char.
  return static_cast<char>(std::uniform_int_distribution('0' + 0, '9' + 0)(generator));
}

// `create` answers whether it made a new entry.
Path CreateUnderFreeName(const Path& wanted, const std::function<bool(const std::string&)>& create) {
  constexpr int kAttempts = 257;
  const Path parent = wanted.Sibling(std::nullopt);
  // The recursion climbs until a folder exists. A file in that place throws name_clash, and a path
  // with no backslash left throws bad_path.
  if (!parent.Exists(EntryKind::kDirectory)) CreateNewDirectory(parent, ClashPolicy::kReuse);
  Path candidate = wanted;
  for (int i = 0; i < kAttempts; ++i) {
    if (create(candidate.Text())) return candidate;
    // Each new name starts from `wanted` and not from the last candidate, so the digits don't pile
    // up. The first of the 257 attempts uses the wanted name itself.
    candidate = wanted.Sibling(RandomName(LeafName(wanted, false)));
  }
  return {};
}

}  // namespace

bool Path::Exists(EntryKind kind) const { return disk::Exists(*this, kind); }

Path& Path::ReplaceLeaf(std::optional<std::string_view> name) {
  if (text_.ends_with('\\')) text_.pop_back();
  const size_t separator = text_.rfind('\\');
  if (separator == std::string::npos) throw bad_path(*this);
  // "C:\a\b" is cut to "C:\a", and the name "c" then makes it "C:\a\c".
  text_.resize(separator);
  if (name) text_.append("\\").append(*name);
  return *this;
}

Path Path::Sibling(std::optional<std::string_view> name) const { return Path(*this).ReplaceLeaf(name); }

Path MakePath(std::string_view text) {
  if (text.ends_with('\\')) text.remove_suffix(1);
  return Path(std::string(text));
}

std::string PathText(const Path& path) { return path.Text(); }

bool Exists(const Path& path, EntryKind kind) {
  return kind == EntryKind::kFile ? FileExists(path.Text()) : FolderExists(path.Text());
}

std::string LeafName(const Path& path, bool stripExtension) {
  constexpr size_t kLongest = 30;
  // Without a backslash rfind gives npos, and adding 1 wraps it to 0, so the whole text is the
  // leaf.
  std::string leaf = path.Text().substr(path.Text().rfind('\\') + 1);
  // The extension goes before the cut to 30 characters. Without a full stop, npos loses against
  // the size and nothing is removed.
  if (stripExtension) leaf.resize(std::min(leaf.rfind('.'), leaf.size()));
  return leaf.substr(0, kLongest);
}

std::string Extension(const Path& path) {
  const std::string leaf = LeafName(path, false);
  const size_t fullStop = leaf.rfind('.');
  return fullStop == std::string::npos ? "" : leaf.substr(fullStop);
}

std::string RandomName(const std::string& leaf) {
  constexpr size_t kStem = 12;
  constexpr size_t kDigits = 12;
  const std::string extension = Extension(MakePath(leaf));
  std::string name = leaf.substr(0, kStem);
  // "report.txt" fits into 12 characters, so its extension is taken off here and put back behind
  // the digits. Of "longreport.txt" only "longreport.t" is left, where ".txt" isn't found, and
  // that beginning stays whole.
  if (!extension.empty()) name.resize(std::min(name.rfind(extension), name.size()));
  for (size_t i = 0; i < kDigits; ++i) name += RandomDigit();
  return name + extension;
}

Path CreateNewFile(const Path& path, ClashPolicy policy) {
  // kRename needs no look beforehand, since creating fails on a taken name and the next attempt
  // uses a random one.
  if (policy != ClashPolicy::kRename) {
    const bool isFile = path.Exists(EntryKind::kFile);
    if (isFile || path.Exists(EntryKind::kDirectory)) {
      if (policy == ClashPolicy::kSkip) return {};
      if (isFile && policy == ClashPolicy::kReuse) return path;
      throw name_clash(path);
    }
  }
  return CreateUnderFreeName(path, [](const std::string& name) {
    File file;
    // kCreateNew tests and creates in one step, so a file that appears after the checks above
    // isn't overwritten.
    return file.Open(name, FileAccess::kWrite, FileShare::kNone, FileCreate::kCreateNew) == FileError::kNone;
  });
}

Path CreateNewDirectory(const Path& path, ClashPolicy policy) {
  const bool isFile = path.Exists(EntryKind::kFile);
  const bool isFolder = path.Exists(EntryKind::kDirectory);
  if ((isFile || isFolder) && policy == ClashPolicy::kSkip) return {};
  // A file in the way is a clash even under kRename. A folder under kRename passes all three
  // checks and gets a random name below.
  if (isFile || (isFolder && policy == ClashPolicy::kFail)) throw name_clash(path);
  if (isFolder && policy == ClashPolicy::kReuse) return path;
  return CreateUnderFreeName(
      path, [](const std::string& name) { return CreateDirectory(name) == FileError::kNone; });
}

File OpenFile(const Path& path, std::string_view mode) {
  const bool isBoth = mode.find('+') != mode.npos;
  const bool isRead = mode.starts_with('r');
  const FileAccess access = isBoth ? FileAccess::kReadWrite : isRead ? FileAccess::kRead : FileAccess::kWrite;
  const FileCreate create = isRead                  ? FileCreate::kOpenExisting
                            : mode.starts_with('w') ? FileCreate::kCreateAlways
                                                    : FileCreate::kOpenAlways;
  File file;
  file.Open(path.Text(), access, FileShare::kReadWrite, create);
  // The move to the end happens once, at opening; later writes go on from the current position.
  if (file.IsOpen() && mode.starts_with('a')) file.Seek(file.Size().value_or(0));
  return file;
}

}  // namespace lark::disk
