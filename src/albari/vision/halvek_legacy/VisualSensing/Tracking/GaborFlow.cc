/*
 * Follows a face by warping each frame into a small square work image, where the face stays
 * upright, centred and of one size. init() lays a model graph into that square and keeps the first
 * graph and its map. process() warps the next frame with the map found last, measures how far the
 * anchors have moved and corrects the map by that. The new graph is the first one, carried into
 * the work image and back out through the current map, so init() has to come before process().
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/GaborFlow.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FilterWarp.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Range.h"

FACE_NAMESPACE_BEGIN

namespace {

// Useful files ask for some hundred pixels.
constexpr int32 kMaxWorkWidth = 4096;

// Reads a number where newer data has a whole object.
struct OldFieldReader : ebs_FieldReader {
  using ebs_FieldReader::operator();
  void operator()(const char* labelA, vde_RefDistance& fieldA,
                  int32 sinceA = 0) const {
    // Starts from the defaults, since the old data holds the distance but not the nodes it is
    // measured between.
    fieldA = vde_RefDistance();
    ebs_FieldReader::operator()(labelA, fieldA.value, sinceA);
  }
};

const eim_ByteImage& grayOf(const eim_Image& imageA, const char* signatureA) {
  if (const auto* const gray = ebs_cast<eim_ByteImage>(imageA)) return *gray;
  if (const auto* const segmented = ebs_cast<eim_SegmLCByteImage>(imageA)) {
    return segmented->yImage();
  }
  throw ert_Error("%s:\neim_ByteImage or eim_SegmLCByteImage required",
                  signatureA);
}

}  // namespace

esm_InStream& vtr_GaborFlow::read(esm_InStream& inA) {
  vtr_Flow::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  if (version != 100) {
    forFields(*this, ebs_FieldReader{inA, version});
    return inA;
  }
  // Binary data of version 100 has a second version here, which must be skipped before the fields.
  if (!inA.isText()) ebs_version(inA, staticClassId(), kRecord);
  forFields(*this, OldFieldReader{{inA, version}});
  return inA;
}

void vtr_GaborFlow::init(const eim_Image& imageA,
                         const egp_SpatialGraph& graphA) {
  constexpr const char* kSignature =
      "void vtr_GaborFlow::init( const eim_Image& imageA, const "
      "egp_SpatialGraph& inGraphA ) const";
  const eim_ByteImage& image = grayOf(imageA, kSignature);
  if (workWidth > kMaxWorkWidth) {
    throw ert_Error("%s:\na work image of %i x %i pixels is too large",
                    kSignature, workWidth, workWidth);
  }
  egp_SpatialGraph model = refGraph.object<egp_SpatialGraph>();
  egp_requireCommonNode(graphA, model, kSignature);
  ets_Float3DVec angles = vde_poseVec(graphA.principalMat, vde_EULER_ZXY);
  angles.z = 0;  // Upright.
  // Only the turn about z is taken out. The model keeps the other two angles, so that its nodes
  // lie as those of the face do.
  model.transform(vde_poseMat(angles, vde_EULER_ZXY), model.center());
  const float distance = refDistance.distance(model);
  // The negated form catches NaN as well as 0 and negative distances.
  if (!(distance > 0 && refDistance.value > 0)) {
    throw ert_Error("%s:\nno distance between nodes %i and %i", kSignature,
                    refDistance.id1, refDistance.id2);
  }
  // If the nodes are 60 apart and the value is 30, the model shrinks to half.
  model.scale(refDistance.value / distance, model.center());
  const auto middle = static_cast<float>(workWidth / 2);
  const ets_Float3DVec center(middle, middle + static_cast<float>(yOffs), 0);
  model.translate(center - model.center());

  stateE.firstGraph = graphA;
  stateE.firstMap = egp_alt(graphA, model, ets_RIGID_MIRROR);
  // Must be set before setWorkImage(), which warps with it.
  stateE.map = stateE.firstMap;
  setWorkImage(image);
  start();
}

float vtr_GaborFlow::process(const eim_Image& imageA,
                             egp_SpatialGraph& graphA) {
  setWorkImage(grayOf(imageA,
                      "float vtr_GaborFlow::process( const eim_Image& imageA, "
                      "egp_SpatialGraph& outGraphA ) const"));
  ets_Float2DAlt faceMap;
  const float similarity = follow(faceMap);
  // If the first map shifts by -100 and the current one by -110, the face has moved by 110 - 100 =
  // 10.
  const ets_Float2DAlt moved = faceMap.inverse() * stateE.firstMap;
  ets_Float3DAlt movedInSpace(moved);
  // Depth grows with the face: at twice the width and height the determinant is 4 and the depth
  // doubles. The limit of 0 keeps a negative determinant out of the root.
  movedInSpace.mat.m[2][2] = std::sqrt(std::max(moved.mat.det(), 0.0f));
  // Starting from the first graph each time keeps rounding errors from adding up.
  graphA = stateE.firstGraph;
  graphA.map(movedInSpace);
  return similarity + confOffset;
}

void vtr_GaborFlow::setWorkImage(const eim_ByteImage& imageA) {
  eim_filterWarp(stateE.workImage, imageA, stateE.map, workWidth, workWidth,
                 stateE.buffer, 2, true, filterWarpCoordAdjust);
  // Comes after the warp, as the cues are taken from the new work image.
  stateE.cueImage.init(stateE.workImage, gaborParam);
}

void vtr_GaborFlow::Anchors::init(const ege_Cluster2D& placesA,
                                  const egc_APhSpcCueImg& cueImageA) {
  places = placesA;
  // These stay as they are for the final score, while jets is renewed in each frame.
  cueImageA.extractCues(places, firstJets);
  jets = firstJets;
}

float vtr_GaborFlow::follow(Anchors& anchorsA, const ege_Cluster2D& placesA,
                            const egc_APhSpcCueImg& cueImageA,
                            ets_Float2DAlt& mapA) const {
  ege_Cluster2D& places = anchorsA.places;
  ege_Cluster2D moved = places;
  ege_Cluster2D from, to;  // Of those that are found.
  std::vector<bool> isFound(static_cast<size_t>(places.size()));
  // Files may ask for any number, but soon nothing changes.
  const int32 steps = std::min(dispIterations, 100);
  for (int32 i = 0; i < places.size(); ++i) {
    const egc_APhCue& jet = anchorsA.jets.cue(i);
    float similarity = 0;
    for (int32 step = 0; step < steps; ++step) {
      ets_Float2DVec vec;
      similarity = jet.disp(cueImageA.cue(moved[i].x, moved[i].y), vec);
      // The next step compares at the corrected place, so larger moves are reached bit by bit.
      moved[i] += vec;
    }
    if (!(similarity >= simThr)) continue;
    isFound[static_cast<size_t>(i)] = true;
    from.add(places[i]);
    to.add(moved[i]);
  }
  // The others move along with them.
  ets_Float2DAlt motion = ets_Float2DAlt().setIdentity();
  // With fewer than three found the motion stays the identity, and the others keep their old
  // places.
  if (from.size() >= 3) motion = from.alt(to, ets_RIGID);
  for (int32 i = 0; i < places.size(); ++i) {
    if (!isFound[static_cast<size_t>(i)]) moved[i] = motion.mapVec(places[i]);
  }
  places = moved;
  // Must come before the places are mapped back, as they still refer to this work image.
  cueImageA.extractCues(places, anchorsA.jets);

  float sum = 0;
  for (int32 i = 0; i < places.size(); ++i) {
    ets_Float2DVec vec;
    // Compares with the first jets, so slow drift lowers the score although each single step fits
    // well. Places that were not found count, too.
    sum += anchorsA.firstJets.cue(i).disp(anchorsA.jets.cue(i), vec);
  }
  const ets_Float2DAlt back = places.alt(placesA, trackType);
  // If all anchors moved 3 pixels to the right, back shifts by -3, and the next warp puts the face
  // in its old place again.
  mapA = back * mapA;
  places.map(back);
  // Without places the score is 0 rather than a division by zero.
  return places.size() > 0 ? sum / static_cast<float>(places.size()) : 0;
}

FACE_NAMESPACE_END
