#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_TEST_UTIL_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

// Lets every test program know the classes before its first test.
class StatisticsEnvironment : public testing::Environment {
  void SetUp() override { est_initLib(); }
};
inline testing::Environment* const statisticsEnvironment =
    testing::AddGlobalTestEnvironment(new StatisticsEnvironment);

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_TEST_UTIL_H_
