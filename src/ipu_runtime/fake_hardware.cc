/*
 * Leaves the shared image processor idle after each test: errors are cleared first, then a counted
 * acquire and release give the device back before objects are counted.
 */
#include "ipu_runtime/fake_hardware.h"

#include "ipu_runtime/ipu_hardware.h"

namespace ipu_runtime {

FakeHardwareTest::~FakeHardwareTest() {
  fake_.Repair();
  IpuHardware& hardware = IpuHardware::GetInstance();
  hardware.AcquireCounted();
  hardware.ReleaseCounted();
  hardware.SetAsync(false);
  EXPECT_EQ(fake_.CountObjects(), 0);
}

int FakeHardwareTest::CountObjects() {
  IpuHardware::GetInstance().Acquire();
  return fake_.CountObjects() - fake_.num_objects["device"];
}

}  // namespace ipu_runtime
