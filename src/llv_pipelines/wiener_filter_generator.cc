#include <algorithm>
#include <string>
#include <vector>

#include "Halide.h"

namespace {

using Halide::cast;
using Halide::Expr;
using Halide::Func;
using Halide::RVar;
using Halide::TailStrategy;
using Halide::Var;

enum class Plane { kLaplace, kGauss, kChroma };

// From this difference on the filter keeps the pixel: 1 + exp() then is 1, as
// no noise threshold exceeds 16.
constexpr int kLargestDifference = 34;

// Gains that are computed side by side, to keep the processor busy while each
// waits for its previous step.
constexpr int kGainLanes = 32;

// The largest whole number up to v, for |v| < 2^31. 32-bit ARM processors lack
// an instruction for it: Halide::floor() would call a function for each value.
Expr Floor(const Expr& v, const Halide::Target& target) {
  if (target.arch != Halide::Target::ARM) {
    return cast<int32_t>(Halide::floor(v));
  }
  const Expr whole = cast<int32_t>(v);
  return whole - cast<int32_t>(cast<float>(whole) > v);
}

// The same for the number nearest to v, for |v| < 2^22. A half goes to the even
// neighbour.
Expr Round(const Expr& v) {
  constexpr float kWithoutFraction = 12582912.0f;  // Has no bits for one.
  return cast<int32_t>((v + kWithoutFraction) - kWithoutFraction);
}

// exp(v) for |v| <= 80, with the operations of Halide::exp() but without its
// limits.
Expr SmallExp(const Expr& v, const Halide::Target& target) {
  const Expr exponent = Floor(v * 1.44269502f, target);
  const Expr k = cast<float>(exponent);
  const Expr r = (v - k * 0.693145752f) - k * 1.42860677e-6f;
  const Expr s = r * r;
  const Expr odd =
      ((3.19659332e-4f * s + 8.4898863e-3f) * s + 0.166679844f) * s + 1.0f;
  const Expr even =
      ((1.19156833e-3f * s + 4.16018814e-2f) * s + 0.499998987f) * s + 1.0f;
  return (even + r * odd) * Halide::reinterpret<float>((exponent + 127) << 23);
}

// 1 / v for 1 <= v < 2^100, from an estimate of nine bits that one Newton step
// refines. The phones' processors have an instruction for it. A division would
// be more exact, but give other pixels than theirs.
Expr FastInverse(const Expr& v, const Halide::Target& target) {
  if (target.arch == Halide::Target::ARM) return Halide::fast_inverse(v);
  const Expr bits = Halide::reinterpret<int32_t>(v);
  // 513 + 2 * the fraction's eight highest bits.
  const Expr divisor =
      Halide::reinterpret<float>((bits & 0x007f8000) | 0x44004000);
  const Expr estimate = cast<int32_t>(262144.0f / divisor + 0.5f);
  const Expr first = Halide::reinterpret<float>(
      (((252 << 8) + estimate) << 15) - (bits & 0x7f800000));
  return first * (2.0f - first * v);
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
// 1920x1088 pixels take 2.0 ms on one thread of an AMD EPYC with 2.6 GHz, or
// 1.7 ms if four pixels share a gain, and their chroma 1.1 ms.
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

    CopyTiles();
    difference(x, y, tx, ty) = cast<int16_t>(current(x, y, tx, ty)) -
                               cast<int16_t>(aligned(x, y, tx, ty));

    const auto larger = [&](const Func& of) {
      return Halide::max(of(2 * x, y, tx, ty), of(2 * x + 1, y, tx, ty));
    };
    change(x, y, tx, ty) = Halide::abs(difference(x, y, tx, ty));
    pair_change(x, y, tx, ty) = larger(change);
    const Expr largest = gain_group == 1   ? change(x, y, tx, ty)
                         : gain_group == 2 ? pair_change(x, y, tx, ty)
                                           : larger(pair_change);
    // Differences are whole numbers, so that large tiles look their gains up.
    gain_of(x, tx, ty) = GainOf(x);
    place_of_gain(x, y, tx, ty) =
        Halide::min(largest, cast<uint16_t>(kLargestDifference));
    gain(x, y, tx, ty) =
        HasTable() ? gain_of(Halide::unsafe_promise_clamped(
                                 cast<int32_t>(place_of_gain(x, y, tx, ty)), 0,
                                 kLargestDifference),
                             tx, ty)
                   : GainOf(largest);

    const Expr denoised =
        current_share(tx, ty) * cast<float>(current(x, y, tx, ty)) +
        filtered_share(tx, ty) * (gain(x / gain_group, y, tx, ty) *
                                      cast<float>(difference(x, y, tx, ty)) +
                                  cast<float>(aligned(x, y, tx, ty)));
    pixel(x, y, tx, ty) = ToPixel(denoised);

    // Nothing but the requested tiles is written: large ones one by one, small
    // ones a row of pixels at a time through all of them.
    const Halide::Range rows = {0, TileEdge()};
    const Halide::Range columns = {*min_tx_, *extent_tx_};
    tiles = Halide::RDom({{0, RowSize()},
                          IsLarge() ? rows : columns,
                          IsLarge() ? columns : rows,
                          {*min_ty_, *extent_ty_}});
    row_in_tile = IsLarge() ? tiles.y : tiles.z;
    column_of_tiles = IsLarge() ? tiles.z : tiles.y;
    std::vector<Var> everywhere = {x, y};
    if (plane == Plane::kChroma) everywhere.push_back(Var("c"));
    Func output = *output_;
    output(everywhere) = Halide::undef(output_->type());
    output(Place(tiles.x, row_in_tile, column_of_tiles, tiles.w)) =
        pixel(tiles.x, row_in_tile, column_of_tiles, tiles.w);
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

    // Tiles write different pixels, which the compiler cannot know. Small
    // levels take several rows of tiles at a time.
    Func output = *output_;
    RVar task("task"), row_of_tiles("row_of_tiles");
    output.update()
        .allow_race_conditions()
        .split(tiles.w, task, row_of_tiles, IsLarge() ? 1 : 4,
               TailStrategy::GuardWithIf)
        .parallel(task);
    for (Func step : {tile_dx, tile_dy, is_inside, noise_threshold, min_gain,
                      current_share, filtered_share}) {
      step.compute_at(output, row_of_tiles)
          .vectorize(tx, 4, TailStrategy::RoundUp);
    }
    for (Func copy : {current, aligned}) {
      copy.update(0).vectorize(whole.x).unroll(whole.y);
      copy.update(1).vectorize(cut.x);
    }
    if (IsLarge()) {
      ScheduleLargeTiles(output);
    } else {
      ScheduleSmallTiles(output, row_of_tiles);
    }
  }

 private:
  // Tiles in which a row of pixels fills a vector.
  bool IsLarge() const { return TileEdge() >= 8; }
  // Whether a table of gains is less work than the gains themselves.
  bool HasTable() const {
    return RowSize() * TileEdge() / gain_group > kLargestDifference + 1;
  }

  void ScheduleLargeTiles(Func output) {
    const int row = RowSize(), gains = row / gain_group;
    const int gain_rows = std::min(kGainLanes / gains, TileEdge());
    for (Func step : {current, aligned, difference}) {
      step.compute_at(output, column_of_tiles);
    }
    difference.vectorize(x);
    if (gain_group == 4) {
      pair_change.compute_at(output, column_of_tiles).vectorize(x);
    }
    if (HasTable()) {
      gain_of.compute_at(output, column_of_tiles)
          .bound_extent(x, kLargestDifference + 2)
          .vectorize(x);
    }
    (HasTable() ? place_of_gain : gain)
        .compute_at(output, column_of_tiles)
        .vectorize(x, gains)
        .vectorize(y, gain_rows);
    if (HasTable() && gain_group == 4) {
      // Four pixels share a register and one gain from the table.
      RVar group("group"), pixel_in_group("pixel_in_group");
      output.update()
          .split(tiles.x, group, pixel_in_group, 4)
          .vectorize(pixel_in_group)
          .unroll(group);
    } else {
      output.update().vectorize(tiles.x, row);
    }
  }

  // Rows of several tiles make a vector. In memory they lie side by side.
  void ScheduleSmallTiles(Func output, const RVar& row_of_tiles) {
    RVar vector("vector"), tile("tile");
    output.update()
        .vectorize(tiles.x, RowSize())
        .split(column_of_tiles, vector, tile, kGainLanes / RowSize(),
               TailStrategy::GuardWithIf)
        .vectorize(tile);
    for (Func copy : {current, aligned}) {
      copy.compute_at(output, row_of_tiles).reorder_storage(x, tx, y, ty);
    }
    if (gain_group > 1) {
      const int gains = std::max(RowSize() / gain_group, 1);
      gain.compute_at(output, row_in_tile)
          .reorder_storage(x, tx, y, ty)
          .reorder(x, tx, y, ty)
          .vectorize(x, gains)
          .vectorize(tx, kGainLanes / gains, TailStrategy::RoundUp);
    }
  }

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

  // Puts each tile's pixels of both images side by side. Tiles that lie wholly
  // within them are copied in rows, others pixel by pixel. Rows with groups,
  // and those of Gaussian levels, have at least four pixels, so the smallest
  // reach beyond their tile.
  void CopyTiles() {
    const bool has_four = gain_group > 1 || plane == Plane::kGauss;
    const int beyond = has_four ? std::max(4 - RowSize(), 0) : 0;
    const auto place = [&](const Expr& sample, const Expr& row, bool moved) {
      std::vector<Expr> p = Place(sample, row, tx, ty);
      if (moved) {
        p[0] += tile_dx(tx, ty);
        p[1] += tile_dy(tx, ty);
      }
      return p;
    };
    const auto holds_tile = [&](const Input<Buffer<>>& image, bool moved) {
      const std::vector<Expr> first = place(0, 0, moved);
      return first[0] >= image.dim(0).min() && first[1] >= image.dim(1).min() &&
             first[0] + (TileEdge() - 1 + beyond) <= image.dim(0).max() &&
             first[1] + (TileEdge() - 1) <= image.dim(1).max();
    };
    is_inside(tx, ty) = holds_tile(*current_image_, false) &&
                        holds_tile(*previous_image_, true);

    cut = Halide::RDom(0, RowSize() + beyond, 0, TileEdge());
    whole = Halide::RDom(0, RowSize() + beyond, 0, TileEdge());
    whole.where(is_inside(tx, ty));
    cut.where(!is_inside(tx, ty));
    const auto copy = [&](Func& tile, const Input<Buffer<>>& image,
                          bool moved) {
      tile(x, y, tx, ty) = Halide::undef(image.type());
      std::vector<Expr> direct = place(whole.x, whole.y, moved);
      for (int d = 0; d < 2; ++d) {
        direct[d] = Halide::unsafe_promise_clamped(
            direct[d], image.dim(d).min(), image.dim(d).max());
      }
      tile(whole.x, whole.y, tx, ty) = image(direct);
      tile(cut.x, cut.y, tx, ty) = Mirrored(image, place(cut.x, cut.y, moved));
    };
    copy(current, *current_image_, false);
    copy(aligned, *previous_image_, true);
  }

  // How much of a difference is left.
  Expr GainOf(const Expr& difference) {
    const Expr logit =
        (noise_threshold(tx, ty) - cast<float>(difference)) + 1.0f;
    // Below, 1 + exp() is 1.
    const Expr exp = SmallExp(Halide::max(logit, -20.0f), get_target());
    return Halide::max(FastInverse(1.0f + exp, get_target()), min_gain(tx, ty));
  }

  // Everything that the pixels of a tile have in common.
  void DefineTileValues() {
    using Halide::BoundaryConditions::repeat_edge;
    const Func alignment = repeat_edge(*alignment_, EdgesAcross(*alignment_));
    const Func noise_profile = repeat_edge(*noise_profile_);

    const auto displacement = [&](int component) {
      const Expr full_size = cast<float>(alignment(tx, ty, component));
      return Round(full_size * (1.0f / (1 << level)));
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
        16.0f - Halide::select(is_beyond, 0.0f,
                               SmallExp(Halide::clamp(power, -80.0f, 80.0f),
                                        get_target())) *
                    16.0f;

    // Noise that is no number blackens its tile.
    const Expr is_known = !Halide::is_nan(noise);
    const Expr boost = contrast_boost_ ? Expr(*contrast_boost_) : 1.0f;
    current_share(tx, ty) = Halide::select(is_known, boost * *weight_, 0.0f);
    filtered_share(tx, ty) =
        Halide::select(is_known, (1.0f - *weight_) * boost, 0.0f);
  }

  // Laplacian levels round to nearest, and of results beyond 16 bits the lower
  // ones remain. Others lose their fraction. NaN gives 0.
  Expr ToPixel(const Expr& value) const {
    if (plane == Plane::kLaplace) {
      const Expr low_bits = Floor(value + 0.5f, get_target()) & 0xffff;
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

  // A pixel of an image that continues beyond its edges as in a mirror, edge
  // pixels included. Halide::BoundaryConditions::mirror_image() would have the
  // compiler write all loops around it several times, for most pixels inside.
  static Expr Mirrored(const Input<Buffer<>>& image, std::vector<Expr> place) {
    for (int d = 0; d < 2; ++d) {
      const Expr min = image.dim(d).min(), max = image.dim(d).max();
      const Expr extent = image.dim(d).extent();
      const Expr t = (place[d] - min) % (2 * extent);
      const Expr mirrored =
          Halide::clamp(Halide::min(t, 2 * extent - 1 - t), 0, extent - 1);
      place[d] =
          Halide::select(place[d] < min || place[d] > max, min + mirrored,
                         Halide::clamp(place[d], min, max));
    }
    return image(place);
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
  Halide::RDom tiles, whole, cut;
  RVar row_in_tile, column_of_tiles;
  Func tile_dx{"tile_dx"}, tile_dy{"tile_dy"}, is_inside{"is_inside"},
      min_gain{"min_gain"}, noise_threshold{"noise_threshold"},
      current_share{"current_share"}, filtered_share{"filtered_share"};
  Func current{"current"}, aligned{"aligned"}, difference{"difference"},
      change{"change"}, pair_change{"pair_change"}, gain_of{"gain_of"},
      place_of_gain{"place_of_gain"}, gain{"wiener_gain"}, pixel{"pixel"};
};

}  // namespace

HALIDE_REGISTER_GENERATOR(WienerFilter, wiener_filter)
