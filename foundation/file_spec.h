#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace lark {

enum class FileSpecError {
  kNone = 0,
  kBadDrive = 340,
  kFolderTooLong = 342,
  kFolderNameTooLong = 343,
  kNameTooLong = 344,
  kExtensionTooLong = 345,
  kEmptyFolderName = 346,  // two backslashes in a row
  kEmptyPath = 347,
};

// Names a file or a folder by its parts: drive, folder, name and extension. Each can be replaced alone, so a
// text such as ".BAK" or "12345678" turns the name of one file into that of a neighbour.
class FileSpec {
 public:
  static constexpr size_t kMaxLength = 260;  // of each part, and of a text that is taken apart
  static constexpr int kNoDrive = -1;

  FileSpec() = default;
  // A text that can't be used leaves the parts empty.
  explicit FileSpec(std::string_view path, bool isDirectory = false);
  FileSpec(const FileSpec&) = default;
  FileSpec& operator=(const FileSpec&) = default;
  virtual ~FileSpec() = default;

  // Replaces the parts that the text holds and keeps the others. With `isDirectory` all of it is a folder.
  FileSpecError SetPath(std::string_view path, bool isDirectory = false);

  // SetPath for a file and for a folder. With `replaceAll`, parts that the text lacks become empty.
  FileSpecError ParsePath(std::string_view path, bool replaceAll);
  FileSpecError SetDirectoryPath(std::string_view path, bool replaceAll);

  // `driveLetter` 0 is none. When the folder is refused, the other parts are already set.
  FileSpecError SetParts(char driveLetter, std::string_view directory, std::string_view name,
                         std::string_view extension, bool replaceAll);

  // Goes down into a sub-folder.
  FileSpecError AppendDirectory(std::string_view folder);
  void Clear();

  int Drive() const { return drive_; }  // 0 is A
  const std::string& GetName() const { return name_; }
  const std::string& GetExtension() const { return extension_; }  // with its full stop
  std::string GetExtensionNoDot() const;

  // "C:\Mail\Inbox\1234.EML". Nothing ends in a full stop, and only a root in a backslash.
  std::string GetFullPath() const;
  // The four parts as they are.
  std::string GetFullPathRaw() const;
  std::string GetDirectory() const;           // "C:\Mail\Inbox"
  std::string GetDirectoryWithSlash() const;  // "C:\Mail\Inbox\"
  std::string GetFileName() const { return name_ + extension_; }

  // Whether a file or a folder has this path.
  bool Exists() const;

  // Size and time of the last write, as directory entries give them. Null pointers are left out.
  bool GetFileInfo(uint16_t* dosTime, uint32_t* size, uint16_t* dosDate) const;

 private:
  int drive_ = kNoDrive;
  std::string directory_;  // empty, or with a backslash at its end
  std::string name_;
  std::string extension_;
};

}  // namespace lark
