#pragma once

#include <memory>

#include "foundation/cs_win_platform_data.h"
#include "net/cs_connection.h"
#include "net/cs_connection_chooser.h"
#include "net/cs_connection_entry.h"

namespace lark {

// Puts the parts of a connection together.
class CsConnectionFactory {
 public:
  // Lets the chooser fill the entry. Null when it has nothing to connect to, or something else than TCP/IP.
  static std::unique_ptr<CsConnection> CreateConnection(CsConnectionEntry& entry, CsNotifier& link,
                                                        const CsWinPlatformData& platformData,
                                                        CsConnectionChooser& chooser);
  // Without a stream and a link: the caller has them.
  static std::unique_ptr<CsConnection> CreateAcceptedConnection();
};

}  // namespace lark
