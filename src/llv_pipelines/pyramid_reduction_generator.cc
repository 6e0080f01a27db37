#include <functional>

#include "Halide.h"

namespace {

using Halide::cast;
using Halide::Expr;
using Halide::Func;
using Halide::TailStrategy;
using Halide::Var;

constexpr int kLanes = 16;

enum class Kernel { k3x3, k4x4, k5x5 };

// Halves an 8-bit level of a Gaussian pyramid along both axes. The finer level
// repeats its edges. Pixel (x, y) lies over pixel (2x, 2y) of the finer level,
// with the 4x4 kernel half a pixel further.
class PyramidReduction : public Halide::Generator<PyramidReduction> {
 public:
  GeneratorParam<Kernel> kernel{
      "kernel",
      Kernel::k3x3,
      {{"3x3", Kernel::k3x3}, {"4x4", Kernel::k4x4}, {"5x5", Kernel::k5x5}}};
  Input<Buffer<uint8_t>> gaussian_l0_in{"gaussian_l0_in", 2};
  Output<Buffer<uint8_t>> gaussian_l1{"gaussian_l1", 2};

  void generate() {
    bounded(x, y) =
        Halide::BoundaryConditions::repeat_edge(gaussian_l0_in)(x, y);
    fine(x, y) = cast<int16_t>(bounded(x, y));
    switch (kernel) {
      case Kernel::k3x3:
        gaussian_l1(x, y) = Reduce3x3();
        break;
      case Kernel::k4x4:
        gaussian_l1(x, y) = Reduce4x4();
        break;
      case Kernel::k5x5:
        gaussian_l1(x, y) = Reduce5x5();
        break;
    }
  }

  // From 1920x1088 pixels, one thread of an AMD EPYC with 2.6 GHz takes 0.25 ms
  // (3x3), 0.5 ms (4x4) or 1.3 ms (5x5, for coarse levels only).
  void schedule() {
    const Expr is_wide = gaussian_l1.width() > kLanes;
    Var strip("strip"), row("row");
    switch (kernel) {
      case Kernel::k3x3:
        BeginAtZero(gaussian_l0_in);
        BeginAtZero(gaussian_l1);
        gaussian_l1.split(y, strip, row, 16, TailStrategy::GuardWithIf)
            .specialize(is_wide)
            .parallel(strip)
            .vectorize(x, kLanes);
        bounded.store_at(gaussian_l1, strip)
            .compute_at(gaussian_l1, row)
            .vectorize(x, kLanes);
        break;
      case Kernel::k4x4:
        gaussian_l1.split(y, strip, row, 64, TailStrategy::GuardWithIf)
            .parallel(strip)
            .specialize(gaussian_l1.width() >= kLanes)
            .vectorize(x, kLanes);
        step1.compute_root().vectorize(x, kLanes / 2);
        break;
      case Kernel::k5x5:
        // The last strip moves up to end with the level, which therefore needs
        // 16 rows if it is wide. Padded levels have them.
        BeginAtZero(gaussian_l1);
        gaussian_l1.specialize(is_wide)
            .split(y, strip, row, 16, TailStrategy::ShiftInwards)
            .parallel(strip)
            .vectorize(x, kLanes);
        break;
    }
  }

 private:
  template <typename Level>
  static void BeginAtZero(Level& level) {
    level.dim(0).set_min(0);
    level.dim(1).set_min(0);
  }

  // 1 2 1
  // 2 3 2, divided by 15.
  // 1 2 1
  Expr Reduce3x3() {
    const auto across = [&](const Expr& row, int centre_weight) {
      return fine(2 * x - 1, row) + centre_weight * fine(2 * x, row) +
             fine(2 * x + 1, row);
    };
    const Expr sum = across(2 * y - 1, 2) +
                     2 * (fine(2 * x - 1, 2 * y) + fine(2 * x + 1, 2 * y)) +
                     3 * fine(2 * x, 2 * y) + across(2 * y + 1, 2);
    return cast<uint8_t>((sum + 7) / 15);
  }

  // 1 2 2 1
  // 2 3 3 2, divided by 32.
  // 2 3 3 2
  // 1 2 2 1
  Expr Reduce4x4() {
    step1(x, y) = fine(x, y) + fine(x, y + 1);
    const auto across = [&](const Expr& row, int centre_weight) {
      return step1(2 * x - 1, row) +
             centre_weight * (step1(2 * x, row) + step1(2 * x + 1, row)) +
             step1(2 * x + 2, row);
    };
    const Expr sum =
        across(2 * y - 1, 2) + across(2 * y, 1) + across(2 * y + 1, 2);
    return cast<uint8_t>((sum + 16) >> 5);
  }

  // -1 2 6 2 -1 along both axes, divided by 64.
  Expr Reduce5x5() {
    const auto weigh = [](const std::function<Expr(int)>& tap) {
      return 2 * (tap(-1) + tap(1)) + 6 * tap(0) - tap(-2) - tap(2);
    };
    const Expr sum = weigh([&](int j) {
      return weigh([&](int i) { return fine(2 * x + i, 2 * y + j); });
    });
    return Halide::saturating_cast<uint8_t>((sum + 32) >> 6);
  }

  Var x{"x"}, y{"y"};
  Func bounded{"bounded"}, fine{"fine"}, step1{"step1"};
};

}  // namespace

HALIDE_REGISTER_GENERATOR(PyramidReduction, pyramid_reduction)
