#include "wireless/android/camera/lib_face/drawn_face.h"

#include <algorithm>
#include <string>

#include "albari/vision/face/sdk/internal/kernel_face_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/test_face.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LandmarkerModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/TrackerModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/AdvancedDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/CompactFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/LocalDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/GaborFlow.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/MultiTracker.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/ScanRevisor.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/StdTrack.h"
#include "wireless/android/camera/common/embedded_file.h"
#include "wireless/android/camera/lib_face/embedded_files.h"
#include "wireless/android/camera/lib_face/face_tracker_face_sdk.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

// Written before anybody reads them. What follows a module in its file does not
// count.
uint8_t landmarker_file[1 << 14];
uint8_t tracker_file[1 << 14];

}  // namespace

const common::EmbeddedFile kFaceSdkModels[] = {
    {"models/LMspeed_600.emd", landmarker_file, sizeof(landmarker_file), {}},
    {"models/MFTspeed_205.emd", tracker_file, sizeof(tracker_file), {}},
    {}};

namespace {

struct Landmark {
  int32_t id;
  float x, y;  // In cells.
};

// In the order of GetNeededLandmarkIndices().
constexpr Landmark kNeededLandmarks[kNumNeededLandmarks] = {
    {0, 1, 1.5f}, {1, 3, 1.5f}, {9, 2, 2.25f},
    {45, 2, 3},   {240, 0, 2},  {241, 4, 2}};
// The corners of the eyes and the mouth.
constexpr Landmark kOtherLandmarks[] = {{223, 0.6f, 1.5f}, {221, 1.4f, 1.5f},
                                        {227, 2.6f, 1.5f}, {225, 3.4f, 1.5f},
                                        {44, 1.4f, 2.5f},  {43, 2.6f, 2.5f}};

// The models look at a face of this size.
constexpr int32_t kModelCell = 8;
constexpr int32_t kModelSize = 4 * kModelCell;

egp_SpatialGraph ModelGraph() {
  egp_SpatialGraph graph;
  for (const auto& [id, x, y] : kNeededLandmarks) {
    graph.addNode(id, {x * kModelCell, y * kModelCell, 0});
  }
  return graph;
}

// By the sides of the face.
vde_RefDistance WidthOf(float width) { return {240, 241, width}; }

// Sees 4 x 4 cells of which those in the signature are brighter than the
// others. They fill the middle of a square window.
vlf_CompactQuadFeature SeesCells(int32_t signature, int32_t window,
                                 int32_t height) {
  vlf_Specs specs;
  specs.rollDev = 20;
  const auto number = [](int32_t value) { return std::to_string(value); };
  return readFrom<vlf_CompactQuadFeature>(
      "vlf_CompactQuadFeature 1.00 patch width = " + number(window) +
      " patch height = " + number(window) +
      " min variance = 0 stage size arr = ebs_ShortArr size = 1 ( 1 ) "
      "rej thr arr = ebs_FloatArr size = 1 ( 0 ) "
      "fpr arr = ebs_FloatArr size = 0 ( ) specs = " +
      written(specs) + " active stages = 1 x = 0 y = " +
      number((window - height) / 2) + " w = " + number(window / 4) +
      " h = " + number(height / 4) + " sig = " + number(signature) +
      // How much the window looks like the cells, from -100 to 100.
      " arg weight = 100 arg offset = 0 "
      "thr arr = (6,12,18,24,30,36,42,48,54,60,66,72,78,84,90) "
      "act arr = (-64,-64,-64,-64,-64,-64,-64,-64,-64,-64,-64,-64,-64,16,32,"
      "64) act shift = 16");
}

vlf_AdvancedDetector FaceDetector() {
  vlf_AdvancedDetector detector;
  detector.patchSize = {kModelSize, kModelSize};
  detector.scaleStep = 1.1f;
  detector.overlapThr = 0.3f;
  detector.rollRefinement = false;
  detector.graph.set(ModelGraph());
  detector.refId1 = 240;
  detector.refId2 = 241;
  detector.mainChannels.featureList.append(
      SeesCells(0x9F60, kModelSize, kModelSize));
  return detector;
}

// Follows what it looks at in 64 x 64 pixels.
vtr_GaborFlow FaceFlow() {
  vtr_GaborFlow flow;
  flow.gaborParam.init(2, 8, M_PI / 2, 0.5, 2 * M_PI, 3);
  flow.refGraph.set(ModelGraph());
  flow.refDistance = WidthOf(28);
  flow.workWidth = 64;
  flow.initCluster.grid(24, 24, 3, 3, 8);
  flow.dispIterations = 4;
  flow.simThr = 0.5f;
  flow.confOffset = -0.7f;
  return flow;
}

vde_BoxParam BoxOfWidth(float faces) {
  vde_BoxParam box;
  box.scale = 2.88f * faces;
  return box;
}

vde_TrackerModule FaceTrackerModule() {
  vtr_ScanRevisor revisor;
  revisor.region = BoxOfWidth(1.5f);
  revisor.refDistance = WidthOf(0);
  revisor.sizeRatio = 1.5f;
  revisor.rollRange = 20;
  vtr_StdTrack track;
  track.revisor.set(revisor);
  track.flow.set(FaceFlow());
  track.graphSimThr = {0.8f, 0.8f};
  track.revisionInterval = {0.5f, 0.5f};

  vtr_MultiTracker tracker;
  tracker.detector.set(FaceDetector());
  tracker.track.set(track);
  tracker.matchGraphSimThr = 0.5f;
  tracker.identityGraphSimThr = 0.5f;
  tracker.detectionInterval = {0.5f, 0.5f};
  vde_TrackerModule module;
  module.tracker.set(tracker);
  module.boxParam = BoxOfWidth(1);
  return module;
}

// Looks for three of the landmarks; the others go with them.
vde_LandmarkerModule LandmarkerModule() {
  constexpr int32_t kWindow = 2 * kModelCell;
  constexpr struct {
    const char* name;
    int32_t index, signature, height;
  } kSeen[] = {{"left eye", 0, 0xCCCC, kModelCell},
               {"right eye", 1, 0x3333, kModelCell},
               {"mouth", 3, 0x00FF, kWindow}};
  vlf_LocalDetector detector;
  detector.patchSize = {kWindow, kWindow};
  detector.scanWidth = detector.scanHeight = 8;
  detector.refGraph.set(ModelGraph());
  ebs_ObjectArr features;
  for (const auto& [name, index, signature, height] : kSeen) {
    detector.tags.append(ebs_String(name));
    detector.scanNodes.add(ets_Float2DVec(ModelGraph().position(index)));
    features.append().set(SeesCells(signature, kWindow, height));
  }
  detector.featureArr.set(features);

  egp_SpatialGraph all = ModelGraph();
  for (const auto& [id, x, y] : kOtherLandmarks) {
    all.addNode(id, {x * kModelCell, y * kModelCell, 0});
  }
  vde_LandmarkerModule module;
  module.localDetector.set(detector);
  module.sdkGraph.set(all);
  return module;
}

bool Store(const std::string& module, uint8_t (&file)[1 << 14]) {
  if (module.size() >= sizeof(file)) return false;
  std::copy(module.begin(), module.end(), file);
  return true;
}

}  // namespace

bool KnowDrawnFaces() {
  albari_vision_face_sdk::GetKernelFaceLibrary()->Initialize();
  if (!Store(written(LandmarkerModule(), esm_IO_BINARY), landmarker_file) ||
      !Store(written(FaceTrackerModule(), esm_IO_BINARY), tracker_file)) {
    return false;
  }
  FaceTrackerOptions options;
  options.set_face_detection_model("MFTspeed_205");
  options.set_landmark_model("LMspeed_600");
  return FaceTrackerWrapper<Wrapper::kFaceSdk>(options).HasModule();
}

void DrawFace(const DrawnFace& face, common::Plane<uint8_t, 1>* image) {
  const int32_t size = 4 * face.cell_size;
  eim_ByteImage drawn(size, size);
  drawTestFace(drawn, 0, 0, face.cell_size);
  for (int32_t y = 0; y < size; ++y) {
    std::copy_n(&drawn.pixel(0, y), size, image->Row(face.top + y) + face.left);
  }
}

std::array<common::Vector2_32f, kNumNeededLandmarks> NeededLandmarksOf(
    const DrawnFace& face) {
  std::array<common::Vector2_32f, kNumNeededLandmarks> landmarks;
  for (int32_t i = 0; i < kNumNeededLandmarks; ++i) {
    landmarks[i] = {face.left + kNeededLandmarks[i].x * face.cell_size,
                    face.top + kNeededLandmarks[i].y * face.cell_size};
  }
  return landmarks;
}

}  // namespace lib_face
}  // namespace wireless_android_camera
