#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <utility>

#include "convert/core/str255.h"
#include "platform/files.h"

namespace lark {

enum class EngineOpen {
  kRead = 0,       // the file must exist; others may read it too
  kReadWrite = 1,  // created or emptied
  kWrite = 2,      // created or emptied
};

enum class SeekFrom { kStart, kEnd };

// A file of the conversion engine: its path and, while it is open, the open file.
//
// Copies share the open file: closing one closes all, and the last one to go closes it. Failures are thrown
// as mac_error. Every read and write polls the progress of the running conversion and throws vello_failure
// {-6, 'cncl'} when the caller cancelled it.
//
// A file that is written comes in many small pieces, and nobody else can open it meanwhile: the last ones
// wait in memory until there are enough of them, or until Flush.
class VELLO_File {
 public:
  VELLO_File() = default;
  // At most 255 bytes; else vello_failure {1, 'StrE'}.
  explicit VELLO_File(std::string_view path) : name_(path) {}
  explicit VELLO_File(const Str255& path) : name_(path) {}

  void Open(EngineOpen mode);
  void Flush();
  // False when the last bytes couldn't be written. A file that isn't open closes well.
  bool Close();
  bool IsOpen() const;

  bool HasName() const { return !name_.IsEmpty(); }
  const Str255& GetName() const { return name_; }
  // A folder of that name counts too.
  bool Exists() const;
  bool Delete();
  // On a failure the file keeps its name.
  bool Rename(const Str255& newPath);

  int64_t GetSize() const;
  // Cuts the open file or extends it with zeros.
  void SetSize(int64_t size);
  int64_t Tell() const;
  int64_t Seek(SeekFrom from, int64_t offset);

  // Exactly `count` bytes; mac_error -39 when the file ends before.
  void Read(size_t count, void* buffer);
  void Write(size_t count, const void* buffer);
  void Write(std::string_view bytes) { Write(bytes.size(), bytes.data()); }

  // Unix seconds, of the file with this name.
  void GetDates(int64_t& creation, int64_t& modification) const;
  // The present moment is taken for both when the disk refuses the dates.
  void SetDates(int64_t access, int64_t modification);

 private:
  friend class ScratchFile;
  class Contents;

  explicit VELLO_File(std::shared_ptr<Contents> contents) : contents_(std::move(contents)) {}
  Contents& OpenContents() const;

  Str255 name_;
  std::shared_ptr<Contents> contents_;
};

// Makes an empty file with a free name in the work folder of the running conversion, readable for its owner
// only, and returns its path. The name is the prefix filled up to eight characters with a number ("Vello" and
// "tmp" give "Vello000.tmp"). mac_error -36 when all numbers are taken. The caller deletes the file.
Str255 MakeUniqueWorkFileName(std::string_view prefix, std::string_view extension);

// A work file that is open for writing and reading, and goes with this object. It lies in memory while it is
// small.
class ScratchFile {
 public:
  ScratchFile();
  ~ScratchFile();
  ScratchFile(const ScratchFile&) = delete;
  ScratchFile& operator=(const ScratchFile&) = delete;

  VELLO_File& GetFile() { return file_; }

 private:
  VELLO_File file_;
};

}  // namespace lark
