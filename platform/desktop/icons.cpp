#include "platform/desktop/icons.h"

#include <QApplication>
#include <QPixmap>
#include <string>

#include "platform/resources.h"

namespace lark {

QIcon LoadIcon(uint32_t number) {
  const auto bytes = FindResource("ICON", std::to_string(number));
  QPixmap picture;
  if (!bytes || !picture.loadFromData(bytes->data(), static_cast<unsigned>(bytes->size()))) return {};
  return QIcon(picture);
}

void SetProgramIcon(uint32_t number) { QApplication::setWindowIcon(LoadIcon(number)); }

}  // namespace lark
