/*
 * Checks ReadUserFile against a file that is absent, whole and cut short.
 */
#include "relay/lk_pop_user_verify.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "platform/paths.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

TEST(LkPopUserVerify, ReadsFourTextsAndHidesTheFile) {
  const TemporaryHome home;
  using namespace std::string_literals;
  // Each text follows its length in four bytes, high byte first; \x0F is 15. The literal is split
  // there because the next "a" would count as a hex digit.
  const std::string file =
      "\0\0\0\3ann\0\0\0\2pw\0\0\0\x0F"
      "ann@host:1110:n\0\0\0\0"s;
  ZNString name, password, server, entry = "before";
  EXPECT_FALSE(LkPopUserVerify::ReadUserFile(name, password, server, entry)) << "no file";

  home.Write(LkPopUserVerify::GetPath(), file);
  EXPECT_TRUE(LkPopUserVerify::ReadUserFile(name, password, server, entry));
  EXPECT_EQ(name + "," + password + "," + server + "," + entry, "ann,pw,ann@host:1110:n,");
  struct stat info;
  ASSERT_EQ(stat(HostPath(LkPopUserVerify::GetPath()).c_str(), &info), 0);
  EXPECT_EQ(info.st_mode & 0777, 0600u);

  // The first two texts take 7 and 6 bytes, so 15 bytes end within the third length.
  home.Write(LkPopUserVerify::GetPath(), file.substr(0, 15));
  name = server = "before";
  EXPECT_FALSE(LkPopUserVerify::ReadUserFile(name, password, server, entry));
  EXPECT_EQ(name + "," + server, "ann,before");
}

}  // namespace
}  // namespace lark
