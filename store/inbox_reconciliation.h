#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "mailproto/lk_backgnd_data.h"

namespace lark {

// Where complete messages may take the place of partial ones: positions in the inbox index by the server's
// identifiers.
using PartialRecords = std::multimap<std::string, int64_t, std::less<>>;

// Brings the inbox index of an account in line with the server, as the last session saw it, and turns what
// the desktop client asked for into work for the next session:
// - "TODELETE.DAT" gets the messages that are to go from the server, "DOWNLOAD.DAT" the partial ones that are
//   to be fetched whole;
// - records of messages that are no longer on the server lose their identifier. With `purgeVanished`, for
//   server folders alone, such messages are deleted here too: their folder mirrors the server's. Nothing is
//   taken for vanished without a whole list of what the server has.
//
// Answers the partial messages that are to be fetched whole. None when the inbox stays as it is until the
// next time: another program holds it, or a file can't be used.
std::optional<PartialRecords> ReconcileInbox(const LkBackgndData& account, bool purgeVanished);

}  // namespace lark
