#include "platform/desktop/icons.h"

#include <QApplication>
#include <QPixmap>
#include <map>
#include <string>

#include "platform/resources.h"

namespace lark {

QIcon LoadIcon(uint32_t number) {
  // Never destroyed: pictures mustn't outlive the application. Each is made once, since Qt keeps some memory
  // for every new one.
  static std::map<uint32_t, QIcon>& icons = *new std::map<uint32_t, QIcon>;
  if (const auto known = icons.find(number); known != icons.end()) return known->second;
  const auto bytes = FindResource("ICON", std::to_string(number));
  QPixmap picture;
  if (!bytes || !picture.loadFromData(bytes->data(), static_cast<unsigned>(bytes->size()))) return {};
  return icons[number] = QIcon(picture);
}

void SetProgramIcon(uint32_t number) { QApplication::setWindowIcon(LoadIcon(number)); }

}  // namespace lark
