#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SowGrowClusterer.h"

#include <algorithm>
#include <cmath>
#include <limits>

FACE_NAMESPACE_BEGIN

namespace {

void check(const ebs_ObjectCollection& cueArrA, const ebs_IntArr& idArrA,
           int32 pairsCapA, const char* signatureA) {
  if (idArrA.size() != cueArrA.size()) {
    throw ert_Error("%s:\nsize mismatch", signatureA);
  }
  if (pairsCapA < 1 && pairsCapA != -1) {
    throw ert_Error("%s:\ninvalid pairs cap '%i'", signatureA, pairsCapA);
  }
}

vfr_SowGrowThresholds withThr(vfr_SowGrowThresholds thresholdsA, float thrA) {
  if (thrA >= 0) thresholdsA.sim = thrA;
  return thresholdsA;
}

vfr_SowGrowCues select(const ebs_ObjectCollection& cueArrA,
                       const ebs_IntArr& indexArrA, const evc_Relator& relatorA,
                       bool keepImageApartA) {
  vfr_SowGrowCues selected{{}, relatorA, keepImageApartA};
  for (const int32 index : indexArrA) {
    selected.cues.push_back(&cueArrA.elementAs<evc_Cue>(index));
  }
  return selected;
}

// Cuts indices into blocks of about the same size, the last one first.
template <typename Function>
void forBlocks(const ebs_IntArr& indexArrA, int32 mostA,
               const Function& functionA) {
  const int32 blocks = (indexArrA.size() - 1) / mostA + 1;
  const int32 blockSize = indexArrA.size() / blocks;
  ebs_IntArr block;
  for (int32 start = (blocks - 1) * blockSize; start >= 0; start -= blockSize) {
    const bool isLast = start == (blocks - 1) * blockSize;
    functionA(
        block.subArr(indexArrA, start, isLast ? indexArrA.size() : blockSize));
  }
}

// How many new cues can be compared with each other and with all old ones.
int32 assignableCues(int32 pairsCapA, int32 newCuesA, int32 oldCuesA) {
  if (pairsCapA == -1) return newCuesA;
  const double half = 0.5 * oldCuesA;
  return static_cast<int32>(std::sqrt(pairsCapA + half * half) - half);
}

// The one that is most similar to all others.
template <typename Sim>
int32 mostCentral(int32 sizeA, const Sim& simA) {
  ebs_FloatArr scores;
  scores.size(sizeA, false);
  scores.fill(0);
  for (int32 i = 0; i < sizeA; ++i) {
    for (int32 j = i + 1; j < sizeA; ++j) {
      const float sim = simA(i, j);
      scores[i] += sim * sim;
      scores[j] += sim * sim;
    }
  }
  return scores.maxIndex();
}

}  // namespace

int32 vfr_SowGrowSettings::createClusters(const ebs_ObjectCollection& cueArrA,
                                          const evc_Relator& relatorA,
                                          ebs_IntArr& idArrA, float thrA,
                                          int32 maxClusterSizeA,
                                          bool keepImageApartA) const {
  check(cueArrA, idArrA, createClustersPairsCap,
        "int32 vfr_SowGrowClusterer::createClusters( const "
        "ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA, "
        "ebs_IntArr& idArrA, float thrA, int32 maxClusterSizeA ) const");
  ebs_IntArr free;
  free.indexesLess(idArrA, 0);
  if (free.size() == 0) return 0;
  const int32 first = std::max(idArrA.max() + 1, 0);
  int32 next = first;
  const int32 most =
      createClustersPairsCap == -1
          ? free.size()
          : static_cast<int32>(std::sqrt(createClustersPairsCap));
  forBlocks(free, most, [&](const ebs_IntArr& blockA) {
    const ebs_IntArr ids = vfr_sowGrowCreate(
        withThr(thresholds, thrA),
        select(cueArrA, blockA, relatorA, keepImageApartA), maxClusterSizeA);
    for (int32 i = 0; i < ids.size(); ++i) {
      if (ids[i] >= 0) idArrA[blockA[i]] = next + ids[i];
    }
    next += ids.max() + 1;
  });
  return next - first;
}

int32 vfr_SowGrowSettings::assignClusters(const ebs_ObjectCollection& cueArrA,
                                          const evc_Relator& relatorA,
                                          ebs_IntArr& idArrA, float thrA,
                                          bool keepImageApartA) const {
  check(cueArrA, idArrA, assignClustersPairsCap,
        "int32 vfr_SowGrowClusterer::assignClusters( const "
        "ebs_ObjectCollection& cueArrA, const evc_Relator& relatorA, "
        "ebs_IntArr& idArrA, float thrA ) const");
  ebs_IntArr assigned, free;
  assigned.indexesNotLess(idArrA, 0);
  free.indexesLess(idArrA, 0);
  if (assigned.size() == 0 || free.size() == 0) return 0;
  const int32 most =
      assignableCues(assignClustersPairsCap, free.size(), assigned.size());
  if (most == 0) return 0;
  forBlocks(free, most, [&](const ebs_IntArr& blockA) {
    ebs_IntArr indexes = assigned;
    for (const int32 index : blockA) indexes.append(index);
    // The first of equally similar cues counts: that of the collection.
    if (blockA.size() == free.size()) std::sort(indexes.begin(), indexes.end());
    ebs_IntArr ids;
    ids.select(idArrA, indexes);
    vfr_sowGrowAssign(withThr(thresholds, thrA),
                      select(cueArrA, indexes, relatorA, keepImageApartA), ids);
    for (int32 i = 0; i < ids.size(); ++i) idArrA[indexes[i]] = ids[i];
  });
  return free.size() - idArrA.countLess(0);
}

int32 vfr_createClusterSubSet(const ebs_ObjectCollection& cueArrA,
                              const evc_Relator& relatorA, int32 countA,
                              ebs_IntArr& indexArrA) {
  const int32 size = cueArrA.size();
  indexArrA.size(size, false);
  indexArrA.setIndexes(0);
  if (size <= countA) return size;
  if (countA < 1) {
    indexArrA.clear();
    return 0;
  }
  const auto sim = [&](int32 index1A, int32 index2A) {
    return relatorA.sim(cueArrA.elementAs<evc_Cue>(index1A),
                        cueArrA.elementAs<evc_Cue>(index2A));
  };
  std::swap(indexArrA[0], indexArrA[mostCentral(size, sim)]);

  // How similar each cue is to the nearest chosen one. Those come first.
  ebs_FloatArr nearest;
  nearest.size(size, false);
  nearest.fill(std::numeric_limits<float>::lowest());
  for (int32 chosen = 1; chosen < countA; ++chosen) {
    nearest[chosen - 1] = 0;
    for (int32 i = chosen; i < size; ++i) {
      nearest[i] =
          std::max(nearest[i], sim(indexArrA[chosen - 1], indexArrA[i]));
    }
    const float mean = nearest.sum() / static_cast<float>(size - chosen);
    const float* const next = std::min_element(
        nearest.begin() + chosen, nearest.end(), [&](float aA, float bA) {
          return std::abs(aA - mean) < std::abs(bA - mean);
        });
    const auto index = static_cast<int32>(next - nearest.begin());
    std::swap(nearest[chosen], nearest[index]);
    std::swap(indexArrA[chosen], indexArrA[index]);
  }
  indexArrA.size(countA, true);
  return countA;
}

FACE_NAMESPACE_END
