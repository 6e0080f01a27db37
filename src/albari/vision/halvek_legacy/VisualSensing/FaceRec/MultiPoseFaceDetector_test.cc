/*
 * Runs the detector on a picture with two test faces, one twice as large as the other. channel()
 * builds a feature that sees the test face and reports a given pan, module() combines a turned and
 * a frontal channel, and facesOf() feeds an image in and reads faces until the top flag is off.
 * Since both channels respond to the same faces, the reported pan shows which detection survived
 * the merging.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/MultiPoseFaceDetector.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/test_face.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::UnorderedElementsAre;

// Sees the test face, and takes it for a head that looks so far to the side.
vpf_PoseFeature channel(float panA, float weightA, float eyesA) {
  vpf_PyramidSatFeature upright;
  upright.mainFeatureRef.set(faceFeature());
  upright.poses.append(ets_Float3DVec(0, panA, 0));
  upright.weights.append(weightA);
  vpf_PoseFeature feature;
  // The eyes are 6 apart, which makes 6 for the small face and 12 for the large one in the
  // picture.
  feature.refGraph.addNode(0, {1, eyesA, 0});
  feature.refGraph.addNode(1, {7, eyesA, 0});
  upright.graphs.append(feature.refGraph);
  feature.features.append(upright);
  feature.hitLimit = 1;
  return feature;
}

// With the eyes so far down in the face.
vfr_MultiPoseFaceDetector module(float eyesA = 3) {
  ebs_ObjectArr channels;
  // The turned channel has the larger weight, so the frontal one wins only through the adjustment
  // factor or the take-over.
  channels.append().set(channel(30, 1, eyesA));
  channels.append().set(channel(0, 0.75f, eyesA));
  vpf_SatDetector detector;
  detector.scaleStep = 2;
  detector.feature.set(channels);
  vfr_MultiPoseFaceDetector module;
  module.detector.set(vpf_PyramidSatDetector(detector));
  return module;
}

epi_CommonDCR carrierWith(const eim_ByteImage& imageA) {
  epi_CommonDCR carrier;
  carrier.set(epi_MAIN_BYTE_IMAGE, imageA);
  carrier.setTopFlag(true);
  return carrier;
}

// The pan and the left eye of every face.
std::vector<std::string> facesOf(vfr_MultiPoseFaceDetector& moduleA,
                                 const eim_ByteImage& imageA) {
  std::vector<std::string> faces;
  moduleA.in(carrierWith(imageA));
  for (epi_CommonDCR face = moduleA.out(); face.topFlag();
       face = moduleA.out()) {
    const ets_Float3DVec eye =
        face.object<egp_SpatialGraph>(epi_TOOLKIT_GRAPH).position(0);
    faces.push_back(ebs_format("pan %g at (%g %g)",
                               face.object<ebs_FloatArr>(epi_POSE_INFO)[1],
                               eye.x, eye.y));
  }
  return faces;
}

TEST(MultiPoseFaceDetectorTest, KeepsOnePoseOfEachFace) {
  const eim_ByteImage image = twoTestFaces();
  vfr_MultiPoseFaceDetector detector = module();
  const auto frontal =
      UnorderedElementsAre("pan 0 at (9 11)", "pan 0 at (34 22)");
  const auto turned =
      UnorderedElementsAre("pan 30 at (9 11)", "pan 30 at (34 22)");
  // The default factor of 2 lifts the frontal 0.75 to 1.5, above the 1 of the turned pose.
  EXPECT_THAT(facesOf(detector, image), frontal);
  detector.frontalAdjustFactor = 1;
  EXPECT_THAT(facesOf(detector, image), turned);
  // The turned faces are still the stronger ones, but now give up their places to the frontal
  // ones.
  detector.frontalTakeOver = true;
  EXPECT_THAT(facesOf(detector, image), frontal);
  detector.frontalTakeOver = false;
  // No two boxes can share more than the whole of the smaller one, so nothing is merged: two faces
  // in two poses make four.
  detector.overlapThreshold = 1;
  EXPECT_EQ(facesOf(detector, image).size(), 4u);
}

TEST(MultiPoseFaceDetectorTest, LooksForFacesOfTheSizesAskedFor) {
  vfr_MultiPoseFaceDetector detector = module();
  // A lower limit of 12 leaves out the small face; -1 sets no upper limit.
  const float range[] = {12, -1};
  detector.execute("set range", range);
  EXPECT_THAT(facesOf(detector, twoTestFaces()),
              ElementsAre("pan 0 at (34 22)"));
  // The limit becomes 6 for the turned channel and stays 12 for the frontal one, so the small face
  // is found as turned only. It comes second, because the frontal large face has the higher
  // activity.
  for (const float scale : {0.5f, 1.0f}) {
    detector.refDistanceScale.append(scale);
  }
  EXPECT_THAT(facesOf(detector, twoTestFaces()),
              ElementsAre("pan 0 at (34 22)", "pan 30 at (9 11)"));
}

TEST(MultiPoseFaceDetectorTest, TakesLandmarksFromTheDetectorThatItHas) {
  vfr_MultiPoseFaceDetector detector = module();
  facesOf(detector, twoTestFaces());
  // With the eyes one unit lower, the left eye moves down by 1 in the small face and by 2 in the
  // large one. Graphs kept from the first detector would give the old positions.
  detector = module(4);
  EXPECT_THAT(facesOf(detector, twoTestFaces()),
              UnorderedElementsAre("pan 0 at (9 12)", "pan 0 at (34 24)"));
}

TEST(MultiPoseFaceDetectorTest, HandsNothingOutOfTheImageBefore) {
  vfr_MultiPoseFaceDetector detector = module();
  detector.in(carrierWith(twoTestFaces()));
  EXPECT_TRUE(detector.out().topFlag());  // One face is left.
  // This carrier has no top flag, yet it must still clear the face left in the queue.
  detector.in(epi_CommonDCR());           // It doesn't look at this one.
  EXPECT_FALSE(detector.out().topFlag());
}

TEST(MultiPoseFaceDetectorTest, NeedsADetectorWithFeatures) {
  vfr_MultiPoseFaceDetector detector;
  EXPECT_THAT(errorOf([&] { facesOf(detector, twoTestFaces()); }),
              HasSubstr("detector is missing"));
  // A default detector has no channels. It can be attached and written, but reading it back
  // raises.
  detector.detector.set(vpf_PyramidSatDetector());
  EXPECT_THAT(
      errorOf([&] { readFrom<vfr_MultiPoseFaceDetector>(written(detector)); }),
      HasSubstr("detector has no feature"));
}

}  // namespace

FACE_NAMESPACE_END
