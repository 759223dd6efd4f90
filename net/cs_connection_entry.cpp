#include "net/cs_connection_entry.h"

#include <limits>

#include "net/net_texts.h"

namespace lark {

bool CsConnectionData::SetData(std::span<const uint8_t> bytes) {
  if (bytes.size() > std::numeric_limits<uint16_t>::max()) return false;
  bytes_.assign(bytes.begin(), bytes.end());
  return true;
}

void CsConnectionEntry::SetConnectionType(lark::ConnectionType type) {
  type_ = type;
  if (type == ConnectionType::kTcpIp) typeName_ = LoadString(NetText::kTcpIpConnection);
  if (type == ConnectionType::kModem) typeName_ = LoadString(NetText::kModemConnection);
}

}  // namespace lark
