/*
 * Keeps track of which windows survive a chain of features. reset() comes first, then add() for
 * the windows of the first level, and finish() closes each level. On later levels update() marks
 * rejected windows with -1 and finish() removes them, so places stay valid while a level runs.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/LocalScanInfo.h"

#include <limits>

FACE_NAMESPACE_BEGIN

void vbf_LocalScanInfo::reset() {
  indexes.size(0, false);
  activities.size(0, false);
  bestIndex = 0;
  bestActivity = std::numeric_limits<float>::lowest();
  bestLevel = 0;
  levels = 1;
}

void vbf_LocalScanInfo::add(int32 indexA, float activityA) {
  if (activityA > 0) {
    indexes.append(indexA);
    activities.append(activityA);
  }
  if (activityA > bestActivity) {
    bestIndex = indexA;
    bestActivity = activityA;
  }
}

void vbf_LocalScanInfo::update(int32 levelA, int32 placeA, float activityA) {
  // A later level takes over even with a lower activity.
  if (bestLevel < levelA || bestActivity < activityA) {
    bestIndex = indexes[placeA];
    bestActivity = activityA;
    bestLevel = levelA;
  }
  // Negated so that NaN rejects too.
  if (!(activityA > 0)) indexes[placeA] = -1;
}

void vbf_LocalScanInfo::finish(int32 levelA) {
  int32 kept = 0;
  for (int32 i = 0; i < indexes.size(); ++i) {
    if (indexes[i] < 0) continue;
    indexes[kept] = indexes[i];
    activities[kept++] = activities[i];
  }
  indexes.size(kept, true);
  activities.size(kept, true);
  levels = levelA + 1;
}

float vbf_LocalScanInfo::jointActivity() const {
  float doubt = 1;
  for (const float activity : activities) doubt *= 1 - activity;
  return 1 - doubt;
}

float vbf_LocalScanInfo::score() const {
  if (bestActivity > 0) return bestActivity;
  // Lies between -1 and 0 for activities in that range: -0.5 on level 1 of two gives (-0.5 + 2) /
  // 2 - 1 = -0.25.
  return static_cast<float>((double{bestActivity} + bestLevel + 1) / levels -
                            1);
}

FACE_NAMESPACE_END
