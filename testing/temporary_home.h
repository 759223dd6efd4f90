#pragma once

#include <string>
#include <string_view>

namespace lark {

// A new folder that is LARK_HOME while the object lives, so settings, logs, mail folders and named objects of
// a test lie in there. It goes with all its contents. Make it before anything that opens files.
//
// Paths are Windows paths below the folder ("Mail\InBox\1.EML") or full ones ("C:\...").
class TemporaryHome {
 public:
  TemporaryHome();
  ~TemporaryHome();
  TemporaryHome(const TemporaryHome&) = delete;
  TemporaryHome& operator=(const TemporaryHome&) = delete;

  // The full path. Without an argument the folder itself, with a backslash at its end.
  std::string Path(std::string_view path = {}) const;

  // Makes the folder and those above it, and answers its full path, with a backslash at its end.
  std::string MakeFolder(std::string_view path) const;

  // Writes the file, makes its folders, and answers its full path. A failure throws std::runtime_error.
  std::string Write(std::string_view path, std::string_view contents) const;

  // A file that can't be read throws std::runtime_error.
  std::string Read(std::string_view path) const;

 private:
  std::string hostFolder_;
  std::string oldHome_;
};

}  // namespace lark
