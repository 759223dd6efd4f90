/*
 * Loads a shared library at run time, looks up its About export and calls it with the program's
 * own texts and a callback that serves its pictures.
 */
#include "platform/desktop/about_library.h"

#include <QCoreApplication>

#include "platform/processes.h"
#include "platform/resources.h"

namespace lark {
namespace {

const uint8_t* FindPicture(uint32_t number, size_t* size) {
  const auto bytes = FindResource("BITMAP", std::to_string(number));
  *size = bytes ? bytes->size() : 0;
  return bytes ? bytes->data() : nullptr;
}

}  // namespace

void ShowAboutFromLibrary(const AboutBox& about, QWidget* parent) {
  constexpr uint32_t kDialog = 104;
  if (!QCoreApplication::instance()) return;
  // The export returns only once its dialog is closed, so this object outlives the dialog and the
  // library's code stays loaded meanwhile.
  const auto library = LoadedLibrary::Load(about.library, about.installFolder);
  if (!library) return;
  const auto showAnyAbout = reinterpret_cast<ShowAnyAboutFunction>(library->Find(about.exportName));
  if (!showAnyAbout) return;
  showAnyAbout(kDialog, about.framedPicture, about.plainPicture, FindPicture, parent, about.version.c_str(),
               nullptr, nullptr, about.entries.c_str(), nullptr, nullptr);
}

}  // namespace lark
