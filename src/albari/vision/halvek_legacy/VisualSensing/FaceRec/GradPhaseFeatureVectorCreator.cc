#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/GradPhaseFeatureVectorCreator.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/APhSpcCueImg.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/HomCueArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MapVector.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kProcess[] =
    "void vfr_GradPhaseFeatureVectorCreator::process( const eim_Image& imageA, "
    "const egp_SpatialGraph& graphA, ets_FloatVec& vecA ) const";

constexpr int32 kMostDisplacements = 1024;

}  // namespace

// The wavelets of one frequency.
struct vfr_GradPhaseFeatureVectorCreator::Level {
  egc_APhSpcCueImg cueImage;
  float radius = 0;  // In pixels.
};

float vfr_GradPhaseFeatureVectorCreator::process(const eim_Image& imageA,
                                                 const egp_SpatialGraph& graphA,
                                                 ets_FloatVec& vecA) const {
  if (!gaborParam.isCompact()) {
    throw ert_Error(
        "%s:\ngabor parameters must be specified in compact form (levels, "
        "directions, ...)",
        kProcess);
  }
  if (displacements < 0 || displacements > kMostDisplacements) {
    throw ert_Error("%s:\n%i displacements are out of range [0, %i]", kProcess,
                    displacements, kMostDisplacements);
  }
  const Face face = align(imageA, graphA, kProcess);
  std::vector<Level> levels(static_cast<size_t>(gaborParam.levels()));
  double frequency = gaborParam.maximum();
  for (Level& level : levels) {
    if (!(frequency > 0)) throw ert_Error("%s:\nwaves without end", kProcess);
    egc_GaborParam param;
    param.init(1, gaborParam.directions(), frequency, 1, gaborParam.sigma(),
               gaborParam.precision());
    level.cueImage.init(face.image, param);
    level.radius = static_cast<float>(radius * 2 * M_PI / frequency);
    frequency *= gaborParam.factor();
  }

  vecA.clear();
  for (int32 i = 0; i < face.nodes.size(); ++i) {
    for (const Level& level : levels) {
      addRests(level, face.nodes[i], face.isMirrored[i], vecA);
    }
  }
  ets_mapVector(vectorMap, vecA);
  return 1;
}

void vfr_GradPhaseFeatureVectorCreator::addRests(const Level& levelA,
                                                 const ets_Float2DVec& nodeA,
                                                 bool isMirroredA,
                                                 ets_FloatVec& vecA) const {
  ege_Cluster2D points;
  points.add(nodeA);
  for (int32 i = 0; i < displacements; ++i) {
    const double angle = i * 2 * M_PI / displacements;
    const auto x = static_cast<float>(levelA.radius * std::cos(angle));
    const auto y = static_cast<float>(levelA.radius * std::sin(angle));
    points.add(nodeA + ets_Float2DVec(isMirroredA ? -x : x, y));
  }
  egc_APhHomCueArr jets;
  levelA.cueImage.extractCues(points, jets);
  const egc_GaborParam& param = jets.gaborParam();

  const auto addBetween = [&](int32 fromA, int32 toA) {
    const ets_Float2DVec way = points[toA] - points[fromA];
    for (int32 i = 0; i < param.size(); ++i) {
      // In a mirror, direction 0 looks the other way, and the others change
      // places. Wave vectors count y upwards.
      const int32 direction = isMirroredA && i > 0 ? param.size() - i : i;
      const ets_Float2DVec& k = param.k(direction);
      const float rest =
          radians(jets.jet(toA)[direction].phase -
                  ebs_Phase::fromRadians(k.x * way.x - k.y * way.y) -
                  jets.jet(fromA)[direction].phase);
      vecA.append(isMirroredA && i == 0 ? -rest : rest);
    }
  };
  for (int32 i = 1; i <= displacements; ++i) {
    addBetween(0, i);
    if (triangles) addBetween(i == 1 ? displacements : i - 1, i);
  }
}

FACE_NAMESPACE_END
