/*
 * Registers the test module's library before the tests run, in whatever test program includes this
 * header, and offers a check that modules survive storing.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_TEST_UTIL_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/test_module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

inline testing::Environment* const moduleLibrary =
    startBeforeTests(&esa_initLib);

// Whatever a module's text says must survive both kinds of files.
template <typename Module>
void expectStored(const Module& moduleA) {
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    Module other;
    readFrom(written(moduleA, ioType), other, ioType);
    // Compares texts, so modules need no operator==; the binary copy is also judged by its text
    // form.
    EXPECT_EQ(written(other), written(moduleA));
  }
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_TEST_UTIL_H_
