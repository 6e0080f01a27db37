/*
 * Searches clustered cues in two steps: the probe is compared with every centre, then with the
 * members of the most similar clusters. Both steps feed one vcs_BestCues, so centres can be
 * results too. The prepared state has to come from a derived class, as the methods that would fill
 * it here raise an error.
 */
#include "albari/vision/halvek_legacy/VisualSensing/CueSearcher/RandomFlatCluster.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/VisualSensing/CueSearcher/BestCues.h"

FACE_NAMESPACE_BEGIN

namespace {

[[noreturn]] void raiseNoThreads(const char* signatureA) {
  throw ert_Error(
      "%s:\nThis function uses the Threads library.\nPlease make sure "
      "tql_SDK_DISABLE_THREADS is not defined",
      signatureA);
}

}  // namespace

void vcs_RandomFlatCluster::assign(const ebs_ObjectCollection&,
                                   const evc_Relator&) {
  raiseNoThreads(
      "void vcs_RandomFlatCluster::assign( const ebs_ObjectCollection& "
      "cueArrA, const evc_Relator& relatorA )");
}

int32 vcs_RandomFlatCluster::clusterStep(float*) {
  raiseNoThreads("int32 vcs_RandomFlatCluster::clusterStep()");
}

void vcs_RandomFlatCluster::saveClusterData(esm_OutStream&) const {
  raiseNoThreads(
      "void vcs_RandomFlatCluster::saveClusterData( esm_OutStream& outA ) "
      "const");
}

void vcs_RandomFlatCluster::loadClusterData(esm_InStream&) {
  raiseNoThreads(
      "void vcs_RandomFlatCluster::loadClusterData( esm_InStream& inA )");
}

int32 vcs_RandomFlatCluster::search(const evc_Cue& probeA, int32 sizeA,
                                    ebs_IntArr& idxArrA,
                                    ebs_FloatArr& simArrA) const {
  constexpr const char* kSignature =
      "int32 vcs_RandomFlatCluster::search( const evc_Cue& probeA, int32 "
      "sizeA, ebs_IntArr& idxArrA, ebs_FloatArr& simArrA ) const";
  // Binds by position, so the names must keep the order of the fields in Prepared.
  const auto& [relatorRef, cues, members, starts, centreCount, isReady] =
      static_cast<const Prepared&>(preparedE);
  // Comes first because isReady is true by default, so that flag does not reveal a missing
  // assignment.
  if (!relatorRef.ptr) {
    throw ert_Error("%s:\nrelator missing ('assign' was not called)",
                    kSignature);
  }
  if (!isReady) {
    throw ert_Error(
        "%s:\nSearch engine is not ready for search; assignment and/or "
        "clustering missing",
        kSignature);
  }
  if (static_cast<int32>(cues.size()) != members.size()) {
    throw ert_Error(
        "%s:\nIndex array mismatch (possibly incorrct cluster data loaded)",
        kSignature);
  }

  const auto& relator = relatorRef.object<evc_Relator>();
  vcs_BestCues best(sizeA);
  // Has room for all centres, so that the list can be cut to the number to visit later.
  vcs_BestCues bestCentres(centreCount);
  for (int32 i = 0; i < centreCount; ++i) {
    const float sim = relator.sim(probeA, *cues[members[i]]);
    // Centres are offered here because the ranges in starts do not contain them.
    best.offer(members[i], sim);
    bestCentres.offer(i, sim);
  }
  const float share = static_cast<float>(clusters) * searchDensity;
  // 40 clusters at a density of 0.25 give 10.
  const auto wanted = static_cast<int32>(std::lrint(share));
  ebs_IntArr centres;
  ebs_FloatArr centreSims;
  // At least one cluster is visited, unless no centre was accepted, as when all similarities are
  // NaN. The minimum must therefore be taken last.
  const int32 visited =
      std::min(std::max(wanted, 1), bestCentres.finish(centres, centreSims));
  for (int32 i = 0; i < visited; ++i) {
    const int32 centre = centres[i];
    // Needs one more start than there are centres, to end the last cluster.
    for (int32 k = starts[centre]; k < starts[centre + 1]; ++k) {
      best.offer(members[k], relator.sim(probeA, *cues[members[k]]));
    }
  }
  return best.finish(idxArrA, simArrA);
}

FACE_NAMESPACE_END
