// Converters of images, and how images get into a carrier.

#include "albari/vision/halvek_legacy/Kernel/common/src/API/BckSupCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/HstEquCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/PutImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageInfo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"

FACE_NAMESPACE_BEGIN

namespace {

// A gradient from dark to half bright.
eim_ByteImage gradient(int32 widthA, int32 heightA) {
  eim_ByteImage image(widthA, heightA);
  for (int32 y = 0; y < heightA; ++y) {
    for (int32 x = 0; x < widthA; ++x) {
      // Each row is the same. At width 64, column x gets 2 * x, so the values run from 0 to 126
      // and leave the upper half of the range free.
      image.pixel(x, y) = static_cast<uint8>(x * 128 / widthA);
    }
  }
  return image;
}

// The box goes in as given. Tests that work on the whole image, or on one marked as done, pass an
// empty one.
epi_CommonDCR carrierWithBox(const ets_FloatRect& boxA) {
  epi_CommonDCR carrier;
  epi_putImage(gradient(64, 48), carrier);
  carrier.set<eim_ImageInfo>(epi_MAIN_IMAGE_INFO).boundingBox = boxA;
  return carrier;
}

TEST(BckSupCnvTest, FadesWhatIsOutsideOnce) {
  epi_BckSupCnv converter;
  converter.imageSectionType = epi_BOUNDING_BOX;
  // Taken as fractions of the box, this is its middle half: columns 16 to 48 of 64. Column 32 lies
  // inside and must stay, column 2 lies outside and must change.
  converter.subBoundingBox.set(0.25f, 0, 0.75f, 1);
  converter.actionType = epi_WAIVE;
  epi_CommonDCR carrier = carrierWithBox({0, 8, 64, 40});
  converter.in(carrier);
  // A copy of the pixels, to hold later runs against.
  const eim_ByteImage faded =
      carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  const eim_ByteImage original = gradient(64, 48);
  EXPECT_EQ(faded.pixel(32, 20), original.pixel(32, 20));
  EXPECT_NE(faded.pixel(2, 20), original.pixel(2, 20));
  EXPECT_TRUE(
      carrier.object<eim_ImageInfo>(epi_MAIN_IMAGE_INFO).backgroundSuppression);

  // The first run set the flag, so with epi_WAIVE the second leaves the picture as it is.
  // epi_ENFORCE ignores the flag and fades the faded pixels once more.
  converter.in(carrier);
  EXPECT_TRUE(carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE) == faded);
  converter.actionType = epi_ENFORCE;
  converter.in(carrier);
  EXPECT_FALSE(carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE) == faded);
}

TEST(BckSupCnvTest, NeedsTheSectionThatItIsToldToUse) {
  epi_BckSupCnv converter;
  // This carrier has a box but no polygon, and the converter starts out set to
  // epi_BOUNDING_POLYGON, so the first call must fail.
  const epi_CommonDCR carrier = carrierWithBox({0, 0, 9, 9});
  EXPECT_THAT(errorOf([&] { converter.in(carrier); }),
              testing::HasSubstr("no bounding polygon available"));
  converter.imageSectionType = epi_POI_BOUNDING_BOX;
  EXPECT_THAT(errorOf([&] { converter.in(carrier); }),
              testing::HasSubstr("type epi_POI_BOUNDING_BOX"));
}

TEST(HstEquCnvTest, SpreadsTheBrightness) {
  epi_HstEquCnv converter;
  converter.imageSectionType = epi_WHOLE_IMAGE;
  epi_CommonDCR carrier = carrierWithBox({});
  converter.in(carrier);
  const auto& image = carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  // The brightest column held 126 before and has to reach the top of the range.
  EXPECT_EQ(image.pixel(63, 0), 255);
  EXPECT_TRUE(
      carrier.object<eim_ImageInfo>(epi_MAIN_IMAGE_INFO).histogramEqualization);
  // An empty carrier fails at the check for the image, before the image info is looked at.
  EXPECT_THAT(errorOf([&] { converter.in(epi_CommonDCR()); }),
              testing::HasSubstr("'epi_MAIN_BYTE_IMAGE' not found"));
}

// The caller and others may hold the picture that they hand over.
template <typename Converter>
void expectNewImage(const char* nameA) {
  Converter converter;
  converter.imageSectionType = epi_BOUNDING_BOX;
  epi_CommonDCR carrier = carrierWithBox({16, 0, 48, 48});
  epi_CommonDCR callers = carrier;
  // Copies of a carrier share their entries, which is how results of in() show up in the carrier
  // passed to it. Without this call, the copy would follow the converter's changes and the
  // comparison would tell nothing.
  callers.unshareEntries();
  const std::string before = written(callers);
  converter.in(carrier);
  EXPECT_TRUE(written(callers) == before) << nameA;
  // Makes sure that the converter did work on the picture. One that did nothing would pass the
  // check above.
  EXPECT_FALSE(carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE) ==
               gradient(64, 48))
      << nameA;
}

TEST(ImageCnvTest, LeavesTheCallersPictureAlone) {
  expectNewImage<epi_BckSupCnv>("background suppression");
  expectNewImage<epi_HstEquCnv>("histogram equalization");
}

// Whoever comes next looks for the picture where the settings say.
template <typename Converter>
void expectPassedOn(bool eim_ImageInfo::*isDoneA) {
  Converter converter;
  // Both converters start with epi_ENFORCE, which would do the work again in spite of the flag.
  converter.actionType = epi_WAIVE;
  converter.outImageId = epi_TEMP_IMAGE;
  epi_CommonDCR carrier = carrierWithBox({});
  // Set by hand on an untouched gradient, so a converter that works on it anyway gives itself away
  // by changed pixels.
  carrier.object<eim_ImageInfo>(epi_MAIN_IMAGE_INFO).*isDoneA = true;
  converter.in(carrier);
  EXPECT_TRUE(carrier.object<eim_ByteImage>(epi_TEMP_IMAGE) ==
              gradient(64, 48));
}

TEST(ImageCnvTest, PassesOnWhatIsDone) {
  expectPassedOn<epi_BckSupCnv>(&eim_ImageInfo::backgroundSuppression);
  expectPassedOn<epi_HstEquCnv>(&eim_ImageInfo::histogramEqualization);
}

// Hosts keep their carrier from picture to picture.
template <typename Converter>
void expectDoneToEach(bool eim_ImageInfo::*isDoneA, epi_DCRID outIdA) {
  Converter converter;
  converter.actionType = epi_WAIVE;
  converter.imageSectionType = epi_BOUNDING_BOX;
  converter.outImageId = outIdA;
  epi_CommonDCR carrier = carrierWithBox({16, 0, 48, 48});
  epi_CommonDCR first = converter.process(carrier);
  // Cuts the first result loose from the carrier, which is about to get the next picture.
  first.unshareEntries();

  eim_ByteImage next = gradient(64, 48);
  // All rows of the gradient are alike, so the columns have to change places for the second
  // picture to differ from the first.
  next.mirrorX();
  epi_putImage(next, carrier);
  // Putting in the next picture clears the flag in the carrier, but must not reach into the result
  // that was handed out earlier.
  EXPECT_TRUE(first.object<eim_ImageInfo>(epi_MAIN_IMAGE_INFO).*isDoneA);
  converter.in(carrier);
  // The yardstick: a carrier that has not been through a converter before. A used one must give
  // the same pixels.
  epi_CommonDCR fresh = carrierWithBox({16, 0, 48, 48});
  epi_putImage(next, fresh);
  converter.in(fresh);
  EXPECT_TRUE(carrier.object<eim_ByteImage>(outIdA) ==
              fresh.object<eim_ByteImage>(outIdA));
  // Rules out that the first result was simply left standing under the output id.
  EXPECT_FALSE(carrier.object<eim_ByteImage>(outIdA) ==
               first.object<eim_ByteImage>(outIdA));
}

TEST(ImageCnvTest, WorksOnEachPictureOfACarrier) {
  // Once in place, and once into a separate entry, where the result of the picture before is still
  // lying.
  for (const epi_DCRID id : {epi_MAIN_BYTE_IMAGE, epi_TEMP_IMAGE}) {
    SCOPED_TRACE(epi_name(id));
    expectDoneToEach<epi_BckSupCnv>(&eim_ImageInfo::backgroundSuppression, id);
    expectDoneToEach<epi_HstEquCnv>(&eim_ImageInfo::histogramEqualization, id);
  }
}

TEST(ImageCnvTest, IsStoredWithItsSettings) {
  epi_BckSupCnv suppression;
  suppression.outImageId = epi_TEMP_IMAGE;
  // Settings that differ from the defaults, so that a field lost on the way can be noticed.
  suppression.subBoundingBox.set(0, 0, 1, 0.5f);
  expectStored(suppression);
  EXPECT_THAT(
      written(suppression),
      testing::AllOf(
          testing::HasSubstr("epi_BckSupCnv version = 2.00\n"
                             "action type =        epi_ENFORCE\n"
                             "image section type = epi_BOUNDING_POLYGON\n"),
          testing::HasSubstr("out image id =      epi_TEMP_IMAGE\n"),
          testing::EndsWith("#### END OF epi_BckSupCnv ####\n")));
  epi_HstEquCnv equalization;
  equalization.actionType = epi_WAIVE;
  expectStored(equalization);
}

TEST(PutImageTest, SharesPlanesAndKeepsTheTag) {
  epi_CommonDCR carrier;
  carrier.imageTag("a face");
  eim_ImagePtr frame;
  frame.create(eim_SegmLCByteImage::staticClassId());
  frame->size(4, 4);
  epi_putImage(frame, carrier);
  EXPECT_TRUE(carrier.topFlag());
  // Compares addresses, not pixels: the carrier must hold the frame's own plane and no copy of it.
  EXPECT_EQ(&carrier.object(epi_MAIN_BYTE_IMAGE),
            &ebs_cast<eim_SegmLCByteImage>(*frame)->yImage());
  EXPECT_TRUE(carrier.contains(epi_MAIN_UV_IMAGE));

  // A grey picture brings no colour plane. The one of the frame before has to go, or it would be
  // paired with the wrong picture.
  epi_putImage(gradient(8, 8), carrier);
  EXPECT_FALSE(carrier.contains(epi_MAIN_UV_IMAGE));
  EXPECT_EQ(carrier.imageTag(), "a face");
  EXPECT_EQ(carrier.imageID(), 0);
}

// Who fills in a new carrier may do so in any order.
TEST(PutImageTest, ForgetsWhatWasDoneToTheImageBefore) {
  epi_CommonDCR carrier;
  // Set while the carrier has no picture yet, so it describes the one to come. The first picture
  // keeps the flag, the second replaces a picture and clears it.
  carrier.set<eim_ImageInfo>(epi_MAIN_IMAGE_INFO).histogramEqualization = true;
  for (const bool isFirst : {true, false}) {
    epi_putImage(gradient(8, 8), carrier);
    EXPECT_EQ(carrier.object<eim_ImageInfo>(epi_MAIN_IMAGE_INFO)
                  .histogramEqualization,
              isFirst);
  }
}

// Carriers hold both planes, but not how these lie over each other.
TEST(PutImageTest, KeepsColoursWithTheirPixels) {
  eim_SegmLCByteImage frame;
  // The colour plane has half the width and height, so one of its entries covers two by two
  // pixels.
  frame.imagePtr(gradient(8, 6).clone(), eim_UVByteImage(4, 3).clone());
  for (int32 i = 0; i < 12; ++i) {
    // The first value runs from 0 to 110 in steps of 10, so each entry has a colour of its own and
    // a shift by one shows.
    frame.uvImage().data[i] = {static_cast<uint8>(10 * i), 128};
  }
  // The whole frame, a part with odd sides, and one that starts at odd coordinates. Column 3 is
  // the second pixel of its colour entry, so there the planes no longer line up from the corner.
  for (const ets_IntRect& section :
       {ets_IntRect(0, 0, 8, 6), ets_IntRect(0, 0, 5, 3),
        ets_IntRect(3, 1, 7, 5)}) {
    eim_SegmLCByteImage part;
    part.copy(frame, section);
    epi_CommonDCR carrier;
    epi_putImage(part, carrier);
    eim_SegmLCByteImage held;
    // Rebuilt from the two planes alone, without knowledge of the section. The colours can match
    // only if the planes were put in already aligned.
    held.imagePtr(carrier.set(epi_MAIN_BYTE_IMAGE).ptr,
                  carrier.set(epi_MAIN_UV_IMAGE).ptr);
    EXPECT_EQ(eim_RGBByteImage(static_cast<const eim_Image&>(held)),
              eim_RGBByteImage(static_cast<const eim_Image&>(part)));
  }
}

TEST(PutImageTest, SplitsColoursAndRefusesWhatHasNone) {
  epi_CommonDCR carrier;
  eim_RGBByteImage image;
  image.size(4, 2);
  epi_putImage(image, carrier);
  EXPECT_EQ(carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE).width(), 4);
  // Colours split from an RGB image keep the full height, 2 here, and are not halved.
  EXPECT_EQ(carrier.object<eim_UVByteImage>(epi_MAIN_UV_IMAGE).height(), 2);
  eim_ImagePtr floats;
  floats.create(eim_FLOAT_IMAGE);
  // The overloads for pointers and for references refuse the same image with different messages,
  // so both are tried.
  EXPECT_THAT(errorOf([&] { epi_putImage(floats, carrier); }),
              testing::HasSubstr("cannot assign 'eim_FloatImage'"));
  EXPECT_THAT(errorOf([&] { epi_putImage(*floats, carrier); }),
              testing::EndsWith("unhandled image type 'eim_FloatImage'"));
  EXPECT_NE(errorOf([&] { epi_putImage(eim_ImagePtr(), carrier); }), "");
}

}  // namespace

FACE_NAMESPACE_END
