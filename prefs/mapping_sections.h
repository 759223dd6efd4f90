#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "prefs/encoding_settings.h"
#include "prefs/section_fields.h"

namespace lark {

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
