#include "albari/vision/halvek_legacy/VisualSensing/Detection/DetInfo.h"

#include <algorithm>
#include <numeric>
#include <utility>

FACE_NAMESPACE_BEGIN

namespace {

// No ets_FloatRect: that is an object, which makes merging a fifth slower.
struct Box {
  float area() const { return (right - left) * (bottom - top); }
  bool overlaps(const Box& otherA, float overlapA) const {
    const float width =
        std::min(right, otherA.right) - std::max(left, otherA.left);
    const float height =
        std::min(bottom, otherA.bottom) - std::max(top, otherA.top);
    const float shared = std::max(width, 0.0f) * std::max(height, 0.0f);
    return shared > std::min(area(), otherA.area()) * overlapA;
  }

  float left, top, right, bottom;
};

Box boxOf(const ets_Float3DVec& ulsA, int32 widthA, int32 heightA) {
  return {ulsA.x, ulsA.y, ulsA.x + ulsA.z * static_cast<float>(widthA),
          ulsA.y + ulsA.z * static_cast<float>(heightA)};
}

// Keeps the strongest finding and removes those that overlap it, then goes on
// with what is left. Findings stand wherever these functions look for them:
//
//   boxAt( i )           the box
//   actAt( i )           the activity
//   absorbs( i, j )      whether i may take j away, and what follows for i
//   swap( i, j )
//
// Returns how many are kept; these come first.
template <typename BoxAt, typename ActAt, typename Absorbs, typename Swap>
int32 merge(int32 sizeA, float overlapA, const BoxAt& boxAtA,
            const ActAt& actAtA, const Absorbs& absorbsA, const Swap& swapA) {
  if (overlapA >= 1) return sizeA;
  for (int32 i = 0; i < sizeA - 1; ++i) {
    int32 strongest = i;
    for (int32 j = i + 1; j < sizeA; ++j) {
      if (actAtA(j) > actAtA(strongest)) strongest = j;
    }
    if (strongest != i) swapA(i, strongest);
    const Box box = boxAtA(i);
    for (int32 j = sizeA - 1; j > i; --j) {
      if (!box.overlaps(boxAtA(j), overlapA) || !absorbsA(i, j)) continue;
      if (j != --sizeA) swapA(j, sizeA);
    }
  }
  return sizeA;
}

template <typename SamePose>
int32 mergeInfos(vde_DetInfoArr& arrA, float overlapA, int32 widthA,
                 int32 heightA, const SamePose& samePoseA) {
  const int32 size = merge(
      arrA.size(), overlapA,
      [&](int32 i) { return boxOf(arrA[i].uls, widthA, heightA); },
      [&](int32 i) { return arrA[i].act; },
      [&](int32 i, int32 j) {
        vde_DetInfo& kept = arrA[i];
        const vde_DetInfo& removed = arrA[j];
        if (!samePoseA(kept, removed)) return false;
        if (kept.gdx == removed.gdx && kept.roll == removed.roll) {
          kept.hit += removed.hit;
        }
        return true;
      },
      [&](int32 i, int32 j) { std::swap(arrA[i], arrA[j]); });
  arrA.size(size, true);
  return size;
}

int32 mergeArrays(float overlapA, int32 widthA, int32 heightA,
                  ets_Float3DVecArr& ulsArrA, ebs_FloatArr& actArrA,
                  ebs_IntArr* idArrPtrA) {
  if (actArrA.size() != ulsArrA.size() ||
      (idArrPtrA != nullptr && idArrPtrA->size() != ulsArrA.size())) {
    throw ert_Error(
        "int32 vde_mergeOverlaps( ... ): '%i' boxes have '%i' activities",
        ulsArrA.size(), actArrA.size());
  }
  const int32 size = merge(
      ulsArrA.size(), overlapA,
      [&](int32 i) { return boxOf(ulsArrA[i], widthA, heightA); },
      [&](int32 i) { return actArrA[i]; }, [](int32, int32) { return true; },
      [&](int32 i, int32 j) {
        std::swap(ulsArrA[i], ulsArrA[j]);
        std::swap(actArrA[i], actArrA[j]);
        if (idArrPtrA != nullptr) std::swap((*idArrPtrA)[i], (*idArrPtrA)[j]);
      });
  ulsArrA.size(size, true);
  actArrA.size(size, true);
  if (idArrPtrA != nullptr) idArrPtrA->size(size, true);
  return size;
}

}  // namespace

ebs_IntArr vde_DetInfoArr::sortIndexes(int32 orderA) const {
  ebs_FloatArr acts;
  for (const vde_DetInfo& info : *this) acts.append(info.act);
  ebs_IntArr indexes;
  ebs_FloatArr().sort(acts, orderA, indexes);
  return indexes;
}

int32 vde_DetInfoArr::mergeOverlaps(float overlapA, int32 widthA,
                                    int32 heightA) {
  return mergeInfos(*this, overlapA, widthA, heightA,
                    [](const auto&, const auto&) { return true; });
}

int32 vde_DetInfoArr::mergeOverlapsSamePose(float overlapA, int32 widthA,
                                            int32 heightA) {
  return mergeInfos(*this, overlapA, widthA, heightA,
                    [](const vde_DetInfo& aA, const vde_DetInfo& bA) {
                      return aA.tilt == bA.tilt && aA.pan == bA.pan;
                    });
}

int32 vde_DetInfoArr::group(float overlapA, int32 widthA, int32 heightA,
                            ebs_IntArr& indexesA,
                            ebs_IntArr& groupSizesA) const {
  indexesA.size(size(), false);
  std::iota(indexesA.begin(), indexesA.end(), 0);
  groupSizesA.size(0, false);
  int32 next = 0;
  while (next < size()) {
    const int32 first = next;
    int32* const strongest = std::max_element(
        indexesA.begin() + first, indexesA.end(),
        [this](int32 i, int32 j) { return (*this)[i].act < (*this)[j].act; });
    std::swap(indexesA[next++], *strongest);
    const Box leader = boxOf((*this)[indexesA[first]].uls, widthA, heightA);
    for (int32 i = next; i < size(); ++i) {
      const Box box = boxOf((*this)[indexesA[i]].uls, widthA, heightA);
      if (!leader.overlaps(box, overlapA)) continue;
      std::swap(indexesA[next++], indexesA[i]);
    }
    groupSizesA.append(next - first);
  }
  return groupSizesA.size();
}

int32 vde_DetInfoArr::filterHits(int32 minHitsA) {
  const vde_DetInfo* const end = std::remove_if(
      begin(), this->end(),
      [minHitsA](const vde_DetInfo& info) { return info.hit < minHitsA; });
  size(static_cast<int32>(end - begin()), true);
  return size();
}

int32 vde_mergeOverlaps(float overlapA, int32 widthA, int32 heightA,
                        ets_Float3DVecArr& ulsArrA, ebs_FloatArr& actArrA) {
  return mergeArrays(overlapA, widthA, heightA, ulsArrA, actArrA, nullptr);
}

int32 vde_mergeOverlaps(float overlapA, int32 widthA, int32 heightA,
                        ets_Float3DVecArr& ulsArrA, ebs_FloatArr& actArrA,
                        ebs_IntArr& idArrA) {
  return mergeArrays(overlapA, widthA, heightA, ulsArrA, actArrA, &idArrA);
}

bool vde_overlap(const ets_Float3DVec& uls1A, const ets_Float3DVec& uls2A,
                 float overlapA, int32 widthA, int32 heightA) {
  return boxOf(uls1A, widthA, heightA)
      .overlaps(boxOf(uls2A, widthA, heightA), overlapA);
}

// Detectors halve their pattern in whole pixels.
ets_Float3DVec vde_ulsToCenter(const ets_Float3DVec& ulsA, int32 widthA,
                               int32 heightA) {
  return {ulsA.x + ulsA.z * static_cast<float>(widthA >> 1),
          ulsA.y + ulsA.z * static_cast<float>(heightA >> 1), ulsA.z};
}

ets_Float3DVec vde_centerToUls(const ets_Float3DVec& centerA, int32 widthA,
                               int32 heightA) {
  return {centerA.x - centerA.z * static_cast<float>(widthA >> 1),
          centerA.y - centerA.z * static_cast<float>(heightA >> 1), centerA.z};
}

FACE_NAMESPACE_END
