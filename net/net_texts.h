/*
 * Numbers the messages about connections and holds their English wording. Code passes a NetText
 * around and turns it into a string with LoadString when it is to be shown. The enumerators serve
 * as the resource numbers, and the table at the end pairs them with their texts.
 */
#pragma once

#include <cstdint>

#include "platform/resources.h"

namespace lark {

// Texts that users see about connections.
enum class NetText : uint32_t {
  // The numbers are written out because they have gaps, such as 38436, 39005 and 39007. An
  // enumerator without one would get its predecessor's number plus one, which may be taken: after
  // kDialFailed that is 38436, but after kModemBusy it is 38438, the number of kEntryInUse.
  kTcpIpConnection = 35673,
  kModemConnection = 35674,

  // Also the fallback for dial-up error codes that have no text of their own.
  kDialFailed = 38435,
  kModemBusy = 38437,
  kEntryInUse = 38438,
  kLineBusy = 38439,
  kVoiceAnswered = 38440,
  kNoAnswer = 38441,
  kNoCarrier = 38442,
  kNoDialtone = 38443,
  // A question rather than a report: it is shown in a box with Yes and No, under the title
  // kAttention.
  kAskForDirectConnection = 38444,
  kAttention = 45001,

  // A format to be put after another text, hence the two line breaks at its start. It takes the
  // same number twice, decimal and hexadecimal: 10061 gives "WinSock error 10061 (0x274d)".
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
  // Has a row in the table again, unlike the three before it.
  kNoResponse = 39033,
};

// The cast selects the overload that takes a plain number; without it the function would call
// itself without end.
inline std::string LoadString(NetText text) { return LoadString(static_cast<uint32_t>(text)); }

// Being inline, the table exists once in the program, however many files include this header. Its
// rows are in ascending order of their numbers, which puts kAttention last. A new enumerator needs
// a row here to have a wording. Only the text of kErrorNumber contains placeholders, so the others
// can be shown as they are.
inline const StringTable kNetTexts{
    {NetText::kTcpIpConnection, "TCP/IP Connection"},
    {NetText::kModemConnection, "Modem Connection"},
    {NetText::kDialFailed,
     "Could not establish Dial-Up connection. Please make sure the specified Dial-Up Networking entry is "
     "correct."},
    {NetText::kModemBusy, "The Modem is currently busy."},
    {NetText::kEntryInUse, "The selected Dial-Up Networking connection is in use."},
    {NetText::kLineBusy, "The selected Dial-Up Networking connection is busy."},
    {NetText::kVoiceAnswered, "The selected Dial-Up Networking connection has voice-answered."},
    {NetText::kNoAnswer, "The selected Dial-Up Networking connection does not answer."},
    {NetText::kNoCarrier, "No carrier."},
    {NetText::kNoDialtone, "No dialtone."},
    {NetText::kAskForDirectConnection,
     "Dial-Up Networking Services are not installed. Do you want to attempt a direct connection to the "
     "Internet?."},
    {NetText::kErrorNumber, "\n\nWinSock error %d (0x%x)"},
    {NetText::kConnectFailed, "Couldn't establish connection to server"},
    {NetText::kConnectionBroken, "Connection broken"},
    {NetText::kReadFailed, "Error during data read"},
    {NetText::kWriteFailed, "Error during data write"},
    {NetText::kNoSocket, "Could not connect to server: socket() failed"},
    {NetText::kInvalidAddress, "Invalid address format"},
    {NetText::kHostNotFound,
     "Could not connect to server: gethostbyname() failed.  Is the server address correct "
     "<mail.example.com>?"},
    {NetText::kCloseFailed, "closesocket() failed"},
    {NetText::kAddressInUse, "Address is already in use"},
    {NetText::kAddressNotAvailable, "Address is not available"},
    {NetText::kWrongFamily, "Addresses in the specified family cannot be used with this socket"},
    {NetText::kRejected, "Connection has been rejected"},
    {NetText::kAddressRequired, "A destination address is required"},
    {NetText::kIncorrectArgument, "Incorrect argument"},
    {NetText::kAlreadyBound, "Socket is already bound to an address"},
    {NetText::kAlreadyConnected, "Socket is already connected"},
    {NetText::kNoDescriptors, "No more file descriptors are available"},
    {NetText::kNetworkUnreachable, "Network is unreachable"},
    {NetText::kNoBufferSpace, "No buffer space is available. Socket cannot be connected"},
    {NetText::kNotConnected, "Socket is not connected"},
    {NetText::kNotASocket, "Descriptor is a file, not a socket"},
    {NetText::kConnectTimedOut,
     "Could not connect to server: connection attempt has timed out.  Is the server IP address correct?"},
    {NetText::kAcceptFailed, "accept() failed"},
    {NetText::kUnknownError, "Unknown WinSock error"},
    {NetText::kStartFailed, "WSAStartup() failed"},
    {NetText::kCleanUpFailed, "WSACleanup() failed"},
    {NetText::kSelectFailed, "WSAAsyncselect() failed"},
    {NetText::kNoResponse, "The server did not respond"},
    {NetText::kAttention, "Attention"},
};

}  // namespace lark
