/*
 * Hands vcr_initLib to startBeforeTests during static initialization, once a program however many
 * of its files include this header, as the variable is inline.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_TEST_UTIL_H_

#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_sims.h"

FACE_NAMESPACE_BEGIN

inline testing::Environment* const clustererLibrary =
    startBeforeTests(&vcr_initLib);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_TEST_UTIL_H_
