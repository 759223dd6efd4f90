/*
 * Checks the byte form of TCP/IP settings in both directions, and what the parser keeps when the
 * data are damaged.
 */
#include "net/cs_connection_entry.h"

#include <gtest/gtest.h>

#include <vector>

namespace lark {
namespace {

using Bytes = std::vector<uint8_t>;

Bytes Stored(const CsConnectionData& data) { return {data.Bytes().begin(), data.Bytes().end()}; }

TEST(CsWinSockDataParser, StoresHostAndPortInTheirForm) {
  CsConnectionData data;
  CsWinSockDataParser parser(data);
  EXPECT_EQ(parser.Port(), 0);
  ASSERT_TRUE(parser.WriteData());
  // Two empty texts and port 0 are ten zero bytes: 4 + 4 + 2.
  EXPECT_EQ(Stored(data), Bytes(10));

  parser.HostName() = "mail";
  parser.SetPort(110);
  ASSERT_TRUE(parser.WriteData());
  EXPECT_EQ(Stored(data), (Bytes{0, 0, 0, 0, 0, 0, 0, 4, 'm', 'a', 'i', 'l', 0, 110}));

  // The text alone is longer than the 65535 bytes that a record may have.
  parser.HostName() = std::string(65536, 'x');
  EXPECT_FALSE(parser.WriteData());
  EXPECT_EQ(data.Bytes().size(), 14u) << "data that can't be stored leave the old ones";
}

TEST(CsWinSockDataParser, ReadsWhatIsThereOfDamagedData) {
  struct Case {
    const char* what;
    Bytes bytes;
    bool isWhole;
    std::string host;
    uint16_t port;
  };
  // In the first case the port bytes 1, 2 give 1 * 256 + 2 = 258. In the others 7 is the port set
  // beforehand, which has to survive.
  const Case cases[] = {
      {"whole, with a prefix", {0, 0, 0, 1, 'p', 0, 0, 0, 2, 'a', 'b', 1, 2}, true, "ab", 258},
      {"ends in the port", {0, 0, 0, 0, 0, 0, 0, 2, 'a', 'b', 1}, false, "ab", 7},
      {"ends in the host", {0, 0, 0, 0, 0, 0, 0, 9, 'a', 'b', 1, 2}, false, "", 7},
      {"a length past everything", {255, 255, 255, 255, 0, 0, 0, 2, 'a', 'b', 1, 2}, false, "", 7},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    CsConnectionData data;
    // Made while the data are still empty, so that the constructor parses nothing and the explicit
    // ParseData below is what gets tested.
    CsWinSockDataParser parser(data);
    parser.SetPort(7);
    data.SetData(c.bytes);
    EXPECT_EQ(parser.ParseData(), c.isWhole);
    EXPECT_EQ(parser.HostName(), c.host);
    EXPECT_EQ(parser.Port(), c.port);
    if (!c.isWhole) continue;
    // Writing whole data back must give the same bytes, including the prefix, which has no
    // accessor.
    ASSERT_TRUE(parser.WriteData());
    EXPECT_EQ(Stored(data), c.bytes);
  }
}

}  // namespace
}  // namespace lark
