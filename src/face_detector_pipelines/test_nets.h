#ifndef FACE_DETECTOR_PIPELINES_TEST_NETS_H_
#define FACE_DETECTOR_PIPELINES_TEST_NETS_H_

#include <HalideBuffer.h>

#include <cstdint>
#include <functional>
#include <vector>

#include "face_detector_pipelines/detector_nets.h"

// Weights and images for tests of the detector's stages: nobody trained them,
// but they are the same everywhere.
namespace face_detector_pipelines {

using Halide::Runtime::Buffer;

// 0 to 255.
int HashedByte(int x, int y, int c);

struct Weights {
  int layer;
  Buffer<int8_t> filter;
  Buffer<int32_t> exponents;
};
std::vector<Weights> MakeHashedWeights(int stage);

// Extents of the filter of a layer that reads so many channels.
std::vector<int> FilterExtents(const Layer& layer, int input_channels);

// The image, bytes or signed bytes, with hashed pixels.
struct StageImage {
  Buffer<uint8_t> bytes;        // Of stage 0.
  Buffer<int8_t> signed_bytes;  // Of the other stages.
};
StageImage MakeHashedImage(int stage, int width, int height);

// The arguments of RunDetectorStage(). `origin` counts in stage 0 only.
std::vector<halide_buffer_t*> StageArguments(int stage, StageImage& image,
                                             Buffer<int32_t>& origin,
                                             std::vector<Weights>& weights,
                                             Buffer<int8_t>& result);

// What a net gives for one window, by plain loops. `pixel` is the signed pixel
// at a place of the window. Stage 0 asks for the places (0, 0) to (1, 1).
std::vector<int8_t> EvaluateNet(int stage, const std::vector<Weights>& weights,
                                const std::function<int(int x, int y)>& pixel,
                                int place_x = 0, int place_y = 0);

}  // namespace face_detector_pipelines

#endif  // FACE_DETECTOR_PIPELINES_TEST_NETS_H_
