#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_LIBRARY_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_LIBRARY_H_

#include <gtest/gtest.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Library.h"

FACE_NAMESPACE_BEGIN

// Lets a test program know the classes of a library before its first test. The
// folders above have a line like the last one in their test_util.h.
inline testing::Environment* startBeforeTests(void (*initLibA)()) {
  class Start : public testing::Environment {
   public:
    explicit Start(void (*initLibA)()) : initLibE(initLibA) {}
    void SetUp() override { initLibE(); }

   private:
    void (*const initLibE)();
  };
  return testing::AddGlobalTestEnvironment(new Start(initLibA));
}

inline testing::Environment* const basicLibrary =
    startBeforeTests(&ebs_initLib);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_LIBRARY_H_
