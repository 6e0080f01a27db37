/*
 * Checks both versions of eim_relativeRect with sections inside the rectangle, and the integer one
 * beyond the range of int32.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RelativeRect.h"

#include <gtest/gtest.h>

#include <limits>

FACE_NAMESPACE_BEGIN

namespace {

TEST(RelativeRectTest, MovesEachSide) {
  EXPECT_EQ(eim_relativeRect(ets_IntRect(10, 20, 50, 60),
                             ets_FloatRect(0.25f, 0.5f, 1, 0.9f)),
            ets_IntRect(20, 40, 50, 56));
  EXPECT_EQ(eim_relativeRect(ets_FloatRect(1, 2, 5, 4),
                             ets_FloatRect(0.25f, 0.25f, 0.75f, 0.75f)),
            ets_FloatRect(2, 2.5f, 4, 3.5f));
}

TEST(RelativeRectTest, StopsAtTheLimitsOfIntegers) {
  constexpr int32 kLimit = std::numeric_limits<int32>::max();
  // The edges would lie at 1000000000 + 2 * 1000000000 and 2000000000 + 2 * 1000000000, both above
  // the limit.
  EXPECT_EQ(eim_relativeRect(ets_IntRect(1000000000, 0, 2000000000, 1),
                             ets_FloatRect(2, 0, 3, 1)),
            ets_IntRect(kLimit, 0, kLimit, 1));
}

}  // namespace

FACE_NAMESPACE_END
