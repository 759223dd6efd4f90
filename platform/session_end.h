#pragma once

#include "platform/windows.h"

namespace lark {

// Log-off, shutdown and Ctrl+C end a program wherever it is (SIGTERM, SIGHUP, SIGINT). From this call on they
// send the window WM_ENDSESSION instead, and the program is to end itself. Once the window is gone, they end
// the program as before.
void SendSessionEndTo(WindowHandle window);

}  // namespace lark
