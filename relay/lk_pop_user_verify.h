#pragma once

#include <string>

#include "foundation/zn_string.h"

namespace lark {

// Account data that the desktop client wants to have tried before it stores them. It leaves them in the file
// "LKUSER.DAT" of the "Windows folder".
class LkPopUserVerify {
 public:
  // "LKUSER.DAT" with its folder.
  static std::string GetPath();

  // `server` gets "user@host" with its additions, `entryName` the dial-up entry, which may be empty. False
  // when any of the four is missing; those before it are filled. Afterwards only the owner can read the file,
  // since it holds a password.
  static bool ReadUserFile(ZNString& accountName, ZNString& password, ZNString& server, ZNString& entryName);
};

}  // namespace lark
