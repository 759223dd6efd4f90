/*
 * Checks the container's cursor, its order and its ownership. The first three tests use a
 * container that doesn't own its items, since these are members of the fixture; the last one
 * counts destructor calls to see who deletes what.
 */
#include "foundation/zn_container.h"

#include <gtest/gtest.h>

namespace lark {
namespace {

struct Item {
  ~Item() { (*deleted)++; }
  int* deleted;
};

class Container : public testing::Test {
 protected:
  int a_ = 1, b_ = 2, c_ = 3, x_ = 4;
  ZN_Container<int> list_;
};

TEST_F(Container, WalksWithItsCursor) {
  list_.Append(&a_);
  list_.Append(&b_);
  EXPECT_EQ(list_.Current(), nullptr);
  EXPECT_EQ(list_.Next(), &a_);
  EXPECT_EQ(list_.Next(), &b_);
  EXPECT_EQ(list_.Next(), nullptr);
  EXPECT_EQ(list_.Next(), &a_);
  EXPECT_FALSE(list_.Contains(&x_));
  // The failed search ran off the end and left no cursor, so Next starts again at the first item.
  EXPECT_EQ(list_.Next(), &a_);
  EXPECT_TRUE(list_.Contains(&b_));
  EXPECT_EQ(list_.Current(), &b_);
}

TEST_F(Container, KeepsItsOrder) {
  // Without a cursor the reference is null, which is never in the list, so the item goes to the
  // end.
  list_.InsertAfterCurrent(&b_);
  list_.InsertBefore(&a_, &b_);
  list_.InsertAfter(&c_, &x_);
  EXPECT_EQ(list_.Items(), (std::vector<int*>{&a_, &b_, &c_}));
  list_.First();
  list_.Next();
  list_.InsertBeforeCurrent(&x_);
  list_.InsertAfterCurrent(&x_);
  EXPECT_EQ(list_.Items(), (std::vector<int*>{&a_, &x_, &b_, &x_, &c_}));
  EXPECT_EQ(list_.Current(), &b_);
  EXPECT_FALSE(list_.Append(nullptr));
  EXPECT_FALSE(list_.InsertBefore(nullptr, &a_));
  EXPECT_EQ(list_.Count(), 5u);
}

TEST_F(Container, MovesTheCursorOnWhenItsItemGoes) {
  // The first item is in the list twice. Removing it under the cursor moves on to the second item;
  // removing its other place, the last one, leaves no cursor.
  for (int* item : {&a_, &b_, &a_}) list_.Append(item);
  list_.First();
  EXPECT_TRUE(list_.Remove(&a_));
  EXPECT_EQ(list_.Current(), &b_);
  list_.Next();
  EXPECT_TRUE(list_.Remove(&a_));
  EXPECT_EQ(list_.Current(), nullptr);
  EXPECT_FALSE(list_.Remove(&a_));
  EXPECT_FALSE(list_.Remove(nullptr));
}

TEST(ContainerOwnership, DeletesWhatItStillHolds) {
  int deleted = 0;
  // Lives outside the block, so its own destructor runs only after the last check and isn't
  // counted there.
  Item kept{&deleted};
  {
    ZN_Container<Item> owner(true);
    for (int i = 0; i < 3; i++) owner.Append(new Item{&deleted});
    Item* removed = owner.First();
    EXPECT_TRUE(owner.Remove(removed));
    EXPECT_EQ(deleted, 0);
    delete removed;
    owner.DeleteAll();
    EXPECT_EQ(deleted, 3);
    EXPECT_EQ(owner.Count(), 0u);
    // Left in the container for its destructor to delete.
    owner.Append(new Item{&deleted});

    ZN_Container<Item> borrower;
    borrower.Append(&kept);
    borrower.DeleteAll();
    EXPECT_EQ(borrower.Count(), 0u);
    borrower.Append(&kept);
  }
  // One deleted by hand, two by DeleteAll and one by the owner's destructor; the borrower adds
  // none.
  EXPECT_EQ(deleted, 4);
}

}  // namespace
}  // namespace lark
