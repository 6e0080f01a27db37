#include "Halide.h"

namespace {

using Halide::cast;
using Halide::Expr;
using Halide::Func;
using Halide::Var;

constexpr int kBlockSize = 16;

// The sum of squared differences of two blocks of pixels.
class SquaredError : public Halide::Generator<SquaredError> {
 public:
  Input<Buffer<int16_t>> input_prev{"input_prev", 2};
  Input<Buffer<int16_t>> input_curr{"input_curr", 2};
  Output<Buffer<int32_t>> sum_sq_err{"sum_sq_err", 0};

  void generate() {
    const Halide::RDom block(0, kBlockSize, 0, kBlockSize);
    const Expr difference = cast<int32_t>(input_prev(block.x, block.y) -
                                          input_curr(block.x, block.y));
    // Unsigned sums may wrap.
    sum_sq_err() =
        cast<int32_t>(Halide::sum(cast<uint32_t>(difference * difference)));
  }
};

// Central differences along both axes, side by side for each pixel. Edge pixels
// repeat beyond the image.
class Gradient : public Halide::Generator<Gradient> {
 public:
  Input<Buffer<uint8_t>> input{"input", 2};
  Output<Buffer<int16_t>> grad{"grad", 3};

  void generate() {
    Func image("image");
    image(x, y) =
        cast<int16_t>(Halide::BoundaryConditions::repeat_edge(input)(x, y));
    grad(x, y, c) = Halide::select(c == 0, image(x + 1, y) - image(x - 1, y),
                                   image(x, y + 1) - image(x, y - 1));

    grad.dim(0).set_stride(2);
    grad.dim(2).set_stride(1);
    grad.bound(c, 0, 2).reorder(c, x, y).unroll(c);
  }

 private:
  Var x{"x"}, y{"y"}, c{"c"};
};

}  // namespace

HALIDE_REGISTER_GENERATOR(SquaredError, squared_error)
HALIDE_REGISTER_GENERATOR(Gradient, gradient)
