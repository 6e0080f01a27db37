/*
 * Tests pre-images with two small classes, one with constant planes and one that has none.
 * Conversions are tried both with getImage() and by assignment through ebs_Object, then the errors
 * and the equality, and at the end a map from images to vectors. Since each plane has a single
 * value, one expected pixel describes a whole result.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PreImage.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageVecMap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::Each;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

// Three by three gray pixels, and a colour for each two by two.
class TestPreImage : public eim_PreImage {
 public:
  // One class serves for both cases: without colour it reports no UV image, and the gray path is
  // taken.
  explicit TestPreImage(bool hasColorA) : hasColor(hasColorA) {}

  int32 width() const override { return 3; }
  int32 height() const override { return 3; }
  bool hasByteImage() const override { return true; }
  void getByteImage(eim_ByteImage& imageA) const override {
    imageA.size(3, 3);
    imageA.fill(76);
  }
  bool hasUVByteImage() const override { return hasColor; }
  void getUVByteImage(eim_UVByteImage& imageA) const override {
    // The base version throws, so the lines below run only with colour.
    if (!hasColor) eim_PreImage::getUVByteImage(imageA);
    // Half of 3, rounded up, so that the third row and column also have a colour.
    imageA.size(2, 2);
    imageA.fill({91, 255});
  }

  const bool hasColor;
};

// Overrides only what is pure virtual, so hasByteImage() stays false.
class EmptyPreImage : public eim_PreImage {
 public:
  int32 width() const override { return 0; }
  int32 height() const override { return 0; }
};

TEST(PreImageTest, BecomesImages) {
  const TestPreImage gray(false);
  const TestPreImage color(true);
  eim_SegmLCByteImage segmented;
  // The cast selects the assignment that takes any object, which has to recognise a pre-image by
  // itself.
  static_cast<ebs_Object&>(segmented) = color;
  EXPECT_EQ(segmented.log2SizeRatio(), 1);
  EXPECT_THAT(segmented.yImage(), Each(76));
  // The target still holds the colour of the previous step, so this also shows that a gray
  // pre-image replaces it. Ratio 0 means colour as large as brightness, and 128 is neutral.
  gray.getImage(segmented);
  EXPECT_EQ(segmented.log2SizeRatio(), 0);
  EXPECT_THAT(segmented.uvImage(), Each(ebs_UVByte(128, 128)));

  eim_RGBByteImage rgb;
  static_cast<ebs_Object&>(rgb) = color;
  EXPECT_THAT(rgb, Each(ebs_RGBByte(220, 17, 0)));
  gray.getImage(rgb);
  // Neutral colour leaves all three channels at the brightness of 76.
  EXPECT_THAT(rgb, Each(ebs_RGBByte(76, 76, 76)));

  eim_ByteImage bytes;
  static_cast<ebs_Object&>(bytes) = gray;
  EXPECT_EQ(bytes.width(), 3);
  eim_UVByteImage uv;
  // Here only the colour plane is taken, hence a width of 2 where the brightness has 3.
  static_cast<ebs_Object&>(uv) = color;
  EXPECT_EQ(uv.width(), 2);
}

TEST(PreImageTest, SaysWhatItLacks) {
  eim_FloatImage floats;
  EXPECT_THAT(errorOf([&] { TestPreImage(true).getImage(floats); }),
              EndsWith("cannot convert to image eim_FloatImage"));
  eim_UVByteImage uv;
  // The name is that of the base, because TestPreImage declares no class ID.
  EXPECT_THAT(errorOf([&] { TestPreImage(false).getImage(uv); }),
              EndsWith("Function is not available in eim_PreImage"));
  eim_SegmLCByteImage segmented;
  // The missing brightness is found before any plane is asked for.
  EXPECT_THAT(errorOf([&] { EmptyPreImage().getImage(segmented); }),
              EndsWith("pre image has no byte image"));
  ebs_Object& object = segmented;
  EXPECT_THAT(errorOf([&] { object = ebs_Object(); }),
              HasSubstr("cannot convert ebs_Object into eim_SegmLCByteImage"));
}

TEST(PreImageTest, EqualsAnyOther) {
  const TestPreImage image(true);
  // A coloured image of 3 by 3 equals an empty one, as only the class is compared. An ordinary
  // image is no pre-image and differs.
  EXPECT_TRUE(static_cast<const ebs_Object&>(image) == EmptyPreImage());
  EXPECT_FALSE(static_cast<const ebs_Object&>(image) == eim_ByteImage());
}

// Gives a vector with the image's width as its one element, enough to see that the map was called.
class MeanMap : public eim_ImageVecMap {
 public:
  using eim_ImageVecMap::map;
  void map(const eim_Image& imageA, ets_FloatVec& vecA) const override {
    vecA.size(1, false);
    vecA[0] = static_cast<float>(imageA.width());
  }
};

TEST(ImageVecMapTest, GivesAVector) {
  // Calling the object ends in the map() above: an image 7 wide and 1 high gives 7.
  EXPECT_THAT(MeanMap()(eim_ByteImage(7, 1)), ElementsAre(7));
  EXPECT_THAT(errorOf([] {
                MeanMap map;
                static_cast<ebs_Object&>(map) = eim_ByteImage();
              }),
              HasSubstr("cannot convert class 'eim_ByteImage&' into "
                        "'eim_ImageVecMap&'"));
}

}  // namespace

FACE_NAMESPACE_END
