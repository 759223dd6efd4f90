#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lark {

// The host's spelling of a program's file. A name such as "C:\lark\LARKDESK.EXE" finds the native program
// "larkdesk" of that folder when the name itself isn't there. A name without a folder is looked for beside
// the running program; otherwise it stays as it is, for the system to look where the user's programs lie.
// Empty when the folder has no such program.
std::string FindProgram(std::string_view file);

// Starts a program without a shell and doesn't wait for it. FindProgram finds its file; arguments go as they
// are. False when the program can't be started.
bool StartProcess(std::string_view file, const std::vector<std::string>& arguments = {},
                  std::string_view workingFolder = {});

// The same, but waits for the program's end. Answers its exit code; none when it can't be started or dies.
std::optional<int> RunProcess(std::string_view file, const std::vector<std::string>& arguments);

// A library from the program's own folder, or else from the folder where the product was installed;
// "LARKCREDITS.DLL" finds "liblarkcredits.so". Nothing is searched for elsewhere.
class LoadedLibrary {
 public:
  static std::unique_ptr<LoadedLibrary> Load(std::string_view fileName, std::string_view installFolder = {});
  ~LoadedLibrary();
  LoadedLibrary(const LoadedLibrary&) = delete;
  LoadedLibrary& operator=(const LoadedLibrary&) = delete;
  // Null when the library doesn't export it.
  void* Find(const std::string& exportName) const;

 private:
  explicit LoadedLibrary(void* handle) : handle_(handle) {}
  void* handle_;
};

}  // namespace lark
