#pragma once

#include <cstdint>

namespace lark {

// Numbers of the pictures that the program itself chooses for the notification area; mail sessions have some
// of their own.
constexpr uint16_t kIconIdle = 3000;
constexpr uint16_t kIconFlashOnline = 3001;  // the first of four
constexpr uint16_t kIconOffline = 3006;
constexpr uint16_t kIconConvert = 3040;       // the first of three, like the next two
constexpr uint16_t kIconFlashOffline = 3050;  // the first of four
constexpr uint16_t kIconReceive = 4000;
constexpr uint16_t kIconSend = 4003;
constexpr uint16_t kIconMessageBox = 4006;

// Draws all pictures and adds them to the program's resources, type "ICON". Once is enough, more do no harm.
void AddRelayPictures();

}  // namespace lark
