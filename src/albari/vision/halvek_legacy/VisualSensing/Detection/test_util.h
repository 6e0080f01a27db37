/*
 * Prepares tests of detection modules: including it has vap_initLib() run before the tests, and
 * frame() builds a carrier to feed to a module.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_TEST_UTIL_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/CommonDCR.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/test_detectors.h"

FACE_NAMESPACE_BEGIN

inline testing::Environment* const detectionLibrary =
    startBeforeTests(&vap_initLib);

// An approved carrier with an image.
inline epi_CommonDCR frame() {
  epi_CommonDCR carrier;
  // Only the size is set here, so tests should not count on pixel values.
  carrier.set<eim_ByteImage>(epi_MAIN_BYTE_IMAGE).size(64, 48);
  // Differs, like the flag, from what a vde_TrackerModule without tracks leaves, so that tests can
  // see the change.
  carrier.confidence(0.25f);
  carrier.setTopFlag(true);
  return carrier;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_TEST_UTIL_H_
