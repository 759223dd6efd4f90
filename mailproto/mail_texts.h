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
    {MailText::kBadServerAddress, "The TCP/IP address specified is textually incorrect"},
    {MailText::kSessionTerminated, "The server has terminated this session."},
    {MailText::kFileError, "Error -- file I/O"},
    {MailText::kCantQuit, "Error -- Can't Quit"},
    {MailText::kAskToViewAsText,
     "An error occurred converting an inbound internet message to a Larkspire message.  Would you like to "
     "view the message as text?"},
    {MailText::kInboundErrorTitle, "Larkspire Relaymate Error!"},
    {MailText::kReceivedPrefix, "Recv: "},
    {MailText::kSentPrefix, "Send: "},
    {MailText::kPasswordOmitted, "<password omitted for security>"},
    {MailText::kOutboundError,
     "An error occurred converting an outbound Larkspire message to an internet format."},
    {MailText::kOutboundErrorTitle, "Conversion Error"},
    {MailText::kRecipientRefused,
     "At least one of the recipients of the message being sent had an invalid address."},
    {MailText::kUnusableText, "An address, name or password holds a character that can't be sent."},
    {MailText::kMessageRefused, "The server refuses the message \"%s\": %s"},
    {MailText::kMessagePutOff, "The message \"%s\" stays in the outbox for now. The server says: %s"},
    {MailText::kMessageNotFiled, "The message \"%s\" was sent, but can't be moved out of the outbox yet."},
};

}  // namespace lark
