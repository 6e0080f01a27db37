#include <string>
#include <utility>
#include <vector>

#include "Halide.h"
#include "face_detector_pipelines/detector_nets.h"

namespace {

using face_detector_pipelines::DetectorNet;
using face_detector_pipelines::GetDetectorNet;
using face_detector_pipelines::HasWeights;
using face_detector_pipelines::Layer;
using face_detector_pipelines::LayerKind;
using Halide::cast;
using Halide::Expr;
using Halide::Func;
using Halide::GeneratorInput;
using Halide::GeneratorOutput;
using Halide::MemoryType;
using Halide::RDom;
using Halide::Var;

// One stage of the face detector. Each layer is a map (c, x, y, column, row):
// channel c at the place (x, y) of the window in this column and row of the
// grid.
class DetectorStage : public Halide::Generator<DetectorStage> {
 public:
  GeneratorParam<int> stage{"stage", 1, 0,
                            face_detector_pipelines::kStages - 1};

  // The buffers stand in the order of the layers, which is the entry's order of
  // arguments.
  void configure() {
    const bool tiles = stage == 0;
    image_ = add_input<Buffer<>>("inputImage",
                                 tiles ? Halide::UInt(8) : Halide::Int(8), 2);
    if (tiles) origin_ = add_input<Buffer<int32_t>>("inputOffset", 1);
    const DetectorNet& net = GetDetectorNet(stage);
    for (int i = 0; i < net.layer_count; ++i) {
      if (!HasWeights(net.layers[i].kind)) continue;
      const std::string name = "layer" + std::to_string(i) + "_filter";
      auto* const filter = add_input<Buffer<int8_t>>(name, 3);
      weights_.emplace_back(filter,
                            add_input<Buffer<int32_t>>(name + "_exp", 1));
    }
    result_ = add_output<Buffer<int8_t>>(
        tiles ? "stage0_net0" : "stage" + std::to_string(stage), 3);
  }

  void generate() {
    const DetectorNet& net = GetDetectorNet(stage);
    c = Var(stage == 0 ? "zvar" : "v3");
    Map map = ReadWindows(net);
    for (int i = 0; i < net.layer_count; ++i) {
      const Layer& layer = net.layers[i];
      layer_name_ = "layer" + std::to_string(i);
      switch (layer.kind) {
        case LayerKind::kConvolution:
        case LayerKind::kFullyConnected:
          map = Convolve(map, layer);
          break;
        case LayerKind::kConvolutionAndMaxPool:
          map = MaxPool(Convolve(map, layer), 2, 2);
          break;
        case LayerKind::kNormalization:
          map = Normalize(map, net.epsilon);
          break;
        case LayerKind::kMaxPool:
          map = MaxPool(map, layer.window, layer.stride);
          break;
        case LayerKind::kRectifier:
          map = Rectify(map);
          break;
        case LayerKind::kWidening:
          break;
      }
    }
    WriteResult(map);
  }

 private:
  struct Map {
    Func values;
    int channels;
  };

  Map ReadWindows(const DetectorNet& net) {
    const Func image = Halide::BoundaryConditions::repeat_edge(*image_);
    Expr left = column * net.window_size, top = row * net.window_size,
         centre = 0;
    if (origin_ != nullptr) {
      left += (*origin_)(0);
      top += (*origin_)(1);
      centre = 128;
    }
    Func windows("windows");
    windows(c, x, y, column, row) =
        cast<int16_t>(image(left + x, top + y)) - cast<int16_t>(centre);
    windows.vectorize(x, 8);
    return AddMap(windows, 1);
  }

  // Sums of products, shifted by each channel's exponent. Halves round up.
  Map Convolve(const Map& input, const Layer& layer) {
    const auto& [filter, exponents] = weights_[next_weights_++];
    // The weights of a kernel's row, in pairs: processors multiply and add two
    // 16-bit values at once.
    const int pairs = layer.window * input.channels / 2;
    const Expr i = 2 * pair + half;
    Func weights("weights");
    weights(half, c, pair, y) = cast<int16_t>(
        layer.kind == LayerKind::kFullyConnected ? (*filter)(c, i % 8, i / 8)
                                                 : (*filter)(c, i, y));
    weights.compute_root().store_in(MemoryType::Heap);
    weights.bound(half, 0, 2).unroll(half).vectorize(c, 4);

    const RDom tap(0, 2, 0, pairs, 0, layer.window);
    const Expr across = 2 * tap.y + tap.x;
    const Expr value = input.values(across % input.channels,
                                    x * layer.stride + across / input.channels,
                                    y * layer.stride + tap.z, column, row);
    // With 32 bits in every stage. 16 would do for most windows of stage 1, but
    // sums that wrap make faces of some into none: a 79 becomes -49.
    Func sum("sum");
    sum(c, x, y, column, row) +=
        cast<int32_t>(weights(tap.x, c, tap.y, tap.z)) *
        cast<int32_t>(cast<int16_t>(value));

    // Shifts by less than nothing go left.
    const Expr shift = -((*exponents)(c) + layer.exponent_adjustment);
    const Expr rounding = (1 << max(shift, 0)) / 2;
    Func output(layer_name_);
    output(c, x, y, column, row) = Halide::saturating_cast<int8_t>(
        (sum(c, x, y, column, row) + rounding) >> shift);

    Var lane("lane");
    output.vectorize(c, 4);
    sum.compute_at(output, x).vectorize(c, 4);
    sum.update()
        .split(c, c, lane, 4)
        .reorder(tap.x, lane, c, tap.y, tap.z)
        .unroll(c)
        .vectorize(lane)
        .atomic()
        .vectorize(tap.x);
    return AddMap(output, layer.channels);
  }

  // Takes values as multiples of 1/128. Every operation is rounded on its own.
  Map Normalize(const Map& input, float epsilon) {
    const RDom channel(0, input.channels);
    const Expr value = cast<int32_t>(input.values(channel, x, y, column, row));
    Func energy("energy"), factor("factor"), output(layer_name_);
    energy(x, y, column, row) += value * value;
    factor(x, y, column, row) =
        65536.0f /
        Halide::sqrt(cast<float>(energy(x, y, column, row)) * (1.0f / 16384) +
                     epsilon);
    const Expr scaled = cast<float>(input.values(c, x, y, column, row)) *
                        factor(x, y, column, row);
    output(c, x, y, column, row) =
        Halide::saturating_cast<int8_t>(cast<int32_t>(scaled + 32768.0f) >> 16);

    energy.compute_at(output, y).update().atomic().vectorize(channel, 4);
    factor.compute_at(output, y).vectorize(x, 4);
    output.vectorize(c, 4);
    return AddMap(output, input.channels);
  }

  Map MaxPool(const Map& input, int window, int stride) {
    Expr largest = cast<int8_t>(-128);
    for (int j = 0; j < window; ++j) {
      for (int i = 0; i < window; ++i) {
        largest = max(largest, input.values(c, x * stride + i, y * stride + j,
                                            column, row));
      }
    }
    Func output(layer_name_);
    output(c, x, y, column, row) = largest;
    output.vectorize(c, 16);
    return AddMap(output, input.channels);
  }

  Map Rectify(const Map& input) {
    Func output(layer_name_);
    output(c, x, y, column, row) =
        max(input.values(c, x, y, column, row), cast<int8_t>(0));
    output.vectorize(c, 16);
    return AddMap(output, input.channels);
  }

  Map AddMap(const Func& values, int channels) {
    maps_.push_back(values);
    maps_.back().bound(c, 0, channels);
    return {values, channels};
  }

  // Windows follow one another; stage 0 shares out rows of tiles.
  void WriteResult(const Map& last) {
    Func result = *result_;
    if (origin_ == nullptr) {
      result(c, column, row) = last.values(c, 0, 0, column, row);
    } else {
      result(c, column, row) =
          last.values(c, column % 2, row % 2, column / 2, row / 2);
      Var right("right"), below("below");
      result.split(column, column, right, 2, Halide::TailStrategy::GuardWithIf)
          .split(row, row, below, 2, Halide::TailStrategy::GuardWithIf)
          .reorder(c, right, below, column, row)
          .parallel(row);
    }
    for (Func& map : maps_) map.compute_at(result, column);
    // The last stage writes all channels that there are before it complains.
    if (stage == face_detector_pipelines::kStages - 1) {
      maps_.back().compute_at(result, c);
    }
  }

  GeneratorInput<Buffer<>>* image_;
  GeneratorInput<Buffer<int32_t>>* origin_ = nullptr;  // Only of stage 0.
  // Filter and exponents of each layer that has weights.
  std::vector<std::pair<GeneratorInput<Buffer<int8_t>>*,
                        GeneratorInput<Buffer<int32_t>>*>>
      weights_;
  size_t next_weights_ = 0;
  GeneratorOutput<Buffer<int8_t>>* result_;
  std::vector<Func> maps_;

  // Whoever asks for channels that the net lacks is told about the last layer
  // and its variable `c`, by these names.
  std::string layer_name_;
  Var c;
  Var x{"x"}, y{"y"}, column{"column"}, row{"row"}, half{"half"}, pair{"pair"};
};

}  // namespace

HALIDE_REGISTER_GENERATOR(DetectorStage, detector_stage)
