#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SowGrow.h"

#include <algorithm>
#include <limits>
#include <numeric>

FACE_NAMESPACE_BEGIN

namespace {

constexpr float kMinSeedScore = 0.0001f;
constexpr float kDone = -1;  // The score of seeds and what is next to them.

bool mayJoin(const vfr_SowGrowNode& nodeA, int32 clusterA,
             const ebs_IntArr& idArrA) {
  return std::none_of(nodeA.rivals.begin(), nodeA.rivals.end(),
                      [&](int32 rivalA) { return idArrA[rivalA] == clusterA; });
}

// The strongest link to a cluster that the node may join. Index -1 if there is
// none.
vfr_SowGrowLink bestLink(const vfr_SowGrowNode& nodeA,
                         const ebs_IntArr& idArrA) {
  vfr_SowGrowLink best{-1, std::numeric_limits<float>::lowest()};
  for (const vfr_SowGrowLink& link : nodeA.links) {
    const int32 cluster = idArrA[link.index];
    if (cluster != -1 && link.sim > best.sim &&
        mayJoin(nodeA, cluster, idArrA)) {
      best = link;
    }
  }
  return best;
}

std::vector<uint32> imageStamps(const vfr_SowGrowCues& cuesA) {
  std::vector<uint32> stamps(cuesA.cues.size(), 0);
  if (!cuesA.keepImageApart) return stamps;
  std::transform(
      cuesA.cues.begin(), cuesA.cues.end(), stamps.begin(),
      [&](const evc_Cue* cueA) { return cuesA.relator.imageStamp(*cueA); });
  return stamps;
}

}  // namespace

ebs_IntArr vfr_sowGrowCreate(const vfr_SowGrowThresholds& thresholdsA,
                             const vfr_SowGrowCues& cuesA,
                             int32 maxClusterSizeA) {
  ebs_IntArr ids;
  ids.size(static_cast<int32>(cuesA.cues.size()), false);
  ids.fill(-1);
  const vfr_SowGrowGraph graph = vfr_sowGrowNeighbours(thresholdsA, cuesA, ids);
  vfr_sowGrowSow(thresholdsA, graph, ids);
  vfr_sowGrowGrow(graph, ids);
  if (thresholdsA.fuse < 1) vfr_sowGrowFuse(graph, thresholdsA.fuse, ids);
  vfr_sowGrowDissolve(graph, ids);
  if (maxClusterSizeA >= 1) vfr_sowGrowSplit(maxClusterSizeA, ids);
  return ids;
}

void vfr_sowGrowAssign(const vfr_SowGrowThresholds& thresholdsA,
                       const vfr_SowGrowCues& cuesA, ebs_IntArr& idArrA) {
  vfr_sowGrowGrow(vfr_sowGrowNeighbours(thresholdsA, cuesA, idArrA), idArrA);
}

float vfr_sowGrowWeight(float simA, float thrA, float maxSimThrA) {
  const float weight = std::max(simA - thrA, 0.f);
  const bool isCopyAmongOthers = simA > maxSimThrA && thrA < maxSimThrA;
  return isCopyAmongOthers ? weight * std::max(1 - simA, 0.01f) : weight;
}

vfr_SowGrowGraph vfr_sowGrowNeighbours(const vfr_SowGrowThresholds& thresholdsA,
                                       const vfr_SowGrowCues& cuesA,
                                       const ebs_IntArr& idArrA) {
  const int32 size = idArrA.size();
  const std::vector<uint32> stamps = imageStamps(cuesA);
  vfr_SowGrowGraph graph(cuesA.cues.size());
  for (int32 i = 0; i < size; ++i) {
    for (int32 j = i + 1; j < size; ++j) {
      if (idArrA[i] != -1 && idArrA[j] != -1) continue;
      const float sim = cuesA.relator.sim(*cuesA.cues[i], *cuesA.cues[j]);
      const bool isOneImage = stamps[i] != 0 && stamps[i] == stamps[j];
      if (sim > thresholdsA.sim && (!isOneImage || sim > thresholdsA.maxSim)) {
        graph[i].links.push_back({j, sim});
        graph[j].links.push_back({i, sim});
      } else if (isOneImage) {
        graph[i].rivals.push_back(j);
        graph[j].rivals.push_back(i);
      }
    }
  }
  return graph;
}

void vfr_sowGrowSow(const vfr_SowGrowThresholds& thresholdsA,
                    const vfr_SowGrowGraph& graphA, ebs_IntArr& idArrA) {
  const auto weight = [&](const vfr_SowGrowLink& linkA) {
    return vfr_sowGrowWeight(linkA.sim, thresholdsA.sim, thresholdsA.maxSim);
  };
  std::vector<float> scores;
  for (const vfr_SowGrowNode& node : graphA) {
    float score = 0;
    for (const vfr_SowGrowLink& link : node.links) score += weight(link);
    scores.push_back(score);
  }
  for (int32 cluster = 0; !scores.empty(); ++cluster) {
    const auto best = std::max_element(scores.begin(), scores.end());
    if (!(*best > kMinSeedScore)) return;
    const auto seed = static_cast<int32>(best - scores.begin());
    idArrA[seed] = cluster;
    const std::vector<vfr_SowGrowLink>& links = graphA[seed].links;
    // What is next to the seed supports no other one.
    for (const vfr_SowGrowLink& link : links) {
      if (scores[link.index] < 0) continue;
      for (const vfr_SowGrowLink& next : graphA[link.index].links) {
        scores[next.index] -= weight(next);
      }
    }
    for (const vfr_SowGrowLink& link : links) scores[link.index] = kDone;
    scores[seed] = kDone;
  }
}

void vfr_sowGrowGrow(const vfr_SowGrowGraph& graphA, ebs_IntArr& idArrA) {
  // The cues, those with a cluster first.
  std::vector<int32> order(graphA.size());
  std::iota(order.begin(), order.end(), 0);
  auto firstFree = order.begin();
  for (int32& index : order) {
    if (idArrA[index] != -1) std::swap(index, *firstFree++);
  }

  std::vector<vfr_SowGrowLink> best;
  for (const vfr_SowGrowNode& node : graphA) {
    best.push_back(bestLink(node, idArrA));
  }
  while (firstFree != order.end()) {
    const auto next = std::max_element(
        firstFree, order.end(),
        [&](int32 aA, int32 bA) { return best[aA].sim < best[bA].sim; });
    const int32 index = *next;
    if (best[index].index == -1) return;
    const int32 cluster = idArrA[best[index].index];
    if (!mayJoin(graphA[index], cluster, idArrA)) {
      // A rival was faster.
      best[index] = bestLink(graphA[index], idArrA);
      continue;
    }
    idArrA[index] = cluster;
    std::swap(*next, *firstFree++);
    for (const vfr_SowGrowLink& link : graphA[index].links) {
      if (link.sim > best[link.index].sim) best[link.index] = {index, link.sim};
    }
  }
}

void vfr_sowGrowFuse(const vfr_SowGrowGraph& graphA, float fuseThrA,
                     ebs_IntArr& idArrA) {
  const ebs_IntArr before = idArrA;
  std::vector<std::vector<int32>> members;
  for (int32 i = 0; i < before.size(); ++i) {
    if (before[i] == -1) continue;
    if (before[i] >= static_cast<int32>(members.size())) {
      members.resize(before[i] + 1);
    }
    members[before[i]].push_back(i);
  }

  ebs_IntArr sizes, sorted, order;
  for (const auto& cluster : members) {
    sizes.append(static_cast<int32>(cluster.size()));
  }
  sorted.sort(sizes, 1, order);
  for (int32 p = 0; p < order.size(); ++p) {
    std::vector<int32> linksTo(members.size(), 0);
    for (const int32 member : members[order[p]]) {
      for (const vfr_SowGrowLink& link : graphA[member].links) {
        if (before[link.index] != -1) ++linksTo[before[link.index]];
      }
    }
    for (int32 q = p + 1; q < order.size(); ++q) {
      const int32 other = order[q];
      if (static_cast<float>(linksTo[other]) >
          static_cast<float>(sizes[other]) * fuseThrA) {
        idArrA.replace(other, order[p]);
      }
    }
  }
}

void vfr_sowGrowDissolve(const vfr_SowGrowGraph& graphA, ebs_IntArr& idArrA) {
  if (idArrA.size() == 0) return;
  for (int32 cluster = idArrA.max(); cluster >= 0; --cluster) {
    if (idArrA.count(cluster) > 1) continue;
    const int32 lone = idArrA.find(cluster);
    for (int32& id : idArrA) {
      if (id > cluster) --id;
    }
    if (lone == idArrA.size()) continue;
    const int32 nearest = bestLink(graphA[lone], idArrA).index;
    idArrA[lone] = nearest != -1 ? idArrA[nearest] : -1;
  }
}

void vfr_sowGrowSplit(int32 maxClusterSizeA, ebs_IntArr& idArrA) {
  if (idArrA.size() == 0) return;
  for (int32 cluster = idArrA.max(); cluster >= 0; --cluster) {
    const int32 size = idArrA.count(cluster);
    if (size <= maxClusterSizeA) continue;
    const int32 parts = (size - 1) / maxClusterSizeA + 1;
    int32 dealt = 0;
    for (int32& id : idArrA) {
      if (id > cluster) {
        id += parts - 1;
      } else if (id == cluster) {
        id += dealt++ % parts;
      }
    }
  }
}

FACE_NAMESPACE_END
