/*
 * Makes hashed weights and images, and evaluates a net for one window by plain loops.
 * EvaluateNet() begins with a map of the window's pixels and replaces it layer by layer;
 * convolution, pooling and normalization share the loop over places in Slide().
 * MakeHashedWeights() gives one entry per layer with weights, in the net's order, on which
 * EvaluateNet() and StageArguments() both rely.
 */
#include "face_detector_pipelines/test_nets.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace face_detector_pipelines {
namespace {

// What one layer hands to the next. The channels of a place lie side by side, then come the places
// of a row, then the rows.
struct Map {
  int width, height, channels;
  std::vector<int> values;

  Map(int width, int height, int channels)
      : width(width),
        height(height),
        channels(channels),
        values(width * height * channels) {}
  int& at(int c, int x, int y) {
    return values[(y * width + x) * channels + c];
  }
  int at(int c, int x, int y) const {
    return values[(y * width + x) * channels + c];
  }
};

int Saturate(int64_t value) {
  return static_cast<int>(std::clamp<int64_t>(value, -128, 127));
}

// Halves round up.
int Scale(int64_t sum, int exponent) {
  // A product rather than a shift, because the sum may be negative.
  if (exponent >= 0) return Saturate(sum * (int64_t{1} << exponent));
  // Adding half of the divisor before the shift, which rounds down, gives the rounding: with
  // exponent -2, a sum of 6 becomes 2 and -6 becomes -1.
  return Saturate((sum + (int64_t{1} << (-exponent - 1))) >> -exponent);
}

// Calls `value` with the upper left corner of each window in the input, not with the place in the
// output. Windows that would cross the edge are left out: width 24, window 5 and stride 2 give 10
// windows, the last from 18 to 22, and column 23 goes unread.
Map Slide(const Map& input, int window, int stride, int channels,
          const std::function<int(int c, int x, int y)>& value) {
  Map output((input.width - window) / stride + 1,
             (input.height - window) / stride + 1, channels);
  for (int y = 0; y < output.height; ++y) {
    for (int x = 0; x < output.width; ++x) {
      for (int c = 0; c < channels; ++c)
        output.at(c, x, y) = value(c, x * stride, y * stride);
    }
  }
  return output;
}

Map Convolve(const Map& input, const Layer& layer, const Weights& weights) {
  return Slide(input, layer.window, layer.stride, layer.channels,
               [&](int c, int x, int y) {
                 int64_t sum = 0;
                 for (int dy = 0; dy < layer.window; ++dy) {
                   for (int dx = 0; dx < layer.window; ++dx) {
                     for (int i = 0; i < input.channels; ++i) {
                       // A fully connected filter spreads the input channels over 8 x 8 elements,
                       // so channel 13 is at (5, 1). Other filters keep the channels of
                       // neighbouring places side by side in a row: with 16 input channels,
                       // channel 3 of the third place is at 35.
                       const int weight =
                           layer.kind == LayerKind::kFullyConnected
                               ? weights.filter(c, i % 8, i / 8)
                               : weights.filter(c, dx * input.channels + i, dy);
                       sum += weight * input.at(i, x + dx, y + dy);
                     }
                   }
                 }
                 // Each output channel has an exponent of its own, to which the layer's adjustment
                 // is added.
                 return Scale(sum,
                              weights.exponents(c) + layer.exponent_adjustment);
               });
}

Map MaxPool(const Map& input, int window, int stride) {
  return Slide(input, window, stride, input.channels, [&](int c, int x, int y) {
    // The least value a signed byte can have, so it never beats an input.
    int largest = -128;
    for (int dy = 0; dy < window; ++dy) {
      for (int dx = 0; dx < window; ++dx)
        largest = std::max(largest, input.at(c, x + dx, y + dy));
    }
    return largest;
  });
}

Map Normalize(const Map& input, float epsilon) {
  return Slide(input, 1, 1, input.channels, [&](int c, int x, int y) {
    int energy = 0;
    for (int i = 0; i < input.channels; ++i)
      energy += input.at(i, x, y) * input.at(i, x, y);
    // Dividing by 16384, the square of 128, measures the channels as fractions of 128. The epsilon
    // keeps the division below defined where all channels are 0.
    const float length = std::sqrt(energy * (1.0f / 16384) + epsilon);
    // The scale of 65536 and the added half make the shift below round to the nearest value. Apart
    // from epsilon, channels 30 and 40 have length 50 / 128 and become 77 and 102; a lone channel
    // of 64 would become 128 and is cut to 127.
    const float scaled = input.at(c, x, y) * (65536.0f / length) + 32768.0f;
    return Saturate(static_cast<int>(scaled) >> 16);
  });
}

}  // namespace

int HashedByte(int x, int y, int c) {
  // Unsigned arithmetic wraps around, so negative or large places are well defined too. The result
  // is the top eight bits.
  uint32_t v = 73856093u * x + 19349663u * y + 83492791u * c;
  v = (v ^ v >> 15) * 0x85ebca6bu;
  return v >> 24;
}

std::vector<int> FilterExtents(const Layer& layer, int input_channels) {
  // Room for 64 input channels, in the order in which Convolve() reads them.
  if (layer.kind == LayerKind::kFullyConnected) return {layer.channels, 8, 8};
  return {layer.channels, layer.window * input_channels, layer.window};
}

std::vector<Weights> MakeHashedWeights(int stage) {
  std::vector<Weights> result;
  // The image has one channel. `layer` counts the layers without weights as well, whereas
  // `channels` changes only at those with weights.
  int layer = -1, channels = 1;
  for (const Layer& description : GetDetectorNet(stage)) {
    ++layer;
    if (!HasWeights(description.kind)) continue;
    Weights weights{layer, Buffer<int8_t>(FilterExtents(description, channels)),
                    Buffer<int32_t>(description.channels)};
    weights.filter.for_each_element([&](int x, int y, int z) {
      // The offset depends on the layer, so that layers get different weights, and it keeps them
      // apart from the image, which hashes with 0.
      weights.filter(x, y, z) = HashedByte(x, y, z + 10 * layer + 10) - 128;
    });
    weights.exponents.for_each_element(
        [&](int c) { weights.exponents(c) = -9 - c % 2; });
    result.push_back(std::move(weights));
    channels = description.channels;
  }
  return result;
}

StageImage MakeHashedImage(int stage, int width, int height) {
  StageImage image;
  if (stage == 0) {
    image.bytes = Buffer<uint8_t>(width, height);
    image.bytes.for_each_element(
        [&](int x, int y) { image.bytes(x, y) = HashedByte(x, y, 0); });
  } else {
    image.signed_bytes = Buffer<int8_t>(width, height);
    image.signed_bytes.for_each_element([&](int x, int y) {
      // The same pixels as in stage 0, moved down by 128.
      image.signed_bytes(x, y) = HashedByte(x, y, 0) - 128;
    });
  }
  return image;
}

// The order is that of the pipelines' parameters. The pointers refer to the caller's buffers,
// which must outlive the list and must not be replaced while it is in use.
std::vector<halide_buffer_t*> StageArguments(int stage, StageImage& image,
                                             Buffer<int32_t>& origin,
                                             std::vector<Weights>& weights,
                                             Buffer<int8_t>& result) {
  std::vector<halide_buffer_t*> buffers;
  if (stage == 0) {
    buffers = {image.bytes, origin};
  } else {
    buffers = {image.signed_bytes};
  }
  for (Weights& layer : weights) {
    buffers.push_back(layer.filter);
    buffers.push_back(layer.exponents);
  }
  buffers.push_back(result);
  return buffers;
}

std::vector<int8_t> EvaluateNet(int stage, const std::vector<Weights>& weights,
                                const std::function<int(int x, int y)>& pixel,
                                int place_x, int place_y) {
  const DetectorNet& net = GetDetectorNet(stage);
  Map map(net.window_size, net.window_size, 1);
  for (int y = 0; y < map.height; ++y) {
    for (int x = 0; x < map.width; ++x) map.at(0, x, y) = pixel(x, y);
  }
  // Moves on only at layers with weights, so `weights` needs an entry for each of these.
  auto next = weights.begin();
  for (const Layer& layer : net) {
    switch (layer.kind) {
      case LayerKind::kConvolution:
      case LayerKind::kFullyConnected:
        map = Convolve(map, layer, *next++);
        break;
      case LayerKind::kConvolutionAndMaxPool:
        // The pooling belongs to this layer, and its size is fixed, whatever the layer's own
        // window and stride say.
        map = MaxPool(Convolve(map, layer, *next++), 2, 2);
        break;
      case LayerKind::kNormalization:
        map = Normalize(map, net.epsilon);
        break;
      case LayerKind::kMaxPool:
        map = MaxPool(map, layer.window, layer.stride);
        break;
      case LayerKind::kRectifier:
        for (int& value : map.values) value = std::max(value, 0);
        break;
      case LayerKind::kWidening:
        break;
    }
  }
  std::vector<int8_t> result;
  // The place picks one column of channels from the last map.
  for (int c = 0; c < map.channels; ++c)
    result.push_back(map.at(c, place_x, place_y));
  return result;
}

}  // namespace face_detector_pipelines
