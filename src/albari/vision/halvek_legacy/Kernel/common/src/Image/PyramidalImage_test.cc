/*
 * Checks that the levels of a pyramid keep matching its first level in size, class and pixels
 * through assignment, arithmetic, resizing and changes of depth. The fixture gives a test an empty
 * pyramid of one level and a 4 by 4 image holding 0 to 15, whose means are easy to work out by
 * hand. Levels are read back through levelOf, while refused calls are judged by the end of their
 * error message.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PyramidalImage.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Halving.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

// A cast to a reference throws std::bad_cast when the level has another class, so reading pixels
// through here checks the class of the level as well.
template <typename Image>
const Image& levelOf(const eim_PyramidalImage& pyramidA, int32 indexA) {
  return dynamic_cast<const Image&>(pyramidA.image(indexA));
}

class PyramidalImageTest : public testing::Test {
 protected:
  const eim_ByteImage square = makeImage<eim_ByteImage>(
      4, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15});
  eim_PyramidalImage pyramid;
};

TEST_F(PyramidalImageTest, HoldsRoundedMeans) {
  EXPECT_EQ(pyramid.depth(), 1);
  pyramid.depth(3);
  pyramid = square;
  // The first block 0, 1, 4, 5 has the mean 2.5, which is rounded up to 3. The four means then
  // give 32 / 4 = 8.
  EXPECT_THAT(levelOf<eim_ByteImage>(pyramid, 1), ElementsAre(3, 5, 11, 13));
  EXPECT_THAT(levelOf<eim_ByteImage>(pyramid, 2), ElementsAre(8));
  // The first level now holds 0, 2, 4 up to 30. Its blocks have the means 5, 9, 21 and 25, and
  // these the mean 15, so the smaller levels must have followed the sum.
  pyramid += square;
  EXPECT_THAT(levelOf<eim_ByteImage>(pyramid, 2), ElementsAre(15));
  pyramid -= pyramid;
  EXPECT_THAT(levelOf<eim_ByteImage>(pyramid, 2), ElementsAre(0));

  // The copy needs levels of its own, or the next assignment to the source would show up in it.
  const eim_PyramidalImage copy(pyramid);
  pyramid = square;
  EXPECT_THAT(levelOf<eim_ByteImage>(copy, 2), ElementsAre(0));
}

// In place, also where the memory shrinks with the image.
TEST_F(PyramidalImageTest, HasTheLevelsOfHalvedImages) {
  for (const bool exactSize : {false, true}) {
    eim_ByteImage image(square);
    image.exactSize(exactSize);
    eim_halve(image);
    EXPECT_THAT(image, ElementsAre(3, 5, 11, 13));
    eim_halve(image);
    EXPECT_THAT(image, ElementsAre(8));
  }
}

TEST_F(PyramidalImageTest, TakesOverTheClass) {
  pyramid.depth(2);
  // Of the four pixels one has red 1, a mean of 0.25 that becomes 0, and two have green 1, a mean
  // of 0.5 that becomes 1.
  pyramid = makeImage<eim_RGBByteImage>(
      2, {{0, 0, 9}, {0, 0, 9}, {0, 1, 9}, {1, 1, 9}});
  EXPECT_THAT(levelOf<eim_RGBByteImage>(pyramid, 1),
              ElementsAre(ebs_RGBByte(0, 1, 9)));
  eim_PyramidalImage copy;
  copy = pyramid;
  EXPECT_EQ(copy.depth(), 2);
  EXPECT_EQ(copy.image(1).type(), eim_RGB_BYTE_IMAGE);
  // The type is the same fixed combination for each pyramid and names a byte image even though
  // these levels are RGB.
  EXPECT_EQ(copy.type(), 257);
}

TEST_F(PyramidalImageTest, TakesFramesAndLeavesThemAsTheyAre) {
  const ebs_ObjectPtr y = eim_ByteImage(640, 480).clone();
  const ebs_ObjectPtr uv = eim_UVByteImage(320, 240).clone();
  ebs_cast<eim_ByteImage>(*y)->fill(100);
  ebs_cast<eim_UVByteImage>(*uv)->fill({90, 150});
  // Kept for the comparison at the end: the frame is given its planes by pointer, and halving must
  // not write into them.
  const ebs_ObjectPtr oldY = y->clone();
  const ebs_ObjectPtr oldUV = uv->clone();
  eim_SegmLCByteImage frame;
  frame.imagePtr(y, uv);

  pyramid.depth(4);
  pyramid = frame;
  // Three halvings divide by 8: 640 by 480 becomes 80 by 60, and the colour plane of 320 by 240
  // becomes 40 by 30.
  const auto& last = levelOf<eim_SegmLCByteImage>(pyramid, 3);
  EXPECT_EQ(last.width(), 80);
  EXPECT_EQ(last.uvImage().height(), 30);
  EXPECT_EQ(last.yImage().pixel(79, 59), 100);
  EXPECT_EQ(last.uvImage().pixel(39, 29), ebs_UVByte(90, 150));
  EXPECT_TRUE(*y == *oldY);
  EXPECT_TRUE(*uv == *oldUV);
}

TEST_F(PyramidalImageTest, SizesAllLevelsWhenTheDepthComesBack) {
  pyramid.depth(3);
  pyramid = eim_ByteImage(320, 240);
  pyramid.depth(1);
  pyramid = eim_ByteImage(640, 480);
  pyramid.depth(3);
  // The first level already has this size when the depth is 3 again, so its size alone cannot tell
  // whether the other levels fit.
  pyramid = eim_ByteImage(640, 480);
  EXPECT_EQ(pyramid.image(1).width(), 320);
  EXPECT_EQ(pyramid.image(1).height(), 240);

  pyramid.depth(1);
  pyramid = eim_ByteImage(642, 480);
  // Depth 3 needs sides divisible by 4, and 642 / 4 is 160.5. Setting the depth does not raise;
  // the next operation that has to renew the levels does.
  pyramid.depth(3);
  EXPECT_THAT(errorOf([&] { pyramid += eim_ByteImage(642, 480); }),
              EndsWith("of depth 3 from width = 642 and height = 480"));
}

TEST_F(PyramidalImageTest, ChangesTheClassOfLevelsThatComeBack) {
  pyramid.depth(3);
  pyramid = square;
  pyramid.depth(1);
  eim_RGBByteImage colors(square);
  pyramid = colors;
  pyramid.depth(3);
  pyramid = colors;
  EXPECT_THAT(levelOf<eim_RGBByteImage>(pyramid, 2),
              ElementsAre(ebs_RGBByte(8, 8, 8)));
}

TEST_F(PyramidalImageTest, BecomesAPlaneOfItself) {
  pyramid.depth(2);
  pyramid = eim_SegmLCByteImage(square);
  // The source is a plane inside level 0, which itself turns from segmented into byte. Its pixels
  // have to last until they are taken over.
  pyramid = levelOf<eim_SegmLCByteImage>(pyramid, 0).yImage();
  EXPECT_THAT(levelOf<eim_ByteImage>(pyramid, 1), ElementsAre(3, 5, 11, 13));
}

TEST_F(PyramidalImageTest, RefusesWhatHasNoLevels) {
  EXPECT_THAT(errorOf([&] { pyramid.depth(0); }),
              EndsWith("depthA = 0 must be higher than 0"));
  EXPECT_THAT(errorOf([&] { pyramid.depth(32); }), HasSubstr("depthA = 32"));
  pyramid.depth(3);
  for (const int32 index : {-1, 3}) {
    EXPECT_THAT(errorOf([&] { pyramid.image(index); }),
                EndsWith("is out of range [ 0, 2 ]"));
  }
  pyramid.size(12, 8);
  EXPECT_EQ(pyramid.image(2).width(), 3);
  EXPECT_THAT(errorOf([&] { pyramid.size(10, 8); }),
              EndsWith("of depth 3 from width = 10 and height = 8"));
  // The sides are checked before anything is changed, so the width is still 12 afterwards.
  EXPECT_THROW(pyramid = eim_SegmLCByteImage(eim_ByteImage(10, 8)), ert_Error);
  EXPECT_EQ(pyramid.width(), 12);
  // Sides of 4 pass the check, but float images cannot be averaged. That shows only after the
  // first level was assigned, so level 0 holds the new pixels despite the error.
  EXPECT_THAT(errorOf([&] {
                pyramid = makeImage<eim_FloatImage>(4, {1, 2, 3, 4,  //
                                                        1, 2, 3, 4,  //
                                                        1, 2, 3, 4,  //
                                                        1, 2, 3, 4});
              }),
              EndsWith("baseImageL 'eim_FloatImage' is not handled"));
  EXPECT_EQ(levelOf<eim_FloatImage>(pyramid, 0).pixel(1, 0), 2);
}

TEST_F(PyramidalImageTest, ComparesAndAddsOnlyItsLike) {
  pyramid = square;
  EXPECT_FALSE(pyramid == square);
  EXPECT_THAT(errorOf([&] { (void)(pyramid == pyramid); }),
              EndsWith("not impleneted"));
  EXPECT_THAT(
      errorOf([&] { pyramid *= eim_PyramidalImage(); }),
      EndsWith("operator*=( const eim_Image& imageA ): images differ in "
               "size"));
  pyramid.free();
  EXPECT_EQ(pyramid.width(), 0);
}

}  // namespace

FACE_NAMESPACE_END
