/*
 * Gives tests short ways to build vectors and matrices, and has the library set up before they
 * run. The inline variable is one object for the whole program, however many sources include this
 * header, so the setup is registered once.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_TEST_UTIL_H_

#include <gmock/gmock.h>

#include <initializer_list>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatMat.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Library.h"

FACE_NAMESPACE_BEGIN

inline testing::Environment* const tensorLibrary =
    startBeforeTests(&ets_initLib);

ets_FloatVec floatVec(std::initializer_list<float> elementsA);
// Each inner list is a row: {{1, 2}, {3, 4}} has the rows (1, 2) and (3, 4).
ets_FloatMat floatMat(
    std::initializer_list<std::initializer_list<float>> rowsA);
// Numbers between -0.5 and 0.5, others for each seed.
ets_FloatMat randomMat(int32 widthA, int32 heightA, uint32 seedA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_TEST_UTIL_H_
