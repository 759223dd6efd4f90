#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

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

std::vector<EncodingSettings> BuiltInEncodings();

// "Mailer Encodings": the named encoding sets, built in and the user's own.
struct MailerEncodingsPrefs {
  std::vector<EncodingSettings> builtIn = BuiltInEncodings();
  std::vector<EncodingSettings> own;
  int32_t defaultId = -5;

  static constexpr auto Fields() {
    using R = MailerEncodingsPrefs;
    return std::tuple{PrefField{"fenc"_tag, &R::builtIn}, PrefField{"uenc"_tag, &R::own},
                      PrefField{"denc"_tag, &R::defaultId}};
  }
};

// Which encoding set suits a correspondent whose mail program calls itself by a name like the pattern.
struct XMailerMapping {
  uint8_t matt = 0;
  PString pattern;
  int32_t encodingId = 0;

  static constexpr auto Fields() {
    using R = XMailerMapping;
    return std::tuple{PrefField{"matt"_tag, &R::matt}, PrefField{"xmgp"_tag, &R::pattern},
                      PrefField{"meid"_tag, &R::encodingId}};
  }
};

// "X-Mailer Mappings"
struct XMailerMappingsPrefs {
  std::vector<XMailerMapping> mappings = {
      {0, "larkspire*", -1}, {0, "*mac*", -2},   {0, "*win*", -3}, {0, "*sunos*", -4}, {0, "*solaris*", -4},
      {0, "*unix*", -4},     {0, "*linux*", -4}, {0, "*bsd*", -4}, {0, "*", 1},
  };

  static constexpr auto Fields() {
    return std::tuple{PrefField{"maps"_tag, &XMailerMappingsPrefs::mappings}};
  }
};

// "Form Font Mappings": font names by number.
struct FormFontMappingsPrefs {
  std::map<int32_t, std::string> pffm = {
      {0, "System"},        {2, "MS Serif"},     {3, "Times New Roman"},
      {4, "MS Sans Serif"}, {16, "Garamond"},    {20, "Times New Roman"},
      {21, "Arial"},        {22, "Courier New"}, {23, "Symbol"},
  };
  std::map<int32_t, std::string> sffm = {
      {8, "Arial"},  {9, "Arial"},  {10, "Arial"}, {11, "Arial"}, {12, "Arial"}, {14, "Arial"},
      {16, "Arial"}, {18, "Arial"}, {20, "Arial"}, {22, "Arial"}, {24, "Arial"}, {26, "Arial"},
      {28, "Arial"}, {36, "Arial"}, {48, "Arial"}, {72, "Arial"},
  };

  static constexpr auto Fields() {
    using R = FormFontMappingsPrefs;
    return std::tuple{PrefField{"pffm"_tag, &R::pffm}, PrefField{"sffm"_tag, &R::sffm}};
  }
};

}  // namespace lark
