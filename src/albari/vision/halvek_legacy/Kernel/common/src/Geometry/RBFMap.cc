#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/RBFMap.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatMat.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MatUtil.h"

FACE_NAMESPACE_BEGIN

namespace {

// Faces have some hundred. Files could hold so many that fitting them takes all
// memory, and hours.
constexpr int32 kMaxPoints = 2048;

constexpr float ets_Float2DVec::*kAxes2D[] = {&ets_Float2DVec::x,
                                              &ets_Float2DVec::y};
constexpr float ets_Float3DVec::*kAxes3D[] = {
    &ets_Float3DVec::x, &ets_Float3DVec::y, &ets_Float3DVec::z};

constexpr auto& axes(const ets_Float2DVec*) { return kAxes2D; }
constexpr auto& axes(const ets_Float3DVec*) { return kAxes3D; }
template <typename Vec>
constexpr auto& kAxes = axes(static_cast<const Vec*>(nullptr));

// At the point itself 0, whatever the width.
double distanceInWidths(double squaredDistanceA, double squaredWidthA) {
  return squaredDistanceA == 0 ? 0
                               : std::sqrt(squaredDistanceA / squaredWidthA);
}

// How strong a point pulls at a squared distance.
double pull(ege_RBFType typeA, double squaredDistanceA, double squaredWidthA) {
  switch (typeA) {
    case ege_RBF_IDENTITY:
      return 0;
    case ege_RBF_LINEAR:
      return std::sqrt(squaredDistanceA);
    case ege_RBF_THIN_PLATE_SPLINE:
      if (squaredDistanceA == 0) return 0;
      return squaredDistanceA * 0.5 * std::log(squaredDistanceA);
    case ege_RBF_GAUSSIAN:
    case ege_RBF_GAUSSIAN_AUTO:
    case ege_RBF_GAUSSIAN_AUTO_LOCAL: {
      const double t = distanceInWidths(squaredDistanceA, squaredWidthA);
      return std::exp(-t * t);
    }
    case ege_RBF_TRANS_FUNC: {
      const double t = distanceInWidths(squaredDistanceA, squaredWidthA);
      return t <= 1 ? 1 - t * t * (3 - 2 * t) : 0;
    }
    case ege_RBF_ONE_SIDE_CUBIC_SPLINE: {
      const double t = distanceInWidths(squaredDistanceA, squaredWidthA);
      if (t <= 0.5) return 6 * (t - 1) * t * t + 1;
      return t <= 1 ? 2 * (1 - t) * (1 - t) * (1 - t) : 0;
    }
    case ege_RBF_HAIRY:
    case ege_RBF_HAIRY_AUTO:
    case ege_RBF_HAIRY_AUTO_LOCAL:
      return std::sqrt(squaredDistanceA + squaredWidthA);
  }
  throw ert_Error(
      "estimateRBFTransform: undefined radial basis function type '%d'", typeA);
}

// From a point to the closest of the first ones, itself left out.
template <typename Cluster>
float squaredDistanceToOthers(const Cluster& clusterA, int32 indexA,
                              int32 countA) {
  double smallest = std::numeric_limits<float>::max();
  for (int32 i = 0; i < countA; ++i) {
    if (i == indexA) continue;
    smallest = std::min(smallest, (clusterA[indexA] - clusterA[i]).norm2());
  }
  return static_cast<float>(smallest);
}

[[noreturn]] void raiseSingular() {
  throw ert_Error("init: matrix inversion failed for xCoeffs.\n");
}

// Of a share of the points' distance from their centre.
template <typename Cluster>
double squaredShare(double shareA, const Cluster& clusterA) {
  const auto center = clusterA.center();
  double squares = 0;
  for (const auto& point : clusterA) squares += (point - center).norm2();
  return shareA * shareA * squares / clusterA.size();
}

}  // namespace

template <typename Self, typename Cluster, typename Alt, typename VectorMap>
esm_InStream& ege_TmplRBFMap<Self, Cluster, Alt, VectorMap>::read(
    esm_InStream& inA) {
  isFittedE = false;
  return ebs_TmplRecord<Self, VectorMap>::read(inA);
}

template <typename Self, typename Cluster, typename Alt, typename VectorMap>
void ege_TmplRBFMap<Self, Cluster, Alt, VectorMap>::free() {
  srcClusterE.free();
  dstClusterE.free();
  isFittedE = false;
}

template <typename Self, typename Cluster, typename Alt, typename VectorMap>
void ege_TmplRBFMap<Self, Cluster, Alt, VectorMap>::init() const {
  isFittedE = false;
  if (srcClusterE.size() != dstClusterE.size()) {
    throw ert_Error(
        "void %s::init() const: source and destination clusters have "
        "incompatible size '%d' '%d'",
        Self::staticClassId().name, srcClusterE.size(), dstClusterE.size());
  }
  altE = srcClusterE.alt(dstClusterE, altTypeE);
  pullsE.clear();
  const int32 dimensions = std::size(kAxes<Vec>);
  if (typeE != ege_RBF_IDENTITY && srcClusterE.size() > dimensions) {
    if (srcClusterE.size() > kMaxPoints) {
      throw ert_RangeError("void %s::init() const: '%i' points are too many",
                           Self::staticClassId().name, srcClusterE.size());
    }
    const Cluster targets = takePoints();
    fitWidths();
    fitPulls(targets);
  }
  isFittedE = true;
}

// Returns where the points that pull shall go. Of two at one place, as on
// closed lips, only the first one does.
template <typename Self, typename Cluster, typename Alt, typename VectorMap>
Cluster ege_TmplRBFMap<Self, Cluster, Alt, VectorMap>::takePoints() const {
  // What maps may have left between points at one place, and how far lips and
  // lids open.
  const double rounding = squaredShare(1e-4, srcClusterE);
  const double opening = squaredShare(0.3, dstClusterE);
  Cluster targets;
  pointsE.free();
  for (int32 i = 0; i < srcClusterE.size(); ++i) {
    int32 twin = 0;
    while (twin < pointsE.size() &&
           (srcClusterE[i] - pointsE[twin]).norm2() > rounding) {
      ++twin;
    }
    if (twin == pointsE.size()) {
      pointsE.add(srcClusterE[i]);
      targets.add(dstClusterE[i]);
    } else if ((dstClusterE[i] - targets[twin]).norm2() > opening) {
      raiseSingular();
    }
  }
  return targets;
}

template <typename Self, typename Cluster, typename Alt, typename VectorMap>
void ege_TmplRBFMap<Self, Cluster, Alt, VectorMap>::fitWidths() const {
  const int32 count = pointsE.size();
  squaredWidthsE.size(count, false);
  if (typeE == ege_RBF_GAUSSIAN_AUTO_LOCAL ||
      typeE == ege_RBF_HAIRY_AUTO_LOCAL) {
    // Each looks only at the points before it, the first one at all.
    for (int32 i = 0; i < count; ++i) {
      squaredWidthsE[i] =
          squaredDistanceToOthers(pointsE, i, i == 0 ? count : i);
    }
    return;
  }
  if (typeE == ege_RBF_GAUSSIAN_AUTO || typeE == ege_RBF_HAIRY_AUTO) {
    float smallest = std::numeric_limits<float>::max();
    for (int32 i = 1; i < count; ++i) {
      smallest = std::min(smallest, squaredDistanceToOthers(pointsE, i, i));
    }
    sigmaE = std::sqrt(smallest);
  }
  squaredWidthsE.fill(sigmaE * sigmaE);
}

// Solves for the pulls that close the gaps at all points.
template <typename Self, typename Cluster, typename Alt, typename VectorMap>
void ege_TmplRBFMap<Self, Cluster, Alt, VectorMap>::fitPulls(
    const Cluster& targetsA) const {
  const int32 count = pointsE.size();
  const int32 dimensions = std::size(kAxes<Vec>);
  ets_FloatMat mat(count, count);
  ets_FloatMat gaps(dimensions, count);
  for (int32 i = 0; i < count; ++i) {
    for (int32 j = 0; j <= i; ++j) {
      const double distance = (pointsE[i] - pointsE[j]).norm2();
      mat[i][j] = mat[j][i] =
          static_cast<float>(pull(typeE, distance, squaredWidthsE[i]));
    }
    const Vec gap = targetsA[i] - altE.map(pointsE[i]);
    for (int32 axis = 0; axis < dimensions; ++axis) {
      gaps[i][axis] = gap.*kAxes<Vec>[axis];
    }
  }
  if (!ets_eliminate(mat, gaps)) raiseSingular();
  pullsE.size(count, false);
  for (int32 i = 0; i < count; ++i) {
    for (int32 axis = 0; axis < dimensions; ++axis) {
      pullsE[i].*kAxes<Vec>[axis] = gaps[i][axis];
    }
  }
}

template <typename Self, typename Cluster, typename Alt, typename VectorMap>
const Alt& ege_TmplRBFMap<Self, Cluster, Alt, VectorMap>::alt() const {
  if (!isFittedE) init();
  return altE;
}

template <typename Self, typename Cluster, typename Alt, typename VectorMap>
const VectorMap& ege_TmplRBFMap<Self, Cluster, Alt, VectorMap>::map(
    const Vec& inA, Vec& outA) const {
  Vec mapped = alt().map(inA);
  for (int32 i = 0; i < pullsE.size(); ++i) {
    const double distance = (inA - pointsE[i]).norm2();
    mapped += pullsE[i] *
              static_cast<float>(pull(typeE, distance, squaredWidthsE[i]));
  }
  outA = mapped;
  return *this;
}

template class ege_TmplRBFMap<ege_RBFMap2D, ege_Cluster2D, ets_Float2DAlt,
                              ets_VectorMap2D>;
template class ege_TmplRBFMap<ege_RBFMap3D, ege_Cluster3D, ets_Float3DAlt,
                              ets_VectorMap3D>;

FACE_NAMESPACE_END
