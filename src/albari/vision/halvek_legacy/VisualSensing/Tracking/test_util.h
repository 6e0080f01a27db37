/*
 * Prepares tests of tracks: the library's set-up function goes to startBeforeTests, and a track is
 * built whose revisor and flow follow a Script.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TEST_UTIL_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/StdTrack.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/test_parts.h"

FACE_NAMESPACE_BEGIN

inline testing::Environment* const trackingLibrary =
    startBeforeTests(&vtr_initLib);

// Both parts refer to the script instead of copying it, so it must outlive the track. No detector
// is set here.
inline vtr_StdTrack scriptedTrack(Script& scriptA) {
  vtr_StdTrack track;
  track.revisor.set(ScriptedRevisor(scriptA));
  track.flow.set(ScriptedFlow(scriptA));
  track.graphSimThr = {0.8f, 0.8f};
  track.revisionInterval = {100, 100};
  return track;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TEST_UTIL_H_
