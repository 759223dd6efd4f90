#include "platform/desktop/sounds.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/processes.h"

namespace lark {

bool PlaySound(std::string_view path) {
  if (path.empty() || !FileExists(path)) return false;
  // From the sound server of newer systems down to the bare driver.
  for (const char* player : {"pw-play", "paplay", "aplay"}) {
    if (StartProcess(player, {HostPath(path)})) return true;
  }
  return false;
}

}  // namespace lark
