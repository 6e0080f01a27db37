#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/CompactRectFeature.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kRectSize = 5;
constexpr int32 kHeaderSize = 2;
constexpr float kWeightUnit = 1024;

[[noreturn]] void raise(const char* whatA) {
  throw ert_Error(
      "vpf_CompactRectFeature& vpf_CompactRectFeature::operator=( const "
      "vpf_RectFeature& rectFeatureA ):\n%s",
      whatA);
}

int16 toShort(float valueA, const char* nameA) {
  if (std::abs(valueA) <= 32767) return ebs_toInt16(valueA);
  throw ert_Error(
      "vpf_CompactRectFeature& vpf_CompactRectFeature::operator=( const "
      "vpf_RectFeature& rectFeatureA ):%s (%f) out of range",
      nameA, valueA);
}

}  // namespace

vpf_CompactRectFeature::vpf_CompactRectFeature(const vpf_RectFeature& featureA)
    : patchWidthE(featureA.patchWidth()),
      patchHeightE(featureA.patchHeight()),
      tableSizeE(featureA.tableSize()) {
  // Tables tell the activity less the threshold of their stage, so that all
  // stages reject below 0.
  std::vector<int32> stageEnds;
  std::vector<float> tables;
  float lastRejection = 0;
  for (int32 i = 0; i < featureA.classifiers(); ++i) {
    float shift = 0;
    if (featureA.endsStage(i)) {
      shift = lastRejection - featureA.rejection(i);
      lastRejection = featureA.rejection(i);
      stageEnds.push_back(i + 1);
    }
    for (int32 k = 0; k < tableSizeE; ++k) {
      tables.push_back(featureA.activities(i)[k] + shift);
    }
  }
  if (stageEnds.empty()) raise("there are no stages");
  float maxWeight = 0, maxActivity = 0;
  for (const vpf_Rect& rect : featureA.rects()) {
    maxWeight = std::max(maxWeight, std::abs(rect.weight));
  }
  for (const float activity : tables) {
    maxActivity = std::max(maxActivity, std::abs(activity));
  }
  if (!(maxActivity > 0)) raise("there are no activities");
  constexpr float kMaxWeight = 31;
  const float excess = std::max(maxWeight / kMaxWeight, 1.0f);
  const float activityScale = 32000 / maxActivity;
  activityUnitE = 1 / activityScale;

  dataE.append(toShort(16384 * excess, "weight"));
  dataE.append(toShort(static_cast<float>(stageEnds.size()), "stages"));
  const vpf_Rect* rect = featureA.rects().data();
  int32 i = 0;
  for (const int32 end : stageEnds) {
    dataE.append(toShort(static_cast<float>(end - i), "stage size"));
    for (; i < end; ++i) {
      const int32 count = featureA.rects(i);
      dataE.append(static_cast<int16>(count));
      for (const vpf_Rect* const last = rect + count; rect != last; ++rect) {
        for (const uint8 side : {rect->x, rect->y, rect->w, rect->h}) {
          dataE.append(side);
        }
        dataE.append(toShort(rect->weight / excess * kWeightUnit, "weight"));
      }
      dataE.append(
          toShort(featureA.threshold(i) * kWeightUnit - 512, "threshold"));
      for (int32 k = 0; k < tableSizeE; ++k) {
        dataE.append(
            toShort(tables[i * tableSizeE + k] * activityScale, "activity"));
      }
    }
  }
}

ebs_Object& vpf_CompactRectFeature::operator=(const ebs_Object& objectA) {
  if (const auto* const feature = ebs_cast<vpf_RectFeature>(objectA)) {
    return *this = vpf_CompactRectFeature(*feature);
  }
  return ebs_TmplRecord::operator=(objectA);
}

esm_InStream& vpf_CompactRectFeature::read(esm_InStream& inA) {
  variantsE.clear();
  try {
    ebs_TmplRecord::read(inA);
    if (!isConsistent()) {
      inA.raiseParseError("%i numbers contradict each other", dataE.size());
    }
  } catch (...) {
    dataE.clear();
    throw;
  }
  return inA;
}

bool vpf_CompactRectFeature::isConsistent() const {
  if (dataE.size() == 0) return true;
  if (std::max(patchWidthE, patchHeightE) > 255) return false;
  const int16* next = dataE.begin();
  const int16* const end = dataE.end();
  const auto has = [&](int64 countA) { return end - next >= countA; };
  if (!has(kHeaderSize) || next[1] < 1 || tableSizeE < 1) return false;
  const int32 stages = next[1];
  next += kHeaderSize;
  for (int32 stage = 0; stage < stages; ++stage) {
    if (!has(1)) return false;
    for (int32 classifiers = *next++; classifiers > 0; --classifiers) {
      if (!has(1)) return false;
      const int32 rects = *next++;
      if (rects < 0 || !has(int64{rects} * kRectSize + 1 + tableSizeE)) {
        return false;
      }
      for (int32 i = 0; i < rects; ++i, next += kRectSize) {
        if (*std::min_element(next, next + 4) < 0 ||
            next[0] + next[2] > patchWidthE ||
            next[1] + next[3] > patchHeightE) {
          return false;
        }
      }
      next += 1 + tableSizeE;
    }
  }
  return true;
}

float vpf_CompactRectFeature::activity(const vbs_Window& windowA,
                                       float invDevA) const {
  if (dataE.size() == 0) return 0;
  return goOn({dataE.begin() + kHeaderSize}, windowA, invDevA);
}

float vpf_CompactRectFeature::goOn(Progress progressA,
                                   const vbs_Window& windowA,
                                   float invDevA) const {
  auto [next, passed, sum, margins] = progressA;
  const auto scale =
      static_cast<uint32>(ebs_toInt16(dataE.begin()[0] * invDevA));
  const int32 stages = dataE.begin()[1];
  for (int32 stage = passed + 1; stage <= stages; ++stage) {
    for (int32 classifiers = *next++; classifiers > 0; --classifiers) {
      uint32 response = 0;
      for (int32 rects = *next++; rects > 0; --rects, next += kRectSize) {
        response += static_cast<uint32>(next[4]) *
                    windowA.sum(next[0], next[1], next[2], next[3]);
      }
      const auto value = static_cast<int32>(
          response * scale - static_cast<uint32>(*next++) * 16384);
      sum += next[std::clamp(value >> 24, 0, tableSizeE - 1)];
      next += tableSizeE;
    }
    if (sum < 0) return -1.0f / stage;
    margins += sum;
  }
  return activityUnitE * static_cast<float>(margins / stages);
}

// Most windows leave after the first stages, and neighbours are alike.
vpf_Feature::Neighbours vpf_CompactRectFeature::activities(
    const vbs_Window& windowA, const Neighbours& invDevsA) const {
  Neighbours results{};
  if (dataE.size() == 0) return results;
  std::array<uint32, kNeighbours> scales;
  std::array<int32, kNeighbours> sums{};
  std::array<int64, kNeighbours> margins{};
  std::array<bool, kNeighbours> isIn;
  int32 left = 0;
  for (int32 k = 0; k < kNeighbours; ++k) {
    scales[k] =
        static_cast<uint32>(ebs_toInt16(dataE.begin()[0] * invDevsA[k]));
    isIn[k] = invDevsA[k] != 0;
    left += isIn[k];
  }
  const int16* next = dataE.begin() + kHeaderSize;
  const int32 stages = dataE.begin()[1];
  int32 stage = 0;
  constexpr int32 kFew = 2;
  while (stage < stages && left > kFew) {
    for (int32 classifiers = *next++; classifiers > 0; --classifiers) {
      std::array<uint32, kNeighbours> responses{};
      for (int32 rects = *next++; rects > 0; --rects, next += kRectSize) {
        const uint32* const top = windowA.at(0, next[1]) + next[0];
        const uint32* const bottom = top + next[3] * windowA.yStep;
        const int32 width = next[2];
        const auto weight = static_cast<uint32>(next[4]);
        for (int32 k = 0; k < kNeighbours; ++k) {
          responses[k] += weight * (bottom[width + k] - bottom[k] -
                                    top[width + k] + top[k]);
        }
      }
      const uint32 threshold = static_cast<uint32>(*next++) * 16384;
      std::array<int32, kNeighbours> bins;
      for (int32 k = 0; k < kNeighbours; ++k) {
        bins[k] =
            static_cast<int32>(responses[k] * scales[k] - threshold) >> 24;
      }
      for (int32 k = 0; k < kNeighbours; ++k) {
        sums[k] += next[std::clamp(bins[k], 0, tableSizeE - 1)];
      }
      next += tableSizeE;
    }
    ++stage;
    for (int32 k = 0; k < kNeighbours; ++k) {
      if (!isIn[k]) continue;
      if (sums[k] < 0) {
        results[k] = -1.0f / stage;
        isIn[k] = false;
        --left;
      } else {
        margins[k] += sums[k];
      }
    }
  }
  for (int32 k = 0; k < kNeighbours; ++k) {
    if (!isIn[k]) continue;
    // The deviation is known, so nobody asks for squares.
    const vbs_Window window = {windowA.sums + k, nullptr, windowA.xStep,
                               windowA.yStep};
    results[k] = goOn({next, stage, sums[k], margins[k]}, window, invDevsA[k]);
  }
  return results;
}

float vpf_CompactRectFeature::activity(const vpf_Pixels&, float, float) const {
  throw ert_Error(
      "float vpf_CompactRectFeature::activity( const uint8* patchA,\tint32 "
      "imageWidthA, float avgA, float invDevA ) const:\nfunction is not "
      "available");
}

void vpf_CompactRectFeature::turn(vbs_Turn turnA) {
  if (dataE.size() == 0) {
    throw ert_Error("void vpf_CompactRectFeature::%s():\nFeature is empty",
                    nameOf(turnA));
  }
  variantsE.clear();
  int16* next = dataE.begin() + 1;
  for (int32 stages = *next++; stages > 0; --stages) {
    for (int32 classifiers = *next++; classifiers > 0; --classifiers) {
      for (int32 rects = *next++; rects > 0; --rects, next += kRectSize) {
        vbs_Grid rect;
        rect.x = static_cast<uint8>(next[0]);
        rect.y = static_cast<uint8>(next[1]);
        rect.w = static_cast<uint8>(next[2]);
        rect.h = static_cast<uint8>(next[3]);
        rect.turn(turnA, 1, 1, patchWidthE, patchHeightE);
        next[0] = rect.x;
        next[1] = rect.y;
        next[2] = rect.w;
        next[3] = rect.h;
      }
      next += 1 + tableSizeE;
    }
  }
  if (turnA == vbs_TURN_RIGHT || turnA == vbs_TURN_LEFT) {
    std::swap(patchWidthE, patchHeightE);
  }
}

ert_TmplPtr<vpf_Feature> vpf_compacted(
    const ert_TmplPtr<vpf_Feature>& featureA) {
  const auto* const feature = ebs_cast<vpf_RectFeature>(*featureA);
  if (feature == nullptr || !feature->hasStages()) return featureA;
  return feature->keptVariants()->get(vpf_Variants::kCompact, [feature] {
    ert_TmplPtr<vpf_Feature> compact;
    compact.adopt(new vpf_CompactRectFeature(*feature));
    return compact;
  });
}

void vpf_requireContrast(bool compactA, float minContrastA,
                         const char* signatureA) {
  ert_Require{signatureA}(
      !compactA || minContrastA >= 1,
      "Use of compact features but minContrastE < 1.0When using compact "
      "features keep the contrast limit at or above 1.0 to avoid overflow");
}

FACE_NAMESPACE_END
