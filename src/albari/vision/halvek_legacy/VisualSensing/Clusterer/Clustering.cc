/*
 * Turns similarities between records into cluster numbers. Making clusters goes from densities to
 * seeds, lets the other records join one by one, moves those whose best neighbour ended up
 * elsewhere, and closes gaps in the numbers; assigning starts from given clusters and shares the
 * joining step. The steps talk to each other through fields of the records, which the constructor
 * resets, so an object is good for one run. An id is tentative until its record is placed; an
 * order of records passed along keeps the placed ones in front.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/Clustering.h"

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SowGrow.h"

FACE_NAMESPACE_BEGIN

namespace {

// Densities shrink by subtraction, so rounding can leave a tiny rest where no free neighbour is
// left. Such a rest must not make a seed.
constexpr float kMinDensity = 1e-4f;
constexpr int32 kCandidates = 64;

}  // namespace

// Keeps references to the neighbours and the base, so both must outlive this object. Ids stay as
// they are, because assign and centres start from them.
vcr_Clustering::vcr_Clustering(const vcr_Neighbours& neighboursA,
                               float maxSimThrA, vcr_CueInfoBase& baseA)
    : neighboursE(neighboursA), maxSimThrE(maxSimThrA), baseE(baseA) {
  // The base may have been through this before.
  for (vcr_CueInfo& record : baseE) record.resetState();
}

template <typename Wanted, typename Function>
void vcr_Clustering::forNeighbours(int32 indexA, const Wanted& wantedA,
                                   const Function& functionA) const {
  // Rows already hold only what is above the threshold. For a record beyond them, the loop below
  // has to compare with it.
  if (indexA < static_cast<int32>(neighboursE.rows.size())) {
    for (const auto& [index, sim] : *neighboursE.rows[indexA]) {
      if (wantedA(index)) functionA(index, sim);
    }
    return;
  }
  for (int32 i = 0; i < baseE.size(); ++i) {
    // The wish is asked before measuring, which saves the costly part. It is asked anew for each
    // record, so it sees what functionA has changed meanwhile.
    if (i == indexA || !wantedA(i)) continue;
    const float sim = baseE.sim(i, indexA);
    if (sim > neighboursE.thr) functionA(i, sim);
  }
}

float vcr_Clustering::weight(float simA) const {
  // Records that attract each other have 1 added to their similarity, as in 0.8 + 1 = 1.8, and get
  // the full weight without regard to the limit for copies.
  return simA > 1 ? 1 : vfr_sowGrowWeight(simA, neighboursE.thr, maxSimThrE);
}

// Ids have to be -1 at the start: a record without density is not in the order, so an old id of it
// would be counted by renumber.
int32 vcr_Clustering::create() {
  findBestNeighbours();
  Order order;
  for (int32 i = 0; i < baseE.size(); ++i) {
    if (baseE[i].density > 0) order.push_back(i);
  }
  sow(order);
  grow(order);
  joinBestNeighbours(order);
  return renumber();
}

void vcr_Clustering::assign() {
  // The records that have clusters come first.
  ebs_IntArr ids, sorted, order;
  for (const vcr_CueInfo& record : baseE) ids.append(record.id);
  // Descending, so that -1 comes last: ids -1, 1, 0, -1 give records 1 and 2 before 0 and 3. This
  // also keeps each cluster together, as growInOrder needs.
  sorted.sort(ids, 1, order);
  for (vcr_CueInfo& record : baseE) {
    if (record.id == -1) continue;
    record.confidence = 1;
    record.place();
  }
  for (int32 i = 0; i < baseE.size(); ++i) {
    // Collects first offers. All given clusters must be placed by now, or a record would miss some
    // of them.
    if (!baseE[i].isPlaced()) joinBestPlaced(i);
  }
  Order records(order.begin(), order.end());
  grow(records);
}

std::vector<int32> vcr_Clustering::centres() {
  for (int32 i = 0; i < baseE.size(); ++i) {
    // Looking at earlier members only meets each pair once; the weight then goes to both. In a
    // chain 0-1-2 of equal similarities, 1 gets two weights and the ends one each, so 1 is the
    // centre.
    const auto isEarlierMember = [&](int32 indexA) {
      return indexA < i && baseE[indexA].id == baseE[i].id;
    };
    forNeighbours(i, isEarlierMember, [&](int32 indexA, float simA) {
      baseE[i].density += weight(simA);
      baseE[indexA].density += weight(simA);
    });
  }
  std::vector<int32> centres(static_cast<size_t>(baseE.maxId() + 1), -1);
  for (int32 i = 0; i < baseE.size(); ++i) {
    if (baseE[i].id == -1) return {};
    int32& centre = centres[baseE[i].id];
    // Strictly greater, so the first of equals stays the centre. Numbers that no record has keep
    // -1.
    if (centre == -1 || baseE[i].density > baseE[centre].density) centre = i;
  }
  return centres;
}

void vcr_Clustering::findBestNeighbours() {
  const auto link = [&](int32 indexA, int32 neighbourA, float simA) {
    vcr_CueInfo& record = baseE[indexA];
    record.density += weight(simA);
    // Among equal similarities the neighbour with the lowest index stays the best one.
    if (!(simA > record.bestSim)) return;
    record.bestSim = simA;
    record.bestIdx = neighbourA;
  };
  for (int32 i = 0; i < baseE.size(); ++i) {
    const auto isLater = [&](int32 indexA) { return indexA > i; };
    forNeighbours(i, isLater, [&](int32 indexA, float simA) {
      link(i, indexA, simA);
      link(indexA, i, simA);
    });
  }
}

// Plants seeds, and puts them in front.
void vcr_Clustering::sow(Order& orderA) {
  // Both ways plant the densest record again and again, but the list changes its order as it
  // shrinks, so they may differ between equals.
  if (neighboursE.useShortLists) {
    sowFromList(orderA);
    return;
  }
  const auto isSparser = [&](int32 aA, int32 bA) {
    return baseE[aA].density < baseE[bA].density;
  };
  int32 cluster = 0;
  for (auto next = orderA.begin(); next != orderA.end(); ++next) {
    // Has to be searched anew for each seed, because plant lowers the densities around it. The
    // first of equals is found.
    const auto densest = std::max_element(next, orderA.end(), isSparser);
    if (!(baseE[*densest].density > kMinDensity)) return;
    std::swap(*densest, *next);
    plant(*next, cluster++);
  }
}

// The same with a list that gets shorter.
void vcr_Clustering::sowFromList(Order& orderA) {
  Order left = orderA;
  for (int32 cluster = 0;; ++cluster) {
    const int32 densest = findDensest(left);
    if (densest == -1) break;
    plant(densest, cluster);
  }
  // Moves the seeds to the front, where growInOrder expects them: 0, 1, 2, 3 with seeds 1 and 3
  // becomes 1, 3, 2, 0.
  auto next = orderA.begin();
  for (int32& index : orderA) {
    if (baseE[index].isPlaced()) std::swap(index, *next++);
  }
}

// -1 if none is dense enough for a seed. Drops those that never will be.
int32 vcr_Clustering::findDensest(Order& leftA) const {
  int32 densest = -1;
  float density = kMinDensity;
  for (size_t i = 0; i < leftA.size();) {
    const int32 index = leftA[i];
    // An exact zero comes from plant and is final, since later subtractions leave it out. The last
    // record takes the free place, so i must not advance before that one is looked at.
    if (baseE[index].density == 0) {
      leftA[i] = leftA.back();
      leftA.pop_back();
      continue;
    }
    if (baseE[index].density > density) {
      densest = index;
      density = baseE[index].density;
    }
    ++i;
  }
  return densest;
}

// What is next to a seed becomes none, and adds to no density any more.
void vcr_Clustering::plant(int32 indexA, int32 clusterA) {
  vcr_CueInfo& seed = baseE[indexA];
  seed.id = clusterA;
  seed.density = 0;
  seed.confidence = 1;
  seed.place();
  const auto isFree = [&](int32 otherA) { return !baseE[otherA].isPlaced(); };
  forNeighbours(indexA, isFree, [&](int32 neighbourA, float simA) {
    offer(neighbourA, indexA, simA);
    // A record whose density is zero has withdrawn its weight already; doing so twice would make
    // its neighbours too sparse. The density goes even if the offer was refused.
    if (!(baseE[neighbourA].density > kMinDensity)) return;
    baseE[neighbourA].density = 0;
    const auto isDense = [&](int32 otherA) {
      return baseE[otherA].density != 0;
    };
    forNeighbours(neighbourA, isDense, [&](int32 otherA, float otherSimA) {
      // With seed 1 in a chain 0-1-2-3-4, record 2 is used up and 3 loses the weight of 2, but
      // keeps that of 4 and can still become a seed.
      baseE[otherA].density -= weight(otherSimA);
    });
  });
}

// The first records of the order are placed already. Those that cannot be
// placed have no cluster then.
void vcr_Clustering::grow(Order& orderA) {
  // The list knows nothing of rivals that have to be evicted, so it serves only where nobody
  // repels anybody.
  if (neighboursE.useShortLists && !baseE.hasRepelIds()) {
    growFromList(orderA);
  } else {
    growInOrder(orderA);
  }
  for (const int32 index : orderA) {
    if (!baseE[index].isPlaced()) baseE[index].id = -1;
  }
}

void vcr_Clustering::growInOrder(Order& orderA) {
  const auto isPlaced = [&](int32 indexA) { return baseE[indexA].isPlaced(); };
  auto pool = std::find_if_not(orderA.begin(), orderA.end(), isPlaced);
  for (; pool != orderA.end(); ++pool) {
    const auto next =
        std::max_element(pool, orderA.end(), [&](int32 aA, int32 bA) {
          return baseE[aA].poolToClusterSim < baseE[bA].poolToClusterSim;
        });
    const int32 index = *next;
    if (!(baseE[index].poolToClusterSim > neighboursE.thr)) return;
    // Must come before evictRivals, which relies on isRepelled, and that counts placed records
    // alone.
    baseE[index].place();
    std::swap(*next, *pool);
    // Clusters stay together: later, the order decides between equals.
    auto place = pool;
    while (place != orderA.begin() &&
           baseE[*std::prev(place)].id != baseE[index].id) {
      --place;
    }
    // Moves the new record behind the last one of its cluster: with A A B B in front, another A
    // gives A A A B B.
    std::rotate(place, pool, std::next(pool));
    evictRivals(index);
    offerToNeighbours(index, [](int32, float) {});
  }
}

// The same without rivals, from a list of the best candidates.
void vcr_Clustering::growFromList(const Order& orderA) {
  vcr_IdxSimArr best;
  for (;;) {
    if (best.size() == 0) {
      // A full scan, needed only when the list runs dry. Records that did not fit into it are
      // found here, as their offers are stored in the records.
      for (const int32 index : orderA) {
        const float sim = baseE[index].poolToClusterSim;
        if (sim > neighboursE.thr) best.insertTopN({index, sim}, kCandidates);
      }
      if (best.size() == 0) return;
    }
    const int32 placed = best.popLast().index;
    baseE[placed].place();
    offerToNeighbours(placed, [&](int32 indexA, float simA) {
      best.updateTopN({indexA, simA}, kCandidates);
    });
  }
}

// Lets a record join the cluster of a placed one, for as long as it finds no
// better one. Returns whether it does.
bool vcr_Clustering::offer(int32 indexA, int32 placedA, float simA) {
  vcr_CueInfo& record = baseE[indexA];
  const vcr_CueInfo& placed = baseE[placedA];
  // An equal offer does not replace an earlier one.
  if (!(simA > record.poolToClusterSim)) return false;
  // With the same cluster there is nothing to check: the record passed when it took that id, and
  // evictRivals takes the id away if a rival is placed later.
  if (record.id != placed.id && baseE.isRepelled(placed.id, indexA)) {
    return false;
  }
  record.id = placed.id;
  record.poolToClusterSim = simA;
  // A similarity above 1 counts as 1, so attraction never raises confidence above that of the
  // placed record.
  record.confidence = std::min(simA, 1.f) * placed.confidence;
  return true;
}

template <typename Function>
void vcr_Clustering::offerToNeighbours(int32 placedA, const Function& joinedA) {
  const auto isFree = [&](int32 indexA) { return !baseE[indexA].isPlaced(); };
  forNeighbours(placedA, isFree, [&](int32 indexA, float simA) {
    if (offer(indexA, placedA, simA)) joinedA(indexA, simA);
  });
}

void vcr_Clustering::joinBestPlaced(int32 indexA) {
  const auto isPlaced = [&](int32 otherA) { return baseE[otherA].isPlaced(); };
  forNeighbours(indexA, isPlaced, [&](int32 placedA, float simA) {
    offer(indexA, placedA, simA);
  });
}

// Those who meant to join the same cluster look for another one.
void vcr_Clustering::evictRivals(int32 placedA) {
  int32 first = 0, count = 0;
  if (!baseE.repelRange(placedA, first, count)) return;
  for (int32 i = first; i < first + count; ++i) {
    vcr_CueInfo& rival = baseE[i];
    // Rivals that attract each other may stay, since repels is false for them.
    if (rival.isPlaced() || rival.id != baseE[placedA].id ||
        !rival.repels(baseE[placedA])) {
      continue;
    }
    rival.id = -1;
    // Without this, the old offer would beat the ones of other clusters: 0.8 from the lost cluster
    // would keep out 0.7 from the next.
    rival.poolToClusterSim = 0;
    rival.confidence = 0;
    joinBestPlaced(i);
  }
}

// What was placed early may have found a better neighbour since.
void vcr_Clustering::joinBestNeighbours(const Order& orderA) {
  ebs_FloatArr sims, sorted;
  ebs_IntArr positions;
  for (const int32 index : orderA) sims.append(baseE[index].bestSim);
  // Descending, so the strongest links decide first, and later records see the clusters that
  // result.
  sorted.sort(sims, 1, positions);
  for (const int32 position : positions) {
    const int32 index = orderA[position];
    vcr_CueInfo& record = baseE[index];
    // The best neighbour exists, as a record gets its density and its neighbour together in
    // findBestNeighbours.
    const int32 cluster = baseE[record.bestIdx].id;
    if (cluster == -1 || cluster == record.id ||
        baseE.isRepelled(cluster, index)) {
      continue;
    }
    record.id = cluster;
    record.confidence *= std::min(record.bestSim, 1.f);
    // Needed for a record that was left without a cluster: isRepelled must find it in its new one.
    record.place();
  }
}

// Dissolves clusters of one, and closes the gaps.
int32 vcr_Clustering::renumber() {
  std::vector<int32> sizes(static_cast<size_t>(baseE.maxId() + 1), 0);
  for (const vcr_CueInfo& record : baseE) {
    if (record.id != -1) ++sizes[record.id];
  }
  int32 clusters = 0;
  std::vector<int32> numbers;
  // Sizes 3, 1, 2 give the numbers 0, -1, 1 and two clusters. Moves to best neighbours can leave
  // clusters of one or none.
  for (const int32 size : sizes) numbers.push_back(size > 1 ? clusters++ : -1);
  for (vcr_CueInfo& record : baseE) {
    if (record.id != -1) record.id = numbers[record.id];
    if (record.id == -1) record.confidence = 0;
  }
  return clusters;
}

FACE_NAMESPACE_END
