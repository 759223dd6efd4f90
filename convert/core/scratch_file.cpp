/*
 * Claims a work file by creating it under the first free number, then keeps it open for the life
 * of a ScratchFile, which closes and deletes it.
 */
#include "convert/core/scratch_file.h"

#include <algorithm>
#include <string>

#include "convert/core/conversion_params.h"
#include "convert/core/errors.h"
#include "foundation/mac_date.h"

namespace lark {

Str255 MakeUniqueWorkFileName(std::string_view prefix, std::string_view extension) {
  constexpr unsigned kOwnerOnly = 0600;
  constexpr size_t kNameLength = 8;
  // A prefix of eight bytes or more leaves no digits, and so a single name to try.
  size_t digits = kNameLength - std::min(prefix.size(), kNameLength);
  int names = 1;
  for (size_t i = 0; i < digits; ++i) names *= 10;

  for (int number = 0; number < names; ++number) {
    Str255 path(GetWorkFolder());
    path.Append("\\");
    path.Append(prefix);
    if (digits > 0) path.Append(NumberToPaddedText(number, digits));
    path.Append(".");
    path.Append(extension);

    File file;
    // Creating the file is itself the test for a free name, so no other caller can take the name
    // in between.
    FileError error =
        file.Open(path.View(), FileAccess::kWrite, FileShare::kNone, FileCreate::kCreateNew, kOwnerOnly);
    if (error == FileError::kNone) return path;
    if (error != FileError::kExists && error != FileError::kAlreadyExists) {
      throw mac_error(MacErrorFromErrno(error));
    }
  }
  throw mac_error(kMacInputOutput);
}

ScratchFile::ScratchFile(std::string_view prefix, std::string_view extension)
    : file_(MakeUniqueWorkFileName(prefix, extension)) {
  try {
    file_.Open(EngineOpen::kReadWrite);
  } catch (...) {
    // The destructor doesn't run when the constructor throws, so the file made above must be
    // deleted here.
    file_.Delete();
    throw;
  }
}

ScratchFile::~ScratchFile() {
  file_.Close();
  file_.Delete();
}

}  // namespace lark
