/*
 * Checks in a temporary folder that a lock is one ".SEM" file per message and that a lock object
 * gives back nothing but its own.
 */
#include "store/lk_mail_message_semaphore.h"

#include <gtest/gtest.h>

#include "platform/files.h"
#include "testing/temporary_home.h"

namespace lark {
namespace {

TEST(LkMailMessageSemaphore, LocksAMessageByAFileBesideIt) {
  TemporaryHome home;
  LkMailMessageSemaphore lock;
  EXPECT_TRUE(lock.Acquire(home.Path("1.ADR")));
  EXPECT_EQ(home.Read("1.SEM"), "");
  // "1" and "1.ADR" lead to the same lock file, so this second object is refused.
  EXPECT_FALSE(LkMailMessageSemaphore().Acquire(home.Path("1")));
  EXPECT_TRUE(lock.Release());
  EXPECT_FALSE(lock.Release());
  EXPECT_FALSE(FileExists(home.Path("1.SEM")));
}

TEST(LkMailMessageSemaphore, NeverRemovesTheLockOfAnother) {
  TemporaryHome home;
  home.Write("2.SEM", "");
  LkMailMessageSemaphore lock;
  EXPECT_FALSE(lock.Acquire(home.Path("2.ADR")));
  EXPECT_FALSE(lock.Release());
  EXPECT_TRUE(lock.Acquire(home.Path("1.ADR")));
  // The refusal must leave message 1 as the held one.
  EXPECT_FALSE(lock.Acquire(home.Path("2.ADR")));
  EXPECT_TRUE(lock.Release());
  EXPECT_TRUE(FileExists(home.Path("2.SEM")));
  EXPECT_FALSE(FileExists(home.Path("1.SEM")));
}

}  // namespace
}  // namespace lark
