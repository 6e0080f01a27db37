/*
 * Runs vtp_LocalTopologyDetector on an evenly grey image, with Looker in place of a real detector.
 * Looker reports the landmarks of the graph it is given, so the fit should return about the face
 * that went in, and its counter tells how many pictures were looked at. The other tests cover
 * faces outside the image, faulty steps and settings, and what reading and writing do to the
 * record.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Topology/LocalTopologyDetector.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Detector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Sees all landmarks where they are expected, and counts how often it looked.
class Looker : public vtp_Detector {
 public:
  explicit Looker(int32& looksA) : looks(looksA) {}

  // The sequence may hold copies of a detector. They share the reference, so the test's counter
  // sees the looks of all of them.
  ebs_ObjectPtr clone() const override {
    ebs_ObjectPtr copy;
    copy.adopt(new Looker(looks));
    return copy;
  }
  bool allowMirroring() const override { return true; }
  float process(const eim_Image&, const egp_SpatialGraph& graphA,
                vtp_Detection& detectionA) const override {
    ++looks;
    // Goes through a second detection, because set() would replace the sightings of earlier steps,
    // while merge() adds to them.
    vtp_Detection seen;
    seen.set(detectionA.idArr, graphA, 1);
    detectionA.merge(seen);
    return 0.5f;
  }

 private:
  int32& looks;
};

class LocalTopologyDetectorTest : public testing::Test {
 protected:
  LocalTopologyDetectorTest() {
    detector.topology.set(makeFaceShape());
    setSteps({&looker, &fit});
    image.fill(100);
    face.translate({300, 220, 0});
  }

  void setSteps(std::initializer_list<const ebs_Object*> stepsA) {
    ebs_ObjectArr steps;
    for (const ebs_Object* const step : stepsA) steps.append().set(*step);
    detector.sequence.set(steps);
  }
  std::string errorWith(const ebs_Object& stepA) {
    setSteps({&stepA});
    return errorOf([&] { detector.process(image, face, found); });
  }

  int32 looks = 0;
  Looker looker{looks};
  vtp_TopologyFit fit;
  vtp_LocalTopologyDetector detector;
  eim_ByteImage image{640, 480};
  egp_SpatialGraph face = makeTurnedFace();
  egp_SpatialGraph found;
};

TEST_F(LocalTopologyDetectorTest, LooksAtTheMirroredPictureToo) {
  EXPECT_EQ(detector.process(image, face, found), 0.5f);
  EXPECT_EQ(looks, 1);
  EXPECT_LT(distanceInImage(found, face), 2);
  ebs_IntAssoc names;
  names.add("LeftEye", 0);
  names.add("RightEye", 1);
  names.add("LeftMouth", 3);
  names.add("RightMouth", 4);
  detector.symmetryMap.set(vtp_symmetryMap(names));
  // Two looks now, one at the picture and one at the mirrored one, so the confidence is 0.5 + 0.5
  // and the counter goes from 1 to 3. The landmarks must not move, which they would if sides or
  // places were not turned back.
  EXPECT_EQ(detector.process(image, face, found), 1);
  EXPECT_EQ(looks, 3);
  EXPECT_LT(distanceInImage(found, face), 2);
  expectPose(found.principalMat, {10, 20, 15}, 0.5f);
}

TEST_F(LocalTopologyDetectorTest, ReturnsFacesOutsideThePictureAsTheyCame) {
  // Far beyond the 640 columns of the image, so the cut-out is empty and no step runs.
  face.translate({5000, 0, 0});
  EXPECT_EQ(detector.process(image, face, found), 0);
  EXPECT_EQ(written(found), written(face));
  EXPECT_EQ(looks, 0);
}

TEST_F(LocalTopologyDetectorTest, RefusesWhatIsNoStep) {
  EXPECT_EQ(errorWith(ebs_makeObj<ebs_StringObj>("reset detection")), "");
  EXPECT_THAT(errorWith(ebs_makeObj<ebs_StringObj>("forget")),
              HasSubstr("invalid command 'forget'"));
  EXPECT_THAT(errorWith(ebs_makeObj<ebs_IntObj>(3)),
              HasSubstr("invalid object in sequence 'ebs_IntObj'"));
  // The size is checked before the distance, so the width has to be put right again before the
  // next error can show.
  detector.cropWidth = 30000;
  EXPECT_THAT(errorWith(fit), HasSubstr("30000 x 200 pixels is too large"));
  detector.cropWidth = 200;
  // The face shape has no node 9 to measure to.
  detector.cropDistance.set(vde_RefDistance(0, 9, 200));
  EXPECT_THAT(errorWith(fit), HasSubstr("no distance between nodes 0 and 9"));
}

TEST_F(LocalTopologyDetectorTest, PairsLandmarksByTheirNames) {
  ebs_IntAssoc names;
  names.add("EyeLeft", 4);
  names.add("EyeRight", 7);
  // Has no counterpart on the right, so it is left out and two entries remain.
  names.add("EarLeft", 5);
  detector.symmetryMap.set(names);
  // Looker has no class id of its own to be stored under, so the sequence holds just a fit here.
  setSteps({&fit});
  const auto read = readFrom<vtp_LocalTopologyDetector>(written(detector));
  const auto& partners = read.symmetryMap.object<ebs_ObjectISet>();
  EXPECT_EQ(partners.size(), 2);
  EXPECT_EQ(partners.toInt32(4), 7);
  EXPECT_EQ(partners.toInt32(7), 4);
}

TEST_F(LocalTopologyDetectorTest, IsStoredWithItsSequence) {
  setSteps({&fit});
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto copy =
        readFrom<vtp_LocalTopologyDetector>(written(detector, ioType), ioType);
    EXPECT_EQ(written(copy), written(detector));
  }
}

}  // namespace

FACE_NAMESPACE_END
