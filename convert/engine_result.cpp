/*
 * Turns what a conversion throws into a number, even when setting up the Conversion itself fails.
 */
#include "convert/engine_result.h"

#include "convert/core/errors.h"

namespace lark {

int32_t RunConversion(const ConversionParams& params, const std::function<void()>& convert) {
  try {
    Conversion conversion(params);
    convert();
    return 0;
  } catch (const mac_error& error) {
    return error.number;
  } catch (...) {
    return kMacFailure;
  }
}

}  // namespace lark
