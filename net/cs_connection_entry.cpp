/*
 * Holds a connection's settings as bytes and translates those of a TCP/IP connection: two texts,
 * each behind a four-byte length, then a two-byte port, all big-endian.
 */
#include "net/cs_connection_entry.h"

#include <limits>

#include "foundation/big_endian.h"
#include "foundation/errors.h"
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

CsWinSockDataParser::CsWinSockDataParser(CsConnectionData& data) : data_(data) {
  if (data_.HasData()) ParseData();
}

// The texts are cleared first but the port is not: data that end within the host leave an empty
// name and the old port.
bool CsWinSockDataParser::ParseData() {
  prefixText_.Clear();
  hostName_.Clear();
  BigEndianReader reader(data_.Bytes());
  try {
    prefixText_ = reader.Text(reader.Long());
    hostName_ = reader.Text(reader.Long());
    port_ = reader.Word();
    return true;
  } catch (const data_corrupt&) {
    return false;
  }
}

// Host "mail" without a prefix takes 4 + 0 + 4 + 4 + 2 = 14 bytes. SetData's limit is for the
// whole record, so both texts together may have 65525.
bool CsWinSockDataParser::WriteData() {
  BigEndianWriter writer;
  writer.Long(static_cast<uint32_t>(prefixText_.size()));
  writer.Text(prefixText_);
  writer.Long(static_cast<uint32_t>(hostName_.size()));
  writer.Text(hostName_);
  writer.Word(port_);
  const std::string& record = writer.Record();
  return data_.SetData({reinterpret_cast<const uint8_t*>(record.data()), record.size()});
}

}  // namespace lark
