#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/file_finder.h"
#include "foundation/file_spec.h"

namespace lark {

// Files by their paths. All answer false on a failure, and for paths of more than kMaxPathLength characters.
constexpr size_t kMaxPathLength = 259;

// Whether an entry matches; the last component may hold "*" and "?". With kAttributeDirectory in the mask a
// plain file that comes first doesn't count, but whatever follows it does. Other bits filter nothing.
bool PathExists(std::string_view path, uint32_t mask = 0);
bool FileSpecExists(const FileSpec& spec, uint32_t mask = 0);

// The first entry that matches.
bool FindFileInfo(std::string_view path, FileEntry& entry);

bool DeleteFilePath(std::string_view path);
bool DeleteFileSpec(const FileSpec& spec);

// Renames or moves; the new name must be free.
bool RenameFilePath(std::string_view from, std::string_view to);
bool RenameFileSpec(const FileSpec& from, const FileSpec& to);

}  // namespace lark
