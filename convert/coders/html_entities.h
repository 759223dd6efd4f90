#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace lark {

// What stands in HTML for one byte of text in the given charset: the byte itself, or an entity such as
// "&eacute" or "&#150", without its closing semicolon. Empty for NUL. Bytes of iso-2022-jp text have entities
// only where HTML demands them.
std::string_view HtmlCharText(uint8_t byte, uint8_t charsetCode);

// The Latin-1 byte of an entity such as "&eacute". Case matters.
std::optional<uint8_t> HtmlEntityCode(std::string_view entity);

// The text of a character reference without its ampersand and semicolon, "eacute" or "#233". Text keeps the
// bytes of its own charset, so numbers below 256 stand for themselves; characters above that give way to
// similar ones of Latin-1, and invisible ones to nothing. None when there is no such thing.
std::optional<std::string> HtmlReferenceText(std::string_view reference);

}  // namespace lark
