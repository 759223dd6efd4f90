#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "foundation/kernel_objects.h"
#include "prefs/mailbox_desc.h"

namespace lark {

// A block of shared memory with the mutex that guards it and the event that tells of new contents. Nobody
// ever waits for the mutex: while another program holds it, a write is left out, and the partner that waits
// for the event runs into its time-out.
class SharedText {
 public:
  SharedText(std::string_view name, size_t size);

  // Cuts what doesn't fit.
  bool Write(std::string_view text);
  // The whole block. None while another program holds it.
  std::optional<std::string> Read();

  TEvent& Event() { return event_; }

 private:
  TSharedMem memory_;
  TMutex mutex_;
  TEvent event_;
};

// Through these the relay exchanges texts with the desktop client and the ticker, besides window messages.
struct SharedBlocks {
  SharedText selection{"LKBGSelectionGlobalData", 4096};
  SharedText currentCheck{"LKBGCurrentCheckData", 4096};
  SharedText loggedUser{"LKBGLoggedUserData", 4096};
  SharedText tickerUser{"DOZOLoggedUserData", 512};
};

// What the client's user picked. None when the block can't be read or holds no list: that is not the same as
// an empty list, which picks everything.
std::optional<SelectionList> ReadSelection(SharedText& block);

// The folder name of a user. None when the block can't be read or holds no plain folder name.
std::optional<std::string> ReadUserName(SharedText& block);

}  // namespace lark
