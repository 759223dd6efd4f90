/*
 * Reads four texts in a fixed order from one file, then restricts access to it.
 */
#include "relay/lk_pop_user_verify.h"

#include "foundation/zn_file.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace lark {

std::string LkPopUserVerify::GetPath() { return GetWindowsDirectory() + "\\LKUSER.DAT"; }

bool LkPopUserVerify::ReadUserFile(ZNString& accountName, ZNString& password, ZNString& server,
                                   ZNString& entryName) {
  const std::string path = GetPath();
  ZnFile file(path);
  if (!file.Exists() || !file.Open(kOpenRead | kOpenBinary)) return false;
  for (ZNString* text : {&accountName, &password, &server, &entryName}) {
    // Read into a local first, so a text that fails leaves the caller's string as it was.
    ZNString item;
    if (!ReadBaseString(file, item)) break;
    *text = item;
  }
  // Taken before closing; a broken file is made private too.
  const bool isWhole = file.good();
  file.Close();
  MakeFilePrivate(path);
  return isWhole;
}

}  // namespace lark
