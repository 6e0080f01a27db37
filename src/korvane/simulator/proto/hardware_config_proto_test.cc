/*
 * Pins down what readers of the configuration message rely on: the one field that must be present,
 * the defaults of some others, and what becomes of an enum value that the library does not know.
 */
#include <string>

#include "google/protobuf/text_format.h"
#include "gtest/gtest.h"
#include "korvane/simulator/proto/hardware_config.pb.h"

namespace proto {
namespace {

TEST(HardwareConfigProtoTest, NeedsOnlyAHardwareId) {
  HardwareConfig config;
  // The id is a required field, so even an empty input, well formed as it is, fails to parse.
  EXPECT_FALSE(config.IsInitialized());
  EXPECT_FALSE(config.ParseFromString(""));
  ASSERT_TRUE(
      google::protobuf::TextFormat::ParseFromString("hardware_id: 8", &config));
  EXPECT_EQ(config.stp_clock_period_ps(), -1);
  EXPECT_EQ(config.memory_base_addr(), 0x20000000);
  EXPECT_EQ(config.compiler_config().imx_api_translator_config(),
            CompilerConfig::API_DEFAULT);
  EXPECT_EQ(LineBufferPoolConfig().lbp_version(), LineBufferPoolConfig::MIRLOX);
}

// A newer processor may name a platform that this library does not know.
TEST(HardwareConfigProtoTest, KeepsUnknownPlatforms) {
  const std::string bytes("\x68\x08\xb0\x01\x09", 5);
  HardwareConfig config;
  ASSERT_TRUE(config.ParseFromString(bytes));
  EXPECT_EQ(config.hardware_id(), 8);
  // The unknown value counts as not set but is kept among the unknown fields, so writing the
  // message gives the same bytes again.
  EXPECT_FALSE(config.has_execution_platform());
  EXPECT_EQ(config.SerializeAsString(), bytes);
}

}  // namespace
}  // namespace proto
