#ifndef IPU_RUNTIME_FAKE_HARDWARE_H_
#define IPU_RUNTIME_FAKE_HARDWARE_H_

#include "gtest/gtest.h"
#include "ipu_runtime/fake_imx.h"

namespace ipu_runtime {

// A test with an image processor of its own, which has to be free at the end.
class FakeHardwareTest : public testing::Test {
 protected:
  ~FakeHardwareTest() override;

  // Apart from the image processor itself.
  int CountObjects();

  FakeImx fake_;
};

}  // namespace ipu_runtime

#endif  // IPU_RUNTIME_FAKE_HARDWARE_H_
