/*
 * Evaluates a boosted sum of table activities over rectangles, whose pixel sums come from four
 * corners of an integral image. Reading checks the array sizes first and then decodes the corners
 * into rectsE, which the evaluation walks through in step with countArrE. One window is followed
 * by goOn, while a group of neighbours shares its first classifiers and is handed to goOn when few
 * are left. Turning changes rectsE and writes the corners back, so that the stored form stays in
 * agreement.
 */
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/RectFeature.h"

#include <algorithm>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

esm_InStream& vpf_RectFeature::read(esm_InStream& inA) {
  rectsE.clear();
  variantsE.clear();
  try {
    ebs_TmplRecord::read(inA);
    // The order matters: findRects reads the corners and weights without looking at their sizes.
    if (!isConsistent() || !findRects()) {
      inA.raiseParseError("%i classifiers contradict each other",
                          classifiers());
    }
  } catch (...) {
    // Without counts there are no classifiers, so whatever else was read is not evaluated.
    countArrE.clear();
    throw;
  }
  return inA;
}

// Longer arrays are fine.
bool vpf_RectFeature::isConsistent() const {
  // In 64 bits, as the counts come from the file and their sum could overflow 32.
  int64 rects = 0;
  for (const int16 count : countArrE) {
    if (count < 0) return false;
    rects += count;
  }
  const int64 size = countArrE.size();
  // Sides below 256 let the rectangles fit into bytes. The sizes are divided rather than
  // multiplied, which cannot overflow, and tableSizeE is known to be positive by then.
  return size == 0 ||
         (patchWidthE > 0 && patchWidthE < 256 && patchHeightE > 0 &&
          patchHeightE < 256 && tableSizeE > 0 &&
          thresholdArrE.size() >= size &&
          activityArrE.size() / tableSizeE >= size &&
          (rejectionArrE.size() == 0 || rejectionArrE.size() >= size) &&
          weightArrE.size() >= rects && cornerArrE.size() / 4 >= rects);
}

bool vpf_RectFeature::findRects() {
  int32 count = 0;
  for (const int16 rects : countArrE) count += rects;
  // An empty feature passes isConsistent with any patch size, so it must leave before rowSize is
  // used as a divisor.
  if (count == 0) return true;
  const int32 rowSize = patchWidthE + 1;
  // Without a division, which would take longer than reading a file. Exact for
  // all corners.
  const uint32 invRowSize = 0xffffffff / static_cast<uint32>(rowSize) + 1;
  // The inverse is rounded up, so that multiples of the row size do not fall into the row before.
  // For rows of 25 it is 171798692: corner 74 gives 2.96 and thus row 2, corner 75 just over 3 and
  // thus row 3.
  const auto rowOf = [=](int16 cornerA) {
    return static_cast<int32>(
        uint64{static_cast<uint16>(cornerA)} * invRowSize >> 32);
  };
  rectsE.resize(count);
  const int16* corners = cornerArrE.data;
  const float* weight = weightArrE.data;
  for (vpf_Rect& rect : rectsE) {
    // Corners come as top left, top right, bottom left and bottom right. In rows of 25, the
    // corners 28, 32, 78 and 82 give x 3, y 1, width 4 and height 2.
    const int32 y = rowOf(corners[0]);
    const int32 x = corners[0] - y * rowSize;
    const int32 width = corners[1] - corners[0];
    const int32 height = rowOf(corners[2]) - y;
    const bool isInside = corners[0] >= 0 && width >= 0 && height >= 0 &&
                          x + width <= patchWidthE &&
                          y + height <= patchHeightE;
    // The first three corners fix the rectangle, if the third is straight below the first. The
    // fourth has to fit.
    if (!isInside || corners[2] != corners[0] + height * rowSize ||
        corners[3] != corners[2] + width) {
      return false;
    }
    rect.x = static_cast<uint8>(x);
    rect.y = static_cast<uint8>(y);
    rect.w = static_cast<uint8>(width);
    rect.h = static_cast<uint8>(height);
    rect.weight = *weight++;
    corners += 4;
  }
  return true;
}

// Rejection values may be there without ending a stage, namely those that endsStage takes for
// none.
bool vpf_RectFeature::hasStages() const {
  for (int32 i = 0; i < classifiers(); ++i) {
    if (endsStage(i)) return true;
  }
  return false;
}

// Images have one channel, whose sums stand side by side.
inline float vpf_RectFeature::look(int32 classifierA, const vpf_Rect*& rectA,
                                   const vbs_Window& windowA,
                                   float invDevA) const {
  float sum = 0;
  for (const vpf_Rect* const end = rectA + countArrE[classifierA]; rectA != end;
       ++rectA) {
    // Differences of unsigned sums stay right even if the sums have wrapped around.
    const uint32* const top = windowA.at(0, rectA->y) + rectA->x;
    const uint32* const bottom = top + rectA->h * windowA.yStep;
    sum += rectA->weight * static_cast<float>(bottom[rectA->w] - bottom[0] -
                                              top[rectA->w] + top[0]);
  }
  // A sum of 300 with invDevA 0.05 and threshold 4 gives entry 11. Values beyond the table take
  // its first or last entry.
  const int32 bin =
      ebs_roundToInt32(sum * invDevA - thresholdArrE[classifierA]);
  return activities(classifierA)[std::clamp(bin, 0, tableSizeE - 1)];
}

float vpf_RectFeature::activity(const vbs_Window& windowA,
                                float invDevA) const {
  Progress progress;
  progress.rect = rectsE.data();
  return goOn(progress, windowA, invDevA);
}

float vpf_RectFeature::goOn(Progress progressA, const vbs_Window& windowA,
                            float invDevA) const {
  auto [first, rect, stages, sum, margins] = progressA;
  // The sum runs on through the stages and is not reset. Sums of 5 and 9 against rejections of 2
  // and 3 leave margins of 3 and 6, and so a result of 4.5.
  for (int32 i = first; i < classifiers(); ++i) {
    sum += look(i, rect, windowA, invDevA);
    if (!endsStage(i)) continue;
    ++stages;
    if (sum < rejectionArrE[i]) return -1.0f / stages;
    margins += sum - rejectionArrE[i];
  }
  return stages > 0 ? margins / stages : sum;
}

// Most windows leave after the first stages, and neighbours are alike.
vpf_Feature::Neighbours vpf_RectFeature::activities(
    const vbs_Window& windowA, const Neighbours& invDevsA) const {
  constexpr int32 kMaxTableSize = 1 << 22;
  // The rounding below needs bin + kWhole to stay under 2^24, where floats are whole numbers one
  // apart. Since kWhole is 3 * 2^22, this leaves 2^22 entries.
  if (tableSizeE > kMaxTableSize) {
    return vpf_Feature::activities(windowA, invDevsA);
  }
  constexpr float kWhole = 12582912;  // Leaves no room for a fraction.
  const auto lastBin = static_cast<float>(tableSizeE - 1);
  Neighbours results{}, sums{}, margins{};
  std::array<bool, kNeighbours> isIn;
  // Windows with an inverse deviation of 0 are not looked at and keep the result 0.
  for (int32 k = 0; k < kNeighbours; ++k) isIn[k] = invDevsA[k] != 0;
  int32 left = static_cast<int32>(std::count(isIn.begin(), isIn.end(), true));
  const vpf_Rect* rect = rectsE.data();
  int32 stages = 0;
  int32 i = 0;
  constexpr int32 kFew = 2;
  // Windows already rejected are still added up here, but isIn keeps their results from changing.
  for (; i < classifiers() && left > kFew; ++i) {
    Neighbours responses{};
    for (const vpf_Rect* const end = rect + countArrE[i]; rect != end; ++rect) {
      const uint32* const top = windowA.at(0, rect->y) + rect->x;
      const uint32* const bottom = top + rect->h * windowA.yStep;
      const int32 width = rect->w;
      for (int32 k = 0; k < kNeighbours; ++k) {
        const uint32 sum =
            bottom[width + k] - bottom[k] - top[width + k] + top[k];
        responses[k] +=
            rect->weight * static_cast<float>(static_cast<int32>(sum));
      }
    }
    std::array<int32, kNeighbours> bins;
    const float threshold = thresholdArrE[i];
    for (int32 k = 0; k < kNeighbours; ++k) {
      // Limited as a float, before the conversion, so that huge values cannot overflow and NaN
      // ends in entry 0. Adding and subtracting kWhole then rounds: 7.6 becomes 12582920 and then
      // 8.
      const float value = responses[k] * invDevsA[k] - threshold;
      const float above = value > 0 ? value : 0;
      const float bin = above < lastBin ? above : lastBin;
      bins[k] = static_cast<int32>(bin + kWhole - kWhole);
    }
    const float* const table = activities(i);
    for (int32 k = 0; k < kNeighbours; ++k) sums[k] += table[bins[k]];
    if (!endsStage(i)) continue;
    ++stages;
    for (int32 k = 0; k < kNeighbours; ++k) {
      if (!isIn[k]) continue;
      if (sums[k] < rejectionArrE[i]) {
        results[k] = -1.0f / stages;
        isIn[k] = false;
        --left;
      } else {
        margins[k] += sums[k] - rejectionArrE[i];
      }
    }
  }
  // By now i and rect stand at the next classifier. If there is none left, goOn merely takes the
  // mean of the margins.
  for (int32 k = 0; k < kNeighbours; ++k) {
    if (!isIn[k]) continue;
    // The deviation is known, so nobody asks for squares.
    const vbs_Window window = {windowA.sums + k, nullptr, windowA.xStep,
                               windowA.yStep};
    results[k] =
        goOn({i, rect, stages, sums[k], margins[k]}, window, invDevsA[k]);
  }
  return results;
}

float vpf_RectFeature::activity(const vpf_Pixels& pixelsA, float,
                                float invDevA) const {
  const int32 size = classifiers();
  if (size == 0) return 0;
  const int32 rowSize = patchWidthE + 1;
  // One row and one column more than the patch, which stay 0, so that rectangles at the upper and
  // left edges need no special case.
  std::vector<uint32> sums(rowSize * (patchHeightE + 1));
  for (int32 y = 0; y < patchHeightE; ++y) {
    uint32* const above = &sums[y * rowSize];
    uint32 rowSum = 0;
    for (int32 x = 0; x < patchWidthE; ++x) {
      rowSum += pixelsA.row(y)[x];
      // For the rows 1 2 and 3 4, the last sum is the 3 from above plus the row sum 7, which is
      // 10.
      above[rowSize + x + 1] = above[x + 1] + rowSum;
    }
  }
  const vbs_Window window = {sums.data(), nullptr, 1, rowSize};
  const vpf_Rect* rect = rectsE.data();
  float sum = 0;
  for (int32 i = 0; i < size; ++i) {
    sum += look(i, rect, window, invDevA);
    // Counts classifiers, not stages: a rejection at i = 9 gives -0.1, whichever stage ends there.
    if (endsStage(i) && sum < rejectionArrE[i]) return -1.0f / (i + 1);
  }
  return endsStage(size - 1) ? (sum - rejectionArrE[size - 1]) / size : sum;
}

void vpf_RectFeature::turn(vbs_Turn turnA) {
  // Kept variants were made for the former direction.
  variantsE.clear();
  for (vpf_Rect& rect : rectsE) {
    // Needs the patch size from before the turn, so the sides are exchanged afterwards.
    rect.turn(turnA, 1, 1, patchWidthE, patchHeightE);
  }
  if (turnA == vbs_TURN_RIGHT || turnA == vbs_TURN_LEFT) {
    std::swap(patchWidthE, patchHeightE);
  }
  // The row size may have changed with the patch width, so the corners are numbered anew, in the
  // order in which findRects reads them.
  const int32 rowSize = patchWidthE + 1;
  int16* corner = cornerArrE.data;
  for (const vpf_Rect& rect : rectsE) {
    for (const int32 y : {int32{rect.y}, rect.y + rect.h}) {
      for (const int32 x : {int32{rect.x}, rect.x + rect.w}) {
        *corner++ = static_cast<int16>(y * rowSize + x);
      }
    }
  }
}

FACE_NAMESPACE_END
