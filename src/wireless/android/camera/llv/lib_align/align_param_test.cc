/*
 * Checks how AlignParam gets its defaults from a device ID and its values from JSON tuning. Most
 * tests fill an AlignParam with Load and then call Parse with load=false, using its result as a
 * check that the held values match a given JSON object. Device1 supplies a full set of defaults,
 * which the tests edit into the state they expect. The parameterized part merges one bad tuning at
 * a time into these defaults and expects the defaults to win.
 */
#include "wireless/android/camera/llv/lib_align/align_param.h"

#include <json/reader.h>

#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// The order counts: KeepsAndNamesWhatTheTuningLacks compares the whole error list with one built
// from this array, so a new key must stand where Load reports it.
constexpr const char* kKeys[] = {"last_process_level",
                                 "baseline_search_radius",
                                 "ilk_search_radius",
                                 "ilk_tile_stride",
                                 "use_gauss3x3",
                                 "enable_hvx",
                                 "gpu_gauss_up_flag",
                                 "gpu_laplace_down_flag",
                                 "use_gpu_restart",
                                 "use_gpu_nowait",
                                 "valid_gradient_ratio",
                                 "valid_gradient_intensity",
                                 "flat_thld_shift",
                                 "flat_thld_scale",
                                 "motion_sigmoid_theta",
                                 "motion_sigmoid_slope",
                                 "motion_penalty_strength",
                                 "max_motion_radius",
                                 "global_motion_search_radius",
                                 "use_single_translation_align",
                                 "single_translation_align_level",
                                 "single_translation_align_radius",
                                 "ipu_align_flag"};

// Bad text fails the test without ending it, since gtest's ASSERT macros cannot be used in a
// function that returns a value.
Json::Value Tuning(const std::string& text) {
  Json::Value value;
  EXPECT_TRUE(Json::Reader().parse(text, value)) << text;
  return value;
}

// The defaults of device 1, as tuning text.
Json::Value Device1() {
  return Tuning(R"({
    "last_process_level": 2, "baseline_search_radius": 128,
    "ilk_search_radius": [-1, -1, 12, 10, 6],
    "ilk_tile_stride": [16, 16, 16, 16, 12],
    "use_gauss3x3": 1, "enable_hvx": false,
    "gpu_gauss_up_flag": [1, 1, 1, 1], "gpu_laplace_down_flag": [1, 1, 1, 1],
    "use_gpu_restart": true, "use_gpu_nowait": true,
    "valid_gradient_ratio": [1, 1, 0.9, 1, 1],
    "valid_gradient_intensity": [0, 0, 8, 0, 0],
    "flat_thld_shift": 30, "flat_thld_scale": 1,
    "motion_sigmoid_theta": 35, "motion_sigmoid_slope": -0.5,
    "motion_penalty_strength": 0, "max_motion_radius": -1,
    "global_motion_search_radius": 4, "use_single_translation_align": false,
    "single_translation_align_level": 4, "single_translation_align_radius": 4,
    "ipu_align_flag": false})");
}

TEST(AlignParamTest, HasDefaultsPerDevice) {
  // One object serves all three devices, so an edit stays until it is undone: the 255 set for
  // kTolva2017Device must go back to 0 before k845Device, which differs from the first device only
  // in last_process_level.
  Json::Value expected = Device1();
  EXPECT_TRUE(
      AlignParam::ForDevice(k845ChromaDevice)->Parse(expected, /*load=*/false));
  expected["motion_penalty_strength"] = 255;
  EXPECT_TRUE(
      AlignParam::ForDevice(kTolva2017Device)->Parse(expected, /*load=*/false));
  expected["motion_penalty_strength"] = 0;
  expected["last_process_level"] = 3;
  EXPECT_TRUE(
      AlignParam::ForDevice(k845Device)->Parse(expected, /*load=*/false));

  base::LogCapture log;
  EXPECT_FALSE(AlignParam::ForDevice(Device{3}).has_value());
  EXPECT_FALSE(AlignParam::ForDevice(Device{-1}).has_value());
  EXPECT_THAT(log.Errors(),
              ElementsAre("Unknown device ID", "Unknown device ID"));
}

TEST(AlignParamTest, LoadsEveryKey) {
  // Apart from ipu_align_flag, each value differs from k845Device's default, so a key that Load
  // skipped would show in the Parse check. The six radii and five Laplacian flags are longer than
  // the defaults and still load.
  const Json::Value tuning = Tuning(R"({
    "last_process_level": 4, "baseline_search_radius": 101,
    "ilk_search_radius": [1, 2, 3, 4, 5, 6],
    "ilk_tile_stride": [17, 18, 19, 20, 21],
    "use_gauss3x3": 2, "enable_hvx": true,
    "gpu_gauss_up_flag": [0, 1, 0, 1], "gpu_laplace_down_flag": [1, 0, 1, 0, 1],
    "use_gpu_restart": false, "use_gpu_nowait": false,
    "valid_gradient_ratio": [0.1, 0.2, 0.3, 0.4, 0.5],
    "valid_gradient_intensity": [1, 2, 3, 4, 255],
    "flat_thld_shift": 102, "flat_thld_scale": 103,
    "motion_sigmoid_theta": 104, "motion_sigmoid_slope": 105,
    "motion_penalty_strength": 106, "max_motion_radius": 107,
    "global_motion_search_radius": 108, "use_single_translation_align": true,
    "single_translation_align_level": 1, "single_translation_align_radius": 109,
    "ipu_align_flag": false})");
  AlignParam param = *AlignParam::ForDevice(k845Device);
  base::LogCapture log;
  EXPECT_TRUE(param.Load(tuning));
  EXPECT_TRUE(param.Parse(tuning, /*load=*/false));
  EXPECT_THAT(log.Errors(), IsEmpty());
  EXPECT_EQ(param.last_process_level, 4);
}

TEST(AlignParamTest, KeepsAndNamesWhatTheTuningLacks) {
  AlignParam param = *AlignParam::ForDevice(k845ChromaDevice);
  base::LogCapture log;
  // An empty object parses well, but each key counts as missing: it adds one message, keeps its
  // default and makes the result false.
  EXPECT_FALSE(param.Load(Tuning("{}")));
  std::vector<std::string> expected;
  for (const char* key : kKeys) {
    expected.push_back(std::string("Cannot parse ") + key +
                       ", using default value.");
  }
  EXPECT_EQ(log.Errors(), expected);
  EXPECT_TRUE(param.Parse(Device1(), /*load=*/false));
}

struct LimitCase {
  // Ends the generated test's name, so gtest needs it to be unique and free of spaces and
  // punctuation.
  const char* name;
  const char* tuning;  // Merged into the defaults.
};

class AlignParamLimitTest : public testing::TestWithParam<LimitCase> {};

TEST_P(AlignParamLimitTest, KeepsWhatTheAlignerCannotWorkWith) {
  Json::Value tuning = Device1();
  const Json::Value bad = Tuning(GetParam().tuning);
  // A merged key replaces the whole value, so a short list stays short instead of keeping the
  // default's other elements.
  for (const std::string& key : bad.getMemberNames()) tuning[key] = bad[key];
  // Differs from the default of 30, which shows that a good key is still loaded when another one
  // is refused and Load returns false.
  tuning["flat_thld_shift"] = 31;

  AlignParam param = *AlignParam::ForDevice(k845ChromaDevice);
  base::LogCapture log;
  EXPECT_FALSE(param.Load(tuning));
  // JsonCpp returns member names in sorted order, so where a case has several keys the message
  // must name ilk_tile_stride.
  EXPECT_THAT(log.Errors(),
              Contains(AllOf(HasSubstr(bad.getMemberNames().front()),
                             HasSubstr("using default value."))));
  Json::Value expected = Device1();
  expected["flat_thld_shift"] = 31;
  // No other merged key survives: in the IpuTiles case the strides return to their defaults while
  // the flag stays true.
  if (bad.isMember("ipu_align_flag")) expected["ipu_align_flag"] = true;
  EXPECT_TRUE(param.Parse(expected, /*load=*/false));
}

// UnequalGpuFlags has five Gaussian flags against four Laplacian ones; the reverse loads in
// LoadsEveryKey.
INSTANTIATE_TEST_SUITE_P(
    AlignParam, AlignParamLimitTest,
    testing::Values(
        LimitCase{"LevelTooFine", R"({"last_process_level": 1})"},
        LimitCase{"LevelTooCoarse", R"({"last_process_level": 6})"},
        LimitCase{"ShortRadii", R"({"ilk_search_radius": [1, 2, 3, 4]})"},
        LimitCase{"ShortStrides", R"({"ilk_tile_stride": [16, 16, 16, 16]})"},
        LimitCase{"NoStride", R"({"ilk_tile_stride": [0, 16, 16, 16, 12]})"},
        LimitCase{"ShortRatios", R"({"valid_gradient_ratio": []})"},
        LimitCase{"ShortIntensities", R"({"valid_gradient_intensity": [1]})"},
        LimitCase{"LargeIntensity",
                  R"({"valid_gradient_intensity": [0, 0, 256, 0, 0]})"},
        LimitCase{"TranslationInFrame",
                  R"({"single_translation_align_level": 0})"},
        LimitCase{"ShortGpuFlags", R"({"gpu_gauss_up_flag": [1, 1, 1]})"},
        LimitCase{"UnequalGpuFlags",
                  R"({"gpu_gauss_up_flag": [1, 1, 1, 1, 1]})"},
        LimitCase{"FlatnessTestOfSmallTiles",
                  R"({"ilk_tile_stride": [8, 8, 8, 8, 8]})"},
        LimitCase{"FlatnessTestWithoutLines",
                  R"({"ilk_tile_stride": [4, 16, 16, 16, 16],
                      "last_process_level": 4,
                      "valid_gradient_ratio": [1, 1, 1, 1, 0.9]})"},
        LimitCase{"IpuTiles", R"({"ilk_tile_stride": [16, 16, 16, 16, 16],
                                  "ipu_align_flag": true})"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(AlignParamTest, SmallTilesWorkWithoutFlatnessTest) {
  AlignParam param = *AlignParam::ForDevice(k845Device);
  // The result is ignored because the missing keys make it false. The same strides are refused
  // above with last_process_level 2, where the ratio is 0.9; k845Device starts at 3, and its
  // ratios from there on are 1.
  param.Load(Tuning(R"({"ilk_tile_stride": [8, 8, 8, 8, 8]})"));
  EXPECT_THAT(param.ilk_tile_stride, ElementsAre(8, 8, 8, 8, 8));
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
