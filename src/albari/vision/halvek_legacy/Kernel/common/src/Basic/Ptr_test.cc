#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Ptr.h"

#include <gtest/gtest.h>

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
  --created->refCount;
}

}  // namespace

FACE_NAMESPACE_END
