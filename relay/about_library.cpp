/*
 * Shows an about box that comes from a separately loaded library. The library gets a callback
 * through which it can fetch its pictures by number. Without a Qt application, the library or its
 * export, the call ends with nothing shown.
 */
#include "relay/about_library.h"

#include <QCoreApplication>
#include <string>

#include "platform/processes.h"
#include "platform/resources.h"
#include "relay/relay_texts.h"

namespace lark {
namespace {

const uint8_t* FindPicture(uint32_t number, size_t* size) {
  // Resources are filed under the number in decimal digits. A missing one gives null and a size of
  // 0, so the size is set on either path.
  const auto bytes = FindResource("BITMAP", std::to_string(number));
  *size = bytes ? bytes->size() : 0;
  return bytes ? bytes->data() : nullptr;
}

}  // namespace

void ShowAboutFromLibrary() {
  constexpr uint32_t kDialog = 104;
  constexpr uint32_t kFramedPicture = 1002;
  constexpr uint32_t kPlainPicture = 1003;
  if (!QCoreApplication::instance()) return;
  const auto library = LoadedLibrary::Load(LoadString(RelayText::kAboutLibrary));
  if (!library) return;
  const auto showAnyAbout =
      reinterpret_cast<ShowAnyAboutFunction>(library->Find(LoadString(RelayText::kAboutExport)));
  if (!showAnyAbout) return;
  showAnyAbout(kDialog, kFramedPicture, kPlainPicture, FindPicture, nullptr,
               LoadString(RelayText::kVersion).c_str(), nullptr, nullptr,
               LoadString(RelayText::kCredits).c_str(), nullptr, nullptr);
}

}  // namespace lark
