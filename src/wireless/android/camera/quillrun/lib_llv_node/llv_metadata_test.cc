#include "wireless/android/camera/quillrun/lib_llv_node/llv_metadata.h"

#include <algorithm>
#include <iterator>

#include "absl/strings/str_split.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

std::vector<std::string> Lines(const LlvMetadata& metadata, int64_t frame_id) {
  return absl::StrSplit(MetadataRecord(metadata, frame_id), '\n');
}

TEST(MetadataRecordTest, ShowsEveryValue) {
  LlvMetadata metadata;
  auto& noise = metadata.noise_param[7];
  noise[0] = 0.5, noise[1] = 0, noise[2] = 0, noise[3] = 0.25;
  auto& array = metadata.active_sensor_array_size[7];
  array[0] = 4032, array[1] = 3024;
  auto& crop = metadata.sensor_crop_info[7];
  crop[0] = 1, crop[1] = 2, crop[2] = 640, crop[3] = 48;
  metadata.lux_index[7] = 300;
  metadata.exposure_time[7] = 10000000;
  metadata.total_gain[7] = 2;
  metadata.digital_gain[7] = 1.5;
  std::fill(std::begin(metadata.white_balance_gains[7]),
            std::end(metadata.white_balance_gains[7]), 1.0f);
  std::fill(std::begin(metadata.gtm_lut_845[7]),
            std::end(metadata.gtm_lut_845[7]), 1ull << 40);
  std::fill(std::begin(metadata.lens_shading_map[7]),
            std::end(metadata.lens_shading_map[7]), 2.0f);
  metadata.eis_crop_margin[7] = 0.1f;
  metadata.eis_compensation_transform[7] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
  EXPECT_THAT(
      Lines(metadata, 7),
      ElementsAre("g_frame_id:    7",
                  "noise gs os go oo: 0.500000000000000000000000000000 "
                  "0.000000000000000000000000000000 "
                  "0.000000000000000000000000000000 "
                  "0.250000000000000000000000000000",
                  "dimension: 4032 3024  640   48",
                  "lux/exp/total_gain/isp_digital_gain: 300.000000 0.010000 "
                  "2.000000 1.500000",
                  "wb_gains: 1.000000 1.000000 1.000000", "ccm: disabled.",
                  StartsWith("gtm: 1099511627776 1099511627776 "),
                  "gamma: disabled.", "ltm curve: disabled.",
                  "ltm scale: disabled.", StartsWith("lsc: 2.000000 2.000000 "),
                  "cropping_ratio: 0.100000",
                  "compensation_transform: 1.000000 0.000000 0.000000 0.000000 "
                  "1.000000 0.000000 0.000000 0.000000 1.000000 ",
                  "", ""));
}

TEST(MetadataRecordTest, KnowsWhatTheHostDidNotSend) {
  const LlvMetadata metadata;
  const std::vector<std::string> lines = Lines(metadata, 0);
  ASSERT_EQ(lines.size(), 15u);
  EXPECT_EQ(lines[3],
            "lux/exp/total_gain/isp_digital_gain: 0.000000 0.000000 0.000000 "
            "0.000000");
  for (size_t i = 4; i < 13; ++i) {
    EXPECT_THAT(lines[i], testing::EndsWith(": disabled."));
  }
}

TEST(LlvMetadataTest, KeepsTheLightWhereTheHostLeavesItOut) {
  LlvMetadata metadata;
  metadata.total_gain[3] = 40;
  metadata.gamma_lut_845[3][255] = 1023;
  metadata.lux_index[4] = 310;
  // These come early.
  metadata.total_gain[5] = metadata.total_gain[6] = 50;
  metadata.KeepForFrame(4);
  EXPECT_EQ(metadata.total_gain[4], 40);
  EXPECT_EQ(metadata.lux_index[4], 310);
  EXPECT_EQ(metadata.gamma_lut_845.Read(4), nullptr);
}

TEST(LlvMetadataTest, KeepsEverythingWhereTheHostSaysNothing) {
  LlvMetadata metadata;
  metadata.total_gain[3] = 40;
  metadata.gamma_lut_845[3][255] = 1023;
  metadata.sof_hal_timestamp[4] = 1;
  metadata.KeepForFrame(4);
  metadata.KeepForFrame(5);
  EXPECT_EQ(metadata.total_gain[5], 40);
  ASSERT_NE(metadata.gamma_lut_845.Read(5), nullptr);
  EXPECT_EQ((*metadata.gamma_lut_845.Read(5))[255], 1023);
}

TEST(LlvMetadataTest, ForgetsAToneCurveThatTheHostNoLongerSends) {
  LlvMetadata metadata;
  metadata.total_gain[3] = metadata.total_gain[4] = 40;
  metadata.gamma_lut_845[3][255] = 1023;
  for (int id = 3; id <= 6; ++id) metadata.KeepForFrame(id);
  EXPECT_EQ(metadata.total_gain[6], 40);
  EXPECT_EQ(metadata.gamma_lut_845.Read(6), nullptr);
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
