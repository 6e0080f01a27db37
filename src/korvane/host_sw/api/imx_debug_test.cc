#include "korvane/host_sw/api/imx_debug.h"

#include <cstring>
#include <memory>

#include "base/check.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/host_sw/hal/ipu_hardware_setup.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"

namespace imx_internal {
namespace {

using testing::EndsWith;

class ImxDebugTest : public testing::Test {
 protected:
  static constexpr int32_t kStp = 2;

  ImxDebugTest()
      : setup_(imx_hal::CreateHardwareSetup("")), hal_(setup_->CreateHal()) {
    CHECK_EQ(hal_->Initialize(), 0);
    CHECK_EQ(hal_->AllocateProcessor(kStp), 0);
  }

  std::string Format(const DebugStatement& statement) {
    return FormatDebugStatement(statement, kStp, setup_->ipu_description(),
                                hal_.get());
  }

  korvane::SimulatedIpu ipu_{korvane::kTavik};
  const korvane::SimulatedIpuDriver driver_{&ipu_, "/dev/korvane"};
  const std::unique_ptr<imx_hal::IpuHardwareSetup> setup_;
  const std::unique_ptr<imx_hal::HalInterface> hal_;
};

TEST_F(ImxDebugTest, PrintsTextsAndScalars) {
  const uint16_t values[] = {0x1234, 0xabcd};
  std::memcpy(&ipu_.units()
                   .processor(kStp)
                   .memories[common::hardware::STP_SCALAR_CONSTANT_MEMORY][6],
              values, sizeof(values));
  EXPECT_EQ(Format({16, {"\"x =\\n\"", "sconst3", "\" \"", "sconst4"}}),
            "x =\n1234\n abcd\n");
  EXPECT_EQ(Format({32, {"sconst3", "sconst4", "sconst3"}}),
            "abcd1234\n1234\n");
}

TEST_F(ImxDebugTest, PrintsAllLanes) {
  const auto& stp = ipu_.description().stp_desc;
  for (int32_t y = 0; y < stp.simd_height; ++y) {
    for (int32_t x = 0; x < stp.simd_width; ++x) {
      ipu_.units().processor(kStp).lane_memory.At(x, y, 1) = 16 * y + x;
    }
  }
  const std::string text = Format({16, {"sheet1"}});
  EXPECT_THAT(text, testing::StartsWith("\n0000 0001 0002 0003 0004 0005 0006 "
                                        "0007 0008 0009 000a 000b 000c 000d "
                                        "000e 000f\n0010 "));
  EXPECT_THAT(text, EndsWith("00fe 00ff\n"));
}

TEST_F(ImxDebugTest, SaysWhatCannotBeRead) {
  EXPECT_EQ(Format({16, {"heap3", "sheet", "", "sconst999999999"}}),
            "(cannot read heap3)\n(cannot read sheet)\n(cannot read )\n"
            "(cannot read sconst999999999)\n");
}

TEST(FileNameTest, EndsAtTheLastDotWhereverItIs) {
  EXPECT_EQ(FileNameWithoutExtension("a/b.c.tmp"), "a/b.c");
  EXPECT_EQ(FileNameWithoutExtension("a.b/c"), "a");
  EXPECT_EQ(FileNameWithoutExtension("abc"), "abc");
}

}  // namespace
}  // namespace imx_internal
