/*
 * Runs DeriveNoiseMapHalide on small made-up frames and compares the outcome with a scalar model
 * of the same sensor noise. The struct holds a full set of arguments with neutral defaults; a test
 * changes the few it cares about, calls Derive and reads `result`. Expected keeps the generator's
 * order of float operations, which lets the random test demand equality instead of a tolerance.
 * Refused calls must return their error code and leave `result` as it was filled.
 */
#include "llv_pipelines/noise_map.h"

#include <HalideBuffer.h>

#include <random>

#include "gtest/gtest.h"
#include "llv_pipelines/test_util.h"

namespace llv_pipelines {
namespace {

using Halide::Runtime::Buffer;

// The pipeline's arguments. Unless a test changes them, noise comes from the
// signal alone, and nothing amplifies it.
struct NoiseMap {
  NoiseMap(int width, int height)
      : image(width, height), result(width, height) {
    image.fill(100);
    for (int i = 0; i < 256; ++i) backward_map(i) = i;
    combined_noise_scale.fill(1);
    for (Buffer<float>* matrix : {&inverse_ccm, &ccm}) {
      matrix->fill(0);
      // Steps of 4 hit entries 0, 4 and 8, the diagonal of a matrix stored row by row, so both
      // become the identity.
      for (int i = 0; i < 9; i += 4) (*matrix)(i) = 1;
    }
    wb_gains.fill(1);
    lsc_map.fill(1);
    // The noise is not negative with these defaults, so a -1 that remains shows that nothing was
    // written.
    result.fill(-1);
  }

  int Derive() {
    // The eleven floats go by position and share a type, so the compiler would not notice two that
    // changed places.
    return DeriveNoiseMapHalide(image, backward_map, inverse_ccm, wb_gains,
                                lsc_map, ccm, combined_noise_scale, noise_scale,
                                offset_x, offset_y, scale_x, scale_y,
                                gradient_s, offset_s, gradient_o, offset_o,
                                total_gain, digital_gain, result);
  }

  Buffer<uint8_t> image;
  Buffer<uint8_t> backward_map{256};
  Buffer<float> inverse_ccm{9}, wb_gains{3}, ccm{9}, combined_noise_scale{256};
  // Interleaved means a stride of 4 along x and 1 along the channels, which the generator's
  // schedule demands.
  Buffer<float> lsc_map = Buffer<float>::make_interleaved(17, 13, 4);
  float noise_scale = 1, offset_x = 0, offset_y = 0, scale_x = 0, scale_y = 0;
  float gradient_s = 0, offset_s = 1, gradient_o = 0, offset_o = 0;
  float total_gain = 1, digital_gain = 1;
  Buffer<float> result;
};

float Square(float v) { return v * v; }

// What the noise of one pixel should be, one float operation after the other.
float Expected(const NoiseMap& m, int x, int y) {
  const float s = m.gradient_s * m.total_gain + m.offset_s;
  const float o =
      Square(m.total_gain) * m.gradient_o + Square(m.digital_gain) * m.offset_o;
  const int column = static_cast<int>(x * m.scale_x + m.offset_x);
  const int row = static_cast<int>(y * m.scale_y + m.offset_y);
  float p[3], q[3];
  for (int k = 0; k < 3; ++k) {
    const float a = Square(m.ccm(k)) * Square(0.305f) +
                    Square(m.ccm(3 + k)) * Square(0.5987f) +
                    Square(m.ccm(6 + k)) * Square(0.1163f);
    const float r = m.inverse_ccm(3 * k) + m.inverse_ccm(3 * k + 1) +
                    m.inverse_ccm(3 * k + 2);
    // The three colours read channels 0, 1 and 3; channel 2 is passed over.
    const float g = m.lsc_map(column, row, k == 2 ? 3 : k) * m.wb_gains(k);
    // The brackets matter: a * g * r could round differently from the generator's product.
    p[k] = a * (g * r);
    q[k] = a * (g * g);
  }
  const uint8_t b = m.backward_map(m.image(x, y));
  const float v =
      (o * (q[0] + q[1] + q[2]) * 255 + s * (p[0] + p[1] + p[2]) * b) * 255;
  return v * (m.combined_noise_scale(b) * m.noise_scale);
}

TEST(NoiseMapTest, FollowsTheSensorModelExactly) {
  std::mt19937 random(1);
  std::uniform_real_distribution<float> number(0.1f, 2);
  for (int i = 0; i < 50; ++i) {
    NoiseMap m(8 + i, 1 + i % 7);
    const auto randomise = [&](Buffer<float>& list) {
      list.for_each_value([&](float& value) { value = number(random); });
    };
    for (Buffer<float>* list : {&m.inverse_ccm, &m.wb_gains, &m.lsc_map, &m.ccm,
                                &m.combined_noise_scale}) {
      randomise(*list);
    }
    m.image.for_each_value([&](uint8_t& value) { value = random(); });
    m.backward_map.for_each_value([&](uint8_t& value) { value = random(); });
    for (float* scalar :
         {&m.noise_scale, &m.gradient_s, &m.offset_s, &m.gradient_o,
          &m.offset_o, &m.total_gain, &m.digital_gain}) {
      *scalar = number(random);
    }
    // From one edge of the shading map to the other.
    m.offset_x = i % 2 == 0 ? 16.9f : 0.3f;
    // Columns stay within 0 to 16. With 57 pixels the last one lands at 0.3 + 16.5 * 56 / 57 =
    // 16.5, hence column 16; the falling case ends above 0.4.
    m.scale_x = (i % 2 == 0 ? -16.5f : 16.5f) / m.image.width();
    m.offset_y = 2.5f;
    m.scale_y = number(random) / 2;

    ASSERT_EQ(m.Derive(), 0);
    m.image.for_each_element([&](int x, int y) {
      ASSERT_EQ(m.result(x, y), Expected(m, x, y)) << x << ", " << y;
    });
  }
}

TEST(NoiseMapTest, GrowsWithTheSignal) {
  NoiseMap m(8, 1);
  ASSERT_EQ(m.Derive(), 0);
  // The squared luma weights add up to 0.465, and 0.465 * 100 * 255 is about 11857.
  EXPECT_NEAR(m.result(0, 0), 11857.3f, 0.1f);
  m.image.fill(0);
  ASSERT_EQ(m.Derive(), 0);
  EXPECT_EQ(m.result(0, 0), 0);
}

TEST(NoiseMapTest, RefusesWhatDoesNotFit) {
  NoiseMap narrow(7, 3);
  EXPECT_EQ(narrow.Derive(), halide_error_code_access_out_of_bounds);

  NoiseMap beyond_shading(20, 3);
  beyond_shading.scale_x = 1;
  EXPECT_EQ(beyond_shading.Derive(), halide_error_code_access_out_of_bounds);

  NoiseMap three_gains(8, 3);
  // The last colour needs channel 3, which a map of three channels lacks.
  three_gains.lsc_map = Buffer<float>::make_interleaved(17, 13, 3);
  EXPECT_EQ(three_gains.Derive(), halide_error_code_access_out_of_bounds);

  NoiseMap planar(8, 3);
  // Large enough this time, but x has stride 1 instead of 4.
  planar.lsc_map = Buffer<float>(17, 13, 4);
  EXPECT_EQ(planar.Derive(), halide_error_code_constraint_violated);
  for (NoiseMap* m : {&narrow, &beyond_shading, &three_gains, &planar}) {
    EXPECT_TRUE(m->result.all_equal(-1));
  }
}

}  // namespace
}  // namespace llv_pipelines
