/*
 * Looks up the few RTF control words that stand for one character in a short table, without regard
 * to case.
 */
#include "convert/coders/rtf_characters.h"

#include "convert/coders/tag_scanner.h"

namespace lark {

std::optional<uint8_t> RtfCharacter(std::string_view controlWord) {
  struct Character {
    std::string_view word;
    uint8_t byte;
  };
  constexpr Character kCharacters[] = {{"tab", 0x09},       {"lquote", 0x91},    {"rquote", 0x92},
                                       {"ldblquote", 0x93}, {"rdblquote", 0x94}, {"bullet", 0x95},
                                       {"endash", 0x96},    {"emdash", 0x97}};
  for (const Character& character : kCharacters) {
    if (EqualNoCase(controlWord, character.word)) return character.byte;
  }
  // Other control words, such as "par", have no byte here.
  return std::nullopt;
}

}  // namespace lark
