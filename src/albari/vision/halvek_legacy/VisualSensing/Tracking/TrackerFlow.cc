#include "albari/vision/halvek_legacy/VisualSensing/Tracking/GaborFlow.h"

FACE_NAMESPACE_BEGIN

namespace {

// Between the eyes and the mouth of a face in a work image of 64 x 64 pixels.
const ege_Cluster2D& triangle() {
  static const ege_Cluster2D triangle = [] {
    ege_Cluster2D points;
    points.add({24, 24});
    points.add({40, 24});
    points.add({32, 40});
    return points;
  }();
  return triangle;
}

constexpr int32 kSecondLevels = 3;

// Where places of one map's work image are in that of another one.
ege_Cluster2D moved(ege_Cluster2D placesA, const ets_Float2DAlt& fromA,
                    const ets_Float2DAlt& toA) {
  placesA.map(toA * fromA.inverse());
  return placesA;
}

}  // namespace

void vtr_GaborFlow::start() {
  stateE.anchors.init(triangle(), stateE.cueImage);
  stateE.firstImage = stateE.workImage;
  stateE.lastImage = stateE.workImage;
  stateE.lastMap = stateE.map;
  stateE.hasSecondAnchors = false;
}

float vtr_GaborFlow::follow(ets_Float2DAlt& faceMapA) {
  const ets_Float2DAlt before = stateE.map;  // That the work image shows.
  const float similarity =
      follow(stateE.anchors, triangle(), stateE.cueImage, stateE.map);
  if (similarity + confOffset > 0) {
    faceMapA = stateE.map;
    stateE.lastImage = stateE.workImage;
    stateE.lastMap = before;
    stateE.hasSecondAnchors = false;
    return similarity;
  }

  // The second try goes on from the map before the first one, whose result
  // stays unless this one succeeds.
  const egc_GaborParam param(gaborParam, kSecondLevels);
  egc_APhSpcCueImg cueImage;
  Anchors& second = stateE.secondAnchors;
  if (!stateE.hasSecondAnchors) {
    cueImage.init(stateE.firstImage, param);
    second.init(initCluster, cueImage);
    cueImage.init(stateE.lastImage, param);
    cueImage.extractCues(moved(initCluster, before, stateE.lastMap),
                         second.jets);
    stateE.hasSecondAnchors = true;
  }
  cueImage.init(stateE.workImage, param);
  faceMapA = before;
  const float secondSimilarity =
      follow(second, initCluster, cueImage, faceMapA);
  if (secondSimilarity + confOffset > 0) {
    stateE.map = faceMapA;
    stateE.anchors.places = triangle();
    stateE.cueImage.extractCues(moved(triangle(), faceMapA, before),
                                stateE.anchors.jets);
  }
  return secondSimilarity;
}

FACE_NAMESPACE_END
