/*
 * Checks the options that follow from file names of each family, and that other names are fatal. A
 * FamilyCase holds a path and what should come of it, and ModelFamilyTest runs once for each case.
 */
#include "pellux/brivane/portrait_mode/segmentation/portrait_segmenter_options.h"

#include <string>

#include "gtest/gtest.h"

namespace brivane {
namespace {

using Options = PortraitSegmenterOptions;

constexpr char kTargetCenter[] =
    "Model/Predict/concat_last_stage_with_target_center";
constexpr char kSegmentation[] = "output_segmentation_3";

// Members with defaults can be left out, but only from the end: the Cclf case has to repeat false
// and 21 to reach its range of 1.
struct FamilyCase {
  const char* name;
  const char* path;
  int subjects_per_pass;
  const char* input;
  const char* output;
  bool use_gpu = false;
  float sigma = 21;
  float range = 0.5f;
  Options::ResizeType resize_type = Options::FIT_CENTERED;
};

class ModelFamilyTest : public testing::TestWithParam<FamilyCase> {};

TEST_P(ModelFamilyTest, HasItsOptions) {
  const FamilyCase& family = GetParam();
  const Options options = PortraitSegmenterOptionsForModel(family.path);
  EXPECT_EQ(options.model_path(), family.path);
  EXPECT_EQ(options.subjects_per_pass(), family.subjects_per_pass);
  EXPECT_EQ(options.output_tensor().name(), family.output);
  EXPECT_EQ(options.use_gpu(), family.use_gpu);
  // The expected sigmas and ranges are exact as floats, so EXPECT_EQ will do.
  EXPECT_EQ(options.gaussian_sigma(), family.sigma);
  const Options::InputTensor& input = options.input_tensor();
  EXPECT_EQ(input.name(), family.input);
  EXPECT_EQ(input.min_value(), -family.range);
  EXPECT_EQ(input.max_value(), family.range);
  EXPECT_EQ(input.resize_type(), family.resize_type);
}

// The folder in the Legacy case must not matter, and the Cclf path also contains "_nori_" to check
// which marker wins. The first members become parts of test names, so they hold letters only.
INSTANTIATE_TEST_SUITE_P(
    Options, ModelFamilyTest,
    testing::Values(
        FamilyCase{"Legacy", "some/folder/tflite_2017-09-11-seg.fb", 1,
                   kTargetCenter, kSegmentation},
        FamilyCase{"Nori", "x_nori_multi-subject_1.fb", 4,
                   "Model/Predict/concat", kSegmentation},
        FamilyCase{"NoriForOneSubject", "x_nori_y_single-subject_1.fb", 1,
                   kTargetCenter, kSegmentation},
        FamilyCase{"NoriConverted", "x_noriConverted_y_multi-subject_1.fb", 4,
                   "input", kSegmentation, true},
        FamilyCase{"Cclf", "x_nori_y_cclf_single-subject_1.fb", 1,
                   "images_and_heatmaps", "predictions", false, 21, 1,
                   Options::FIT_UPRIGHT_TOP_LEFT},
        FamilyCase{"Omb", "x_omb_single-subject_1.fb", 1, "input",
                   "Model/Predict/Stage_3/expand1/Pred/BiasAdd_1", true},
        FamilyCase{"Author", "tflite_standin_multi-subject_2018-06-09.fb", 4,
                   "input", kSegmentation, true, 5}),
    [](const auto& info) { return std::string(info.param.name); });

// EXPECT_DEATH runs each statement in a child process, so a fatal check does not end the test
// itself.
TEST(PortraitSegmenterOptionsDeathTest, ModelMustHaveAKnownName) {
  EXPECT_DEATH(PortraitSegmenterOptionsForModel(""),
               "You must specify a model path.");
  // The markers are there, but before the slash, so the base name has none.
  EXPECT_DEATH(PortraitSegmenterOptionsForModel("x_omb_multi-subject_y/"),
               "Was not able to determine the source type for: x_omb_");
  // The source is found here, so that the check for the subject is the one that fails.
  EXPECT_DEATH(PortraitSegmenterOptionsForModel("x_omb_y.fb"),
               "Was not able to determine the subject type for: x_omb_y.fb");
}

}  // namespace
}  // namespace brivane
