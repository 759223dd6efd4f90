#pragma once

#include <cstdint>

#include "foundation/zn_string.h"
#include "net/cs_connection_entry.h"

namespace lark {

// Reads and writes the data of a TCP/IP connection: host name and port. What the data hold is there after
// construction; nothing is written before WriteData.
class CsWinSockDataParser {
 public:
  explicit CsWinSockDataParser(CsConnectionData& data);

  ZNString& HostName() { return hostName_; }
  uint16_t Port() const { return port_; }
  void SetPort(uint16_t port) { port_ = port; }

  // False when the data end early; what was read before stays.
  bool ParseData();
  // False, and the data stay as they were, when the texts are too long for them.
  bool WriteData();

 private:
  CsConnectionData& data_;
  ZNString prefixText_;  // nothing here sets it, but data that hold one keep it
  ZNString hostName_;
  uint16_t port_ = 0;
};

}  // namespace lark
