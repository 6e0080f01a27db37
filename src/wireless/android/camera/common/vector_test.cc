/*
 * Checks component-wise arithmetic, comparison, conversion and printing of small fixed-size
 * vectors.
 */
#include "wireless/android/camera/common/vector.h"

#include <sstream>

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace common {
namespace {

TEST(VectorTest, ArithmeticWorksOnEachComponent) {
  const Vector2_32f a{6, 8};
  const Vector2_32f b{2, 4};
  EXPECT_EQ(a + b, (Vector2_32f{8, 12}));
  EXPECT_EQ(a - b, (Vector2_32f{4, 4}));
  EXPECT_EQ(a * b, (Vector2_32f{12, 32}));
  EXPECT_EQ(a / b, (Vector2_32f{3, 2}));
  EXPECT_EQ(0.5f * a, a / 2.0f);
}

TEST(VectorTest, AllNeedsEveryComponent) {
  EXPECT_TRUE(All(Vector2_32i{1, 2} > Vector2_32i::Zero()));
  EXPECT_FALSE(All(Vector2_32i{1, 0} > Vector2_32i::Zero()));
  // 1 < 2 holds but 0 < 0 does not, and one failing component is enough to make All false.
  EXPECT_FALSE(All(Vector2_32i{1, 0} < Vector2_32i{2, 0}));
}

TEST(VectorTest, CastTruncates) {
  // Rounding down would turn -1.9 into -2, so -1 shows truncation toward zero.
  EXPECT_EQ((Vector3_32f{1.9f, -1.9f, 3}.Cast<int>()),
            (Vector<int, 3>{1, -1, 3}));
}

TEST(VectorTest, PrintsBytesAsNumbers) {
  std::ostringstream text;
  // Streamed as a character, 65 would print as the letter A.
  text << Vector<unsigned char, 2>{65, 7};
  EXPECT_EQ(text.str(), "(65, 7)");
}

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
