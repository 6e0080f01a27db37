#include "Halide.h"

namespace {

using Halide::cast;
using Halide::Expr;
using Halide::Var;

constexpr int kLanes = 8;

// How much noise to expect in each pixel of a small, smoothed frame. A level is
// traced back to the light on the sensor. The sensor's noise there, a part that
// grows with the signal and a constant one, is then led forward again through
// lens shading, white balance and colour correction into the luma.
//
// Floats are added in the order that the text shows. 120x68 pixels take 0.03 ms
// on one thread of an AMD EPYC, so others would not help.
class NoiseMap : public Halide::Generator<NoiseMap> {
 public:
  Input<Buffer<uint8_t>> input_gauss{"input_gauss", 2};
  Input<Buffer<uint8_t>> backward_map{"backward_map", 1};
  Input<Buffer<float>> inverse_ccm{"inverse_ccm", 1};
  Input<Buffer<float>> wb_gains{"wb_gains", 1};
  Input<Buffer<float>> lsc_map{"lsc_map", 3};
  Input<Buffer<float>> ccm{"ccm", 1};
  Input<Buffer<float>> combined_noise_scale{"combined_noise_scale_", 1};
  Input<float> noise_scale{"noise_scale"};
  Input<float> offset_x{"offset_x"};
  Input<float> offset_y{"offset_y"};
  Input<float> scale_x{"scale_x"};
  Input<float> scale_y{"scale_y"};
  Input<float> gradient_s{"gradient_s"};
  Input<float> offset_s{"offset_s"};
  Input<float> gradient_o{"gradient_o"};
  Input<float> offset_o{"offset_o"};
  Input<float> sensor_total_gain{"sensor_total_gain"};
  Input<float> sensor_digital_gain{"sensor_digital_gain"};
  Output<Buffer<float>> sigma_y{"sigma_y", 2};

  void generate() {
    const Expr signal_noise = gradient_s * sensor_total_gain + offset_s;
    const Expr constant_noise =
        sensor_total_gain * sensor_total_gain * gradient_o +
        sensor_digital_gain * sensor_digital_gain * offset_o;

    const Expr column = cast<int>(cast<float>(x) * scale_x + offset_x);
    const Expr row = cast<int>(cast<float>(y) * scale_y + offset_y);
    // The map has red, two kinds of green and blue.
    const int channels[] = {0, 1, 3};
    const float luma_weights[] = {0.305f, 0.5987f, 0.1163f};
    Expr signal_weight, constant_weight;
    for (int k = 0; k < 3; ++k) {
      Expr colour_to_luma;
      for (int i = 0; i < 3; ++i) {
        const Expr share = ccm(3 * i + k) * ccm(3 * i + k) *
                           (luma_weights[i] * luma_weights[i]);
        colour_to_luma = i == 0 ? share : colour_to_luma + share;
      }
      const Expr white =
          inverse_ccm(3 * k) + inverse_ccm(3 * k + 1) + inverse_ccm(3 * k + 2);
      const Expr gain = lsc_map(column, row, channels[k]) * wb_gains(k);
      const Expr signal = colour_to_luma * (gain * white);
      const Expr constant = colour_to_luma * (gain * gain);
      signal_weight = k == 0 ? signal : signal_weight + signal;
      constant_weight = k == 0 ? constant : constant_weight + constant;
    }

    const Expr level = backward_map(input_gauss(x, y));
    const Expr noise = (constant_noise * constant_weight * 255.0f +
                        signal_noise * signal_weight * cast<float>(level)) *
                       255.0f;
    sigma_y(x, y) = noise * (combined_noise_scale(level) * noise_scale);
  }

  void schedule() {
    lsc_map.dim(0).set_stride(4);
    lsc_map.dim(2).set_stride(1);
    sigma_y.vectorize(x, kLanes);
  }

 private:
  Var x{"x"}, y{"y"};
};

}  // namespace

HALIDE_REGISTER_GENERATOR(NoiseMap, noise_map)
