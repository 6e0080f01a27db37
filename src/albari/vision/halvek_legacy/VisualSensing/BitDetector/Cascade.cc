/*
 * Runs features in order over a window and turns their margins above the thresholds into one
 * activity, for a single window or for several neighbours at once. Both ways use the same formula
 * and stop a window at its first failing stage. checkStages() has to succeed first, since the
 * loops index thresholds and weights by stage and cast the features unchecked.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Cascade.h"

#include <algorithm>

FACE_NAMESPACE_BEGIN

int32 vbf_Stages::patchWidth() const {
  return featuresE.size() == 0 ? 0 : feature(0).patchWidth();
}

int32 vbf_Stages::patchHeight() const {
  return featuresE.size() == 0 ? 0 : feature(0).patchHeight();
}

int32 vbf_Stages::usedWidth() const {
  int32 width = 0;
  for (int32 i = 0; i < featuresE.size(); ++i) {
    width = std::max(width, feature(i).usedWidth());
  }
  return width;
}

float vbf_Stages::activity(const uint32* columnWordsA, int32 maxStagesA) const {
  const int32 count = std::min(featuresE.size(), maxStagesA);
  if (count <= 0) return 1;
  const auto stages = static_cast<float>(count);
  // Starting at -stages puts failures lower. Margins 0.5 and -0.25 give 0.5 * -1.75 / 2 = -0.4375;
  // with 0.5 and 0.25 both stages pass, the offset is taken back, and the result is 0.1875.
  float sum = -stages;
  for (int32 i = 0; i < count; ++i) {
    const float margin = feature(i).activity(columnWordsA) - thresholdsE[i];
    sum += weightsE.size() == 0 ? margin : margin * weightsE[i];
    // Written with a negation so that a NaN margin fails too.
    if (!(margin >= 0)) return 0.5f * sum / stages;
  }
  return 0.5f * (sum + stages) / stages;
}

// One that is left alone goes on alone.
vbf_Feature::Neighbours vbf_Stages::activities(
    const uint32* columnWordsA) const {
  const int32 count = featuresE.size();
  const auto stages = static_cast<float>(count);
  Neighbours results, sums;
  results.fill(1);
  if (count == 0) return results;
  sums.fill(-stages);
  std::array<bool, kNeighbours> isIn;
  isIn.fill(true);
  int32 left = kNeighbours;
  for (int32 i = 0; i < count && left > 0; ++i) {
    Neighbours margins;
    if (left > 1) {
      margins = feature(i).activities(columnWordsA);
    } else {
      const auto last =
          std::find(isIn.begin(), isIn.end(), true) - isIn.begin();
      // Only this element of margins is set; the loop below skips the others by isIn.
      margins[last] = feature(i).activity(columnWordsA + last);
    }
    for (int32 k = 0; k < kNeighbours; ++k) {
      if (!isIn[k]) continue;
      const float margin = margins[k] - thresholdsE[i];
      sums[k] += weightsE.size() == 0 ? margin : margin * weightsE[i];
      if (margin >= 0) continue;
      results[k] = 0.5f * sums[k] / stages;
      isIn[k] = false;
      --left;
    }
  }
  for (int32 k = 0; k < kNeighbours; ++k) {
    if (isIn[k]) results[k] = 0.5f * (sums[k] + stages) / stages;
  }
  return results;
}

void vbf_Stages::checkStages() const {
  const ert_Require require{classId().name};
  const int32 count = featuresE.size();
  for (const ebs_ObjectRef& ref : featuresE) ref.object<vbf_Feature>();
  require(thresholdsE.size() >= count, "thresholds are missing");
  require(weightsE.size() == 0 || weightsE.size() >= count,
          "weights are missing");
}

FACE_NAMESPACE_END
