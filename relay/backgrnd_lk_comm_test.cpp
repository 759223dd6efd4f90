/*
 * Tests the link from the client's side. One test plays a client window that is destroyed and made
 * again, the other writes raw records into shared memory and reads them through ReadSelection.
 */
#include "relay/backgrnd_lk_comm.h"

#include <gtest/gtest.h>

#include "foundation/message_pump.h"
#include "prefs/tagged_scalar.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

// Builds four bytes of length and then a record with the entries under surl. Only the lowest
// length byte is filled, so the record has to stay below 256 bytes.
std::string SelectionBytes(const SelectionList& entries) {
  TaggedValue list = TaggedValue::MakeList();
  for (const std::string& entry : entries) list.AppendItem(StringToTaggedText(entry));
  TaggedValue record = TaggedValue::MakeRecord();
  record.GetField("surl"_tag) = list;
  const std::string bytes(record.Data());
  return std::string{static_cast<char>(bytes.size()), 0, 0, 0} + bytes;
}

TEST(BackgrndLkComm, ReportsToAClientThatWasStartedAnew) {
  const TemporaryHome home;
  BackgrndLkComm relay([](RelayCommand, uint32_t) { return 0u; });
  // The first round's window is destroyed, so in the second the remembered handle is stale and the
  // report has to arrive by a new lookup.
  for (const uint16_t code : {1, 2}) {
    uint32_t told = 0;
    const auto onMessage = [&told](WindowHandle, uint32_t message, uint32_t wParam, uint32_t) {
      if (message == kStatusMessage) told = wParam;
      return 0u;
    };
    const WindowHandle client = CreateMessageWindow(kClientWindow, kClientWindow, onMessage);
    relay.PostToClient(code, 0, 0);
    PumpMessages();
    EXPECT_EQ(told, code);
    DestroyWindow(client);
  }
}

TEST(SharedBlocks, TellsAnEmptySelectionFromNone) {
  const TemporaryHome home;
  SharedText block("Selection", 4096);
  const std::string both = SelectionBytes({"0/inbox", "public/F1"});
  std::string flipped = both;
  // Byte 20 lies behind the length, which therefore stays true. The damage is in the record alone.
  flipped[20] ^= 1;
  struct Case {
    const char* what;
    std::string bytes;
    std::optional<SelectionList> selection;
  };
  const Case cases[] = {
      {"two entries", both, SelectionList{"0/inbox", "public/F1"}},
      {"an empty list", SelectionBytes({}), SelectionList{}},
      {"nothing", std::string(4, '\0'), std::nullopt},
      {"a negative length", std::string(4, '\xFF') + both.substr(4), std::nullopt},
      {"a length beyond the block", std::string("\x88\x13\0\0", 4) + both.substr(4), std::nullopt},
      {"a flipped bit", flipped, std::nullopt},
  };
  // This has the same name and size as the block, so both reach the same memory. A shorter case
  // leaves bytes of the one before behind it, and the length has to keep them out. The bytes 88 13
  // 00 00 mean 5000, more than the 4092 that follow the length.
  TSharedMem memory("Selection", 4096);
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    std::copy(c.bytes.begin(), c.bytes.end(), memory.Bytes().begin());
    EXPECT_EQ(ReadSelection(block), c.selection);
  }
}

}  // namespace
}  // namespace lark
