#pragma once

#include <cstdint>

#include "platform/resources.h"

namespace lark {

// Texts that users see about mail sessions, and those that mark the lines of the protocol log.
enum class MailText : uint32_t {
  kBadServerAddress = 33400,
  kSessionTerminated = 33401,
  kFileError = 33402,
  kCantQuit = 33403,
  kAskToViewAsText = 33404,
  kInboundErrorTitle = 33405,
  kReceivedPrefix = 33418,
  kSentPrefix = 33419,
  kPasswordOmitted = 33421,
  kOutboundError = 33423,
  kOutboundErrorTitle = 33424,
  kRecipientRefused = 33425,
  kUnusableText = 33431,
  kMessageRefused = 33440,
  kMessagePutOff = 33441,
  kMessageNotFiled = 33442,
};

inline std::string LoadString(MailText text) { return LoadString(static_cast<uint32_t>(text)); }

inline const StringTable kMailTexts{
    {33400, "The TCP/IP address specified is textually incorrect"},
    {33401, "The server has terminated this session."},
    {33402, "Error -- file I/O"},
    {33403, "Error -- Can't Quit"},
    {33404,
     "An error occurred converting an inbound internet message to a Larkspire message.  Would you like to "
     "view the message as text?"},
    {33405, "Larkspire Relaymate Error!"},
    {33418, "Recv: "},
    {33419, "Send: "},
    {33421, "<password omitted for security>"},
    {33423, "An error occurred converting an outbound Larkspire message to an internet format."},
    {33424, "Conversion Error"},
    {33425, "At least one of the recipients of the message being sent had an invalid address."},
    {33431, "An address, name or password holds a character that can't be sent."},
    {33440, "The server refuses the message \"%s\": %s"},
    {33441, "The message \"%s\" stays in the outbox for now. The server says: %s"},
    {33442, "The message \"%s\" was sent, but can't be moved out of the outbox yet."},
};

}  // namespace lark
