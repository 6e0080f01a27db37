/*
 * Checks who owns the pixels of a plane, and where they lie, through allocation, views, copies,
 * moves and resizing. Ramp makes planes whose pixels count up from 0, so a value tells where it
 * was read; Pixels lists them row by row, and ExpectEmpty describes a plane without memory or
 * size. Several refused calls are followed by a look at the target, which must be unchanged.
 */
#include "wireless/android/camera/common/plane.h"

#include <cstdint>
#include <limits>
#include <new>
#include <numeric>
#include <string>
#include <utility>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace common {
namespace {

using ::testing::Each;
using ::testing::ElementsAre;

using BytePlane = Plane<uint8_t, 1>;

// 0, 1, 2 ... row by row.
BytePlane Ramp(int width, int height) {
  BytePlane plane(width, height);
  // A plane built from a size has a stride equal to its width, so the pixels are one run and (x,
  // y) holds y * width + x.
  std::iota(plane.data, plane.data + width * height, 0);
  return plane;
}

std::vector<int> Pixels(const BytePlane& plane) {
  std::vector<int> pixels;
  for (int y = 0; y < plane.Height(); ++y) {
    for (int x = 0; x < plane.Width(); ++x) pixels.push_back(plane.At(x, y));
  }
  return pixels;
}

// The state that Clear leaves, and that of a new plane; Deallocate alone would keep the size and
// the stride.
void ExpectEmpty(const BytePlane& plane) {
  EXPECT_EQ(plane.data, nullptr);
  EXPECT_FALSE(plane.owns_memory);
  EXPECT_EQ(plane.Size(), Vector2_32i::Zero());
  EXPECT_EQ(plane.stride, 0);
  EXPECT_EQ(plane.offset, 0);
  EXPECT_TRUE(plane.Domain().Empty());
}

struct AllocateCase {
  const char* name;
  int width, height, stride;
};

class AllocateTest : public testing::TestWithParam<AllocateCase> {};

TEST_P(AllocateTest, RefusesImpossibleSizes) {
  const AllocateCase& c = GetParam();
  BytePlane plane;
  base::LogCapture log;
  EXPECT_FALSE(plane.Allocate(c.width, c.height, c.stride));
  // Each case breaks one of the three conditions, on width, height or stride, and all get the same
  // message.
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("The target stride is smaller than the scanline width"));
  ExpectEmpty(plane);
}

INSTANTIATE_TEST_SUITE_P(
    Plane, AllocateTest,
    testing::Values(AllocateCase{"NoWidth", 0, 5, 0},
                    AllocateCase{"NoHeight", 5, 0, 5},
                    AllocateCase{"NegativeHeight", 5, -1, 5},
                    AllocateCase{"ShortStride", 8, 4, 6}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(PlaneTest, AllocateNeverReplacesOwnedMemory) {
  BytePlane plane = Ramp(4, 3);
  base::LogCapture log;
  EXPECT_FALSE(plane.Allocate(2, 2));
  uint8_t other[4];
  EXPECT_FALSE(plane.SetBuffer(other, 2, 2, 2));
  EXPECT_THAT(log.Errors(),
              Each("Plane still owns a chunk of memory. Please deallocate!"));
  // Each also holds for an empty list, so the number of errors is checked too.
  EXPECT_EQ(log.Errors().size(), 2u);
  EXPECT_EQ(Pixels(plane), Pixels(Ramp(4, 3)));
  plane.Deallocate();
  EXPECT_TRUE(plane.Allocate(2, 2, 5));
  EXPECT_EQ(plane.stride, 5);
}

#ifndef __SANITIZE_ADDRESS__  // Which ends the process itself.
TEST(PlaneTest, SizeBeyondTheAddressSpaceIsAnAllocationFailure) {
  constexpr int kMax = std::numeric_limits<int>::max();
  Plane<float, 4> plane;
  // With a 64-bit size_t the element count still fits: (2^31 - 1)^2 * 4 = 2^64 - 2^34 + 4.
  // Multiplied by the four bytes of a float it does not, so new[] throws
  // std::bad_array_new_length, which is a std::bad_alloc.
  EXPECT_THROW((void)plane.Allocate(kMax, kMax), std::bad_alloc);
  EXPECT_EQ(plane.data, nullptr);
}
#endif

TEST(PlaneTest, SizedPlaneStartsZeroed) {
  const Plane<float, 4> table(17, 13);
  EXPECT_EQ(table.At(16, 12), (Vector<float, 4>::Zero()));
}

TEST(PlaneTest, PixelsFollowOffsetAndStride) {
  uint8_t buffer[2 * 4 * 3];
  std::iota(std::begin(buffer), std::end(buffer), 0);
  Plane<uint8_t, 2> chroma(buffer, 3, 3, 4);
  // Pixel (2, 1) lies 1 * 4 + 2 = 6 pixels in, which is element 12 at two channels.
  EXPECT_EQ(chroma.At(2, 1), (Vector<uint8_t, 2>{12, 13}));
  chroma.At(2, 1).y() = 99;
  EXPECT_EQ(buffer[13], 99);
}

TEST(PlaneTest, SubPlaneViewsItsPartAndKnowsTheWhole) {
  const BytePlane image = Ramp(10, 8);
  BytePlane part;
  ASSERT_TRUE(image.SubPlane(2, 3, 4, 2, &part));
  // 3 * 10 + 2: pixels from the start of the whole, whose stride the part keeps.
  EXPECT_EQ(part.offset, 32);
  EXPECT_EQ(part.stride, 10);
  EXPECT_FALSE(part.owns_memory);
  EXPECT_EQ(Pixels(part), (std::vector<int>{32, 33, 34, 35, 42, 43, 44, 45}));
  EXPECT_EQ(part.Domain().left, -2);
  EXPECT_EQ(part.Domain().top, -3);
  EXPECT_EQ(part.Domain().right, 8);
  EXPECT_EQ(part.Domain().bottom, 5);

  // A part of a part, put into the same plane.
  ASSERT_TRUE(part.SubPlane(1, 1, 2, 1, &part));
  // The offset is now 32 + 10 + 1 = 43, still from the start of the image.
  EXPECT_EQ(Pixels(part), (std::vector<int>{43, 44}));
  EXPECT_EQ(part.Domain().left, -3);
}

struct SubPlaneCase {
  const char* name;
  int x, y, width, height;
  bool fits;
};

class SubPlaneTest : public testing::TestWithParam<SubPlaneCase> {};

TEST_P(SubPlaneTest, RefusesPartsThatReachOutside) {
  const SubPlaneCase& c = GetParam();
  const BytePlane image = Ramp(10, 8);
  BytePlane part;
  EXPECT_EQ(image.SubPlane(c.x, c.y, c.width, c.height, &part), c.fits);
}

constexpr int kMaxInt = std::numeric_limits<int>::max();

// HugeWidth guards against adding x and width, which would overflow; Beside starts just past the
// last column.
INSTANTIATE_TEST_SUITE_P(
    Plane, SubPlaneTest,
    testing::Values(SubPlaneCase{"Whole", 0, 0, 10, 8, true},
                    SubPlaneCase{"TouchesCorner", 6, 6, 4, 2, true},
                    SubPlaneCase{"PastRightEdge", 7, 3, 4, 2, false},
                    SubPlaneCase{"PastBottomEdge", 0, 7, 4, 2, false},
                    SubPlaneCase{"NegativeCorner", -1, -2, 4, 4, false},
                    SubPlaneCase{"NoHeight", 0, 0, 4, 0, false},
                    SubPlaneCase{"Beside", 10, 0, 4, 4, false},
                    SubPlaneCase{"HugeWidth", 1, 0, kMaxInt, 1, false}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(PlaneTest, RefusedSubPlaneLeavesTheTargetAlone) {
  const BytePlane image = Ramp(10, 8);
  BytePlane owner = Ramp(4, 4);
  EXPECT_FALSE(image.SubPlane(1, 1, 2, 2, &owner));
  EXPECT_EQ(Pixels(owner), Pixels(Ramp(4, 4)));
  // SubPlane writes offset and bounds only after SetBuffer has agreed, so the owner's domain must
  // still be its own.
  EXPECT_EQ(owner.Domain().left, 0);
  EXPECT_EQ(owner.Domain().right, 4);
}

TEST(PlaneTest, FillOfAViewStaysInside) {
  BytePlane image = Ramp(4, 3);
  BytePlane part;
  ASSERT_TRUE(image.SubPlane(1, 1, 2, 2, &part));
  part.Fill(200);
  // The part is pixels 5, 6, 9 and 10; the pixels beside them lie outside its width, though within
  // its stride.
  EXPECT_EQ(Pixels(image),
            (std::vector<int>{0, 1, 2, 3, 4, 200, 200, 7, 8, 200, 200, 11}));
}

TEST(PlaneTest, ResizeKeepsOrReplacesThePixels) {
  BytePlane plane = Ramp(4, 3);
  EXPECT_TRUE(plane.Resize(4, 3));
  EXPECT_EQ(Pixels(plane), Pixels(Ramp(4, 3)));
  EXPECT_FALSE(plane.Resize(-1, 3));
  EXPECT_EQ(Pixels(plane), Pixels(Ramp(4, 3)));
  EXPECT_TRUE(plane.Resize(5, 2));
  EXPECT_EQ(plane.Size(), (Vector2_32i{5, 2}));
  EXPECT_TRUE(plane.Resize(0, 0));
  ExpectEmpty(plane);
  EXPECT_TRUE(plane.Resize(0, 0));
}

TEST(PlaneTest, ReleasedPlaneGetsMemoryAgainAtItsOldSize) {
  BytePlane plane = Ramp(4, 3);
  plane.Deallocate();
  // The plane still says 4 x 3, so a test of the size alone would return without memory.
  ASSERT_TRUE(plane.Resize(4, 3));
  plane.Fill(7);
  plane.Deallocate();
  plane = Ramp(4, 3);
  EXPECT_EQ(Pixels(plane), Pixels(Ramp(4, 3)));
}

TEST(PlaneTest, CopiesOfAReleasedPlaneAreEmpty) {
  BytePlane released = Ramp(4, 3);
  released.Deallocate();
  ExpectEmpty(BytePlane(released));
  BytePlane target = Ramp(4, 3);
  EXPECT_FALSE(released.CopyTo(&target));
  // The sizes agree, so the assignment does not release the target first; it does so after the
  // failed copy, through Resize(0, 0).
  target = released;
  ExpectEmpty(target);
}

TEST(PlaneTest, AssignmentWritesThroughAViewOfEqualSizeOnly) {
  uint8_t buffer[16] = {};
  BytePlane view(buffer, 4, 4);
  const BytePlane small = Ramp(2, 2);
  base::LogCapture log;
  // A 2 x 2 source does not fit the 4 x 4 view, which therefore turns to memory of its own and
  // leaves the buffer at zero.
  view = small;
  EXPECT_THAT(log.Warnings(),
              ElementsAre("previously pointed to a chunk of memory. Now "
                          "pointing to a different chunk"));
  EXPECT_TRUE(view.owns_memory);
  EXPECT_EQ(std::accumulate(buffer, buffer + 16, 0), 0);

  const BytePlane source = Ramp(4, 4);
  BytePlane same_size(buffer, 4, 4);
  same_size = source;
  EXPECT_EQ(same_size.data, buffer);
  EXPECT_EQ(buffer[15], 15);
}

TEST(PlaneTest, CopyToMixesStrides) {
  const BytePlane image = Ramp(10, 8);
  BytePlane part;
  ASSERT_TRUE(image.SubPlane(2, 3, 2, 2, &part));
  uint8_t buffer[6] = {};
  BytePlane padded(buffer, 2, 2, 3);
  EXPECT_TRUE(part.CopyTo(&padded));
  // Elements 2 and 5 are the padding of the three-pixel stride and keep their zeros.
  EXPECT_EQ(std::vector<int>(buffer, buffer + 6),
            (std::vector<int>{32, 33, 0, 42, 43, 0}));

  BytePlane empty;
  EXPECT_TRUE(part.CopyTo(&empty));
  EXPECT_EQ(Pixels(empty), Pixels(part));
  BytePlane owner = Ramp(3, 3);
  // CopyTo refuses an owner of another size, where assignment would release its memory first.
  EXPECT_FALSE(part.CopyTo(&owner));
  EXPECT_EQ(Pixels(owner), Pixels(Ramp(3, 3)));
}

TEST(PlaneTest, MovingLeavesAnEmptyPlane) {
  BytePlane from = Ramp(4, 3);
  const uint8_t* const pixels = from.data;
  BytePlane to(std::move(from));
  EXPECT_EQ(to.data, pixels);
  ExpectEmpty(from);
  from = std::move(to);
  EXPECT_EQ(from.data, pixels);
  ExpectEmpty(to);
}

TEST(PlaneTest, AssignmentBetweenEmptyPlanesIsAllowed) {
  BytePlane a, b;
  // Both pointers are null and thus equal, which must not be taken for a shared buffer.
  a = b;
  a = std::move(b);
  ExpectEmpty(a);
}

TEST(PlaneDeathTest, AssignmentWithinOneBufferIsFatal) {
  uint8_t buffer[4] = {};
  BytePlane a(buffer, 2, 2), b(buffer, 2, 2);
  // The statement runs in a child process, so a and b are still intact for the second check.
  EXPECT_DEATH(a = b, "Shared buffers\\.");
  EXPECT_DEATH(a = std::move(b), "Shared buffers\\.");
}

TEST(PlaneDeathTest, ImpossibleSizeIsFatalAtConstruction) {
  // Allocate only logs and returns false; the constructor, which has no result to return, makes it
  // fatal.
  EXPECT_DEATH(BytePlane(0, 4), "failed to construct Plane");
}

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
