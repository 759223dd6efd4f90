#pragma once

#include <cstdint>
#include <functional>

#include "convert/core/conversion_params.h"

namespace lark {

// Runs one conversion under its parameters and answers what the entry points of the engine report: 0, or the
// number of the failure that ended it. Nothing is thrown.
int32_t RunConversion(const ConversionParams& params, const std::function<void()>& convert);

}  // namespace lark
