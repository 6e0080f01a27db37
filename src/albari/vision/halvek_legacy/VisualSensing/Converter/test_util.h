#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_TEST_UTIL_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_creators.h"

FACE_NAMESPACE_BEGIN

inline testing::Environment* const converterLibrary =
    startBeforeTests(&vfx_initLib);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_TEST_UTIL_H_
