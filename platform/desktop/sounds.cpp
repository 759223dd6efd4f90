#include "platform/desktop/sounds.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/processes.h"

namespace lark {

bool PlaySound(std::string_view path) {
  if (path.empty() || !FileExists(path)) return false;
  // The first speaks to either sound server. The second waits for ever where its server has no sound.
  for (const char* player : {"paplay", "pw-play", "aplay"}) {
    if (StartProcess(player, {HostPath(path)})) return true;
  }
  return false;
}

}  // namespace lark
