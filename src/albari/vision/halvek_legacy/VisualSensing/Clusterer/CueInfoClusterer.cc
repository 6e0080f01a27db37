/*
 * Runs the three cluster functions on an array of cue infos and leaves the similarities to the
 * virtual findNeighbours. Each one copies the cues that take part into a base, clusters them there
 * by small numbers from 0, and writes ids and confidences back through sourceIndex. New clusters
 * get ids that no cue had before, while assigning and merging keep earlier ids. Merging reduces
 * each cluster to its centre and runs the creating function on the centres.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/CueInfoClusterer.h"

FACE_NAMESPACE_BEGIN

namespace {

// Sets the results of the whole array before any clustering, since create may leave cues out and
// writeBack then skips them. They keep their earlier id with confidence 1, or 0 and 0 if they had
// none. The same values remain if a function returns early.
vcr_CueInfoBase makeBase(const evc_Relator& relatorA, vcr_IdInclusionMode modeA,
                         evc_CueInfoArr& cueInfoArrA) {
  for (evc_CueInfo& info : cueInfoArrA) {
    info.outClusterId = info.inClusterId;
    info.outConfidence = info.inClusterId != 0 ? 1 : 0;
  }
  vcr_CueInfoBase base(relatorA);
  base.create(cueInfoArrA, modeA);
  return base;
}

// clusterIdA( id ) is what callers know the cluster as.
template <typename ClusterId>
void writeBack(const vcr_CueInfoBase& baseA, const ClusterId& clusterIdA,
               evc_CueInfoArr& cueInfoArrA) {
  // Records are not in the order of the array, so sourceIndex finds the right info. A negative
  // number becomes 0 without a call to clusterIdA, which could not look it up.
  for (const vcr_CueInfo& record : baseA) {
    evc_CueInfo& info = cueInfoArrA[record.sourceIndex];
    info.outClusterId = record.id < 0 ? 0 : clusterIdA(record.id);
    info.outConfidence = record.confidence;
  }
}

// For functions that make no new cluster numbers, so that each one is still an index of idMap.
// With earlier ids 5, 7 and 10, number 1 goes back as 7. testIdMap comes first, because the lookup
// in writeBack has no check of its own.
void writeBackOldIds(const vcr_CueInfoBase& baseA,
                     evc_CueInfoArr& cueInfoArrA) {
  ebs_Int64Arr map;
  baseA.idMap(map);
  baseA.testIdMap(map);
  writeBack(
      baseA, [&](int32 idA) { return map[idA]; }, cueInfoArrA);
}

// A negative or NaN thrA selects the default, and the outcome is held within 0 and 1: with a
// default of 0.7, -1 gives 0.7 and 1.4 gives 1.
float usableThr(float thrA, float defaultA) {
  const float thr = thrA >= 0 ? thrA : defaultA;
  return thr <= 1 ? std::max(thr, 0.f) : 1;
}

}  // namespace

// The names are in the order of the enum, whose value is the index. Distributed jobs store such a
// name and turn it back into the function, so both sides depend on it.
const char* vcr_name(vcr_ClusterFunction functionA) {
  constexpr const char* kNames[] = {"createClusters", "assignClusters",
                                    "mergeClusters"};
  return kNames[functionA];
}

// Assigning leaves existing clusters as they are, so pairs of clustered cues are of no use.
// Merging first looks for centres, which takes pairs within one cluster; centres are compared with
// each other later, by the creating function. That one needs every pair.
vcr_PairFilter vcr_pairFilter(vcr_ClusterFunction functionA) {
  vcr_PairFilter filter;
  filter.skipBothClustered = functionA == vcr_ASSIGN;
  filter.skipUnequalClusterId = functionA == vcr_MERGE;
  return filter;
}

int32 vcr_CueInfoClusterer::createClusterSubSet(
    const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA,
    int32 countA, ebs_IntArr& indexArrA) const {
  const ebs_Object* const fallback = fallbackClusterer.object();
  if (fallback == nullptr) {
    throw ert_Error(
        "int32 %s::createClusterSubSet( .... ) const:\nNo fallback clusterer "
        "was defined. Function is not available with this clusterer module.",
        classId().name);
  }
  // The reference can hold an object of any class, so its type is tested at the time of use.
  const auto* const clusterer = ebs_cast<evc_Clusterer>(*fallback);
  if (clusterer == nullptr) {
    throw ert_Error(
        "int32 %s::createClusterSubSet( .... ) const:\nInvalid fallback "
        "clusterer (%s)",
        classId().name, fallback->classId().name);
  }
  return clusterer->createClusterSubSet(cueArrA, relatorA, countA, indexArrA);
}

int32 vcr_CueInfoClusterer::createClusters(const evc_Relator& relatorA,
                                           float thrA,
                                           evc_CueInfoArr& cueInfoArrA) const {
  vcr_CueInfoBase base = makeBase(relatorA, vcr_UNCLUSTERED_CUES, cueInfoArrA);
  if (base.size() == 0) return 0;
  const int32 clusters = createClusters(thrA, base);
  if (clusters < 0) return -1;
  // srcIdFrq also counts the clustered cues that are not in this base, so their ids are avoided
  // too. With 1, 2, 3 and 10 taken, new clusters 0 to 2 become 4 to 6.
  const int64 first = base.freeIdOffset(base.maxId());
  writeBack(
      base, [&](int32 idA) { return first + idA; }, cueInfoArrA);
  return clusters;
}

int32 vcr_CueInfoClusterer::assignClusters(const evc_Relator& relatorA,
                                           float thrA,
                                           evc_CueInfoArr& cueInfoArrA) const {
  vcr_CueInfoBase base = makeBase(relatorA, vcr_ALL_CUES, cueInfoArrA);
  // Without any earlier cluster there is nothing to join, even if the base has records.
  if (base.srcIdFrq.size() == 0) return 0;
  if (assignClusters(thrA, base) < 0) return -1;
  writeBackOldIds(base, cueInfoArrA);
  return cueInfoArrA.assignedCount();
}

int32 vcr_CueInfoClusterer::mergeClusters(const evc_Relator& relatorA,
                                          float thrA,
                                          evc_CueInfoArr& cueInfoArrA) const {
  vcr_CueInfoBase base = makeBase(relatorA, vcr_CLUSTERED_CUES, cueInfoArrA);
  if (base.size() == 0) return 0;
  // Counted now, because merging changes the numbers in the base: 5 clusters that become 3 give 2.
  const int32 before = base.clusters();
  if (mergeClusters(thrA, base) < 0) return -1;
  writeBackOldIds(base, cueInfoArrA);
  return before - base.clusters();
}

int32 vcr_CueInfoClusterer::createClusters(
    float thrA, vcr_CueInfoBase& cueInfoBaseA) const {
  // Centres passed in by mergeClusters still carry their old cluster.
  for (vcr_CueInfo& record : cueInfoBaseA) record.id = -1;
  vcr_Neighbours neighbours;
  neighbours.thr = usableThr(thrA, minSimThr);
  if (!findNeighbours(vcr_CREATE, cueInfoBaseA, neighbours)) return -1;
  return vcr_Clustering(neighbours, maxSimThr, cueInfoBaseA).create();
}

int32 vcr_CueInfoClusterer::assignClusters(
    float thrA, vcr_CueInfoBase& cueInfoBaseA) const {
  vcr_Neighbours neighbours;
  neighbours.thr = usableThr(thrA, minSimThr);
  if (!findNeighbours(vcr_ASSIGN, cueInfoBaseA, neighbours)) return -1;
  vcr_Clustering(neighbours, maxSimThr, cueInfoBaseA).assign();
  return 0;
}

// Clusters merge if the cues in their centres make a cluster.
int32 vcr_CueInfoClusterer::mergeClusters(float thrA,
                                          vcr_CueInfoBase& cueInfoBaseA) const {
  const float thr = usableThr(thrA, minSimThr);
  std::vector<int32> centres;
  {
    // The block ends the life of these neighbours before createClusters gathers those of the
    // centres; the indices are all that is needed from them.
    vcr_Neighbours neighbours;
    neighbours.thr = thr;
    if (!findNeighbours(vcr_MERGE, cueInfoBaseA, neighbours)) return -1;
    centres = vcr_Clustering(neighbours, maxSimThr, cueInfoBaseA).centres();
  }
  // Brings a -1 to the front for the test below. It also keeps the order of the base, where
  // records of one repel group must stay side by side, and lets centres[i] and centreBase[i] mean
  // the same cue.
  std::sort(centres.begin(), centres.end());
  if (centres.empty() || centres.front() == -1) {
    throw ert_Error(
        "int32 %s::mergeClusters( float thrA, vcr_CueInfoBase& cueInfoBaseA%s "
        ") "
        "const:\nindexing failure",
        classId().name,
        hasProcessorSupport() ? ", const vcr_ClustererCache& cacheA" : "");
  }

  vcr_CueInfoBase centreBase(*cueInfoBaseA.relator);
  for (const int32 centre : centres) {
    centreBase.append(cueInfoBaseA[centre]);
  }
  // The nested call may overwrite the figure, so the larger of the two steps is what memoryUsage
  // reports.
  const int64 bytes = cacheBytesE.value;
  const int32 mergedClusters = createClusters(thr, centreBase);
  if (mergedClusters < 0) return -1;
  cacheBytesE.value = std::max<int64>(bytes, cacheBytesE.value);

  // Of those that merge, the lowest number stays.
  std::vector<int32> merged(centres.size());
  // Starts above any old number, so the first std::min takes effect. If the centres of clusters 1
  // and 3 fall into new cluster 0, lowest[0] becomes 1 and the records of 3 move to 1.
  std::vector<int32> lowest(static_cast<size_t>(mergedClusters),
                            centreBase.size());
  for (int32 i = 0; i < centreBase.size(); ++i) {
    const int32 old = cueInfoBaseA[centres[i]].id;
    merged[old] = centreBase[i].id;
    // This centre joined no other, so its cluster keeps its number.
    if (merged[old] == -1) continue;
    lowest[merged[old]] = std::min(lowest[merged[old]], old);
  }
  // Old numbers index merged, so each record needs one from 0 to below centres.size().
  for (vcr_CueInfo& record : cueInfoBaseA) {
    if (merged[record.id] != -1) record.id = lowest[merged[record.id]];
  }
  return 0;
}

FACE_NAMESPACE_END
