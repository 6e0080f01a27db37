/*
 * Groups weighted hits and averages each group. add keeps an order by falling weight and links
 * each hit to the closest heavier one within the collect distance; cluster then follows that order
 * once, replaces the links by the strongest hit of the chain and drops what lies too far from it;
 * avgHit reads the groups so formed. Hits are referred to by their index in hitsE, which stays
 * fixed while orderE changes. Distances are squared throughout.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/HitLogger.h"

#include <algorithm>

FACE_NAMESPACE_BEGIN

namespace {

float squaredDistance(const ets_FloatVec& aA, const ets_FloatVec& bA) {
  double sum = 0;
  // Vectors of different length are compared over the elements they share.
  for (int32 i = 0; i < std::min(aA.size(), bA.size()); ++i) {
    const double difference = aA[i] - bA[i];
    sum += difference * difference;
  }
  return static_cast<float>(sum);
}

}  // namespace

vlf_Hit::vlf_Hit(const ets_Float2DVec& positionA, float weightA)
    : weight(weightA) {
  vec.append(positionA.x);
  vec.append(positionA.y);
}

vlf_HitLogger& vlf_HitLogger::operator=(const vlf_HitLogger& loggerA) {
  clear();
  collectDistance = loggerA.collectDistance;
  pruneDistance = loggerA.pruneDistance;
  minWeight = loggerA.minWeight;
  preAlloc = loggerA.preAlloc;
  return *this;
}

esm_InStream& vlf_HitLogger::read(esm_InStream& inA) {
  // Hits gathered under the old settings would not fit the new ones.
  clear();
  return ebs_TmplRecord::read(inA);
}

void vlf_HitLogger::clear() {
  hitsE.clear();
  orderE.clear();
  clustersE.clear();
}

float vlf_HitLogger::dist(const vlf_Hit& hit1A, const vlf_Hit& hit2A) const {
  return distance != nullptr ? distance(hit1A, hit2A)
                             : squaredDistance(hit1A.vec, hit2A.vec);
}

void vlf_HitLogger::add(const vlf_Hit& hitA) {
  // cluster() has overwritten the links to the closest heavier hit, so new hits cannot be added to
  // the old ones.
  if (!clustersE.empty()) clear();
  if (hitA.weight < minWeight) return;
  // Only a hint for the vector, held within bounds since the setting may come from a stream.
  if (hitsE.empty()) hitsE.reserve(std::clamp(preAlloc, 0, 4096));
  const int32 index = static_cast<int32>(hitsE.size());
  vlf_Hit& hit = hitsE.emplace_back(hitA);
  hit.parentIdx = index;
  // The limit starts as the distance to beat: with a collect distance of 3 it is 9, so a hit 2
  // away (4) attaches and one exactly 3 away does not. At 0 nothing attaches.
  hit.parentDev = collectDistance * collectDistance;
  const auto attach = [this](vlf_Hit& childA, int32 parentA) {
    const float dev = dist(childA, hitsE[parentA]);
    // Written as a negation so that a distance that is not a number attaches nothing.
    if (!(dev < childA.parentDev)) return;
    childA.parentIdx = parentA;
    childA.parentDev = dev;
  };
  // Heavier hits are possible parents of the new one; from the place found onwards, the new one is
  // a possible parent of the others.
  auto place = orderE.begin();
  for (; place != orderE.end() && hitsE[*place].weight > hit.weight; ++place) {
    attach(hit, *place);
  }
  // Of equal weights the later one counts more.
  for (auto lighter = place; lighter != orderE.end(); ++lighter) {
    attach(hitsE[*lighter], index);
  }
  // Comes last, because inserting invalidates the iterators used above.
  orderE.insert(place, index);
}

int32 vlf_HitLogger::cluster() {
  clustersE.clear();
  const float limit = pruneDistance < 0 ? std::numeric_limits<float>::max()
                                        : pruneDistance * pruneDistance;
  for (const int32 index : orderE) {
    vlf_Hit& hit = hitsE[index];
    // A hit that is its own parent found nothing heavier nearby and founds a cluster.
    if (hit.parentIdx == index) {
      hit.clusterId = static_cast<int32>(clustersE.size());
      clustersE.push_back({index});
      continue;
    }
    // The parent came before, and knows the strongest.
    hit.parentIdx = hitsE[hit.parentIdx].parentIdx;
    const vlf_Hit& strongest = hitsE[hit.parentIdx];
    hit.parentDev = dist(hit, strongest);
    const bool isNear = hit.parentDev <= limit;
    // The strongest is a founder and has a valid cluster. A hit left out still passes the
    // strongest on, so its own followers may join.
    hit.clusterId = isNear ? strongest.clusterId : -1;
    if (isNear) clustersE[hit.clusterId].push_back(index);
  }
  return static_cast<int32>(clustersE.size());
}

vlf_Hit vlf_HitLogger::avgHit(int32 clusterIndexA) const {
  if (clusterIndexA < 0 ||
      clusterIndexA >= static_cast<int32>(clustersE.size())) {
    throw ert_RangeError(
        "vlf_Hit vlf_HitLogger::avgHit( int32 clusterIndexA ) const:\nindex "
        "out of range");
  }
  const std::vector<int32>& members = clustersE[clusterIndexA];
  const vlf_Hit& strongest = hitsE[members[0]];
  ets_FloatVec shift;
  float weight = strongest.weight;
  for (size_t i = 1; i < members.size(); ++i) {
    const vlf_Hit& hit = hitsE[members[i]];
    // The strongest has no shift and adds only its weight. Positions 0, 2 and 4 with weights 4, 3
    // and 2 give (2 * 3 + 4 * 2) / 9 = 1.5556.
    shift += (hit.vec - strongest.vec) * hit.weight;
    weight += hit.weight;
  }
  if (weight > 0) shift = shift * (1 / weight);
  return vlf_Hit(strongest.vec + shift, weight);
}

FACE_NAMESPACE_END
