/*
 * Has vfs_initLib started before the tests; as an inline variable, the pointer is initialized once
 * per program, however many sources include it.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_TEST_LIBRARY_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_TEST_LIBRARY_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Library.h"

FACE_NAMESPACE_BEGIN

inline testing::Environment* const frStatisticsLibrary =
    startBeforeTests(&vfs_initLib);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_TEST_LIBRARY_H_
