#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Fermi.h"

#include <gtest/gtest.h>

#include <cmath>

FACE_NAMESPACE_BEGIN

namespace {

TEST(FermiTest, HasTheValuesThatModelsWereTrainedWith) {
  const struct {
    float x, y;
  } kValues[] = {
      {0, 0.5f},
      {0.25f, 0.5f + 0.25f * 0.244919f},
      // Each of these would differ in the last bit if it were computed like its
      // neighbour.
      {0.7f, 0.665898621f},
      {1.34f, 0.789889932f},
      {-0.139f, 0.465956777f},
      {-2.565f, 0.0721620023f},
      // The ends of the table, and what lies beyond.
      {-10, 4.53979e-05f},
      {-10.5f, 0.00001f},
      {-50000, 0.00001f},
      {-1e20f, 0.00001f},
      {10, 0.99999f},
      {1000, 0.99999f},
      {1e20f, 0.99999f},
  };
  for (const auto& value : kValues) {
    EXPECT_EQ(ert_fermi(value.x), value.y) << value.x;
  }
}

TEST(FermiTest, RisesAndStaysCloseToTheLogisticFunction) {
  float last = 0;
  for (int32 i = -1000; i < 1000; ++i) {
    const float x = static_cast<float>(i) / 100;
    const float y = ert_fermi(x);
    EXPECT_GT(y, last) << x;
    EXPECT_NEAR(y, 1 / (1 + std::exp(-x)), 0.0031) << x;
    last = y;
  }
}

}  // namespace

FACE_NAMESPACE_END
