#include <QPointer>
#include <clocale>
#include <string>

#include "about/about_dialog.h"
#include "platform/desktop/screen.h"

// What programs find by name. See platform/desktop/about_library.h for the arguments.

namespace lark {
namespace {

QImage LoadPicture(AboutPictures pictures, uint32_t number) {
  size_t size = 0;
  const uint8_t* bytes = pictures ? pictures(number, &size) : nullptr;
  return bytes ? QImage::fromData(bytes, static_cast<int>(size)) : QImage();
}

std::string_view TextOrEmpty(const char* text) { return text ? text : ""; }

// Puts the caller's locale back, which a new QApplication changes.
class LocaleKeeper {
 public:
  ~LocaleKeeper() { setlocale(LC_ALL, before_.c_str()); }

 private:
  const std::string before_ = setlocale(LC_ALL, nullptr);
};

}  // namespace
}  // namespace lark

extern "C" void ShowAnyAbout(uint32_t dialog, uint32_t framedPicture, uint32_t plainPicture,
                             lark::AboutPictures pictures, QWidget* parent, const char* version, const char*,
                             const char*, const char* entries, const char*, const char*) {
  using namespace lark;
  const AboutLayout* layout = FindAboutLayout(dialog);
  if (!layout) return;
  const LocaleKeeper locale;
  // A program without windows has no application either: it gets one for as long as the box is open.
  static char name[] = "larkcredits";
  const auto application = QCoreApplication::instance() ? nullptr : OpenScreen({name}, Screen::kWayland);
  if (!qobject_cast<QApplication*>(QCoreApplication::instance())) return;
  // The parent takes the box along when it goes while the box is open.
  const QPointer<AboutDialog> box = new AboutDialog(*layout,
                                                    {.emblem = LoadPicture(pictures, framedPicture),
                                                     .banner = LoadPicture(pictures, plainPicture),
                                                     .version = TextOrEmpty(version),
                                                     .entries = TextOrEmpty(entries)},
                                                    parent);
  box->exec();
  delete box;
}

// The older of the two: always shows dialog 102, whatever the first argument says.
extern "C" void _ShowAbout(uint32_t, uint32_t framedPicture, uint32_t plainPicture,
                           lark::AboutPictures pictures, QWidget* parent, const char* version, const char*,
                           const char*, const char* entries) {
  ShowAnyAbout(102, framedPicture, plainPicture, pictures, parent, version, nullptr, nullptr, entries,
               nullptr, nullptr);
}
