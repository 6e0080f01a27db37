/*
 * Checks that copies of a clone_ptr are separate objects of the same class, using a small family
 * of shapes whose corner count tells the objects apart.
 */
#include "korvane/base/clone_ptr.h"

#include <memory>

#include "gtest/gtest.h"

namespace base {
namespace {

struct Shape {
  virtual ~Shape() = default;
  virtual std::unique_ptr<Shape> Clone() const = 0;
  int corners = 0;
};

struct Square : Shape {
  Square() { corners = 4; }
  std::unique_ptr<Shape> Clone() const override {
    // Copies the current count, not the 4 that the default constructor sets.
    return std::make_unique<Square>(*this);
  }
};

TEST(ClonePtrTest, CopiesTheObjectWithItsClass) {
  clone_ptr<Shape> shape = std::make_unique<Square>();
  clone_ptr<Shape> copy = shape;
  EXPECT_NE(dynamic_cast<Square*>(copy.get()), nullptr);
  // Changed after the copy was made, so a shared object would show 5 below.
  shape->corners = 5;
  EXPECT_EQ(copy->corners, 4);
  copy = shape;
  EXPECT_NE(copy.get(), shape.get());
  EXPECT_EQ(copy->corners, 5);
}

TEST(ClonePtrTest, SurvivesAssignmentToItself) {
  clone_ptr<Shape> shape = std::make_unique<Square>();
  const clone_ptr<Shape>& same = shape;
  // The clone is made before the old object is released, so there is still something to copy.
  shape = same;
  ASSERT_TRUE(shape);
  EXPECT_EQ(shape->corners, 4);
}

TEST(ClonePtrTest, CopiesNothing) {
  const clone_ptr<Shape> empty;
  const clone_ptr<Shape> copy = empty;
  EXPECT_FALSE(copy);
}

}  // namespace
}  // namespace base
