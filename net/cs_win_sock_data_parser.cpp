#include "net/cs_win_sock_data_parser.h"

#include "foundation/big_endian.h"
#include "foundation/errors.h"

namespace lark {

CsWinSockDataParser::CsWinSockDataParser(CsConnectionData& data) : data_(data) {
  if (data_.HasData()) ParseData();
}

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
