#pragma once

#include <cstdint>

#include "prefs/section_fields.h"

namespace lark {

// How a message is made for its readers: what becomes of forms, text and files. Addresses carry a set of
// their own; the named sets stand in "Mailer Encodings".
struct EncodingSettings {
  int32_t id = 0;  // built-in sets have negative ones
  PString name;
  uint8_t foen = 0;     // forms
  uint8_t tefo = 0;     // text format
  PString textCharset;  // such as "iso-8859-1"
  uint8_t teen = 2;     // text encoding
  bool wrap = false;
  int16_t wrapColumn = 0;
  uint8_t fifo = 1;  // file format
  uint8_t fien = 1;  // file encoding

  static constexpr auto Fields() {
    using R = EncodingSettings;
    return std::tuple{
        PrefField{"enid"_tag, &R::id},          PrefField{"enna"_tag, &R::name},
        PrefField{"foen"_tag, &R::foen},        PrefField{"tefo"_tag, &R::tefo},
        PrefField{"tecs"_tag, &R::textCharset}, PrefField{"teen"_tag, &R::teen},
        PrefField{"wra_"_tag, &R::wrap},        PrefField{"twp_"_tag, &R::wrapColumn},
        PrefField{"fifo"_tag, &R::fifo},        PrefField{"fien"_tag, &R::fien},
    };
  }
};

// Numbers that the record lacks stay as they are in `settings`, texts become empty.
inline void ReadEncodingSettings(EncodingSettings& settings, const TaggedValue& record) {
  FromTagged(settings, record);
}

}  // namespace lark
