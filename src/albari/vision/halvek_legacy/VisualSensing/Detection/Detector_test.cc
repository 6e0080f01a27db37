#include "albari/vision/halvek_legacy/VisualSensing/Detection/Detector.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// Overrides none of the operations that come in pairs.
class EmptyDetector : public vde_Detector {
 public:
  int32 width() const override { return 10; }
  int32 height() const override { return 10; }
};

TEST(DetectorTest, SaysWhatItDoesNotImplement) {
  EmptyDetector detector;
  vde_DetInfoArr found;
  const eim_ByteImage image(4, 4);
  const eim_Image& anyImage = image;
  for (const std::string& error :
       {errorOf([&] { detector.process(image, found); }),
        errorOf([&] { detector.process(image, image.rect(), found); }),
        errorOf([&] { detector.process(anyImage, image.rect(), found); }),
        errorOf([&] { detector.refGraph(1); })}) {
    EXPECT_THAT(error, testing::EndsWith(
                           "function is not implemented in vde_Detector"));
  }
  EXPECT_THAT(
      errorOf([&] { detector.process(eim_FloatImage(), {}, found); }),
      testing::EndsWith("eim_FloatImage is not handled in vde_Detector"));
  eim_ByteImage heat;
  EXPECT_THAT(errorOf([&] { detector.createHeatMap(image, heat); }),
              testing::EndsWith("Function is not available in vde_Detector"));
  detector.setRange(1, 2);
  EXPECT_FALSE(detector.setScaleRange(1, 2));
  EXPECT_FALSE(detector.setMaxObjects(3));
}

// Looks at a smaller image, too, through the same operations.
class ByteDetector : public EmptyDetector {
 public:
  using EmptyDetector::process;
  int32 process(const eim_ByteImage& imageA, const ets_IntRect& regionA,
                vde_DetInfoArr& infoArrA) const override {
    if (imageA.width() > 4) {
      const eim_ByteImage small(imageA.width() / 2, imageA.height() / 2);
      process(static_cast<const eim_Image&>(small), regionA, infoArrA);
    }
    infoArrA.append(vde_DetInfo({}, static_cast<float>(imageA.width())));
    return infoArrA.size();
  }
  void setRange(float minDistA, float) override { minDist = minDistA; }

  float minDist = 0;
};

TEST(DetectorTest, NeedsOnlyOneOfAPair) {
  ByteDetector detector;
  vde_DetInfoArr found;
  const eim_ByteImage image(16, 16);
  EXPECT_EQ(detector.process(static_cast<const eim_Image&>(image), {}, found),
            3);
  EXPECT_TRUE(detector.setScaleRange(7, 8));
  EXPECT_EQ(detector.minDist, 7);
}

}  // namespace

FACE_NAMESPACE_END
