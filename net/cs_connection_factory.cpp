/*
 * Builds a connection from the centre outwards: first the connection object, then the protocol
 * that refers to it, then the link and the socket stream.
 */
#include "net/cs_connection_factory.h"

#include "net/cs_tcpip_protocol.h"
#include "net/cs_win_sock_stream.h"

namespace lark {

std::unique_ptr<CsConnection> CsConnectionFactory::CreateConnection(CsConnectionEntry& entry,
                                                                    CsNotifier& link,
                                                                    const CsWinPlatformData& platformData,
                                                                    CsConnectionChooser& chooser) {
  // The type is read only after FillEntry has succeeded, because the chooser is what fills the
  // entry.
  if (!chooser.FillEntry(entry) || entry.ConnectionType() != ConnectionType::kTcpIp) return nullptr;
  std::unique_ptr<CsConnection> connection = CreateAcceptedConnection();
  connection->SetLink(&link);
  // The stream keeps to the connection's address, so the connection must exist first.
  connection->SetStream(std::make_unique<CsWinSockStream>(*connection, entry, platformData));
  return connection;
}

std::unique_ptr<CsConnection> CsConnectionFactory::CreateAcceptedConnection() {
  auto connection = std::make_unique<CsConnection>();
  connection->SetProtocol(std::make_unique<CsTCPIPProtocol>(*connection));
  return connection;
}

}  // namespace lark
