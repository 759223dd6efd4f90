#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace lark {

// Settings of the machine and the user, kept as readable text files in the "Windows folder" and written
// whole. Each call reads the file afresh, so changes of other programs and of the user count at once.

// INI files. A name without a folder lies in the "Windows folder"; sections and keys are found without regard
// to case. Writing keeps comments and all other lines. It fails for texts that would not read back the same:
// a line break anywhere, "]" in a section, "=" in a key.
std::string GetPrivateProfileString(std::string_view section, std::string_view key, std::string_view fallback,
                                    std::string_view file);
int GetPrivateProfileInt(std::string_view section, std::string_view key, int fallback, std::string_view file);
bool WritePrivateProfileString(std::string_view section, std::string_view key, std::string_view value,
                               std::string_view file);

// The same on WIN.INI.
std::string GetProfileString(std::string_view section, std::string_view key, std::string_view fallback);
int GetProfileInt(std::string_view section, std::string_view key, int fallback);

enum class RegistryRoot { kCurrentUser, kUsers };

// Values of the registry: texts and 32-bit numbers below keys such as "Software\Zenoby\Larkspire". They lie
// in REGISTRY.INI, a section for each key: "[HKEY_CURRENT_USER\Software\Zenoby\Larkspire]".
std::optional<std::string> ReadRegistryText(RegistryRoot root, std::string_view key, std::string_view value);
std::optional<uint32_t> ReadRegistryNumber(RegistryRoot root, std::string_view key, std::string_view value);
bool WriteRegistryText(RegistryRoot root, std::string_view key, std::string_view value,
                       std::string_view text);
bool WriteRegistryNumber(RegistryRoot root, std::string_view key, std::string_view value, uint32_t number);

}  // namespace lark
