/*
 * Has vfr_initLib run before the tests of a program that includes this; the variable is inline, so
 * several including files share one.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_TEST_UTIL_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Library.h"

FACE_NAMESPACE_BEGIN

inline testing::Environment* const faceRecLibrary =
    startBeforeTests(&vfr_initLib);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_TEST_UTIL_H_
