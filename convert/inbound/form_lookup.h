#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "convert/core/str255.h"
#include "convert/desktopmsg/lk_form.h"

namespace lark {

// The form in which received messages are shown, a file of the desktop client's installation.
inline constexpr std::string_view kStandardForm = "Standard.scf";

// Loads a form file. Japanese text has a variant of its own, "Standard.Jpn" for "Standard.scf". None when the
// folder doesn't hold the file, or when it is no standard form: mail comes in without it, too.
std::optional<LKForm> OpenFormFile(const Str255& folder, std::string_view fileName, uint8_t charset);

// A subject and a body: serves where the installation has no form.
const LKForm& BuiltInForm();

}  // namespace lark
