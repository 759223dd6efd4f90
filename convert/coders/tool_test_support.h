#pragma once

#include <gtest/gtest.h>
#include <stdlib.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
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

// A folder of its own in which tests run other programs that speak our formats.
class ToolFolder {
 public:
  ToolFolder() {
    std::string pattern = (std::filesystem::temp_directory_path() / "lark-tool-XXXXXX").string();
    folder_ = mkdtemp(pattern.data());
  }
  ~ToolFolder() { std::filesystem::remove_all(folder_); }
  ToolFolder(const ToolFolder&) = delete;
  ToolFolder& operator=(const ToolFolder&) = delete;

  void Write(const std::string& name, std::string_view contents) const {
    std::ofstream(folder_ / name, std::ios::binary) << contents;
  }
  std::string Read(const std::string& name) const {
    std::ifstream file(folder_ / name, std::ios::binary);
    EXPECT_TRUE(file.is_open()) << name << " wasn't written";
    return {std::istreambuf_iterator<char>(file), {}};
  }

  // What the shell command writes. The input is the file "in".
  std::string Run(const std::string& command, std::string_view input) const {
    Write("in", input);
    std::string line = "cd '" + folder_.string() + "' && { " + command + "; } < in > out";
    EXPECT_EQ(std::system(line.c_str()), 0) << command;
    return Read("out");
  }

 private:
  std::filesystem::path folder_;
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
