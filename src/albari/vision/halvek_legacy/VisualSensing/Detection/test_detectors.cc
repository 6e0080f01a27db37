/*
 * Implements a detector, a local detector and a tracker for tests, whose results are fixed or
 * follow from simple counting, whatever the image shows. Setters defined here note their last call
 * as text, for tests to compare. Each class takes its id from a row of classIds, and vap_initLib()
 * registers that table with create(), which makes the objects.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Detection/test_detectors.h"

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Library.h"

FACE_NAMESPACE_BEGIN

namespace {

// A library that the catalogue leaves empty.
constexpr ebs_LibType kLibrary = 1030;

// The staticClassId() methods pick their rows by index, so the order must stay. A new class goes
// at the end and also needs a place in create() and a higher count in vap_initLib().
ebs_ClassId classIds[] = {
    {0x406000, "vap_NoClass", "vap_NoClass"},
    {0x406001, "vap_TestDetector", "vde_Detector"},
    {0x406002, "vap_TestLocalDetector", "vde_LocalDetector"},
    {0x406003, "vap_TestTracker", "vde_Tracker"}};

ebs_Object* create(uint32 classIdA) {
  return ebs_createOneOf<vap_TestDetector, vap_TestLocalDetector,
                         vap_TestTracker>("vap_create", classIdA);
}

std::string describe(const char* nameA, float aA, float bA) {
  // %g leaves out trailing zeros: 30.0 is written as 30, which tests have to expect.
  return ebs_format("%s %g %g", nameA, aA, bA);
}

egp_SpatialGraph oneNode(float xA, float yA) {
  egp_SpatialGraph graph;
  graph.addNode(7, {xA, yA, 0});
  return graph;
}

}  // namespace

const ebs_ClassId& vap_TestDetector::staticClassId() { return classIds[1]; }

ebs_Object& vap_TestDetector::operator=(const ebs_Object& objectA) {
  // The right side is a vap_TestDetector, so this picks the implicit assignment of the class
  // instead of calling itself.
  return *this = ebs_convert<vap_TestDetector>(objectA);
}

int32 vap_TestDetector::process(const eim_Image&, const ets_IntRect&,
                                vde_DetInfoArr& infoArrA) const {
  float x = 0;
  for (const float act : {0.1f, 0.9f, -0.4f}) {
    // Appends without clearing, so entries that were there before count in the result. The faces
    // start at x = 0, 100 and 200.
    infoArrA.append(vde_DetInfo({x, 5, 2}, act, 10, 20, 30));
    x += 100;
  }
  // Raised only after the faces were added, so the caller is left with a filled array.
  if (fails) throw ert_Error("the detector failed");
  return infoArrA.size();
}

bool vap_TestDetector::createGraph(const vde_DetInfo& infoA,
                                   egp_SpatialGraph& graphA) const {
  graphA = oneNode(infoA.uls.x, infoA.uls.y);
  return true;
}

bool vap_TestDetector::setScaleRange(float minDistA, float maxDistA) {
  settings = describe("range", minDistA, maxDistA);
  return true;
}

bool vap_TestDetector::setRollRange(float startA, float extentA) {
  settings = describe("roll", startA, extentA);
  return true;
}

bool vap_TestDetector::setMaxObjects(float countA) {
  // describe() wants two numbers, so a count of 3 reads "max objects 3 0".
  settings = describe("max objects", countA, 0);
  return true;
}

const ebs_ClassId& vap_TestLocalDetector::staticClassId() {
  return classIds[2];
}

ebs_Object& vap_TestLocalDetector::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<vap_TestLocalDetector>(objectA);
}

float vap_TestLocalDetector::process(const eim_Image&,
                                     const egp_SpatialGraph& inGraphA,
                                     egp_SpatialGraph& outGraphA) const {
  egp_SpatialGraph graph = inGraphA;
  for (int32 i = 0; i < graph.nodeCount(); ++i) graph.position(i).x += 1;
  // Written last, so that both graphs may be the same object.
  outGraphA = graph;
  return confidence;
}

const ebs_ClassId& vap_TestTracker::staticClassId() { return classIds[3]; }

ebs_Object& vap_TestTracker::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<vap_TestTracker>(objectA);
}

int32 vap_TestTracker::process(const eim_Image&, double timeStampA,
                               vde_TrackInfoArr& infoArrA,
                               const vde_BoxParam&) {
  lastTime = timeStampA;
  // Old entries do not show through, as the loop sets all three fields of both.
  infoArrA.size(2, false);
  for (int32 i = 0; i < 2; ++i) {
    // The nodes are at 0 and 100 in the first frame, at 1 and 101 in the second. reset() starts
    // over at 0.
    infoArrA[i].graph = oneNode(static_cast<float>(100 * i + frames), 0);
    infoArrA[i].id = 11 + i;
    // The second face counts as lost in a vde_TrackerModule, which hands it out without a top
    // flag.
    infoArrA[i].conf = i == 0 ? 0.5f : -0.5f;
  }
  ++frames;
  return 2;
}

bool vap_TestTracker::setRollRange(float startA, float extentA) {
  settings = describe("roll", startA, extentA);
  return true;
}

bool vap_TestTracker::setHwResult(const void* resultA) {
  settings = resultA == nullptr ? "no hw result" : "hw result";
  return true;
}

void vap_initLib() {
  static ebs_Once once;
  once.run([] {
    vde_initLib();
    // The 4 is the length of classIds and has to grow with it.
    vbs_registerLib(kLibrary, classIds, 4, &create);
  });
}

FACE_NAMESPACE_END
