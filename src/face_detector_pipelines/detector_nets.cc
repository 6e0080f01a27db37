/*
 * Holds the face detector's nets as constant tables, one for each stage, which the Halide
 * generator turns into pipelines. It walks a table from front to back, each layer reading the map
 * of the one before. A layer's index goes into the names of its weight inputs, such as
 * layer15_filter, so adding or removing a layer renames those behind it. Window size, kernels and
 * strides must fit together, so that a window ends in a single place, or in 2 by 2 places for
 * stage 0.
 */
#include "face_detector_pipelines/detector_nets.h"

namespace face_detector_pipelines {
namespace {

// The map loses one place in each direction. The adjustment is added to each channel's exponent:
// -1 shifts the sums one bit further right, which halves them, and 1 doubles them.
constexpr Layer Convolution(int channels, int exponent_adjustment) {
  return {LayerKind::kConvolution, 2, 1, channels, exponent_adjustment};
}
// One index for two steps. Window and stride are those of the convolution; the generator then
// pools 2 by 2 places with stride 2, so 17 places across become 16 and then 8.
constexpr Layer ConvolutionAndMaxPool(int channels) {
  return {LayerKind::kConvolutionAndMaxPool, 2, 1, channels, 0};
}
constexpr Layer First(int stride, int channels) {
  return {LayerKind::kConvolution, 4, stride, channels, 0};
}
// The generator finds weight i at (i % 8, i / 8), so 64 channels of input fill 8 by 8 weights. The
// layer before must have that many.
constexpr Layer Last(int channels) {
  return {LayerKind::kFullyConnected, 1, 1, channels, -1};
}
// Channels are left out, as pooling keeps those of its input.
constexpr Layer MaxPool(int window, int stride) {
  return {LayerKind::kMaxPool, window, stride};
}
constexpr Layer kNormalize = {LayerKind::kNormalization};
constexpr Layer kRectify = {LayerKind::kRectifier};
// The generator does nothing for it, but it takes an index: without it, the last layer of stage 1
// would be 14 instead of 15.
constexpr Layer kWiden = {LayerKind::kWidening};

// Places across: 24, 11, 5 after the first pooling, then 4, 3 and 2. The generator writes these 2
// by 2 places as separate results.
constexpr Layer kStage0[] = {First(2, 16),        kNormalize,    MaxPool(3, 2),
                             Convolution(20, -1), MaxPool(2, 1), kRectify,
                             Convolution(24, 0),  kRectify};
constexpr Layer kStage1[] = {First(2, 24),
                             kNormalize,
                             MaxPool(3, 2),
                             Convolution(28, -1),
                             kRectify,
                             Convolution(32, 0),
                             MaxPool(2, 1),
                             kRectify,
                             Convolution(36, 0),
                             kRectify,
                             Convolution(40, 0),
                             MaxPool(3, 2),
                             kRectify,
                             Convolution(64, 1),
                             kWiden,
                             Last(8)};
// Places across: 40, 37, 18, 17, 8, 7, 6, 5, 2 and 1.
constexpr Layer kStage2[] = {First(1, 16),
                             kNormalize,
                             MaxPool(3, 2),
                             Convolution(20, -1),
                             kRectify,
                             ConvolutionAndMaxPool(24),
                             kRectify,
                             Convolution(28, 0),
                             kRectify,
                             Convolution(32, 0),
                             MaxPool(2, 1),
                             kRectify,
                             ConvolutionAndMaxPool(36),
                             kRectify,
                             Convolution(64, 1),
                             kWiden,
                             Last(12)};
constexpr Layer kStage3[] = {First(1, 20),
                             kNormalize,
                             MaxPool(3, 2),
                             Convolution(24, -1),
                             kRectify,
                             Convolution(28, 0),
                             MaxPool(3, 2),
                             kRectify,
                             Convolution(32, 1),
                             kRectify,
                             Convolution(36, -1),
                             MaxPool(2, 1),
                             kRectify,
                             Convolution(40, 0),
                             MaxPool(2, 1),
                             kRectify,
                             Convolution(64, 1),
                             kWiden,
                             Last(12)};
constexpr Layer kStage4[] = {First(1, 20),
                             kNormalize,
                             MaxPool(3, 2),
                             Convolution(24, -1),
                             kRectify,
                             ConvolutionAndMaxPool(28),
                             kRectify,
                             Convolution(32, 1),
                             kRectify,
                             Convolution(36, -1),
                             MaxPool(2, 1),
                             kRectify,
                             Convolution(40, 0),
                             MaxPool(2, 1),
                             kRectify,
                             Convolution(64, 1),
                             kWiden,
                             Last(12)};

// The count is deduced from the array, so it can't differ from the table.
template <int kCount>
constexpr DetectorNet Net(int window_size, float epsilon,
                          const Layer (&layers)[kCount]) {
  return {window_size, epsilon, layers, kCount};
}

// The index is the stage. Epsilon, which the generator adds under the root when it normalises,
// halves from each stage to the next.
constexpr DetectorNet kNets[kStages] = {
    Net(24, 0.2f, kStage0), Net(44, 0.1f, kStage1), Net(40, 0.05f, kStage2),
    Net(38, 0.025f, kStage3), Net(36, 0.0125f, kStage4)};

}  // namespace

// The stage must be from 0 to kStages - 1, the range to which the generator limits its parameter.
const DetectorNet& GetDetectorNet(int stage) { return kNets[stage]; }

}  // namespace face_detector_pipelines
