#include "mailproto/mail_connection_chooser.h"

#include "net/cs_connection_entry.h"
#include "net/cs_win_sock_data_parser.h"

namespace lark {

bool MailConnectionChooser::FillEntry(CsConnectionEntry& entry) {
  entry.SetConnectionType(ConnectionType::kTcpIp);
  CsWinSockDataParser parser(entry.Data());
  parser.SetPort(port_);
  parser.HostName() = host_;
  return parser.WriteData();
}

}  // namespace lark
