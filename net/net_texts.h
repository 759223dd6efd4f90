#pragma once

#include <cstdint>

#include "platform/resources.h"

namespace lark {

// Texts that users see about connections.
enum class NetText : uint32_t {
  kTcpIpConnection = 35673,
  kModemConnection = 35674,

  kDialFailed = 38435,
  kModemBusy = 38437,
  kEntryInUse = 38438,
  kLineBusy = 38439,
  kVoiceAnswered = 38440,
  kNoAnswer = 38441,
  kNoCarrier = 38442,
  kNoDialtone = 38443,
  kAskForDirectConnection = 38444,
  kAttention = 45001,

  kErrorNumber = 39000,
  kConnectFailed = 39001,
  kConnectionBroken = 39002,
  kReadFailed = 39003,
  kWriteFailed = 39004,
  kNoSocket = 39006,
  kInvalidAddress = 39008,
  kHostNotFound = 39009,
  kCloseFailed = 39010,
  kAddressInUse = 39011,
  kAddressNotAvailable = 39012,
  kWrongFamily = 39013,
  kRejected = 39014,
  kAddressRequired = 39015,
  kIncorrectArgument = 39016,
  kAlreadyBound = 39017,
  kAlreadyConnected = 39018,
  kNoDescriptors = 39019,
  kNetworkUnreachable = 39020,
  kNoBufferSpace = 39021,
  kNotConnected = 39022,
  kNotASocket = 39023,
  kConnectTimedOut = 39024,
  kAcceptFailed = 39025,
  kUnknownError = 39026,
  kStartFailed = 39027,
  kCleanUpFailed = 39028,
  kSelectFailed = 39029,
  // These three have no text of their own: only the error number shows.
  kListenFailed = 39030,
  kBindFailed = 39031,
  kCloseListenerFailed = 39032,
  kNoResponse = 39033,
};

inline std::string LoadString(NetText text) { return LoadString(static_cast<uint32_t>(text)); }

inline const StringTable kNetTexts{
    {35673, "TCP/IP Connection"},
    {35674, "Modem Connection"},
    {38435,
     "Could not establish Dial-Up connection. Please make sure the specified Dial-Up Networking entry is "
     "correct."},
    {38437, "The Modem is currently busy."},
    {38438, "The selected Dial-Up Networking connection is in use."},
    {38439, "The selected Dial-Up Networking connection is busy."},
    {38440, "The selected Dial-Up Networking connection has voice-answered."},
    {38441, "The selected Dial-Up Networking connection does not answer."},
    {38442, "No carrier."},
    {38443, "No dialtone."},
    {38444,
     "Dial-Up Networking Services are not installed. Do you want to attempt a direct connection to the "
     "Internet?."},
    {39000, "\n\nWinSock error %d (0x%x)"},
    {39001, "Couldn't establish connection to server"},
    {39002, "Connection broken"},
    {39003, "Error during data read"},
    {39004, "Error during data write"},
    {39006, "Could not connect to server: socket() failed"},
    {39008, "Invalid address format"},
    {39009,
     "Could not connect to server: gethostbyname() failed.  Is the server address correct "
     "<mail.example.com>?"},
    {39010, "closesocket() failed"},
    {39011, "Address is already in use"},
    {39012, "Address is not available"},
    {39013, "Addresses in the specified family cannot be used with this socket"},
    {39014, "Connection has been rejected"},
    {39015, "A destination address is required"},
    {39016, "Incorrect argument"},
    {39017, "Socket is already bound to an address"},
    {39018, "Socket is already connected"},
    {39019, "No more file descriptors are available"},
    {39020, "Network is unreachable"},
    {39021, "No buffer space is available. Socket cannot be connected"},
    {39022, "Socket is not connected"},
    {39023, "Descriptor is a file, not a socket"},
    {39024,
     "Could not connect to server: connection attempt has timed out.  Is the server IP address correct?"},
    {39025, "accept() failed"},
    {39026, "Unknown WinSock error"},
    {39027, "WSAStartup() failed"},
    {39028, "WSACleanup() failed"},
    {39029, "WSAAsyncselect() failed"},
    {39033, "The server did not respond"},
    {45001, "Attention"},
};

}  // namespace lark
