#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SowGrowRelator.h"

#include <limits>

FACE_NAMESPACE_BEGIN

namespace {

[[noreturn]] void raiseDeprecated(const char* classA, const char* moduleA) {
  throw ert_Error(
      "esm_InStream& %s::read( esm_InStream& inA ):\n%s is deprecated and can "
      "no longer be used.\n\nIf this error occurs while loading relator module "
      "%s, please switch\nto RELstd_102.\n\n",
      classA, classA, moduleA);
}

// How similar each of some cues is to each other one.
class SimMatrix {
 public:
  SimMatrix(const ebs_ObjectCollection& cueArrA, const ebs_IntArr& indexArrA,
            const evc_Relator& relatorA)
      : sizeE(static_cast<size_t>(indexArrA.size())), simsE(sizeE * sizeE, 1) {
    for (int32 i = 0; i < indexArrA.size(); ++i) {
      const auto& cue = cueArrA.elementAs<evc_Cue>(indexArrA[i]);
      for (int32 j = i + 1; j < indexArrA.size(); ++j) {
        const auto& other = cueArrA.elementAs<evc_Cue>(indexArrA[j]);
        simsE[i * sizeE + j] = simsE[j * sizeE + i] = relatorA.sim(cue, other);
      }
    }
  }

  float operator()(int32 iA, int32 jA) const { return simsE[iA * sizeE + jA]; }

 private:
  const size_t sizeE;
  std::vector<float> simsE;
};

struct Member {
  int32 index;
  int32 cluster;
};

// The last element takes the place of one that goes.
template <typename T>
void takeOut(std::vector<T>& elementsA, size_t positionA) {
  elementsA[positionA] = elementsA.back();
  elementsA.pop_back();
}

ebs_IntArr indexes(int32 sizeA) {
  ebs_IntArr indexes;
  indexes.size(sizeA, false);
  indexes.setIndexes(0);
  return indexes;
}

// The positions of the most similar pair. Without any, the similarity is lower
// than all thresholds.
struct Pair {
  size_t first = 0, second = 0;
  float sim = std::numeric_limits<float>::lowest();
};

template <typename Sim>
Pair mostSimilar(size_t firstSizeA, size_t secondSizeA, const Sim& simA) {
  Pair best;
  for (size_t i = 0; i < firstSizeA; ++i) {
    for (size_t j = 0; j < secondSizeA; ++j) {
      const float sim = simA(i, j);
      if (sim > best.sim) best = {i, j, sim};
    }
  }
  return best;
}

// Takes a seed out of the cues left, again and again: the one that has most
// similar ones among all that are near no other seed.
std::vector<Member> sow(const SimMatrix& simsA, float thrA, float maxSimThrA,
                        std::vector<int32>& leftA) {
  std::vector<Member> seeds;
  std::vector<int32> candidates = leftA;
  for (int32 cluster = 0;; ++cluster) {
    int32 seed = -1;
    float bestScore = 0;
    for (const int32 candidate : candidates) {
      float score = 0;
      for (const int32 other : candidates) {
        if (other == candidate) continue;
        score += vfr_sowGrowWeight(simsA(candidate, other), thrA, maxSimThrA);
      }
      if (!(score > bestScore)) continue;
      bestScore = score;
      seed = candidate;
    }
    if (seed == -1) return seeds;
    seeds.push_back({seed, cluster});
    const auto place = std::find(leftA.begin(), leftA.end(), seed);
    takeOut(leftA, static_cast<size_t>(place - leftA.begin()));
    for (size_t i = candidates.size(); i-- > 0;) {
      if (simsA(seed, candidates[i]) > thrA) takeOut(candidates, i);
    }
  }
}

void grow(const SimMatrix& simsA, float thrA, std::vector<Member>& membersA,
          std::vector<int32>& leftA) {
  for (;;) {
    const Pair best =
        mostSimilar(membersA.size(), leftA.size(), [&](size_t iA, size_t jA) {
          return simsA(membersA[iA].index, leftA[jA]);
        });
    if (!(best.sim > thrA)) return;
    membersA.push_back({leftA[best.second], membersA[best.first].cluster});
    takeOut(leftA, best.second);
  }
}

int32 sizeOf(int32 clusterA, const std::vector<Member>& membersA) {
  return static_cast<int32>(
      std::count_if(membersA.begin(), membersA.end(),
                    [&](const Member& aA) { return aA.cluster == clusterA; }));
}

}  // namespace

esm_InStream& vfr_AdvancedSowGrowRelator::read(esm_InStream&) {
  raiseDeprecated(classId().name, "RELstd_101");
}

int32 vfr_AdvancedSowGrowRelator::createClusters(
    const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA,
    ebs_IntArr& idArrA, float thrA, int32 maxClusterSizeA) const {
  return settings.createClusters(cueArrA, relatorA, idArrA, thrA,
                                 maxClusterSizeA, false);
}

int32 vfr_AdvancedSowGrowRelator::assignClusters(
    const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA,
    ebs_IntArr& idArrA, float thrA) const {
  return settings.assignClusters(cueArrA, relatorA, idArrA, thrA, false);
}

float vfr_AdvancedSowGrowRelator::compareClusters(
    const ebs_ObjectCollection& cluster1A,
    const ebs_ObjectCollection& cluster2A) const {
  return clusterRelatorE.compareClusters(*this, cluster1A, cluster2A);
}

float vfr_AdvancedSowGrowRelator::compareToCluster(
    const evc_Cue& cueA, const ebs_ObjectCollection& clusterA) const {
  return clusterRelatorE.compareToCluster(*this, cueA, clusterA);
}

esm_InStream& vfr_SowGrowClusterRelator::read(esm_InStream&) {
  raiseDeprecated(classId().name, "RELstd_100");
}

int32 vfr_SowGrowClusterRelator::createClusters(
    const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA,
    ebs_IntArr& idArrA, float thrA, int32 maxClusterSizeA) const {
  const float sowThr = thrA >= 0 ? thrA : minSowSimThr;
  const float growThr = thrA >= 0 ? thrA : growSimThr;
  ebs_IntArr free;
  free.indexesLess(idArrA, 0);
  if (free.size() == 0) return 0;
  const SimMatrix sims(cueArrA, free, relatorA);
  const ebs_IntArr all = indexes(free.size());
  std::vector<int32> left(all.begin(), all.end());
  std::vector<Member> members = sow(sims, sowThr, maxSowSimThr, left);
  const auto seeds = static_cast<int32>(members.size());
  grow(sims, growThr, members, left);
  for (size_t i = members.size(); i-- > 0;) {
    if (sizeOf(members[i].cluster, members) == 1) takeOut(members, i);
  }

  const int32 first = std::max(idArrA.max() + 1, 0);
  int32 next = first;
  for (int32 cluster = 0; cluster < seeds; ++cluster) {
    const int32 size = sizeOf(cluster, members);
    if (size == 0) continue;
    const int32 parts =
        maxClusterSizeA > 0 ? (size - 1) / maxClusterSizeA + 1 : 1;
    int32 dealt = 0;
    for (const Member& member : members) {
      if (member.cluster != cluster) continue;
      idArrA[free[member.index]] = next + dealt++ % parts;
    }
    next += parts;
  }
  return next - first;
}

int32 vfr_SowGrowClusterRelator::assignClusters(
    const ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA,
    ebs_IntArr& idArrA, float thrA) const {
  const float thr = thrA >= 0 ? thrA : growSimThr;
  const ebs_IntArr all = indexes(idArrA.size());
  const SimMatrix sims(cueArrA, all, relatorA);
  std::vector<int32> assigned, free(all.begin(), all.end());
  for (size_t i = free.size(); i-- > 0;) {
    if (idArrA[free[i]] < 0) continue;
    assigned.push_back(free[i]);
    takeOut(free, i);
  }
  for (int32 count = 0;; ++count) {
    const Pair best = mostSimilar(
        free.size(), assigned.size(),
        [&](size_t iA, size_t jA) { return sims(free[iA], assigned[jA]); });
    if (!(best.sim >= thr)) return count;
    const int32 joining = free[best.first];
    idArrA[joining] = idArrA[assigned[best.second]];
    assigned.push_back(joining);
    takeOut(free, best.first);
  }
}

FACE_NAMESPACE_END
