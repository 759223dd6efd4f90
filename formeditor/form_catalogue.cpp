/*
 * Lists the form files of a folder with their titles, and finds or deletes a form by title. The
 * titles are read from the file headers on every call, since nothing is kept in between. A folder
 * that is empty or can't be searched counts as one without forms, so there each title is free.
 */
#include "formeditor/form_catalogue.h"

#include <QByteArrayView>
#include <algorithm>

#include "formeditor/form_file_format.h"
#include "formeditor/forms_folders.h"
#include "platform/files.h"

namespace lark {

std::string ReadFormTitle(std::string_view path) {
  File file;
  if (file.Open(path, FileAccess::kRead, FileShare::kReadWrite, FileCreate::kOpenExisting) !=
      FileError::kNone) {
    return {};
  }
  std::string header(FrmHeader::kSize, '\0');
  if (!file.Read(header.data(), header.size())) return {};
  // The title ends at the first zero, whatever its length byte says.
  return OemToAnsi(header.substr(FrmHeader::kTitleTextAt).c_str());
}

std::vector<FormFile> ListFormFiles(std::string_view folder) {
  if (folder.empty()) return {};
  std::vector<FormFile> forms;
  const std::string prefix = WithBackslash(folder);
  for (const FileInfo& file : FindFiles(prefix + "*.frm").value_or(std::vector<FileInfo>())) {
    // A file whose header can't be read is still listed, with an empty title.
    if (!file.isFolder) forms.push_back({file.name, ReadFormTitle(prefix + file.name)});
  }
  return forms;
}

bool CheckFormTitleInFolder(std::string_view folder, std::string_view title) {
  return !FindFormFileByTitle(folder, title);
}

std::optional<std::string> FindFormFileByTitle(std::string_view folder, std::string_view title) {
  const std::vector<FormFile> forms = ListFormFiles(folder);
  // Titles in files went through the OEM character set, so the one looked for takes the same way;
  // otherwise a letter that set lacks would never match.
  const std::string storedTitle = OemToAnsi(AnsiToOem(title));
  const auto found = std::ranges::find_if(forms, [&](const FormFile& form) {
    return QByteArrayView(form.title).compare(QByteArrayView(storedTitle), Qt::CaseInsensitive) == 0;
  });
  if (found == forms.end()) return std::nullopt;
  return found->name;
}

bool DeleteFormByTitle(std::string_view folder, std::string_view title) {
  const std::optional<std::string> name = FindFormFileByTitle(folder, title);
  // Deletes the first match only, and returns false if there is none or the file can't be deleted.
  return name && DeleteFile(WithBackslash(folder) + *name) == FileError::kNone;
}

}  // namespace lark
