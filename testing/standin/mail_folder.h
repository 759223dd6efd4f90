#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "testing/standin/client_mail.h"

namespace lark {

// What the desktop client does with the mail folders that it shares with the relay. Folders are "C:\...\" and
// have an index, as ClientUser makes them. What fails is thrown.

// Leaves a message for the relay to send: the stored message, its place in the index and its address file.
// Answers the path of the stored message.
std::string PutIntoOutbox(const std::string& outbox, const ClientMail& mail);

// How many messages of the outbox wait to be sent.
size_t CountWaitingMail(const std::string& outbox);

// All messages that the folder's index lists.
std::vector<ClientMail> ReadMailFolder(const std::string& folder);

}  // namespace lark
