#pragma once

namespace lark {

// Draws all pictures and adds them to the program's resources, type "ICON". Once is enough, more do no harm.
void AddRelayPictures();

}  // namespace lark
