/*
 * Checks the exact bytes that two entries leave in the file, and that an entry fails when its
 * folder is absent.
 */
#include "store/lk_bad_address_file.h"

#include <gtest/gtest.h>

#include "testing/temporary_home.h"

namespace lark {
namespace {

TEST(LkBadAddressFile, HoldsALineForEachRefusedRecipient) {
  TemporaryHome home;
  const std::string message = home.Write("1.ADR", "");
  const LkBadAddressFile badAddresses(message, ".ERR");
  EXPECT_FALSE(badAddresses.Exists());

  ZnFile file(home.Path("1.ERR"));
  // The inner \r\n becomes two blanks, one for each character. The last \r\n is cut, and the tab
  // stays.
  EXPECT_TRUE(LkBadAddressFile::AppendEntry(file, "a@b", " 550-no\r\n550 ann@b\tok\r\n"));
  EXPECT_TRUE(LkBadAddressFile::AppendEntry(file, "c@d", ""));
  EXPECT_TRUE(badAddresses.Exists());
  EXPECT_EQ(home.Read("1.ERR"), "a@b\t 550-no  550 ann@b\tok\r\nc@d\t\r\n");

  ZnFile nowhere(home.Path("absent\\1.ERR"));
  EXPECT_FALSE(LkBadAddressFile::AppendEntry(nowhere, "a@b", ""));
}

}  // namespace
}  // namespace lark
