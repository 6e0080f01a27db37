/*
 * Checks the cascade with classifiers that each pick out one element of the input, so that the
 * input values are the answers themselves. The thresholds are 0 and 1 unless a test changes them.
 * The tests cover where the cascade stops, how it scores, mixed kinds of classifiers and missing
 * data.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/ClassifierCascade.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/SVM.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Each one looks at an element of its own.
vfh_ClassifierCascade makeCascade(int32 classifiersA) {
  vfh_ClassifierCascade cascade;
  for (int32 i = 0; i < classifiersA; ++i) {
    ets_FloatVec weights;
    // Classifier i gets i zeros and then a one, so its vector has i + 1 elements.
    for (int32 j = 0; j <= i; ++j) weights.append(j == i ? 1.0f : 0.0f);
    cascade.classifiers.append().set(weights);
    cascade.lowerThresholds.append(0);
    cascade.upperThresholds.append(1);
  }
  return cascade;
}

struct CascadeCase {
  const char* name;
  std::vector<float> values;
  float result;
};

class ClassifierCascadeTest : public testing::TestWithParam<CascadeCase> {};

TEST_P(ClassifierCascadeTest, AsksUntilOneIsSure) {
  const CascadeCase& c = GetParam();
  const auto cascade = makeCascade(static_cast<int32>(c.values.size()));
  ets_FloatVec vec;
  for (const float value : c.values) vec.append(value);
  EXPECT_FLOAT_EQ(cascade.map(vec), c.result);
}

// In RejectedLater 0.5 is unsure and -2 then gives -0.5 - 2 * 0.25 = -1. In AcceptedAtOnce the -9
// is not reached.
INSTANTIATE_TEST_SUITE_P(
    Cascades, ClassifierCascadeTest,
    testing::Values(CascadeCase{"Empty", {}, 0},
                    CascadeCase{"Unsure", {0.25f}, -0.25f},
                    CascadeCase{"OnThresholds", {0, 1}, 0},
                    CascadeCase{"AcceptedAtOnce", {1.4f, -9}, 0.6f},
                    CascadeCase{"RejectedLater", {0.5f, -2}, -1}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(ClassifierCascadeTest, AsksClassifiersOfAnyClass) {
  est_SVM always;
  // The expected 0.6 is 0.5 + (1.4 - 1) * 0.25, so the SVM has to answer 1.4.
  always.thr = -1.4f;
  vfh_ClassifierCascade cascade = makeCascade(2);
  cascade.classifiers[1].set(always);
  EXPECT_FLOAT_EQ(cascade.map(floatVec({0.5f})), 0.6f);
}

TEST(ClassifierCascadeTest, StaysUndecidedBetweenEqualThresholds) {
  vfh_ClassifierCascade cascade = makeCascade(1);
  // Both thresholds are now 1, and an answer of 1 is neither below nor above them.
  cascade.lowerThresholds[0] = 1;
  EXPECT_EQ(cascade.map(floatVec({1})), 0);
}

TEST(ClassifierCascadeTest, RefusesMissingParts) {
  vfh_ClassifierCascade cascade = makeCascade(2);
  // The first classifier is unsure at 0.5, so the second meets a vector that is too short for its
  // two weights.
  EXPECT_NE(errorOf([&] { cascade.map(floatVec({0.5f})); }), "");
  cascade.lowerThresholds.size(1, true);
  EXPECT_THAT(errorOf([&] {
                cascade.map(floatVec({0.5f, 0.5f}));
              }),
              HasSubstr("2 classifiers, but 1 and 2 thresholds"));
}

}  // namespace

FACE_NAMESPACE_END
