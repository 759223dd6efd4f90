#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

#include "foundation/program_messages.h"
#include "mailproto/backgnd_status_handler.h"
#include "mailproto/lk_backgnd_data.h"

namespace lark {

// Tells the user of new mail until he acknowledges it: the picture in the notification area flashes, and a
// sound plays, perhaps again and again. The user's settings say which of these.
class NewMailNotice {
 public:
  static constexpr std::chrono::milliseconds kTick{500};

  // Both must outlive the object.
  NewMailNotice(const LkBackgndData& settings, BackgndStatusHandler& display)
      : settings_(settings), display_(display) {}

  void NotifyNewMail(bool isUrgent, bool isOnline);
  void Acknowledge();

  // To be called every kTick while nothing else shows in the notification area.
  void Tick(bool isOnline);

  bool IsPending() const { return isPending_; }
  // The picture for times when nothing else is going on.
  uint16_t Icon() const { return icon_; }

 private:
  void FlashNotification(bool isOnline);
  void PlayNotificationSound() const;
  void RepeatNotificationSound();

  const LkBackgndData& settings_;
  BackgndStatusHandler& display_;
  bool isPending_ = false;
  bool isUrgent_ = false;
  bool isFlashing_ = false;
  std::optional<bool> wasOnline_;  // at the last step of the flashing
  uint16_t icon_ = kIconIdle;
  std::chrono::milliseconds untilNextFrame_{0};
  std::chrono::milliseconds sinceSound_{0};
};

}  // namespace lark
