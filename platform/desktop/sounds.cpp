#include "platform/desktop/sounds.h"

#include <string>
#include <thread>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/processes.h"
#include "platform/windows.h"

namespace lark {
namespace {

// Returns when the sound has been played, or can't be.
bool PlayToEnd(const std::string& hostPath, const std::string& seconds) {
  constexpr int kWasEnded = 124;
  // paplay comes first: it works with PulseAudio and with PipeWire.
  for (const char* player : {"paplay", "pw-play", "aplay"}) {
    // Ends the player even when this program has ended before.
    const std::optional<int> code = RunProcess("timeout", {seconds, player, hostPath});
    if (code == 0 || code == kWasEnded) return true;  // a sound that comes much too late tells nothing
  }
  return false;
}

}  // namespace

void PlaySound(std::string_view path, std::function<void()> whenFailed, std::chrono::seconds limit) {
  if (path.empty() || !FileExists(path)) return whenFailed();
  const WindowHandle outcome = CreateMessageWindow(
      "LkSound", "", [whenFailed](WindowHandle window, uint32_t message, uint32_t isPlayed, uint32_t) {
        if (message != kWmUser) return 0u;
        if (!isPlayed) whenFailed();
        DestroyWindow(window);
        return 0u;
      });
  std::thread([outcome, file = HostPath(path), seconds = std::to_string(limit.count())] {
    PostMessage(outcome, kWmUser, PlayToEnd(file, seconds), 0);
  }).detach();
}

}  // namespace lark
