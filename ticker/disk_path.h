#pragma once

#include <exception>
#include <optional>
#include <string>
#include <string_view>

#include "platform/files.h"

// Paths as values, and files and folders that are created without touching what has their name already.
namespace lark::disk {

enum class EntryKind { kFile, kDirectory };

// What to do when the name of a new entry is taken.
enum class ClashPolicy {
  kSkip,    // answer the empty path
  kFail,    // throw name_clash
  kRename,  // create it under a random name beside the other
  kReuse,   // answer the path, provided that an entry of this kind stands there
};

class Path {
 public:
  Path() = default;
  explicit Path(std::string text) : text_(std::move(text)) {}

  const std::string& Text() const { return text_; }
  bool Exists(EntryKind kind) const;

  // Puts another name in the place of the last one; without a name the folder is left. Throws bad_path when
  // nothing stands above.
  Path& ReplaceLeaf(std::optional<std::string_view> name);
  // The same for a copy.
  Path Sibling(std::optional<std::string_view> name) const;

  bool operator==(const Path&) const = default;

 private:
  std::string text_;
};

class exception : public std::exception {
 public:
  explicit exception(const Path& path) : path_(path.Text()) {}
  const char* what() const noexcept override { return path_.c_str(); }

 private:
  std::string path_;
};
class bad_path : public exception {
  using exception::exception;
};
class name_clash : public exception {
  using exception::exception;
};

// Drops one backslash at the end.
Path MakePath(std::string_view text);
std::string PathText(const Path& path);
bool Exists(const Path& path, EntryKind kind);

// At most the first 30 characters of the last name.
std::string LeafName(const Path& path, bool stripExtension);
// With its full stop; empty when there is none.
std::string Extension(const Path& path);
// The beginning of a name, 12 random digits, and the name's extension.
std::string RandomName(const std::string& leaf);

// Create an empty entry, and the folders above it where they are missing. They answer its path; the empty
// path when the policy says so, or when nothing can be created there. A file where a folder is wanted, and
// the reverse, is a clash under every policy but kSkip; only CreateNewFile goes round it with kRename.
Path CreateNewFile(const Path& path, ClashPolicy policy);
Path CreateNewDirectory(const Path& path, ClashPolicy policy);

// Opens with a mode of the C library, such as "rb". The file isn't open when that fails, also when somebody
// holds it for himself at the moment.
File OpenFile(const Path& path, std::string_view mode);

}  // namespace lark::disk
