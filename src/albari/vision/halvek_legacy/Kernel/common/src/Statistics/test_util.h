#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_TEST_UTIL_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

inline testing::Environment* const statisticsLibrary =
    startBeforeTests(&est_initLib);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_TEST_UTIL_H_
