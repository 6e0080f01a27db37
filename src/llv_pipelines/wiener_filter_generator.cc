#include <algorithm>
#include <string>
#include <vector>

#include "Halide.h"

namespace {

using Halide::_;
using Halide::cast;
using Halide::Expr;
using Halide::Func;
using Halide::RVar;
using Halide::Var;

enum class Plane { kLaplace, kGauss, kChroma };

// 1 / v for v >= 1: an estimate of nine bits and one step that refines it, as
// the phones' processors do it. Never a division, which would give other
// pixels.
Expr FastInverse(const Expr& v, const Halide::Target& target) {
  if (target.arch == Halide::Target::ARM) return Halide::fast_inverse(v);
  const Expr bits = Halide::reinterpret<int32_t>(v);
  const Expr exponent = bits >> 23;
  const Expr estimate = cast<int32_t>(
      262144.0f / cast<float>(513 + 2 * ((bits >> 15) & 255)) + 0.5f);
  const Expr first =
      Halide::reinterpret<float>(((252 - exponent) << 23) + (estimate << 15));
  return Halide::select(exponent < 253, first * (2.0f - first * v), 0.0f);
}

class WienerFilter : public Halide::Generator<WienerFilter> {
 public:
  GeneratorParam<Plane> plane{"plane",
                              Plane::kLaplace,
                              {{"laplace", Plane::kLaplace},
                               {"gauss", Plane::kGauss},
                               {"chroma", Plane::kChroma}}};
  GeneratorParam<int> level{"level", 0, 0, 4};
  GeneratorParam<int> gain_group{"gain_group", 1, 1, 4};

  void configure() {
    const bool is_laplace = plane == Plane::kLaplace;
    const Halide::Type sample = is_laplace ? Halide::Int(16) : Halide::UInt(8);
    const int dimensions = plane == Plane::kChroma ? 3 : 2;
    const std::string image = plane == Plane::kChroma ? "uv" : "pyramid";
    current_ = add_input<Buffer<>>("current_" + image, sample, dimensions);
    previous_ = add_input<Buffer<>>("previous_" + image, sample, dimensions);
    alignment_ = add_input<Buffer<int16_t>>("alignment", 3);
    noise_profile_ = add_input<Buffer<float>>("noise_profile", 2);
    noise_factor_ = add_input<float>("noise_factor");
    if (is_laplace) contrast_boost_ = add_input<float>("contrast_boost");
    min_tx_ = add_input<int32_t>("min_tx");
    min_ty_ = add_input<int32_t>("min_ty");
    extent_tx_ = add_input<int32_t>("extent_tx");
    extent_ty_ = add_input<int32_t>("extent_ty");
    weight_ = add_input<float>("weight");
    output_ = add_output<Buffer<>>("output", sample, dimensions);
  }

  void generate() {
    const int edge = 16 >> level;
    const Func current_mirrored = Mirrored(*current_);
    const Func previous_mirrored = Mirrored(*previous_);
    DefineTileValues();

    current(x, y, tx, ty, _) =
        cast<int16_t>(current_mirrored(edge * tx + x, edge * ty + y, _));
    aligned(x, y, tx, ty, _) = previous_mirrored(
        edge * tx + x + tile_dx(tx, ty), edge * ty + y + tile_dy(tx, ty), _);
    difference(x, y, tx, ty, _) =
        current(x, y, tx, ty, _) - cast<int16_t>(aligned(x, y, tx, ty, _));

    Expr largest = Halide::abs(difference(gain_group * x, y, tx, ty, _));
    for (int i = 1; i < gain_group; ++i) {
      largest = Halide::max(
          largest, Halide::abs(difference(gain_group * x + i, y, tx, ty, _)));
    }
    const Expr logit = (noise_threshold(tx, ty) - cast<float>(largest)) + 1.0f;
    wiener_gain(x, y, tx, ty, _) = Halide::max(
        FastInverse(1.0f + Halide::exp(logit), get_target()), min_gain(tx, ty));

    denoised(x, y, tx, ty, _) =
        current_share(tx, ty) * cast<float>(current(x, y, tx, ty, _)) +
        filtered_share(tx, ty) * (wiener_gain(x / gain_group, y, tx, ty, _) *
                                      cast<float>(difference(x, y, tx, ty, _)) +
                                  cast<float>(aligned(x, y, tx, ty, _)));

    Halide::Region domain = {
        {0, edge}, {0, edge}, {*min_tx_, *extent_tx_}, {*min_ty_, *extent_ty_}};
    if (plane == Plane::kChroma) domain.push_back({0, 2});
    r = Halide::RDom(domain);
    std::vector<Expr> to = {edge * r[2] + r[0], edge * r[3] + r[1]};
    std::vector<Expr> from = {r[0], r[1], r[2], r[3]};
    std::vector<Var> everywhere = {x, y};
    if (plane == Plane::kChroma) {
      to.push_back(r[4]);
      from.push_back(r[4]);
      everywhere.push_back(c);
    }
    Func output = *output_;
    output(everywhere) = Halide::undef(output_->type());
    output(to) = Stored(denoised(from));
  }

  void schedule() {
    Interleave(*alignment_, 3);
    if (plane == Plane::kChroma) {
      Interleave(*current_, 2);
      Interleave(*previous_, 2);
      Interleave(*output_, 2);
      current_->dim(2).set_extent(2);
      previous_->dim(2).set_extent(2);
    }

    const int edge = 16 >> level;
    const int lanes = std::max(edge, 4);
    Func output = *output_;
    output.update().allow_race_conditions().parallel(r[3]);
    if (edge > 1) output.update().vectorize(r[0], edge);
    for (Func value : {tile_dx, tile_dy, noise_threshold, min_gain,
                       current_share, filtered_share}) {
      value.compute_at(output, r[2]);
    }
    aligned.compute_at(output, r[2]);
    if (gain_group > 1) {
      // Where a row has too few gains for a vector, several rows share one.
      const int across = std::min(lanes / gain_group, 4);
      const int down = std::min(edge, 4 / across);
      Var gain_x("gain_x"), gain_y("gain_y");
      wiener_gain.compute_at(output, r[2])
          .tile(x, y, gain_x, gain_y, across, down,
                Halide::TailStrategy::RoundUp)
          .vectorize(gain_x)
          .vectorize(gain_y);
    }
    denoised.compute_at(output, r[2])
        .vectorize(x, lanes, Halide::TailStrategy::RoundUp);
  }

 private:
  // Expects the channels of a pixel side by side. Whoever asks for the shape
  // that a buffer needs is proposed rows as if there was one channel, which
  // would overlap.
  template <typename Image>
  static void Interleave(Image& image, int channels) {
    const Expr stride = image.dim(1).stride(), width = image.dim(0).extent();
    image.dim(0).set_stride(channels);
    image.dim(1).set_stride(
        Halide::select(stride == width, channels * width, stride));
    image.dim(2).set_stride(1);
  }

  // Repeats an image beyond its edges in a mirror, edge pixels included.
  static Func Mirrored(Input<Buffer<>>& image) {
    Halide::Region bounds = {{image.dim(0).min(), image.dim(0).extent()},
                             {image.dim(1).min(), image.dim(1).extent()}};
    bounds.resize(image.dimensions());
    return Halide::BoundaryConditions::mirror_image(image, bounds);
  }

  void DefineTileValues() {
    const Func alignment_clamped = Halide::BoundaryConditions::repeat_edge(
        *alignment_, {{alignment_->dim(0).min(), alignment_->dim(0).extent()},
                      {alignment_->dim(1).min(), alignment_->dim(1).extent()},
                      {Expr(), Expr()}});
    const Func noise_clamped =
        Halide::BoundaryConditions::repeat_edge(*noise_profile_);

    const auto displacement = [&](int component) {
      const Expr full = cast<float>(alignment_clamped(tx, ty, component));
      return cast<int32_t>(Halide::round(full * (1.0f / (1 << level))));
    };
    tile_dx(tx, ty) = displacement(0);
    tile_dy(tx, ty) = displacement(1);
    min_gain(tx, ty) =
        Halide::min(cast<float>(alignment_clamped(tx, ty, 2)) * 0.05f, 1.0f);

    const Expr sigma = *noise_factor_ * noise_clamped(tx, ty);
    noise_threshold(tx, ty) =
        16.0f - Halide::exp(sigma * (-1.0f / 256) + -1e-6f / 256) * 16.0f;

    const Expr boost = contrast_boost_ ? Expr(*contrast_boost_) : 1.0f;
    const Expr is_usable = !Halide::is_nan(sigma);
    current_share(tx, ty) = Halide::select(is_usable, boost * *weight_, 0.0f);
    filtered_share(tx, ty) =
        Halide::select(is_usable, (1.0f - *weight_) * boost, 0.0f);
  }

  Expr Stored(const Expr& value) const {
    if (plane == Plane::kLaplace) {
      const Expr low_bits = cast<int32_t>(value + 0.5f) & 0xffff;
      return Halide::reinterpret<int16_t>(cast<uint16_t>(low_bits));
    }
    return cast<uint8_t>(Halide::clamp(value, 0.0f, 255.0f));
  }

  Input<Buffer<>>*current_ = nullptr, *previous_ = nullptr;
  Input<Buffer<int16_t>>* alignment_ = nullptr;
  Input<Buffer<float>>* noise_profile_ = nullptr;
  Input<float>*noise_factor_ = nullptr, *contrast_boost_ = nullptr,
  *weight_ = nullptr;
  Input<int32_t>*min_tx_ = nullptr, *min_ty_ = nullptr, *extent_tx_ = nullptr,
  *extent_ty_ = nullptr;
  Output<Buffer<>>* output_ = nullptr;

  // (x, y) is the pixel in tile (tx, ty).
  Var x{"x"}, y{"y"}, c{"c"}, tx{"tx"}, ty{"ty"};
  Func tile_dx{"tile_dx"}, tile_dy{"tile_dy"};
  Func noise_threshold{"noise_threshold"}, min_gain{"min_gain"};
  Func current_share{"current_share"}, filtered_share{"filtered_share"};
  Func current{"current"}, aligned{"aligned"}, difference{"difference"};
  Func wiener_gain{"wiener_gain"}, denoised{"denoised"};
  Halide::RDom r;
};

}  // namespace

HALIDE_REGISTER_GENERATOR(WienerFilter, wiener_filter)
