#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace lark {

// Files that tell the desktop of one thing each, in a folder that they share with those of other programs:
// "larkgroups-1.directory", "larkgroups-2.directory" and so on. Names are Windows-1252, and are found without
// regard to case; they never become part of a file's name.
class DesktopEntries {
 public:
  // Keys and their values, in the order of the file. Values are any UTF-8 text.
  using Keys = std::vector<std::pair<std::string_view, std::string>>;

  // `start` and `end` are what the files' names have before and after the number.
  DesktopEntries(std::string folder, std::string start, std::string end)
      : folder_(std::move(folder)), start_(std::move(start)), end_(std::move(end)) {}

  std::vector<int> Numbers() const;
  int FirstFreeNumber() const;

  std::string Name(int number) const;
  std::optional<int> Find(std::string_view name) const;

  // Replaces an entry that is there. False when it can't be written.
  bool Write(int number, std::string_view name, const Keys& keys) const;
  void Delete(int number) const;

 private:
  std::string FileName(int number) const { return start_ + std::to_string(number) + end_; }
  std::string Path(int number) const { return folder_ + "\\" + FileName(number); }

  std::string folder_;
  std::string start_;
  std::string end_;
};

}  // namespace lark
