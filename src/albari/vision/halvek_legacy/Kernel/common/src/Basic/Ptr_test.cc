/*
 * Follows the reference count through creating, sharing, releasing and copying, first in one
 * thread and then in eight. Tracked counts its destructions in a static, so tests that look at it
 * set it to 0 first.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Ptr.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

FACE_NAMESPACE_BEGIN

namespace {

struct Tracked : ert_RefCounter {
  ~Tracked() override { ++destroyed; }
  static int32 destroyed;
};

int32 Tracked::destroyed = 0;

TEST(PtrTest, LastHolderDestroysTheObjectOnce) {
  Tracked::destroyed = 0;
  ert_TmplPtr<Tracked> first;
  first.create();
  EXPECT_EQ(first->refCount, 1);
  ert_TmplPtr<Tracked> second = first;
  // Assigning the object already held returns early, so the count stays at 2.
  first = first.objectPtr;  // Changes nothing.
  EXPECT_EQ(first->refCount, 2);
  first.release();
  EXPECT_EQ(Tracked::destroyed, 0);
  second = ert_TmplPtr<Tracked>();
  EXPECT_EQ(Tracked::destroyed, 1);
}

TEST(PtrTest, CountsTheCreatorBesideItself) {
  auto* const created = new Tracked;
  ert_TmplPtr<Tracked> ptr(created);
  EXPECT_EQ(ptr->refCount, 2);
  EXPECT_EQ(Tracked(*ptr).refCount, 1);
  // Gives up the creator's share by hand, so that the pointer is the last holder and destroys the
  // object.
  --created->refCount;
}

// Counts that threads spoil destroy objects that are in use, or never.
TEST(PtrTest, CountsHoldersOfAllThreads) {
  Tracked::destroyed = 0;
  ert_TmplPtr<Tracked> shared;
  shared.create();
  std::vector<std::thread> threads;
  for (int32 i = 0; i < 8; ++i) {
    threads.emplace_back([&shared] {
      for (int32 round = 0; round < 100000; ++round) {
        // Each round holds the object once and lets go at the end of the scope. A lost update
        // would leave a count other than 1.
        const ert_TmplPtr<Tracked> other = shared;
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(shared->refCount, 1);
  EXPECT_EQ(Tracked::destroyed, 0);
  shared.release();
  EXPECT_EQ(Tracked::destroyed, 1);
}

}  // namespace

FACE_NAMESPACE_END
