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
// folder doesn't hold the file, or when it is no standard form.
std::optional<LKForm> OpenFormFile(const Str255& folder, std::string_view fileName, uint8_t charset);

// A subject and a body: serves where the installation has no form.
const LKForm& BuiltInForm();

// The installation's standard form. One that is damaged or can't be read mustn't stop the mail: the built-in
// one takes its place. Mail often comes in numbers: for a second the form is taken for unchanged.
LKForm FormForMail(const Str255& folder, uint8_t charset);

}  // namespace lark
