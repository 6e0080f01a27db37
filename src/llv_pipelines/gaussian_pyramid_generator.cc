#include <string>
#include <vector>

#include "Halide.h"

namespace {

using Halide::Expr;
using Halide::Func;
using Halide::Var;

constexpr int kLanes = 16;      // 8-bit samples in a vector.
constexpr int kStripRows = 16;  // Rows (expanding: pairs of rows) in a task.

Expr Widen(const Expr& sample) { return Halide::cast<uint16_t>(sample); }
Expr Narrow(const Expr& value) { return Halide::cast<uint8_t>(value); }

Expr Average(const Expr& a, const Expr& b) {
  return Narrow((Widen(a) + Widen(b) + 1) >> 1);
}

// A Func that errors call exactly so. Func(name) turns "f1" into "f1$0".
Func Named(const std::string& name) {
  return Func(Halide::Internal::Function(name));
}

std::string Numbered(int number) { return "f" + std::to_string(number); }

// Moves an 8-bit image of any number of channels along a Gaussian pyramid:
// `reductions` levels down, then `expansions` levels up. With both it is a
// low-pass filter, which can also smooth the coarsest level.
//
// Sample i of a level lies over sample 2i + 1 of the next finer one, counted in
// the output's coordinates. The input repeats its edges, channels included; all
// other levels are computed as far as their readers look. Every pass stores 8
// bits, so the order of the passes is part of the result.
//
// The output is copied from the last level once nothing can fail any more. At
// 1920x1080, one thread of an AMD EPYC takes 0.2 ms (one level up) to 0.7 ms
// (four down and up).
class GaussianPyramid : public Halide::Generator<GaussianPyramid> {
 public:
  GeneratorParam<int> reductions{"reductions", 0, 0, 4};
  GeneratorParam<int> expansions{"expansions", 0, 0, 4};
  Input<Buffer<uint8_t>> input_image{"input_image", 3};
  Output<Buffer<uint8_t>> f1{"f1", 3};

  void configure() {
    if (reductions > 0 && expansions > 0) {
      apply_box_filter_ = add_input<bool>("apply_box_filter");
    }
  }

  void generate() {
    Func output = Named(f1.name());
    // Only a defined output knows its region, which the input depends on.
    output(x, y, c) = Halide::undef<uint8_t>();
    f1 = output;
    output_rows = Halide::RDom(f1.dim(1).min(), f1.height());
    const Func plain = LastLevel(/*smooth_top=*/false);
    if (apply_box_filter_ == nullptr) {
      output(x, output_rows, c) = plain(x, output_rows, c);
    } else {
      const Func smooth = LastLevel(/*smooth_top=*/true);
      output(x, output_rows, c) =
          select(*apply_box_filter_, smooth(x, output_rows, c),
                 plain(x, output_rows, c));
    }
  }

  void schedule() {
    // Channels may be interleaved.
    input_image.dim(0).set_stride(Expr());
    f1.dim(0).set_stride(Expr());

    const auto vectorize = [&](Halide::Stage copy) {
      copy.specialize(f1.dim(0).stride() == 1)
          .vectorize(x, kLanes, Halide::TailStrategy::GuardWithIf);
    };
    Halide::Stage copy = Func(f1).update().reorder(x, output_rows, c);
    // Without its own loop, each choice would compute the other one too.
    if (apply_box_filter_ != nullptr) {
      vectorize(copy.specialize(*apply_box_filter_));
    }
    vectorize(copy);
  }

 private:
  // Errors name the stages; readers of the log know them by these numbers.
  Func LastLevel(bool smooth_top) {
    const bool is_plain_filter = apply_box_filter_ != nullptr && !smooth_top;
    const int first_reduction = is_plain_filter ? 4 * reductions + 5 : 3;
    const int last_expansion = reductions > 0 ? 2 * reductions + 3 : 2;

    Func input = Named(is_plain_filter ? "func_local$1" : "func_local");
    const auto needed = [&](const Expr& v, int dimension) {
      return max(Halide::likely(v), FirstNeeded(f1.dim(dimension).min()));
    };
    input(x, y, c) = Halide::BoundaryConditions::repeat_edge(input_image)(
        needed(x, 0), needed(y, 1), c);
    std::vector<Func> levels{input};
    for (int i = 0; i < reductions; ++i) {
      levels.push_back(Reduce(levels.back(), first_reduction + 2 * i));
    }
    if (smooth_top) levels.push_back(SmoothTop(levels.back()));
    for (int i = expansions - 1; i >= 0; --i) {
      levels.push_back(
          Expand(levels.back(), Numbered(last_expansion + 2 * i) +
                                    (is_plain_filter ? "_plain" : "")));
    }

    // Clamping coordinates costs more than filtering: once per row will do.
    input.compute_at(levels[1], row)
        .specialize(input_image.dim(0).stride() == 1)
        .vectorize(x, kLanes);
    return levels.back();
  }

  // The first sample of the input that an output from `first` on depends on.
  // Stages that are narrower than a vector also compute some to the left, which
  // nobody reads.
  Expr FirstNeeded(Expr first) const {
    for (int i = 0; i < expansions; ++i) first = (first - 1) >> 1;
    if (apply_box_filter_ != nullptr) first -= 2;
    return first * (1 << reductions);
  }

  // Halves the resolution, with weights 1, 2, 1 in both directions.
  Func Reduce(const Func& fine, int number) {
    const auto weigh = [](const Expr& a, const Expr& b, const Expr& d) {
      return Narrow((Widen(a) + 2 * Widen(b) + Widen(d) + 2) >> 2);
    };
    Func across = Named(Numbered(number)), result = Named(Numbered(number + 1));
    across(x, y, c) =
        weigh(fine(2 * x, y, c), fine(2 * x + 1, y, c), fine(2 * x + 2, y, c));
    result(x, y, c) = weigh(across(x, 2 * y, c), across(x, 2 * y + 1, c),
                            across(x, 2 * y + 2, c));

    result.compute_root()
        .split(y, strip, row, kStripRows)
        .parallel(strip)
        .vectorize(x, kLanes);
    across.store_at(result, strip).compute_at(result, row).vectorize(x, kLanes);
    return result;
  }

  // Averages each sample with the mean, rounded down, of the 5x5 around it.
  Func SmoothTop(const Func& top) {
    Func box_5x("box_5x"), pyramid_top("pyramid_top");
    box_5x(x, y, c) = Widen(top(x - 2, y, c)) + top(x - 1, y, c) +
                      top(x, y, c) + top(x + 1, y, c) + top(x + 2, y, c);
    const Expr sum = box_5x(x, y - 2, c) + box_5x(x, y - 1, c) +
                     box_5x(x, y, c) + box_5x(x, y + 1, c) +
                     box_5x(x, y + 2, c);
    pyramid_top(x, y, c) = Average(top(x, y, c), Narrow(sum / 25));

    pyramid_top.compute_root()
        .split(y, strip, row, kStripRows)
        .parallel(strip)
        .vectorize(x, kLanes / 2);
    box_5x.store_at(pyramid_top, strip)
        .compute_at(pyramid_top, row)
        .vectorize(x, kLanes / 2);
    return pyramid_top;
  }

  // Doubles the resolution. A sample between two coarse ones is their average,
  // taken across first.
  Func Expand(const Func& coarse, const std::string& name) {
    const auto across = [&](const Expr& coarse_y) {
      return Average(coarse((x - 1) >> 1, coarse_y, c),
                     coarse(x >> 1, coarse_y, c));
    };
    Func result = Named(name);
    result(x, y, c) = Average(across((y - 1) >> 1), across(y >> 1));

    // In a block of 2x2 samples the position tells which ones to average.
    Var pair("pair"), x_in_pair("x_in_pair"), y_in_pair("y_in_pair");
    result.compute_root()
        .tile(x, y, pair, row, x_in_pair, y_in_pair, 2, 2)
        .unroll(x_in_pair)
        .unroll(y_in_pair)
        .vectorize(pair, kLanes)
        .split(row, strip, row, kStripRows)
        .parallel(strip);
    return result;
  }

  Var x{"x"}, y{"y"}, c{"c"}, strip{"strip"}, row{"row"};
  Halide::RDom output_rows;
  Input<bool>* apply_box_filter_ = nullptr;
};

}  // namespace

HALIDE_REGISTER_GENERATOR(GaussianPyramid, gaussian_pyramid)
