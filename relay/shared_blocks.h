#pragma once

#include <optional>

#include "foundation/kernel_objects.h"
#include "foundation/program_messages.h"
#include "prefs/account_desc.h"

namespace lark {

// Through these the relay exchanges texts with the desktop client and the ticker, besides window messages.
struct SharedBlocks {
  SharedText selection{kSelectionBlock, kClientBlockSize};
  SharedText currentCheck{kCurrentCheckBlock, kClientBlockSize};
  SharedText loggedUser{kLoggedUserBlock, kClientBlockSize};
  SharedText tickerUser{kTickerUserBlock, kTickerBlockSize};
};

// What the client's user picked. None when the block can't be read or holds no list: that is not the same as
// an empty list, which picks everything.
std::optional<SelectionList> ReadSelection(SharedText& block);

}  // namespace lark
