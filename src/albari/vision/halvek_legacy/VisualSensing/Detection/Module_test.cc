// Detector, landmarker and tracker modules.

#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt2D.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/DetectorModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LandmarkerModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/TrackerModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// Only the roll and the number of objects may be changed. The settings test below relies on this:
// 'set roll' reaches the detector, while 'set pan range' matches no function.
constexpr char kDetectorFile[] = R"(vde_DetectorModule 1.02
detector = vap_TestDetector
pass color image = false
allow roll change = true
allow pan change = false
allow tilt change = false
allow sensitivity change = false
allow max objects change = true
)";

// Where the face of a carrier is.
float faceX(const epi_CommonDCR& carrierA,
            epi_DCRID graphIdA = epi_MAIN_SPATIAL_GRAPH) {
  // The x of node 0 is enough to tell the test faces apart.
  return carrierA.object<egp_SpatialGraph>(graphIdA).position(0).x;
}

TEST(DetectorModuleTest, HandsOutFacesThatKeepTheirValues) {
  vde_DetectorModule module;
  readFrom(kDetectorFile, module);
  const epi_CommonDCR input = frame();
  module.in(input);
  // The carriers are kept while the module hands out more, so a later out() must not write into an
  // earlier result.
  std::vector<epi_CommonDCR> faces;
  for (int32 i = 0; i < 3; ++i) faces.push_back(module.out());
  // Once the three faces are gone, a further out() still returns a carrier, but without its top
  // flag.
  EXPECT_FALSE(module.out().topFlag());

  // Faces come by falling confidence, not from left to right. The third has its graph, box and
  // confidence although its top flag is false, so the flag alone does not tell whether a carrier
  // holds a face.
  const float confidences[] = {0.95f, 0.55f, 0.3f};
  const float lefts[] = {100, 0, 200};
  for (int32 i = 0; i < 3; ++i) {
    EXPECT_FLOAT_EQ(faces[i].confidence(), confidences[i]);
    EXPECT_EQ(faces[i].topFlag(), i < 2);
    EXPECT_EQ(faceX(faces[i]), lefts[i]);
    const auto& box = faces[i].object<ets_FloatRect>(epi_TOOLKIT_BOUNDING_BOX);
    EXPECT_EQ(box.vecMin.x, lefts[i]);
    EXPECT_EQ(box.width(), 20);
    EXPECT_EQ(box.height(), 40);
    // The same address means that the faces share the image of the input rather than hold copies
    // of it.
    EXPECT_EQ(&faces[i].object(epi_MAIN_BYTE_IMAGE),
              &input.object(epi_MAIN_BYTE_IMAGE));
  }
  // The input keeps its own confidence and gets no graph, since the results go into other
  // carriers.
  EXPECT_EQ(input.confidence(), 0.25f);
  EXPECT_FALSE(input.contains(epi_MAIN_SPATIAL_GRAPH));
}

TEST(DetectorModuleTest, ForgetsOldFacesWhenItsDetectorFails) {
  vde_DetectorModule module;
  readFrom(kDetectorFile, module);
  // Leaves three faces waiting. The next in() raises, and they must be gone even so, or out()
  // would give faces of the old frame for the new one.
  module.in(frame());
  module.detector.object<vap_TestDetector>().fails = true;
  EXPECT_THAT(errorOf([&] { module.in(frame()); }),
              testing::HasSubstr("the detector failed"));
  EXPECT_FALSE(module.out().topFlag());
}

TEST(DetectorModuleTest, HandsOutNothingOfFramesBeforeOneThatItSkips) {
  vde_DetectorModule module;
  readFrom(kDetectorFile, module);
  module.processApprovedOnly = true;
  EXPECT_TRUE(module.process(frame()).topFlag());  // The other faces are left.
  epi_CommonDCR rejected = frame();
  // With processApprovedOnly set, a frame without its top flag is skipped. The result must then be
  // empty rather than one of the two faces left from the frame before.
  rejected.setTopFlag(false);
  const epi_CommonDCR result = module.process(rejected);
  EXPECT_FALSE(result.topFlag());
  EXPECT_FALSE(result.contains(epi_MAIN_SPATIAL_GRAPH));
}

TEST(DetectorModuleTest, HandsOnSettingsThatItsFileAllows) {
  vde_DetectorModule module;
  const float range[] = {80, 40};
  // No detector has been read yet, so there is nothing to hand the setting to.
  EXPECT_THAT(errorOf([&] { module.execute("set range", range); }),
              testing::HasSubstr("no object is referenced"));
  readFrom(kDetectorFile, module);
  // A reference into the detector, so each check below sees what the latest command left there. It
  // holds as long as the module keeps this detector.
  const std::string& settings =
      module.detector.object<vap_TestDetector>().settings;
  module.execute("set range", range);
  // The end of the range must not lie below its start: {80, 40} arrives as 80 and 80.
  EXPECT_EQ(settings, "range 80 80");
  EXPECT_THAT(errorOf([&] { module.execute("set roll", nullptr); }),
              testing::EndsWith("'set roll' needs an argument"));
  const float roll = 30;
  module.execute("set roll", &roll);
  // A single roll stands for a range to both sides. The detector gets its start and its width: 30
  // means -30 to 30, which gives -30 and 60.
  EXPECT_EQ(settings, "roll -30 60");
  module.execute("set max objects", &roll);
  EXPECT_EQ(settings, "max objects 30 0");
  // A setting that the file does not allow is treated like an unknown command: executes() denies
  // it and execute() raises.
  EXPECT_FALSE(module.executes("set pan range"));
  EXPECT_THAT(errorOf([&] { module.execute("set pan range", range); }),
              testing::EndsWith("no function matches command 'set pan range'"));
  EXPECT_EQ(module.executes("set conf thresh"), vde_isForTracking);
  EXPECT_EQ(module.executes("set ensemble detector"), vde_isForTracking);

  // The four numbers are xMin, yMin, xMax and yMax. A region may shrink to a point, as here, but
  // an xMin of 20 with an xMax of 10 raises.
  const int32 point[] = {10, 10, 10, 10};
  module.execute("set region", point);
  const int32 turned[] = {20, 0, 10, 5};
  EXPECT_THAT(errorOf([&] { module.execute("set region", turned); }),
              testing::EndsWith("Invalid scan region: xMin = 20, yMin = 0, "
                                "xMax = 10, yMax = 5"));
  EXPECT_EQ(module.scanRegion.vecMax.x, 10);
}

TEST(DetectorModuleTest, SharesDataWithItsDetector) {
  vde_DetectorModule module;
  readFrom(kDetectorFile, module);
  module.sharedData.set(ebs_makeObj<ebs_IntObj>(5));
  const ebs_ObjectPtr copy = module.clone();
  auto& copied = *ebs_cast<vde_DetectorModule>(*copy);
  // The detector of the clone must use the data of the clone. If it still pointed to that of the
  // original, the two modules would affect each other.
  EXPECT_EQ(copied.detector.object<vap_TestDetector>().sharedData,
            copied.sharedData.object());
  EXPECT_NE(copied.sharedData.object(), module.sharedData.object());

  // Writes the module in each format, reads it back, and compares both modules in one and the same
  // format, so that any field lost on the way shows up as a difference.
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    vde_DetectorModule other;
    readFrom(written(module, ioType), other, ioType);
    EXPECT_EQ(written(other), written(module));
  }
}

TEST(LandmarkerModuleTest, RefinesTheFaceInTheCarrier) {
  vde_DetectorModule detector;
  readFrom(kDetectorFile, detector);
  // The landmarker writes into the carrier that it is given, so the checks below look at this one
  // and not at a result, although it is const here.
  const epi_CommonDCR face = detector.process(frame());
  vde_LandmarkerModule landmarker;
  EXPECT_THAT(errorOf([&] { landmarker.in(face); }),
              testing::EndsWith("detector is missing"));
  readFrom(
      "vde_LandmarkerModule 1.03 { box param = vde_BoxParam 1.00 aspect ratio "
      "= 1 scale = 1 offset = ( 0, 0 ) local detector = vap_TestLocalDetector "
      "}",
      landmarker);
  landmarker.moduleId = 17;
  landmarker.in(face);
  // The test detector moves landmarks by 1 in x. The first face was at 100, so the main graph, the
  // toolkit graph and the box must all say 101.
  EXPECT_EQ(faceX(face), 101);
  EXPECT_EQ(faceX(face, epi_TOOLKIT_GRAPH), 101);
  // The confidence of the landmarks replaces the 0.95 of the face, and is also stored as an
  // attribute.
  EXPECT_EQ(face.confidence(), -0.3f);
  EXPECT_EQ(face.object<ebs_IntObj>(epi_LM_ID).value, 17);
  EXPECT_EQ(face.object<ets_FloatRect>(epi_TOOLKIT_BOUNDING_BOX).vecMin.x, 101);
  EXPECT_EQ(ebs_cast<ebs_FloatObj>(
                face.object<ebs_ObjectSSet>(epi_ATTRIBUTES).object("lm-conf"))
                ->value,
            -0.3f);
  // A negative confidence does not take the top flag away.
  EXPECT_TRUE(landmarker.out().topFlag());
}

egp_SpatialGraph faceOf(const std::vector<ets_Float3DVec>& placesA) {
  egp_SpatialGraph face;
  for (const ets_Float3DVec& place : placesA) {
    // The count before adding serves as the id, so ids run from 0 and equal the indices that
    // position() takes. The tests below use one for the other.
    face.addNode(face.nodeCount(), place);
  }
  return face;
}

// Where the landmarks of users are on a face of which these were found.
egp_SpatialGraph forUsers(const egp_SpatialGraph& usersA,
                          const egp_SpatialGraph& foundA) {
  vde_LandmarkerModule landmarker;
  landmarker.localDetector.create(vap_TestLocalDetector::staticClassId());
  landmarker.sdkGraph.set(usersA);
  epi_CommonDCR carrier = frame();
  // The found landmarks take the place of a detected face. They are the input that in() refines
  // before it places those of the users.
  carrier.set(epi_MAIN_SPATIAL_GRAPH).set(foundA);
  landmarker.in(carrier);
  return carrier.object<egp_SpatialGraph>(epi_TOOLKIT_GRAPH);
}

// Detectors look at the image, and mostly find landmarks without their depths.
// With two or three, the pose counts, too.
TEST(LandmarkerModuleTest, PlacesUsersLandmarksOnTurnedFaces) {
  const egp_SpatialGraph face = faceOf({{-30, -20, 0},
                                        {30, -20, 0},
                                        {0, 10, 25},
                                        {-20, 35, 5},
                                        {20, 35, 5},
                                        {0, 60, 0}});
  for (const ets_Float3DVec& pose :
       {ets_Float3DVec(0, 0, 0), {0, 0, 40}, {10, 30, 15}, {0, -45, 0}}) {
    egp_SpatialGraph turned = face;
    // Turns the face and doubles its size without moving it, so the eyes, 60 apart before, are 120
    // apart when seen from the front.
    turned.transform(vde_poseMat(pose, vde_EULER_ZXY) * 2, {});
    for (const int32 known : {2, 3, 5}) {
      egp_SpatialGraph found;
      // The pose is given without the scale, which has to come from the distances between the
      // landmarks.
      found.principalMat = vde_poseMat(pose, vde_EULER_ZXY);
      for (int32 id = 0; id < known; ++id) {
        const ets_Float3DVec& place = turned.position(id);
        // Starts 1 to the left, since the test detector adds 1 to x. The depth is dropped, as if
        // the landmarks came from an image.
        found.addNode(id, {place.x - 1, place.y, 0});
      }
      const egp_SpatialGraph graph = forUsers(face, found);
      for (int32 id = 0; id < face.nodeCount(); ++id) {
        // Compares x and y alone, because the found landmarks had no depths.
        const ets_Float2DVec miss(graph.position(id) - turned.position(id));
        // With two or three landmarks the pose is exact here, so even those not found must fit
        // within 0.1. With five, the found ones must fit as well, but node 5 has to be estimated
        // and may be off by up to 15.
        EXPECT_LT(miss.norm(), known < 5 || id < 5 ? 0.1 : 15)
            << id << " of " << known << " at " << pose.y;
      }
    }
  }
}

// One hides the other, so they say little about the size of the face.
TEST(LandmarkerModuleTest, KeepsUsersLandmarksNearTheEyesInProfile) {
  const egp_SpatialGraph face =
      faceOf({{-30, -20, 0}, {30, -20, 0}, {0, 10, 25}, {0, 60, 0}});
  egp_SpatialGraph found;
  // The eyes are 6 apart around (100, 100), against 60 on the face of the users. At a pan of 90
  // degrees that face shows almost no distance between its eyes, so a scale taken from it would
  // throw the other landmarks far away.
  found.addNode(0, {97, 100, 0});
  found.addNode(1, {103, 100, 0});
  found.principalMat = vde_poseMat({0, 90, 0}, vde_EULER_ZXY);
  const egp_SpatialGraph graph = forUsers(face, found);
  for (int32 id = 0; id < face.nodeCount(); ++id) {
    EXPECT_LT((graph.position(id) - ets_Float3DVec(100, 100, 0)).norm(), 60);
  }
}

// Their boxes measure how far the landmarks spread, which depths would change.
TEST(LandmarkerModuleTest, GivesUsersOnlyDepthsThatWereFound) {
  const egp_SpatialGraph face = faceOf(
      {{-30, -20, 0}, {30, -20, 0}, {0, 10, 25}, {0, 35, 5}, {70, 0, -60}});
  for (const float depth : {0.0f, 1.0f}) {
    egp_SpatialGraph found = face;
    // A depth of 0 flattens the found landmarks and one of 1 leaves them as they are. Node 4, at
    // -60, must then come back at 0 or at -60.
    found.transform({1, 0, 0, 0, 1, 0, 0, 0, depth}, {});
    // Set after the transform, so that the head is in the same pose in both rounds.
    found.principalMat.setIdentity();
    const egp_SpatialGraph graph = forUsers(face, found);
    EXPECT_NEAR(graph.position(4).z, -60 * depth, 0.01);
  }
}

TEST(TrackerModuleTest, FollowsFacesOverFrames) {
  vde_TrackerModule module;
  module.tracker.create(vap_TestTracker::staticClassId());
  std::vector<epi_CommonDCR> faces;
  for (int32 i = 0; i < 3; ++i) {
    module.in(frame());
    faces.push_back(module.out());
  }
  // Checked after all frames, so a carrier that a later frame overwrote would show. The test
  // tracker moves its face by 1 each frame: 0, 1, 2 means that tracking went on and did not start
  // anew.
  for (int32 i = 0; i < 3; ++i) {
    EXPECT_EQ(faceX(faces[i]), i);
    EXPECT_EQ(faces[i].trackIdOrMinusOne(), 11);
    EXPECT_FLOAT_EQ(faces[i].confidence(), vde_isForTracking ? 0.5f : 0.75f);
  }
  EXPECT_EQ(module.tracker.object<vap_TestTracker>().lastTime, -1);
  EXPECT_FALSE(module.out().topFlag());  // Not sure of the second one.
  // Asking again after the faces have run out gives a confidence of 0, while the carrier kept from
  // the third frame keeps its own.
  const epi_CommonDCR last = module.out();
  EXPECT_FALSE(last.topFlag());
  EXPECT_EQ(last.confidence(), 0);
  EXPECT_GT(faces[2].confidence(), 0);
}

TEST(TrackerModuleTest, ForgetsFacesOfOtherFrames) {
  vde_TrackerModule module;
  module.tracker.create(vap_TestTracker::staticClassId());
  module.process(frame());
  // An x of 1 shows that the face of the first frame was followed into the second.
  EXPECT_EQ(faceX(module.process(frame())), 1);
  epi_CommonDCR rejected = frame();
  rejected.setTopFlag(false);
  EXPECT_FALSE(module.process(rejected).contains(epi_MAIN_SPATIAL_GRAPH));

  module.in(frame());
  module.reset();
  // A reset between in() and out() drops the face that was waiting. It also ends the track, so the
  // next frame starts at 0 again.
  EXPECT_FALSE(module.out().topFlag());
  EXPECT_EQ(faceX(module.process(frame())), 0);
  vde_TrackerModule().reset();  // Has no tracker.
}

TEST(TrackerModuleTest, HandsOnSettingsThatItsFileAllows) {
  vde_TrackerModule module;
  // These answers do not need a tracker. Which commands exist depends on whether the build is for
  // tracking.
  EXPECT_EQ(module.executes("set max objects"), !vde_isForTracking);
  EXPECT_EQ(module.executes("set hw result"), vde_isForTracking);
  EXPECT_FALSE(module.executes("set region"));
  module.allowRollChange = true;
  module.tracker.create(vap_TestTracker::staticClassId());
  // As for detectors, the range arrives as start and width: -10 to 20 gives -10 and 30.
  const float range[] = {-10, 20};
  module.execute("set roll range", range);
  const std::string& settings =
      module.tracker.object<vap_TestTracker>().settings;
  EXPECT_EQ(settings, "roll -10 30");
  if (vde_isForTracking) {
    module.execute("set hw result", range);
    EXPECT_EQ(settings, "hw result");
    // A null argument is valid for this command and takes the result back, whereas 'set roll' of
    // the detector module raises on null.
    module.execute("set hw result", nullptr);
    EXPECT_EQ(settings, "no hw result");
  }
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    vde_TrackerModule other;
    readFrom(written(module, ioType), other, ioType);
    EXPECT_EQ(written(other), written(module));
  }
}

}  // namespace

FACE_NAMESPACE_END
