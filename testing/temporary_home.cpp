/*
 * Gives a test its own folder under /tmp and points LARK_HOME there until the object is destroyed.
 * The other methods turn short Windows paths into full ones below that folder and make, write or
 * read files there. The variable belongs to the whole process, so objects that overlap must be
 * destroyed in reverse order to restore it.
 */
#include "testing/temporary_home.h"

#include <stdlib.h>

#include <filesystem>
#include <stdexcept>

#include "platform/files.h"
#include "platform/paths.h"

namespace lark {

TemporaryHome::TemporaryHome() {
  // A short name: sockets lie in there, and their paths have a limit.
  char name[] = "/tmp/lark-XXXXXX";
  // mkdtemp writes the final name over the X's, which is why `name` is an array that can be
  // changed.
  if (!mkdtemp(name)) throw std::runtime_error("no temporary folder can be made");
  hostFolder_ = name;
  if (const char* old = getenv("LARK_HOME")) oldHome_ = old;
  setenv("LARK_HOME", name, 1);
}

TemporaryHome::~TemporaryHome() {
  if (oldHome_.empty()) {
    unsetenv("LARK_HOME");
  } else {
    setenv("LARK_HOME", oldHome_.c_str(), 1);
  }
  std::error_code ignored;  // a folder that stays harms no other test
  // The overload with an error code doesn't throw, and an exception leaving a destructor would end
  // the program.
  std::filesystem::remove_all(hostFolder_, ignored);
}

std::string TemporaryHome::Path(std::string_view path) const {
  // A colon in second place marks a full path: "C:\x" stays as it is, and "Mail\1.EML" is put
  // below the folder.
  const bool isFull = path.size() > 1 && path[1] == ':';
  return isFull ? std::string(path) : PathFromHost(hostFolder_) + "\\" + std::string(path);
}

std::string TemporaryHome::MakeFolder(std::string_view path) const {
  std::string folder = Path(path);
  std::filesystem::create_directories(HostPath(folder));
  if (!folder.ends_with('\\')) folder += '\\';
  return folder;
}

std::string TemporaryHome::Write(std::string_view path, std::string_view contents) const {
  std::string file = Path(path);
  // For "a\b.txt" this makes the folder "a"; one that exists already is no error.
  MakeFolder(file.substr(0, file.rfind('\\')));
  if (WriteWholeFile(file, contents) != FileError::kNone) throw std::runtime_error("can't write " + file);
  return file;
}

std::string TemporaryHome::Read(std::string_view path) const {
  std::string file = Path(path);
  auto contents = ReadWholeFile(file);
  if (!contents) throw std::runtime_error("can't read " + file);
  return *contents;
}

}  // namespace lark
