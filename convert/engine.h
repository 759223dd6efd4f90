#pragma once

#include <cstdint>

#include "convert/core/conversion_params.h"

namespace lark {

// The only two ways into the conversion engine. Below them every failure travels as an exception, above them
// only the result is seen: 0 when the conversion finished, else the number of the mac_error that ended it, or
// -1 for any other failure, a second conversion from inside the progress callback included.
//
// A failed conversion leaves its destination file as far as it was written; that is for the caller to remove.

// Reads the stored message at desktopMessagePath and writes it to internetMessagePath as an RFC 822 message
// with MIME. Its lines end in CR LF and their leading dots are doubled already, so SMTP sends the file as it
// is. Without flags or options the defaults of these records hold.
int32_t ConvertOutbound(const ConversionParams& params, const OutboundFlags* flags,
                        const OutboundOptions* options);

// Reads the message at internetMessagePath as POP3 delivered it and writes it to desktopMessagePath as a
// stored message, filling directoryRecord for the mailbox index.
int32_t ConvertInbound(const ConversionParams& params);

}  // namespace lark
