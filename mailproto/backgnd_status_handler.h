#pragma once

#include <cstdint>
#include <string_view>

namespace lark {

// Where transfers show the user and the desktop client how far they are. The program implements it.
class BackgndStatusHandler {
 public:
  virtual ~BackgndStatusHandler() = default;

  virtual void SetStatusText(std::string_view text) = 0;
  // 0 is the idle icon.
  virtual void SetTrayIcon(uint16_t iconId) = 0;
  // To the desktop client, when it runs.
  virtual void PostStatus(uint16_t code, uint16_t first, uint16_t second) = 0;

  // Each shows the next picture of an animation: sending, receiving, converting.
  virtual void AnimateIcons4003() = 0;
  virtual void AnimateIcons4000() = 0;
  virtual void AnimateIcons3040() = 0;
};

}  // namespace lark
