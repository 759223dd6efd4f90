#pragma once

#include "platform/message_box.h"

namespace lark {

// Shows the box and serves messages until it is answered or closed.
int ShowMessageBox(MessageBoxRequest& request);

}  // namespace lark
