/*
 * Checks that the free functions see a conversion's parameters just while it lives, and that the
 * callback keeps its pace on a clock moved by hand.
 */
#include "convert/core/conversion_params.h"

#include <gtest/gtest.h>

#include "convert/core/errors.h"
#include "platform/clock.h"

namespace lark {
namespace {

TEST(Conversion, IsReachedFromBelowWhileItRuns) {
  EXPECT_EQ(GetUniqueId(), "");
  EXPECT_TRUE(PollProgress());
  {
    ConversionParams params;
    params.uniqueId = "id7";
    params.messageSize = 12;
    Conversion running(params);
    // The parameters must still be those of the first conversion after this failure.
    EXPECT_THROW(Conversion second(params), mac_error);
    EXPECT_EQ(GetUniqueId(), "id7");
    EXPECT_EQ(GetMessageSize(), 12u);
    EXPECT_TRUE(PollProgress());
  }
  EXPECT_EQ(GetMessageSize(), 0u);
}

TEST(Conversion, AsksItsCallerEveryQuarterOfASecond) {
  FakeClock clock(1'000'000'000);
  int calls = 0;
  bool goOn = true;
  ConversionParams params;
  params.progressCallback = [&] {
    ++calls;
    // The callback itself takes 100 ms. Counted from its start, the 250 ms that follow would make
    // 350 and bring a second call too early.
    clock.Advance(100);
    EXPECT_TRUE(PollProgress()) << "a poll from inside the callback";
    return goOn;
  };
  Conversion running(params);
  EXPECT_TRUE(PollProgress());
  EXPECT_EQ(calls, 1);
  clock.Advance(250);
  EXPECT_TRUE(PollProgress());
  EXPECT_EQ(calls, 1) << "the pause counts from the end of the callback";
  clock.Advance(1);
  goOn = false;
  EXPECT_FALSE(PollProgress());
  EXPECT_EQ(calls, 2);
}

}  // namespace
}  // namespace lark
