/*
 * Checks the gradient against a small worked image and against images too thin to have one.
 */
#include "vision/image/gradient.h"

#include <utility>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "vision/image/test_util.h"

namespace vision::image {
namespace {

using testing::Each;

TEST(GradientTest, IsOneSidedAtTheEdges) {
  WImageBufferC<uint8_t, 1> image(3, 3);
  // The squares make every step differ. Along x the values 0, 10, 40 give 10 - 0 = 10, (40 - 0) /
  // 2 = 20 and 40 - 10 = 30; along y 0, 25, 100 give 25, 50 and 75.
  FillImage([](int x, int y) { return 10 * x * x + 25 * y * y; }, &image);
  WImageBufferC<float, 2> gradient;
  ComputeGradient(image, &gradient);
  EXPECT_EQ(Rows(gradient),
            (std::vector<std::vector<float>>{{10, 25, 20, 25, 30, 25},
                                             {10, 50, 20, 50, 30, 50},
                                             {10, 75, 20, 75, 30, 75}}));
}

TEST(GradientTest, ThinImagesHaveNone) {
  for (const auto& [width, height] : {std::pair(1, 5), std::pair(5, 1)}) {
    WImageBufferC<uint8_t, 1> image(width, height);
    FillWithNoise(1, &image);
    WImageBufferC<float, 2> gradient;
    ComputeGradient(image, &gradient);
    EXPECT_EQ(gradient.Width(), width);
    EXPECT_THAT(Rows(gradient), Each(Each(0)));
  }
}

}  // namespace
}  // namespace vision::image
