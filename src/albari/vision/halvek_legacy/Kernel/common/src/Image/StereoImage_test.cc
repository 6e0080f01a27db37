/*
 * Checks how pairs derive their type, share work between their halves, copy, clone and read. Most
 * pairs hold byte images of a single pixel, so that one number per half tells what happened.
 * Stored pairs are put together from text to get combinations that the class would not write
 * itself.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/StereoImage.h"

#include <gmock/gmock.h>

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::HasSubstr;

// The cast to a reference throws if the half is not a byte image, so a wrong class fails the test
// as well.
uint8 pixelOf(const eim_Image& imageA) {
  return dynamic_cast<const eim_ByteImage&>(imageA).pixel(0, 0);
}

TEST(StereoImageTest, KnowsTheTypeOfItsHalves) {
  // The type given is once that of the halves (1) and twice that of the pair: 518 - 512 = 6 and
  // 769 - 512 = 257.
  const struct {
    int32 given, type, half;
  } cases[] = {{1, 513, 1}, {518, 518, 6}, {769, 769, 257}};
  for (const auto& c : cases) {
    const eim_StereoImage pair(static_cast<eim_ImageType>(c.given));
    EXPECT_EQ(pair.type(), c.type);
    EXPECT_EQ(pair.left().type(), c.half);
    EXPECT_EQ(pair.compositeType(), 512);
  }
}

TEST(StereoImageTest, DoesEverythingToBothHalves) {
  const auto three = makeImage<eim_ByteImage>(1, {3});
  eim_StereoImage pair;
  pair.size(1, 1);
  pair.left() = three;
  pair.right() = makeImage<eim_ByteImage>(1, {5});
  // A plain image goes to both halves: 3 + 3 = 6 and 5 + 3 = 8. The product below pairs them up: 6
  // * 6 = 36 and 8 * 8 = 64.
  pair += three;
  EXPECT_EQ(pixelOf(pair.left()), 6);
  EXPECT_EQ(pixelOf(pair.right()), 8);
  pair *= pair;
  EXPECT_EQ(pixelOf(pair.left()), 36);
  EXPECT_EQ(pixelOf(pair.right()), 64);

  // The copy has pixels of its own: subtracting 3 leaves 36 in the original until the assignment
  // brings 33 back.
  eim_StereoImage copy(pair);
  copy.left() -= three;
  EXPECT_EQ(pixelOf(pair.left()), 36);
  pair = copy;
  EXPECT_EQ(pixelOf(pair.left()), 33);
  EXPECT_THAT(errorOf([&] { pair = three; }),
              EndsWith("of type 'ByteImage'into StereoImage"));
  EXPECT_FALSE(pair == three);
  EXPECT_THAT(errorOf([&] { (void)(pair == copy); }),
              EndsWith("not impleneted"));
}

TEST(StereoImageTest, ClonesTheClassesOfItsHalves) {
  const eim_StereoImage pair(static_cast<eim_ImageType>(518));
  // Creates the left half only, so the clone is made from a pair with one half missing.
  pair.left();
  EXPECT_EQ(ebs_cast<eim_Image>(*pair.clone())->type(), 518);
}

TEST(StereoImageTest, HasNoPairsInside) {
  const eim_StereoImage pair(eim_STEREO_IMAGE);
  EXPECT_EQ(pair.type(), 512);
  EXPECT_THAT(errorOf([&] { pair.width(); }),
              HasSubstr("no halves of type 'StereoImage'"));
  std::string data = "eim_StereoImage 1.00 ";
  // Doubling twelve times gives 4096 pairs, each announced as the left half of the one before.
  // Reading has to stop at the second.
  for (int32 i = 0; i < 12; ++i) data += data;
  EXPECT_THAT(errorOf([&] { readFrom<eim_StereoImage>(data); }),
              HasSubstr("a half is a stereo image itself"));
}

TEST(StereoImageTest, RefusesDifferentHalves) {
  const std::string left =
      written(eim_ByteImage(makeImage<eim_ByteImage>(1, {1})));
  // The first has the right class but is two pixels wide, the second has the right size but
  // another class.
  for (const std::string& right :
       {written(makeImage<eim_ByteImage>(2, {1, 2})),
        written(makeImage<eim_RGBByteImage>(1, {{}}))}) {
    EXPECT_THAT(
        errorOf([&] {
          readFrom<eim_StereoImage>("eim_StereoImage 1.00 " + left + right);
        }),
        EndsWith("left and right image have different settings "));
  }
}

}  // namespace

FACE_NAMESPACE_END
