/*
 * Exercises the search for an image processor, the setup made from its driver's answers and the
 * HAL made from that setup, all without real hardware. A test puts a simulated device node in
 * place, or leaves it out, and then calls the code as a client would. The nodes are local objects,
 * so their scope decides what a call can find. Failures show as negated errno values, or as null
 * from CreateHardwareSetup.
 */
#include "korvane/host_sw/hal/ipu_hardware_setup.h"

#include <cerrno>
#include <cstring>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/host_sw/hal/driver_interface.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"
#include "korvane/system/comm/link_driver_interface.h"
#include "platform/simulated_device_node.h"

namespace imx_hal {
namespace {

using common::hardware::ExecutionPlatform;
using korvane::SimulatedIpu;
using korvane::SimulatedIpuDriver;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

TEST(IpuHardwareSetupTest, FindsTheDeviceThatIsThere) {
  for (const char* const node : {driver::kKorvaneNode, driver::kIpuNode}) {
    SCOPED_TRACE(node);
    SimulatedIpu ipu(korvane::kMirlox);
    SimulatedIpuDriver driver(&ipu, node);
    // Both flags are set at once to show which one wins: the platform has to come out as
    // EMULATION, not FPGA.
    driver.SetPlatform(/*is_emulator=*/true, /*is_fpga=*/true);
    const auto setup = CreateHardwareSetup("");
    ASSERT_NE(setup, nullptr);
    EXPECT_EQ(setup->ipu_description().hardware_id, korvane::kMirlox);
    EXPECT_EQ(setup->hw_config().execution_platform,
              ExecutionPlatform::EMULATION);
    const auto hal = setup->CreateHal();
    ASSERT_NE(hal, nullptr);
    EXPECT_EQ(hal->Initialize(), 0);
  }
  EXPECT_EQ(platform::CountOpenSimulatedFiles(), 0);
}

TEST(IpuHardwareSetupTest, ReportsWhatIsMissing) {
  base::LogCapture log;
  IpuHardwareSetup setup;
  EXPECT_EQ(setup.ConfigureHardwareFromDevPath(""), -ENOENT);
  // Checked before the calls below, because ElementsAre wants exactly these two messages and later
  // failures could add more.
  EXPECT_THAT(log.Errors(),
              ElementsAre("No valid korvane/ipu device.",
                          HasSubstr("Failed to open IPU device. Error: ")));
  // The path of some other device is an invalid argument, while a known node that is absent gives
  // -ENOENT.
  EXPECT_EQ(setup.ConfigureHardwareFromDevPath("/dev/zero"), -EINVAL);
  EXPECT_EQ(setup.ConfigureHardwareFromDevPath("/dev/ipu"), -ENOENT);
  EXPECT_EQ(CreateHardwareSetup(""), nullptr);
}

TEST(IpuHardwareSetupTest, ReportsWhatTheDriverRefuses) {
  SimulatedIpu ipu(korvane::kTavik);
  SimulatedIpuDriver driver(&ipu, driver::kKorvaneNode);
  driver.Fail(driver::kGetCapabilities, EIO);
  EXPECT_EQ(IpuHardwareSetup().ConfigureHardwareFromDevPath(""), -EIO);

  const auto setup = CreateHardwareSetup("");
  ASSERT_NE(setup, nullptr);
  // The setup is still alive here, so zero means that neither the refused attempt nor the good one
  // keeps the device open.
  EXPECT_EQ(platform::CountOpenSimulatedFiles(), 0);
}

// Answers like a driver whose processor nobody here knows, or that has lost its
// units.
class OddDriver : public platform::SimulatedFile {
 public:
  explicit OddDriver(uint32_t hardware_id) : hardware_id_(hardware_id) {}
  // Gives the same record for every request, zero but for the hardware id, so the caller has to
  // judge the contents and not just the result.
  int Ioctl(uint32_t /*request*/, uintptr_t argument) override {
    auto* const capabilities =
        reinterpret_cast<driver::Capabilities*>(argument);
    *capabilities = driver::Capabilities();
    capabilities->hardware_id = hardware_id_;
    return 0;
  }

 private:
  const uint32_t hardware_id_;
};

TEST(IpuHardwareSetupTest, RefusesImpossibleProcessors) {
  for (const uint32_t hardware_id : {6u, 99u}) {
    SCOPED_TRACE(hardware_id);
    const platform::SimulatedDeviceNode node(driver::kIpuNode, [=](int) {
      return std::make_shared<OddDriver>(hardware_id);
    });
    EXPECT_EQ(IpuHardwareSetup().ConfigureHardwareFromDevPath(""), -EINVAL);
  }
}

// Any one number may be wrong.
TEST(IpuHardwareSetupTest, SurvivesWrongCapabilities) {
  SimulatedIpu ipu(korvane::kTavik);
  const SimulatedIpuDriver driver(&ipu, driver::kKorvaneNode);
  constexpr uint32_t kNumbers[] = {0,  1,  2,   3,    5,          31,        32,
                                   33, 64, 100, 1000, 0x7fffffff, 0xffffffff};
  // Replaces one 32-bit word of the true answer at a time: field 2 with number 33 puts 33 into
  // bytes 8 to 11 and leaves the rest alone.
  for (size_t field = 0; field < sizeof(driver::Capabilities) / 4; ++field) {
    for (const uint32_t number : kNumbers) {
      const platform::SpoiledAnswers spoiled(
          [=](uint32_t request, uintptr_t argument) {
            if (request != driver::kGetCapabilities) return;
            std::memcpy(reinterpret_cast<uint8_t*>(argument) + 4 * field,
                        &number, sizeof(number));
          });
      const auto setup = CreateHardwareSetup("");
      // A refusal is fine. What is accepted has to yield a HAL that initializes, with the spoiled
      // answers still in force.
      if (setup == nullptr) continue;
      const auto hal = setup->CreateHal();
      ASSERT_NE(hal, nullptr);
      EXPECT_EQ(hal->Initialize(), 0) << field << ": " << number;
    }
  }
}

TEST(ReadHardwareInfoTest, PrefersTheLocalProcessor) {
  SimulatedIpu ipu(korvane::kMirlox);
  SimulatedIpuDriver driver(&ipu, driver::kKorvaneNode);
  driver.SetPlatform(/*is_emulator=*/false, /*is_fpga=*/true);
  const platform::SimulatedDeviceNode link(tavik::driver::kClientNode,
                                           [](int) { return nullptr; });
  HardwareInfo info;
  ASSERT_EQ(ReadHardwareInfo(&info), 0);
  EXPECT_EQ(info.hardware_version_major,
            static_cast<int32_t>(ipu.description().hardware_version_major));
  EXPECT_EQ(info.execution_platform, ExecutionPlatform::FPGA);

  // Now the local processor does not answer, and the link node, whose factory gives no file, is
  // enough for success. The record is reused, so 0 and DEVICE show that the earlier values were
  // replaced.
  driver.Fail(driver::kGetCapabilities, EIO);
  ASSERT_EQ(ReadHardwareInfo(&info), 0);
  EXPECT_EQ(info.hardware_version_major, 0);
  EXPECT_EQ(info.execution_platform, ExecutionPlatform::DEVICE);
}

TEST(ReadHardwareInfoTest, FailsWithoutAnyProcessor) {
  base::LogCapture log;
  HardwareInfo info;
  EXPECT_EQ(ReadHardwareInfo(&info), -ENOENT);
  EXPECT_THAT(
      log.Errors(),
      Contains(HasSubstr("Failed to read HardwareInfo; device_path=''")));
}

}  // namespace
}  // namespace imx_hal
