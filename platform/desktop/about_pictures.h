#pragma once

#include <cstdint>
#include <string>

namespace lark {

enum class AboutEmblem {
  kMail,  // a letter that comes and goes
  kForm,  // a sheet with fields and a pencil
};

// What the two pictures of a program's About box show.
struct AboutArt {
  uint32_t framedPicture;  // the emblem; numbers among the program's resources, type "BITMAP"
  uint32_t plainPicture;   // a banner with the emblem, the name and the purpose
  AboutEmblem emblem;
  std::string name;
  std::string purpose;  // a few words that fit on one line
};

// Draws the pictures and adds them to the program's resources. Once is enough, more do no harm; without a
// screen nothing is drawn.
void AddAboutPictures(const AboutArt& art);

}  // namespace lark
