/*
 * Checks that performance monitor settings written as text still parse, with the expected
 * defaults, and that the numbers of their enums agree with those of the hardware layer.
 */
#include "google/protobuf/text_format.h"
#include "gtest/gtest.h"
#include "korvane/host_sw/api/proto/performance_monitor_config.pb.h"
#include "korvane/interfaces/hardware/hal_types.h"

namespace proto {
namespace {

using google::protobuf::TextFormat;

// Files that developers keep.
TEST(PerformanceMonitorConfigProtoTest, ReadsText) {
  PerformanceMonitorConfigs configs;
  ASSERT_TRUE(
      TextFormat::ParseFromString("performance_monitor_config {"
                                  "  block: PERFORMANCE_MONITOR_STP"
                                  "  mode: PERFORMANCE_MONITOR_COUNT_INCREMENT"
                                  "  inc { sel: 63 }"
                                  "}",
                                  &configs));
  const PerformanceMonitorConfig& config =
      configs.performance_monitor_config(0);
  // Not in the text, so this is the default: -1 has all bits set.
  EXPECT_EQ(config.core_mask(), -1);
  // The number itself is fixed here, not just the name, because it is passed on as a number.
  EXPECT_EQ(config.mode(), 6);
  EXPECT_EQ(config.inc().sel(), 63);
  EXPECT_FALSE(config.has_dec());
}

// Text format refuses a message whose required fields are not set, so parsing fails as a whole
// instead of yielding a monitor without a block.
TEST(PerformanceMonitorConfigProtoTest, NeedsABlock) {
  PerformanceMonitorConfigs configs;
  EXPECT_FALSE(TextFormat::ParseFromString(
      "performance_monitor_config { threshold: 1 }", &configs));
}

// Users pass the numbers on.
static_assert(static_cast<int>(PERFORMANCE_MONITOR_STP) ==
              static_cast<int>(imx_hal::PERFORMANCE_MONITOR_STP));
// Checked during compilation: renumbering only one of the two enums breaks the build.
static_assert(
    static_cast<int>(PERFORMANCE_MONITOR_COUNT_INCREMENT) ==
    static_cast<int>(imx_hal::PerformanceMonitorMode::kCountIncrement));

}  // namespace
}  // namespace proto
