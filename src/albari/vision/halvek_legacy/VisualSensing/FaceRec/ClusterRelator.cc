/*
 * Rates how alike two clusters, or a cue and a cluster, are. vfr_StdClusterRelator feeds the
 * similarities of single pairs into a Norm and asks it for one value, drawing samples if two
 * clusters have too many pairs. vfr_SimMapClusterRelator leaves the comparison to the relator it
 * holds and, where its switches say so, passes the result through sizeMap together with the number
 * of pairs or cues.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/ClusterRelator.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Random.h"

FACE_NAMESPACE_BEGIN

namespace {

// Makes one similarity of many.
class Norm {
 public:
  void add(float simA) {
    ++countE;
    sumE += simA;
    squaresE += double{simA} * simA;
    maxE = std::max(maxE, simA);
  }
  // Of 0.9, 0.6 and 0 the maximum is 0.9, the mean 0.5 and the root mean square sqrt(1.17 / 3),
  // about 0.62. Without any similarity it is 0, which also avoids dividing by zero.
  float value(vfr_SimNorm simNormA) const {
    if (countE == 0) return 0;
    switch (simNormA) {
      case vfr_SIM_NORM_MAX:
        return maxE;
      case vfr_SIM_NORM_AVG:
        return static_cast<float>(sumE / countE);
      case vfr_SIM_NORM_RMS:
        return static_cast<float>(std::sqrt(squaresE / countE));
    }
    // Reached by numbers that are none of the enumerators.
    return 0;
  }

 private:
  double countE = 0, sumE = 0, squaresE = 0;
  // Starts at 0, so the maximum is never negative.
  float maxE = 0;
};

int64 countPairs(const ebs_ObjectCollection& cluster1A,
                 const ebs_ObjectCollection& cluster2A) {
  // Two clusters of 100000 cues have 10^10 pairs, too many for int32.
  return int64{cluster1A.size()} * cluster2A.size();
}

// Any cue of the cluster.
const evc_Cue& randomCue(const ebs_ObjectCollection& clusterA, uint32& stateA) {
  constexpr int64 kEnd = 0x7fffffff;  // Of the numbers.
  stateA = ebs_nextRandom(stateA);
  // Scales the number to an index: with three cues, 1073741823 gives 3 * 1073741823 / 2147483647 =
  // 1. The cluster must not be empty.
  return clusterA.elementAs<evc_Cue>(
      static_cast<int32>(int64{clusterA.size()} * stateA / kEnd));
}

}  // namespace

float vfr_StdClusterRelator::compareClusters(
    const evc_Relator& relatorA, const ebs_ObjectCollection& cluster1A,
    const ebs_ObjectCollection& cluster2A) const {
  const int32 cap = compareClustersPairsCap;
  if (cap < 1 && cap != -1) {
    throw ert_Error(
        "%s:\ninvalid pairs cap '%i'",
        "float vfr_StdClusterRelator::compareClusters( const evc_Relator& "
        "relatorA, const ebs_ObjectCollection& cluster1A, const "
        "ebs_ObjectCollection& cluster2A ) const",
        cap);
  }
  Norm norm;
  // With exactly cap pairs it already draws samples, which may repeat some pairs and miss others.
  // Empty clusters have 0 pairs and end up here, so randomCue never gets one.
  if (cap == -1 || countPairs(cluster1A, cluster2A) < cap) {
    for (int32 i = 0; i < cluster1A.size(); ++i) {
      const auto& cue1 = cluster1A.elementAs<evc_Cue>(i);
      for (int32 j = 0; j < cluster2A.size(); ++j) {
        norm.add(relatorA.sim(cue1, cluster2A.elementAs<evc_Cue>(j)));
      }
    }
  } else {
    // Starts anew in each call, so the same clusters get the same samples.
    uint32 state = 0;
    for (int32 i = 0; i < cap; ++i) {
      // Drawn in a statement of its own: C++ leaves the order of arguments open, and both draws
      // advance the same state.
      const evc_Cue& cue1 = randomCue(cluster1A, state);
      norm.add(relatorA.sim(cue1, randomCue(cluster2A, state)));
    }
  }
  return norm.value(compareClustersNorm);
}

float vfr_StdClusterRelator::compareToCluster(
    const evc_Relator& relatorA, const evc_Cue& cueA,
    const ebs_ObjectCollection& clusterA) const {
  Norm norm;
  for (int32 i = 0; i < clusterA.size(); ++i) {
    norm.add(relatorA.sim(cueA, clusterA.elementAs<evc_Cue>(i)));
  }
  return norm.value(compareToClusterNorm);
}

esm_InStream& vfr_SimMapClusterRelator::read(esm_InStream& inA) {
  ebs_TmplRecord::read(inA);
  // Needs the fields read first; a file with settings that do not fit raises here instead of at
  // the first comparison.
  checkConsistency();
  return inA;
}

void vfr_SimMapClusterRelator::checkConsistency() const {
  constexpr const char* kSignature =
      "void vfr_SimMapClusterRelator::checkConsistency() const";
  const ebs_Object* const relator = clusterRelator.object();
  // The reference can hold any object, so its class is checked too.
  if (relator == nullptr || ebs_cast<evc_ClusterRelator>(*relator) == nullptr) {
    throw ert_Error("%s:\nmissing or incorrect clusterRelatorE", kSignature);
  }
  sizeMap.checkConsistency(kSignature);
}

float vfr_SimMapClusterRelator::compareClusters(
    const evc_Relator& relatorA, const ebs_ObjectCollection& cluster1A,
    const ebs_ObjectCollection& cluster2A) const {
  const float sim = clusterRelator.object<evc_ClusterRelator>().compareClusters(
      relatorA, cluster1A, cluster2A);
  if (!applyToCompareClusters) return sim;
  // The size is the number of pairs here, 6 for clusters of 2 and 3, but the number of cues in
  // compareToCluster.
  const auto pairs = static_cast<double>(countPairs(cluster1A, cluster2A));
  return static_cast<float>(sizeMap.map(sim, pairs));
}

float vfr_SimMapClusterRelator::compareToCluster(
    const evc_Relator& relatorA, const evc_Cue& cueA,
    const ebs_ObjectCollection& clusterA) const {
  const float sim =
      clusterRelator.object<evc_ClusterRelator>().compareToCluster(
          relatorA, cueA, clusterA);
  if (!applyToCompareToCluster) return sim;
  return static_cast<float>(sizeMap.map(sim, clusterA.size()));
}

FACE_NAMESPACE_END
