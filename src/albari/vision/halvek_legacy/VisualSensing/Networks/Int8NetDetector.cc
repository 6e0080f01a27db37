/*
 * Finds landmarks by showing a network an upright cut of the image and reading one map per
 * landmark. process() lets createSample() warp the image and tell where the nodes should be, runs
 * the network on the result, and has vin_findSpot() join each map with the expected place. The
 * spots are in map coordinates, so process() takes them back through the same transforms before it
 * adds them to the detection. The sample, the expected places and the transform have to stay in
 * step, as all of them enter the result.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Int8NetDetector.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FilterWarp.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/PoseEstimator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Sample.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Detection.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr float kScaleThreshold = 3;  // See eim_filterWarp.

}  // namespace

// An ebs_ObjectSSet changes only the fields whose keys it has; the others keep their values. Any
// other object goes to the assignment of the record.
ebs_Object& vin_Int8NetDetector::operator=(const ebs_Object& objectA) {
  const auto* const settings = ebs_cast<ebs_ObjectSSet>(objectA);
  if (settings == nullptr) return ebs_TmplRecord::operator=(objectA);
  const auto take = [settings](const char* nameA, float& toA) {
    if (settings->contains(nameA)) {
      toA = static_cast<float>(settings->toDouble(nameA));
    }
  };
  take("input std dev", inputStdDev);
  take("input activity", inputActivity);
  take("precision", precision);
  if (settings->contains("allow mirroring")) {
    allowsMirroring = settings->toBool("allow mirroring");
  }
  return *this;
}

// Starts from the graph's own matrix, which the estimator, if there is one, gets to change. The
// turn within the plane is dropped here because createSample() fits the graph to the turned model
// and so finds it there.
ets_Float3DMat vin_Int8NetDetector::pose(const egp_SpatialGraph& graphA) const {
  ets_Float3DMat mat = graphA.principalMat;
  if (poseEstimator.ptr) {
    poseEstimator.object<vde_PoseEstimator>().process(graphA, mat);
  }
  ets_Float3DVec angles = vde_poseVec(mat, vde_EULER_ZXY);
  angles.z = 0;  // The image tells how far the face is turned in its plane.
  return vde_poseMat(angles, vde_EULER_ZXY);
}

ets_Float2DAlt vin_Int8NetDetector::createSample(
    const eim_Image& imageA, const egp_SpatialGraph& graphA,
    const vin_ImageSize& sizeA, const ets_Float2DMat& matA,
    eim_ByteImage& sampleA, ege_Cluster2D& clusterA) const {
  const auto* const image = ebs_cast<eim_ByteImage>(imageA);
  if (image == nullptr) {
    throw ert_Error(
        "ets_Float2DAlt vin_Int8NetDetector::createSample( const eim_Image& "
        "imageA, const egp_SpatialGraph& graphA, const vin_ImageSize& sizeA, "
        "const ets_Float2DMat& matA, eim_ByteImage& sampleA, ege_Cluster2D& "
        "clusterA ) const:\nimageA (%s) must be eim_ByteImage",
        imageA.classId().name);
  }
  // A copy, since the model is scaled and turned below while the reference graph has to stay as it
  // is.
  egp_SpatialGraph model = refGraph.object<egp_SpatialGraph>();
  const float distance = refDistance.distance(model);
  // Written this way round so that NaN is refused as well as zero; the distance is a divisor
  // below.
  if (!(distance > 0)) {
    throw ert_Error(
        "vin_Int8NetDetector: the reference graph has no distance "
        "from node %i to %i",
        refDistance.id1, refDistance.id2);
  }
  // The matrix for the plane, with z left alone. It stands leftmost in the product below, so it
  // acts after the pose.
  const ets_Float3DMat inPlane(matA.m[0][0], matA.m[0][1], 0, matA.m[1][0],
                               matA.m[1][1], 0, 0, 0, 1);
  // The distance was measured before the turn, so a face seen from the side is not enlarged to
  // make up for its shorter view. With a reference value of 20 and nodes 2 apart, the model grows
  // tenfold.
  model.transform(inPlane * pose(graphA) * (refDistance.value / distance), {});

  ets_Float2DAlt toSample = egp_alt(graphA, model, ets_RIGID_MIRROR);
  clusterA.size(idArr.size());
  for (int32 i = 0; i < idArr.size(); ++i) {
    const int32 seen = graphA.nodeIndex(idArr[i]);
    const int32 known = model.nodeIndex(idArr[i]);
    // A node that the graph has is mapped from its place in the image. For one that it lacks, the
    // model's place serves, which is in sample coordinates already and needs no mapping.
    if (seen >= 0) {
      const ets_Float3DVec& position = graphA.position(seen);
      clusterA[i] = toSample.mapVec({position.x, position.y});
    } else if (known >= 0) {
      clusterA[i] = {model.position(known).x, model.position(known).y};
    } else {
      throw ert_Error("vin_Int8NetDetector: no graph has node %i", idArr[i]);
    }
  }
  // Moves the centre of the expected nodes to the middle of the sample. Cluster and transform need
  // the same shift, and before the warp, or the expected places would not match the pixels.
  const ets_Float2DVec shift =
      ets_Float2DVec(0.5f * sizeA.w, 0.5f * sizeA.h) - clusterA.center();
  clusterA.translate(shift);
  toSample.vec += shift;
  eim_filterWarp(sampleA, *image, toSample, sizeA.w, sizeA.h, kScaleThreshold,
                 true, filterWarpCoordAdjust);
  return toSample;
}

float vin_Int8NetDetector::process(const eim_Image& imageA,
                                   const egp_SpatialGraph& graphA,
                                   vtp_Detection& detectionA) const {
  const auto& int8Net = net.object<vin_Int8Net>();
  // More maps than nodes do no harm, as only the first ones are read; fewer would leave a node
  // without its transform.
  if (altArr.size() < idArr.size()) {
    throw ert_Error("vin_Int8NetDetector: %i maps for %i nodes", altArr.size(),
                    idArr.size());
  }
  // All nodes are looked up before the first is added, so a missing one leaves the detection
  // untouched. find() gives the size of the array for an id that is not there.
  std::vector<int32> places;
  for (const int32 id : idArr) {
    places.push_back(detectionA.idArr.find(id));
    if (places.back() < detectionA.idArr.size()) continue;
    throw ert_Error(
        "float vin_Int8NetDetector::process( const eim_Image& imageA, const "
        "egp_SpatialGraph& graphA, vtp_Detection& detectionA ) const:\nnode id "
        "'%i' not part of topology\n",
        id);
  }

  const vin_ImageSize& size = int8Net.fArea();
  vin_requireMapSize(size);
  eim_ByteImage sample;
  ege_Cluster2D expected;
  const ets_Float2DAlt toSample = createSample(
      imageA, graphA, size, ets_Float2DMat(1, 0, 0, 1), sample, expected);
  vin_Int8Image input, maps;
  vin_cutTile(sample, 0, 0, size, input);
  ebs_ObjectStack stack;
  int8Net.fwd(input, maps, stack);

  double total = 0;
  for (int32 i = 0; i < idArr.size(); ++i) {
    const auto& toMap = altArr[i].object<ets_Float2DAlt>();
    const vin_Spot spot =
        vin_findSpot(*this, maps, i, toMap.mapVec(expected[i]));
    // The right factor acts first: from image to sample, then from sample to map. Its inverse
    // takes the mean back to the image.
    const ets_Float2DAlt fromImage = toMap * toSample;
    const ets_Float2DVec position = fromImage.inverse().mapVec(spot.mean);
    // Precision goes back with the matrix on both sides, not with its inverse. If a map has half
    // the scale of the image, a precision of 4 in the map becomes 0.5 * 4 * 0.5 = 1 in the image,
    // as the same spread covers twice the pixels.
    const ets_Float2DMat precisionMat =
        fromImage.mat.transposed() * spot.precision * fromImage.mat;
    detectionA.add(places[i], position.x, position.y, precisionMat.m[0][0],
                   precisionMat.m[0][1], precisionMat.m[1][1]);
    total += spot.evidence;
  }
  return static_cast<float>(total);
}

// Takes the map as a cloud of weighted points, adds the expected place as one more, and gives
// their mean, the inverse of their covariance and the sum of weights.
vin_Spot vin_findSpot(const vin_Int8NetDetector& detectorA,
                      const vin_Int8Image& mapsA, int32 indexA,
                      const ets_Float2DVec& expectedA) {
  const double range = double{detectorA.oneAct} - detectorA.zeroAct;
  if (range == 0) {
    throw ert_Error("vin_Int8NetDetector: one act and zero act are the same");
  }
  // A number as large as oneAct weighs 9/16, whatever the range. With the default acts the range
  // is 1.2, the scale 0.46875, and 0.6 gives 1.2 * 0.46875 = 0.5625.
  const double scale = 9 / (16 * range);
  // The sums of weights, and of positions and their products, with them.
  double sum = 0, x = 0, y = 0, xx = 0, xy = 0, yy = 0;
  const auto add = [&](double weightA, double xA, double yA) {
    sum += weightA;
    x += weightA * xA;
    y += weightA * yA;
    xx += weightA * xA * xA;
    xy += weightA * xA * yA;
    yy += weightA * yA * yA;
  };
  // The expected place is no point but has a spread of its own: its weight times the variance is
  // added to both squares. It is round, so xy gets nothing.
  const double spread = double{detectorA.inputActivity} *
                        detectorA.inputStdDev * detectorA.inputStdDev;
  add(detectorA.inputActivity, expectedA.x, expectedA.y);
  xx += spread;
  yy += spread;
  const int32 count = detectorA.nodeCount();
  const int32 columns = mapsA.width() / count;
  for (int32 row = 0; row < mapsA.height(); ++row) {
    for (int32 column = 0; column < columns; ++column) {
      // The maps are interleaved: of 3 landmarks, number 1 has its column 2 at pixel 1 + 2 * 3 =
      // 7. The exponent turns the byte back into a number, so 64 at -6 is 1.
      const float number = static_cast<float>(
          std::ldexp(mapsA.pixel(indexA + column * count, row), mapsA.exp));
      const float over = std::max(number - detectorA.zeroAct, 0.0f);
      add(static_cast<float>(scale * over), column, row);
    }
  }

  // Without any weight the sums are 0 and stay so, which gives precision and evidence 0 instead of
  // NaN.
  const double norm = sum > 0 ? 1 / sum : 1;
  x *= norm;
  y *= norm;
  // The squares need the finished means, so x and y are divided first.
  xx = xx * norm - x * x;
  xy = xy * norm - x * y;
  yy = yy * norm - y * y;
  const double det = xx * yy - xy * xy;
  // If all weight lies on one point or line, the covariance has no inverse, and the spot gets
  // precision 0.
  const double inverse = det > 0 ? detectorA.precision / det : 0;
  const auto cross = static_cast<float>(-xy * inverse);
  vin_Spot spot;
  spot.mean = {static_cast<float>(x), static_cast<float>(y)};
  spot.precision = {static_cast<float>(yy * inverse), cross, cross,
                    static_cast<float>(xx * inverse)};
  spot.evidence = static_cast<float>(sum);
  return spot;
}

FACE_NAMESPACE_END
