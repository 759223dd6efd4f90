#include "foundation/file_spec.h"

#include "foundation/disk_helpers.h"
#include "platform/text_tables.h"

namespace lark {
namespace {

constexpr char kSlash = '\\';

std::string TrimTrailingSlash(std::string path) {
  constexpr size_t kRootLength = 3;  // "C:\"
  if (path.ends_with('.')) path.pop_back();
  if (path.ends_with(kSlash) && path.size() > kRootLength) path.pop_back();
  return path;
}

// `directory` ends in a backslash, which doesn't count for its length.
FileSpecError CheckDirectory(std::string_view directory) {
  // Two backslashes at the very start name a server.
  if (directory.find("\\\\", 1) != directory.npos) return FileSpecError::kEmptyFolderName;
  directory.remove_suffix(1);
  const size_t lastSlash = directory.rfind(kSlash);
  if (directory.size() - (lastSlash + 1) > FileSpec::kMaxLength) return FileSpecError::kFolderNameTooLong;
  return directory.size() > FileSpec::kMaxLength ? FileSpecError::kFolderTooLong : FileSpecError::kNone;
}

}  // namespace

FileSpec::FileSpec(std::string_view path, bool isDirectory) {
  const FileSpecError result = isDirectory ? SetDirectoryPath(path, true) : ParsePath(path, true);
  if (result != FileSpecError::kNone) Clear();
}

FileSpecError FileSpec::SetPath(std::string_view path, bool isDirectory) {
  return isDirectory ? SetDirectoryPath(path, false) : ParsePath(path, false);
}

FileSpecError FileSpec::SetDirectoryPath(std::string_view path, bool replaceAll) {
  if (path.empty()) return FileSpecError::kEmptyPath;
  std::string folder(path);
  if (!folder.ends_with(kSlash)) folder += kSlash;
  return ParsePath(folder, replaceAll);
}

FileSpecError FileSpec::ParsePath(std::string_view path, bool replaceAll) {
  if (path.empty()) return FileSpecError::kEmptyPath;
  const std::string copy(path);  // the text may be one of the parts
  std::string_view rest = copy;
  char driveLetter = 0;
  if (rest.size() > 2 && rest[1] == ':' && rest[2] == kSlash) {
    driveLetter = rest[0];
    rest.remove_prefix(2);
  }
  const size_t nameStart = rest.rfind(kSlash) + 1;
  const std::string_view directory = rest.substr(0, nameStart);
  rest.remove_prefix(nameStart);
  const std::string_view name = rest.substr(0, rest.rfind('.'));
  const std::string_view extension = rest.substr(name.size());

  if (copy.size() - copy.ends_with(kSlash) > kMaxLength) {
    if (name.size() > kMaxLength) return FileSpecError::kNameTooLong;
    if (extension.size() > kMaxLength) return FileSpecError::kExtensionTooLong;
    return FileSpecError::kFolderTooLong;
  }
  const FileSpecError result = SetParts(driveLetter, directory, name, extension, replaceAll);
  const bool isRelative = !directory.empty() && directory[0] != kSlash && drive_ == kNoDrive;
  if (result == FileSpecError::kNone && isRelative) directory_ = directory;
  return result;
}

FileSpecError FileSpec::SetParts(char driveLetter, std::string_view directory, std::string_view name,
                                 std::string_view extension, bool replaceAll) {
  if (driveLetter != 0) {
    const uint8_t letter = ToUpper(static_cast<uint8_t>(driveLetter));
    if (letter < 'A' || letter > 'Z') return FileSpecError::kBadDrive;
    drive_ = letter - 'A';
  } else if (replaceAll) {
    drive_ = kNoDrive;
  }
  if (name.size() > kMaxLength) return FileSpecError::kNameTooLong;
  if (replaceAll || !name.empty()) name_ = name;
  if (extension.size() > kMaxLength) return FileSpecError::kExtensionTooLong;
  if (replaceAll || !extension.empty()) extension_ = extension;

  if (directory.empty()) {
    if (replaceAll) directory_.clear();
    return FileSpecError::kNone;
  }
  std::string folder(directory);
  if (!folder.starts_with(kSlash)) folder.insert(0, 1, kSlash);
  if (!folder.ends_with(kSlash)) folder += kSlash;
  const FileSpecError result = CheckDirectory(folder);
  if (result == FileSpecError::kNone) directory_ = folder;
  return result;
}

FileSpecError FileSpec::AppendDirectory(std::string_view folder) {
  if (directory_.empty()) return SetPath(folder, true);
  if (folder.starts_with(kSlash)) folder.remove_prefix(1);
  if (folder.empty()) return FileSpecError::kNone;
  std::string whole = directory_ + std::string(folder);
  if (!whole.ends_with(kSlash)) whole += kSlash;
  const FileSpecError result = CheckDirectory(whole);
  if (result == FileSpecError::kNone) directory_ = whole;
  return result;
}

void FileSpec::Clear() {
  drive_ = kNoDrive;
  directory_.clear();
  name_.clear();
  extension_.clear();
}

std::string FileSpec::GetExtensionNoDot() const { return extension_.empty() ? "" : extension_.substr(1); }

std::string FileSpec::GetFullPath() const {
  return TrimTrailingSlash(GetDirectoryWithSlash() + name_ + (extension_ == "." ? "" : extension_));
}

std::string FileSpec::GetFullPathRaw() const { return GetDirectoryWithSlash() + GetFileName(); }

std::string FileSpec::GetDirectory() const { return TrimTrailingSlash(GetDirectoryWithSlash()); }

std::string FileSpec::GetDirectoryWithSlash() const {
  return drive_ == kNoDrive ? directory_ : std::string{static_cast<char>('A' + drive_), ':'} + directory_;
}

bool FileSpec::Exists() const { return FileSpecExists(*this); }

bool FileSpec::GetFileInfo(uint16_t* dosTime, uint32_t* size, uint16_t* dosDate) const {
  FileEntry entry;
  if (!FindFileInfo(GetFullPathRaw(), entry)) return false;
  if (dosTime) *dosTime = entry.time;
  if (size) *size = entry.size;
  if (dosDate) *dosDate = entry.date;
  return true;
}

}  // namespace lark
