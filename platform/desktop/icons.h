#pragma once

#include <QIcon>
#include <cstdint>

namespace lark {

// The picture with this number among the program's resources (type "ICON", in any format that Qt reads); an
// empty icon when there is none.
QIcon LoadIcon(uint32_t number);

// The picture that the program's windows and boxes bear.
void SetProgramIcon(uint32_t number);

}  // namespace lark
