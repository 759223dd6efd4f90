#include "prefs/pref_store.h"

#include "foundation/r_text.h"
#include "platform/files.h"
#include "prefs/data_folders.h"

namespace lark {
namespace {

constexpr unsigned kOwnerOnly = 0600;

constexpr RText kStoreFolders[] = {
    {"LkPrefStorageUtils", 11, true, "{1}\\{2}\\Contacts\\Preferences"},
    {"LkPrefStorageUtils", 12, true, "{1}\\{2}\\LK Pro Relaymate Prefs"},
    {"LkPrefStorageUtils", 13, true, "{1}\\{2}\\LK Pro Client Prefs"},
};

PString loggedUser;

std::string SectionPath(PrefStore store, std::string_view section) {
  if (loggedUser.IsEmpty()) throw assert_error();
  const std::string folder = PrefStoreFolder(store);
  CreateMissingFolders(folder);
  return folder + "\\" + std::string(section);
}

TaggedValue ReadSectionFile(const std::string& path) {
  File file;
  ThrowIfWinError(file.Open(path, FileAccess::kRead, FileShare::kReadWrite, FileCreate::kOpenExisting));
  std::string bytes(file.Size().value_or(0), '\0');
  const auto count = file.Read(bytes.data(), bytes.size());
  if (!count) throw win_error(static_cast<int32_t>(FileError::kOther));
  bytes.resize(*count);
  TaggedValue value;
  value.Attach(bytes);
  return value;
}

}  // namespace

void SetLoggedUserName(const PString& userFolder) { loggedUser = userFolder; }
PString CopyLoggedUserName() { return loggedUser; }

std::string PrefStoreFolder(PrefStore store) { return PrefStoreFolderForUser(store, loggedUser); }

std::string PrefStoreFolderForUser(PrefStore store, std::string_view userFolder) {
  const auto number = static_cast<size_t>(store);
  if (number >= std::size(kStoreFolders) || !IsPlainFolderName(userFolder)) throw win_error(-1);
  return kStoreFolders[number].Format(GetDataPath(), userFolder);
}

TaggedValue ReadPrefSection(PrefStore store, std::string_view section) {
  const std::string path = SectionPath(store, section);
  if (!DoesPathExist(path)) {
    // When the client has made the file meanwhile, that one is read.
    File file;
    const FileError error =
        file.Open(path, FileAccess::kReadWrite, FileShare::kReadWrite, FileCreate::kCreateNew, kOwnerOnly);
    if (error != FileError::kExists) ThrowIfWinError(error);
  }
  return ReadSectionFile(path);
}

void WritePrefSection(PrefStore store, std::string_view section, const TaggedValue& value) {
  ThrowIfWinError(WriteWholeFile(SectionPath(store, section), value.Data(), kOwnerOnly));
}

TaggedValue ReadUserPrefSection(PrefStore store, std::string_view section, std::string_view userFolder) {
  const std::string path = PrefStoreFolderForUser(store, userFolder) + "\\" + std::string(section);
  return DoesPathExist(path) ? ReadSectionFile(path) : TaggedValue();
}

}  // namespace lark
