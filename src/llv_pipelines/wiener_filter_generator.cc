#include <algorithm>
#include <string>
#include <vector>

#include "Halide.h"

namespace {

using Halide::cast;
using Halide::Expr;
using Halide::Func;
using Halide::Var;

enum class Plane { kLaplace, kGauss, kChroma };

// 1 / v for v >= 1, from an estimate of nine bits that one Newton step refines.
// The phones' processors have an instruction for it. A division would be more
// exact, but give other pixels than theirs.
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

// Denoises a plane in time, in square tiles that each have their own
// displacement to the previous result, their own noise and their own least
// gain:
//
//   gain = max(min_gain,
//              1 / (1 + exp(noise_threshold + 1 - |current - aligned|)))
//   output = current_share * current +
//            filtered_share * (aligned + gain * (current - aligned))
//
// Float operations follow one another exactly as written, so that every
// processor gives the same pixels.
//
// 1920x1088 pixels take 5.5 ms on one thread of an AMD EPYC with 2.6 GHz, or
// 4 ms if four pixels share a gain, and their chroma 3.7 ms.
class WienerFilter : public Halide::Generator<WienerFilter> {
 public:
  GeneratorParam<Plane> plane{"plane",
                              Plane::kLaplace,
                              {{"laplace", Plane::kLaplace},
                               {"gauss", Plane::kGauss},
                               {"chroma", Plane::kChroma}}};
  // Says how often the plane was halved. Chroma is as large as level 1.
  GeneratorParam<int> level{"level", 0, 0, 4};
  // Neighbours in a row that share the gain of the most changed of them.
  GeneratorParam<int> gain_group{"gain_group", 1, 1, 4};

  void configure() {
    const bool is_laplace = plane == Plane::kLaplace;
    const Halide::Type type = is_laplace ? Halide::Int(16) : Halide::UInt(8);
    const int dimensions = plane == Plane::kChroma ? 3 : 2;
    const std::string suffix = plane == Plane::kChroma ? "uv" : "pyramid";
    current_image_ = add_input<Buffer<>>("current_" + suffix, type, dimensions);
    previous_image_ =
        add_input<Buffer<>>("previous_" + suffix, type, dimensions);
    alignment_ = add_input<Buffer<int16_t>>("alignment", 3);
    noise_profile_ = add_input<Buffer<float>>("noise_profile", 2);
    noise_factor_ = add_input<float>("noise_factor");
    if (is_laplace) contrast_boost_ = add_input<float>("contrast_boost");
    min_tx_ = add_input<int32_t>("min_tx");
    min_ty_ = add_input<int32_t>("min_ty");
    extent_tx_ = add_input<int32_t>("extent_tx");
    extent_ty_ = add_input<int32_t>("extent_ty");
    weight_ = add_input<float>("weight");
    output_ = add_output<Buffer<>>("output", type, dimensions);
  }

  void generate() {
    DefineTileValues();

    const Func current_mirrored = Mirrored(*current_image_);
    const Func previous_mirrored = Mirrored(*previous_image_);
    std::vector<Expr> place = Place(x, y, tx, ty);
    current(x, y, tx, ty) = cast<int16_t>(current_mirrored(place));
    place[0] += tile_dx(tx, ty);
    place[1] += tile_dy(tx, ty);
    aligned(x, y, tx, ty) = previous_mirrored(place);
    difference(x, y, tx, ty) =
        current(x, y, tx, ty) - cast<int16_t>(aligned(x, y, tx, ty));

    Expr largest = Halide::abs(difference(gain_group * x, y, tx, ty));
    for (int i = 1; i < gain_group; ++i) {
      largest = Halide::max(
          largest, Halide::abs(difference(gain_group * x + i, y, tx, ty)));
    }
    const Expr logit = (noise_threshold(tx, ty) - cast<float>(largest)) + 1.0f;
    gain(x, y, tx, ty) = Halide::max(
        FastInverse(1.0f + Halide::exp(logit), get_target()), min_gain(tx, ty));

    denoised(x, y, tx, ty) =
        current_share(tx, ty) * cast<float>(current(x, y, tx, ty)) +
        filtered_share(tx, ty) * (gain(x / gain_group, y, tx, ty) *
                                      cast<float>(difference(x, y, tx, ty)) +
                                  cast<float>(aligned(x, y, tx, ty)));

    // Nothing but the requested tiles is written.
    tiles = Halide::RDom({{0, RowSize()},
                          {0, TileEdge()},
                          {*min_tx_, *extent_tx_},
                          {*min_ty_, *extent_ty_}});
    std::vector<Var> everywhere = {x, y};
    if (plane == Plane::kChroma) everywhere.push_back(Var("c"));
    Func output = *output_;
    output(everywhere) = Halide::undef(output_->type());
    output(Place(tiles.x, tiles.y, tiles.z, tiles.w)) =
        ToPixel(denoised(tiles.x, tiles.y, tiles.z, tiles.w));
  }

  void schedule() {
    Interleave(*alignment_, 3);
    if (plane == Plane::kChroma) {
      Interleave(*current_image_, 2);
      Interleave(*previous_image_, 2);
      Interleave(*output_, 2);
      current_image_->dim(2).set_extent(2);
      previous_image_->dim(2).set_extent(2);
    }

    // Tiles write different pixels, which the compiler cannot know.
    Func output = *output_;
    output.update().allow_race_conditions().parallel(tiles.w).vectorize(
        tiles.x, RowSize());
    for (Func step : {tile_dx, tile_dy, noise_threshold, min_gain,
                      current_share, filtered_share, aligned, denoised}) {
      step.compute_at(output, tiles.z);
    }

    // Floats come in fours. Whole rows still are faster: they keep the
    // processor busy while it divides.
    const int lanes = std::max(RowSize(), 4);
    denoised.vectorize(x, lanes, Halide::TailStrategy::RoundUp);
    if (gain_group > 1) {
      // Where a row has too few gains for a vector, several rows share one.
      const int across = lanes / gain_group;
      const int down = std::clamp(4 / across, 1, TileEdge());
      Var gain_x("gain_x"), gain_y("gain_y");
      gain.compute_at(output, tiles.z)
          .tile(x, y, gain_x, gain_y, across, down,
                Halide::TailStrategy::RoundUp)
          .vectorize(gain_x)
          .vectorize(gain_y);
    }
  }

 private:
  int TileEdge() const { return 16 >> level; }
  int Channels() const { return plane == Plane::kChroma ? 2 : 1; }
  // Samples in a row of a tile, where the channels of a pixel lie side by side.
  int RowSize() const { return TileEdge() * Channels(); }

  // Where a sample of a tile lies in the whole plane.
  std::vector<Expr> Place(const Expr& sample, const Expr& row,
                          const Expr& column_of_tiles,
                          const Expr& row_of_tiles) const {
    std::vector<Expr> place = {
        TileEdge() * column_of_tiles + sample / Channels(),
        TileEdge() * row_of_tiles + row};
    if (plane == Plane::kChroma) place.push_back(sample % Channels());
    return place;
  }

  // Everything that the pixels of a tile have in common.
  void DefineTileValues() {
    using Halide::BoundaryConditions::repeat_edge;
    const Func alignment = repeat_edge(*alignment_, EdgesAcross(*alignment_));
    const Func noise_profile = repeat_edge(*noise_profile_);

    // Half a pixel goes to the even neighbour.
    const auto displacement = [&](int component) {
      const Expr full_size = cast<float>(alignment(tx, ty, component));
      return cast<int32_t>(Halide::round(full_size * (1.0f / (1 << level))));
    };
    tile_dx(tx, ty) = displacement(0);
    tile_dy(tx, ty) = displacement(1);
    min_gain(tx, ty) =
        Halide::min(cast<float>(alignment(tx, ty, 2)) * 0.05f, 1.0f);

    const Expr noise = *noise_factor_ * noise_profile(tx, ty);
    const Expr power = noise * (-1 / 256.0f) + -1e-6f / 256;
    // Where 32 bits cannot hold the exponent of 2, each processor would answer
    // as it likes.
    const Expr is_beyond = power * 1.44269502f >= 2147483648.0f;
    noise_threshold(tx, ty) =
        16.0f - Halide::select(is_beyond, 0.0f, Halide::exp(power)) * 16.0f;

    // Noise that is no number blackens its tile.
    const Expr is_known = !Halide::is_nan(noise);
    const Expr boost = contrast_boost_ ? Expr(*contrast_boost_) : 1.0f;
    current_share(tx, ty) = Halide::select(is_known, boost * *weight_, 0.0f);
    filtered_share(tx, ty) =
        Halide::select(is_known, (1.0f - *weight_) * boost, 0.0f);
  }

  // Neither way rounds to nearest: Laplacian pixels below zero are cut towards
  // it, and of results beyond 16 bits the lower ones remain. NaN gives 0.
  Expr ToPixel(const Expr& value) const {
    if (plane == Plane::kLaplace) {
      const Expr low_bits = cast<int32_t>(value + 0.5f) & 0xffff;
      return Halide::reinterpret<int16_t>(cast<uint16_t>(low_bits));
    }
    const Expr positive = Halide::select(value > 0.0f, value, 0.0f);
    return cast<uint8_t>(Halide::min(positive, 255.0f));
  }

  // The image's own extent along x and y. Channels have no neighbours.
  template <typename Image>
  static Halide::Region EdgesAcross(const Image& image) {
    Halide::Region edges = {{image.dim(0).min(), image.dim(0).extent()},
                            {image.dim(1).min(), image.dim(1).extent()}};
    edges.resize(image.dimensions());
    return edges;
  }

  // Continues an image beyond its edges as a mirror would, edge pixels
  // included.
  template <typename Image>
  static Func Mirrored(const Image& image) {
    return Halide::BoundaryConditions::mirror_image(image, EdgesAcross(image));
  }

  // Expects the channels of a pixel side by side. A caller that asks which
  // shape a buffer should have would be offered rows as long as for one
  // channel.
  template <typename Image>
  static void Interleave(Image& image, int channels) {
    const Expr stride = image.dim(1).stride(), width = image.dim(0).extent();
    image.dim(0).set_stride(channels);
    image.dim(1).set_stride(
        Halide::select(stride == width, channels * width, stride));
    image.dim(2).set_stride(1);
  }

  Input<Buffer<>>* current_image_ = nullptr;
  Input<Buffer<>>* previous_image_ = nullptr;
  Input<Buffer<int16_t>>* alignment_ = nullptr;
  Input<Buffer<float>>* noise_profile_ = nullptr;
  Input<float>* noise_factor_ = nullptr;
  Input<float>* contrast_boost_ = nullptr;  // For Laplacian levels only.
  Input<int32_t>* min_tx_ = nullptr;
  Input<int32_t>* min_ty_ = nullptr;
  Input<int32_t>* extent_tx_ = nullptr;
  Input<int32_t>* extent_ty_ = nullptr;
  Input<float>* weight_ = nullptr;
  Output<Buffer<>>* output_ = nullptr;

  // Sample x of row y in tile (tx, ty).
  Var x{"x"}, y{"y"}, tx{"tx"}, ty{"ty"};
  Halide::RDom tiles;
  Func tile_dx{"tile_dx"}, tile_dy{"tile_dy"}, min_gain{"min_gain"},
      noise_threshold{"noise_threshold"}, current_share{"current_share"},
      filtered_share{"filtered_share"};
  Func current{"current"}, aligned{"aligned"}, difference{"difference"},
      gain{"wiener_gain"}, denoised{"denoised"};
};

}  // namespace

HALIDE_REGISTER_GENERATOR(WienerFilter, wiener_filter)
