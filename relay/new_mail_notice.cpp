/*
 * Each step of the flashing works out a picture number, keeps it for Icon() and then calls the
 * display. NotifyNewMail takes the first step itself; that sets isFlashing_, without which Tick
 * does nothing. Acknowledge puts back all the state that the steps share.
 */
#include "relay/new_mail_notice.h"

#include "platform/desktop/sounds.h"
#include "platform/message_box.h"

namespace lark {

void NewMailNotice::NotifyNewMail(bool isUrgent, bool isOnline) {
  isPending_ = true;
  isUrgent_ = isUrgent;
  if (settings_.HasOption(LkBackgndData::kFlashForNewMail)) FlashNotification(isOnline);
  PlayNotificationSound();
}

void NewMailNotice::Acknowledge() {
  isPending_ = isUrgent_ = isFlashing_ = false;
  wasOnline_.reset();
  icon_ = kIconIdle;
  untilNextFrame_ = {};
  sinceSound_ = {};
  display_.SetTrayIcon(0);
}

void NewMailNotice::Tick(bool isOnline) {
  if (!isFlashing_) return;
  FlashNotification(isOnline);
  RepeatNotificationSound();
}

void NewMailNotice::FlashNotification(bool isOnline) {
  constexpr uint16_t kFrames = 4;
  const uint16_t first = isOnline ? kIconFlashOnline : kIconFlashOffline;
  if (wasOnline_ != isOnline) icon_ = first;
  wasOnline_ = isOnline;
  untilNextFrame_ -= kTick;
  if (untilNextFrame_.count() > 0) return;
  // Counts round in the four pictures from `first`: offsets 0, 1, 2, 3, then 0 again. A new series
  // starts at offset 0 and is moved on here at once, so `first` + 1 is seen first.
  icon_ = first + (icon_ - first + 1) % kFrames;
  untilNextFrame_ = kTick;
  isFlashing_ = true;
  display_.SetTrayIcon(0);
}

void NewMailNotice::PlayNotificationSound() const {
  if (!settings_.HasOption(LkBackgndData::kSoundForNewMail)) return;
  const uint32_t beep = isUrgent_ ? kBoxIconInformation : kBoxIconExclamation;
  PlaySound(isUrgent_ ? settings_.urgentMailSound : settings_.newMailSound, [beep] { MessageBeep(beep); });
}

void NewMailNotice::RepeatNotificationSound() {
  const std::chrono::minutes interval{settings_.notificationRepeat};
  if (interval.count() == 0) return;
  // With 1 minute, 121 ticks raise the count to 60.5 s, and the 122nd plays the sound.
  if (sinceSound_ <= interval) {
    sinceSound_ += kTick;
    return;
  }
  sinceSound_ = {};
  PlayNotificationSound();
}

}  // namespace lark
