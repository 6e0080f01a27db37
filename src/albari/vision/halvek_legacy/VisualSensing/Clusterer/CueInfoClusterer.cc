#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/CueInfoClusterer.h"

#include <map>
#include <utility>

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SowGrow.h"

FACE_NAMESPACE_BEGIN

namespace {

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
  for (const vcr_CueInfo& record : baseA) {
    evc_CueInfo& info = cueInfoArrA[record.sourceIndex];
    info.outClusterId = record.id < 0 ? 0 : clusterIdA(record.id);
    info.outConfidence = record.confidence;
  }
}

void writeBackOldIds(const vcr_CueInfoBase& baseA,
                     evc_CueInfoArr& cueInfoArrA) {
  ebs_Int64Arr map;
  baseA.idMap(map);
  baseA.testIdMap(map);
  writeBack(
      baseA, [&](int32 idA) { return map[idA]; }, cueInfoArrA);
}

struct Pair {
  float sim;
  int32 index1, index2;
};

// Of records in one cluster, the most similar ones first. Without rivals, all
// of a cluster belong together, however similar they are. Else all that links
// two of them may be a rival of both.
std::vector<Pair> pairsToMerge(const vcr_CueInfoBase& baseA, float thrA,
                               bool hasRivalsA) {
  std::vector<Pair> pairs;
  for (int32 i = 0; i < baseA.size(); ++i) {
    for (int32 j = 0; j < i; ++j) {
      if (baseA[i].id == -1 || baseA[i].id != baseA[j].id) continue;
      const float sim = hasRivalsA ? baseA.sim(i, j) : 0;
      if (!hasRivalsA || sim > thrA) pairs.push_back({sim, i, j});
    }
  }
  std::stable_sort(
      pairs.begin(), pairs.end(),
      [](const Pair& aA, const Pair& bA) { return aA.sim > bA.sim; });
  return pairs;
}

// Whether the second cluster is of the first one's person, whom some picture
// shows twice. In large clusters, some of the cues tell.
bool areOnePerson(const vcr_CueInfoBase& baseA, float thrA,
                  const std::vector<int32>& cluster1A,
                  const std::vector<int32>& cluster2A) {
  constexpr size_t kEnough = 100;
  std::vector<int32> cues;
  ebs_IntArr ids;
  for (const auto* const cluster : {&cluster1A, &cluster2A}) {
    const size_t step = cluster->size() / kEnough + 1;
    for (size_t i = 0; i < cluster->size(); i += step) {
      cues.push_back((*cluster)[i]);
      ids.append(cluster == &cluster1A ? 0 : 1);
    }
  }
  const auto forLinks = [&](int32 indexA, const auto& functionA) {
    for (int32 i = 0; i < ids.size(); ++i) {
      const float sim = i != indexA ? baseA.sim(cues[i], cues[indexA]) : 0;
      if (sim > thrA) functionA(i, sim);
    }
  };
  return vfr_sowGrowIsDouble(1, ids, thrA, forLinks);
}

float usableThr(float thrA, float defaultA) {
  const float thr = thrA >= 0 ? thrA : defaultA;
  return thr <= 1 ? std::max(thr, 0.f) : 1;
}

}  // namespace

const char* vcr_name(vcr_ClusterFunction functionA) {
  constexpr const char* kNames[] = {"createClusters", "assignClusters",
                                    "mergeClusters"};
  return kNames[functionA];
}

vcr_PairFilter vcr_pairFilter(vcr_ClusterFunction functionA) {
  vcr_PairFilter filter;
  filter.skipBothClustered = functionA == vcr_ASSIGN;
  filter.skipUnequalClusterId = functionA == vcr_MERGE;
  return filter;
}

void vcr_CueInfoClusterer::raiseInvalidCache(
    vcr_ClusterFunction functionA) const {
  throw ert_Error(
      "int32 %s::%s( float thrA, vcr_CueInfoBase& cueInfoBaseA ) "
      "const:\ninvalid cache object (%s)",
      classId().name, vcr_name(functionA), cache.object()->classId().name);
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
  const int64 first = base.freeIdOffset(base.maxId());
  writeBack(
      base, [&](int32 idA) { return first + idA; }, cueInfoArrA);
  return clusters;
}

int32 vcr_CueInfoClusterer::assignClusters(const evc_Relator& relatorA,
                                           float thrA,
                                           evc_CueInfoArr& cueInfoArrA) const {
  vcr_CueInfoBase base = makeBase(relatorA, vcr_ALL_CUES, cueInfoArrA);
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
  const int32 before = base.clusters();
  if (mergeClusters(thrA, base) < 0) return -1;
  writeBackOldIds(base, cueInfoArrA);
  return before - base.clusters();
}

int32 vcr_CueInfoClusterer::createClusters(
    float thrA, vcr_CueInfoBase& cueInfoBaseA) const {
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

// Clusters merge if the cues in their centres make a cluster, and if none of
// their cues repel each other, or only those of one person.
int32 vcr_CueInfoClusterer::mergeClusters(float thrA,
                                          vcr_CueInfoBase& cueInfoBaseA) const {
  const float thr = usableThr(thrA, minSimThr);
  std::vector<int32> centres;
  {
    vcr_Neighbours neighbours;
    neighbours.thr = thr;
    if (!findNeighbours(vcr_MERGE, cueInfoBaseA, neighbours)) return -1;
    centres = vcr_Clustering(neighbours, maxSimThr, cueInfoBaseA).centres();
  }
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
  const int64 bytes = cacheBytesE.value;
  if (createClusters(thr, centreBase) < 0) return -1;
  cacheBytesE.value = std::max<int64>(bytes, cacheBytesE.value);

  // The lowest number stays. The most similar clusters merge first, because
  // what joins one brings its rivals along.
  std::vector<std::vector<int32>> members(centres.size());
  for (int32 i = 0; i < cueInfoBaseA.size(); ++i) {
    cueInfoBaseA[i].place();
    members[cueInfoBaseA[i].id].push_back(i);
  }
  // Clusters that have rivals of each other are only compared again when they
  // have grown.
  std::map<std::pair<int32, int32>, size_t> comparedSizes;
  for (const Pair& pair :
       pairsToMerge(centreBase, thr, cueInfoBaseA.hasRepelIds())) {
    const int32 id1 = cueInfoBaseA[centres[pair.index1]].id;
    const int32 id2 = cueInfoBaseA[centres[pair.index2]].id;
    const int32 stays = std::min(id1, id2);
    std::vector<int32>& joining = members[std::max(id1, id2)];
    const auto isRival = [&](int32 indexA) {
      return cueInfoBaseA.isRepelled(stays, indexA);
    };
    if (id1 == id2) continue;
    if (std::any_of(joining.begin(), joining.end(), isRival)) {
      const size_t size = members[stays].size() + joining.size();
      if (std::exchange(comparedSizes[std::minmax(id1, id2)], size) == size ||
          !areOnePerson(cueInfoBaseA, thr, members[stays], joining)) {
        continue;
      }
    }
    for (const int32 index : joining) {
      cueInfoBaseA[index].id = stays;
      members[stays].push_back(index);
    }
    joining.clear();
  }
  return 0;
}

FACE_NAMESPACE_END
