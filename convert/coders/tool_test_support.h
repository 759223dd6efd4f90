#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>
#include <random>
#include <string>
#include <string_view>

#include "convert/core/conversion_params.h"
#include "convert/core/mac_file_stream.h"
#include "convert/core/memory_stream.h"
#include "platform/files.h"
#include "testing/temporary_home.h"

namespace lark {

// Runs other programs that speak our formats, in a folder of their own.
class ToolFolder {
 public:
  void Write(std::string_view name, std::string_view contents) const { home_.Write(name, contents); }
  std::string Read(std::string_view name) const { return home_.Read(name); }

  // What the shell command writes. Its input is also there as the file "in".
  std::string Run(const std::string& command, std::string_view input) const {
    home_.Write("in", input);
    std::string line = "cd \"$LARK_HOME\" && { " + command + "; } < in > out";
    EXPECT_EQ(std::system(line.c_str()), 0) << command;
    return home_.Read("out");
  }

 private:
  TemporaryHome home_;
};

using std::string_literals::operator""s;

inline std::string RandomBytes(std::mt19937& random, size_t size, std::string_view from = {}) {
  std::string bytes(size, '\0');
  for (char& byte : bytes) byte = static_cast<char>(from.empty() ? random() : from[random() % from.size()]);
  return bytes;
}

inline std::string CrToLf(std::string text) {
  for (char& byte : text) byte = byte == '\r' ? '\n' : byte;
  return text;
}
inline std::string LfToCr(std::string text) {
  for (char& byte : text) byte = byte == '\n' ? '\r' : byte;
  return text;
}

// A running conversion with a work folder.
class TestConversion {
 public:
  size_t CountWorkFiles() const { return FindFiles(folder_ + "*.tmp").value().size(); }

 private:
  static ConversionParams ParamsFor(const std::string& folder) {
    ConversionParams params;
    params.workFolder = folder;
    return params;
  }

  TemporaryHome home_;
  std::string folder_ = home_.MakeFolder("Work");
  Conversion conversion_{ParamsFor(folder_)};
};

// A file "a.txt" over forks that must outlive it.
inline std::unique_ptr<MacFileStream> MakeMacFile(std::string_view dataFork, std::string_view resourceFork) {
  auto file = std::make_unique<MacFileStream>(
      std::make_unique<ByteStreamOnMemory>(dataFork), std::ssize(dataFork),
      std::make_unique<ByteStreamOnMemory>(resourceFork), std::ssize(resourceFork));
  file->name = Str255("a.txt");
  file->fileType = FourChars("TEXT");
  file->creator = FourChars("ttxt");
  return file;
}

}  // namespace lark
