/*
 * Finds the neighbours of cues by filling a similarity cache within the memory limit. Settings
 * that were given for the cache are copied first, then the filter of the operation, the limit and
 * the threshold are applied on top. If too few rows had room, findNeighbours returns false and
 * leaves neighboursA as it was.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/Clusterer.h"

FACE_NAMESPACE_BEGIN

bool vcr_Clusterer::findNeighbours(vcr_ClusterFunction functionA,
                                   const vcr_CueInfoBase& cueInfoBaseA,
                                   vcr_Neighbours& neighboursA) const {
  ert_TmplPtr<vcr_SimCache> simCache;
  simCache.create();
  const ebs_String function =
      ebs_String("int32 vcr_Clusterer::") + vcr_name(functionA) +
      "( float thrA, vcr_CueInfoBase& cueInfoBaseA ) const";
  if (const auto* const settings = cacheSettings<vcr_SimCache>(function)) {
    *simCache = *settings;
  }
  const vcr_PairFilter filter = vcr_pairFilter(functionA);
  simCache->filter.skipBothClustered |= filter.skipBothClustered;
  simCache->filter.skipUnequalClusterId |= filter.skipUnequalClusterId;
  simCache->maxCacheBytes = memoryLimitE;
  simCache->create(neighboursA.thr, cueInfoBaseA);
  cacheBytesE.value = simCache->bytes();
  const auto rows = static_cast<float>(simCache->rows.size());
  // At least 1, so that an empty base gives a coverage of 0 and no division by zero.
  const auto records = static_cast<float>(std::max(cueInfoBaseA.size(), 1));
  coverageE.value = rows / records;
  if (coverageE.value < minCacheCoverageE) return false;

  for (const vcr_IdxSimArr& row : simCache->rows) {
    neighboursA.rows.push_back(&row);
  }
  // The rows are pointers into the cache, which would be gone at return without this owner.
  neighboursA.owner = simCache.objectPtr;
  return true;
}

FACE_NAMESPACE_END
