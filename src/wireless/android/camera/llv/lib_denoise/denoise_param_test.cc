/*
 * Checks the defaults per device, the loading of each key, and what happens to absent keys and
 * lists of bad length. Most tests lean on the comparing mode of Parse(): with load off it tells
 * whether a parameter set equals a text, so a single call checks all fields. kDevice2 is the
 * reference text, which tests alter for other devices or to damage single entries, and captured
 * log messages show which keys were refused.
 */
#include "wireless/android/camera/llv/lib_denoise/denoise_param.h"

#include <json/reader.h>

#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using testing::ElementsAre;

// Has to list the keys in the order in which Parse() reads them, because one test compares the log
// with this list entry by entry. A new key belongs here and in kDevice2.
constexpr const char* kKeys[] = {"use_iir",
                                 "pyramid_levels",
                                 "contrast_boost",
                                 "contrast_boost_region",
                                 "contrast_boost_scale",
                                 "noise_var",
                                 "noise_factor",
                                 "noise_factor_uv",
                                 "noise_factor_min",
                                 "noise_factor_delta",
                                 "region_scale_front",
                                 "region_scale_back",
                                 "min_current_weight",
                                 "min_current_weight_uv",
                                 "speedup_factor",
                                 "num_threads",
                                 "gpu_collapse_flag",
                                 "gpu_denoise_gauss_flag",
                                 "gpu_denoise_laplace_flag",
                                 "gpu_lap_denoise_pyr_down",
                                 "gpu_lap_down_denoise_pyr_down",
                                 "gpu_denoise_uv_flag",
                                 "use_gpu_nowait",
                                 "chroma_denoise",
                                 "skip_motion_compensation",
                                 "ipu_denoise_flag"};

// The defaults of device 2, as tuning text.
constexpr char kDevice2[] = R"({
  "use_iir": true, "pyramid_levels": 3,
  "contrast_boost": [1.15, 1.15, 1.15],
  "contrast_boost_region": [1.15, 1.15, 1.15, 1.15, 1.2, 1.2, 1.2],
  "contrast_boost_scale": [1, 0.95, 0.875],
  "noise_var": 1024, "noise_factor": [1, 0.5, 0.5, 0.25], "noise_factor_uv": 1,
  "noise_factor_min": [0.35, 0.15, 0.1, 0.1],
  "noise_factor_delta": [0.65, 0.35, 0.4, 0.15],
  "region_scale_front": [0.15, 0.1, 0.075, 0.075, 0.075, 0.05, 0.05],
  "region_scale_back": [0.35, 0.2, 0.1, 0.075, 0.05, 0.03, 0.03],
  "min_current_weight": [0.2, 0.2, 0.3, 0.3], "min_current_weight_uv": 0.45,
  "speedup_factor": [2, 1, 0], "num_threads": [0, 0, 0, 0, 0],
  "gpu_collapse_flag": [1, 1, 1], "gpu_denoise_gauss_flag": false,
  "gpu_denoise_laplace_flag": [1, 1, 1], "gpu_lap_denoise_pyr_down": false,
  "gpu_lap_down_denoise_pyr_down": true, "gpu_denoise_uv_flag": true,
  "use_gpu_nowait": true, "chroma_denoise": false,
  "skip_motion_compensation": false, "ipu_denoise_flag": false})";

Json::Value Tuning(const std::string& text) {
  Json::Value value;
  // A text that can't be parsed marks the test as failed but doesn't end it.
  EXPECT_TRUE(Json::Reader().parse(text, value));
  return value;
}

TEST(DenoiseParamTest, HasDefaultsPerDevice) {
  base::LogCapture log;
  Json::Value expected = Tuning(kDevice2);
  EXPECT_TRUE(DenoiseParam(k845Device).Parse(expected, /*load=*/false));

  // This device differs from device 2 in a single default, so one changed key is enough.
  expected["chroma_denoise"] = true;
  EXPECT_TRUE(DenoiseParam(k845ChromaDevice).Parse(expected, /*load=*/false));

  const Json::Value others = Tuning(R"({
    "noise_factor_uv": 0.25,
    "region_scale_front": [1, 1, 1, 1, 1, 1, 1],
    "region_scale_back": [1, 1, 1, 1, 1, 1, 1],
    "min_current_weight": [0.4, 0.4, 0.5, 0.5], "min_current_weight_uv": 0.5,
    "gpu_denoise_uv_flag": false, "chroma_denoise": false})");
  // Replaces just the keys whose defaults differ. chroma_denoise is among them because it was set
  // to true above and has to go back to false.
  for (const std::string& key : others.getMemberNames()) {
    expected[key] = others[key];
  }
  EXPECT_TRUE(DenoiseParam(kTolva2017Device).Parse(expected, /*load=*/false));
  // A number that stands for no known device gets the shared defaults as well.
  EXPECT_TRUE(DenoiseParam(Device{-5}).Parse(expected, /*load=*/false));
  EXPECT_THAT(log.Errors(), ElementsAre());
}

TEST(DenoiseParamTest, LoadsEveryKey) {
  // Another value for every key, so that none can be mixed up or forgotten.
  Json::Value tuning;
  // Incremented before each use, so pyramid_levels gets 8, contrast_boost 9 to 15, and so on
  // without repeating a number. A value that lands in the wrong field then shows up.
  int number = 7;
  const Json::Value defaults = Tuning(kDevice2);
  for (const char* key : kKeys) {
    const Json::Value& value = defaults[key];
    if (value.isBool()) {
      // A flag has just two values, so the opposite of the default proves that it was loaded.
      tuning[key] = !value.asBool();
    } else if (value.isArray()) {
      // Seven entries, because the region scale lists refuse any other length, while the rest take
      // what they get.
      for (int i = 0; i < 7; ++i) tuning[key].append(++number);
    } else {
      tuning[key] = ++number;
    }
  }
  DenoiseParam param(k845Device);
  base::LogCapture log;
  EXPECT_TRUE(param.Parse(tuning));
  // Comparing with the text just loaded covers all keys at once. The two direct checks below make
  // sure that the comparison itself isn't the only witness.
  EXPECT_TRUE(param.Parse(tuning, /*load=*/false));
  EXPECT_THAT(log.Errors(), ElementsAre());
  EXPECT_FALSE(param.use_iir);
  EXPECT_EQ(param.pyramid_levels, 8);
}

TEST(DenoiseParamTest, KeepsAndNamesWhatTheTuningLacks) {
  DenoiseParam param(k845Device);
  base::LogCapture log;
  // A null value has no members, so each key is reported as missing, in the order of kKeys.
  EXPECT_FALSE(param.Parse(Json::Value()));
  std::vector<std::string> expected;
  for (const char* key : kKeys) {
    expected.push_back(std::string("Cannot parse ") + key +
                       ", using default value.");
  }
  EXPECT_EQ(log.Errors(), expected);
  // The device's own defaults must have survived the failed reading, not merely the shared ones.
  EXPECT_TRUE(param.Parse(Tuning(kDevice2), /*load=*/false));
}

TEST(DenoiseParamTest, ReplacesListsOfUnusableLength) {
  DenoiseParam param(k845Device);
  Json::Value tuning = Tuning(kDevice2);
  // One list of each kind: one entry short where seven are required, empty, and short but usable.
  tuning["region_scale_front"].resize(6);
  tuning["contrast_boost"].resize(0);
  tuning["min_current_weight"].resize(2);
  base::LogCapture log;
  EXPECT_FALSE(param.Parse(tuning));
  // The messages follow the order of reading, so contrast_boost comes first although it was
  // damaged second. min_current_weight causes none.
  EXPECT_THAT(
      log.Errors(),
      ElementsAre(
          "Supplied contrast_boost of incorrect length, using default value.",
          "Supplied region_scale_front of incorrect length, using default "
          "value."));
  // Ones, not the scales from 0.15 down that device 2 starts with, since the refused list is
  // refilled. An empty level list gets its former value back instead.
  EXPECT_THAT(param.region_scale_front, ElementsAre(1, 1, 1, 1, 1, 1, 1));
  EXPECT_THAT(param.contrast_boost, ElementsAre(1.15f, 1.15f, 1.15f));
  // Two entries are accepted as they are; EntryOrLast() repeats the second for higher levels.
  EXPECT_THAT(param.min_current_weight, ElementsAre(0.2f, 0.2f));
}

TEST(EntryOrLastTest, GoesOnWithTheLastEntry) {
  const std::vector<float> list = {1, 2};
  EXPECT_EQ(EntryOrLast(list, 0), 1);
  EXPECT_EQ(EntryOrLast(list, 1), 2);
  // Index 4 is limited to 1, the last entry.
  EXPECT_EQ(EntryOrLast(list, 4), 2);
  // Without a last entry the result is a value-initialised T, which is 0 for float.
  EXPECT_EQ(EntryOrLast(std::vector<float>(), 0), 0);
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
