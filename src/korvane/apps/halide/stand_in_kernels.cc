/*
 * Computes on the host what the graphs' programs would, pixel by pixel and straight on the images
 * in line buffers. GetStandInKernels maps kernel names to functions, which find their inputs and
 * outputs by position in the call. StoredImage lets them work with places in the whole image
 * although a buffer holds only a part. RegisterStandInGraphs serializes the catalog's graphs and
 * puts them in place of the embedded ones.
 */
#include "korvane/apps/halide/stand_in_kernels.h"

#include <algorithm>
#include <cstdint>
#include <list>
#include <string>
#include <utility>
#include <vector>

#include "korvane/apps/halide/embedded_graphs.h"
#include "korvane/apps/halide/graph_catalog.h"
#include "korvane/apps/halide/graph_messages.h"
#include "korvane/apps/halide/stand_in_pixels.h"

namespace korvane::halide {
namespace {

// The part of an image that is in a line buffer, by its places in the image.
class StoredImage {
 public:
  // The offset leads from a place in the image to one in the buffer, so its negative is the first
  // pixel stored. With an offset of -32, pixel 40 is in column 8.
  explicit StoredImage(SimulatedLineBuffer* line_buffer)
      : image_(line_buffer->image),
        first_x_(-line_buffer->config.image_offset.x),
        first_y_(-line_buffer->config.image_offset.y) {}

  // Outside, the nearest pixel.
  int32_t Get(int64_t x, int64_t y, int64_t component = 0) const {
    // Samples are kept as 16 bits without a sign. The cast brings negative differences back: -3 is
    // stored as 65533 and read as -3.
    return static_cast<int16_t>(image_.At(
        std::clamp<int64_t>(x - first_x_, 0, image_.width() - 1),
        std::clamp<int64_t>(y - first_y_, 0, image_.height() - 1), component));
  }

  template <typename Function>
  void Fill(const Function& compute) {
    for (int32_t c = 0; c < image_.planes(); ++c) {
      for (int32_t y = 0; y < image_.height(); ++y) {
        for (int32_t x = 0; x < image_.width(); ++x) {
          image_.At(x, y, c) =
              static_cast<uint16_t>(compute(first_x_ + x, first_y_ + y, c));
        }
      }
    }
  }

 private:
  // A reference, so Fill writes into the line buffer itself, which must outlive this object.
  SimulatedImage& image_;
  const int64_t first_x_, first_y_;
};

using StoredImages = std::vector<StoredImage>;

// The braces choose the vector's range constructor, which makes a StoredImage from each pointer.
StoredImages ToImages(const std::vector<SimulatedLineBuffer*>& line_buffers) {
  return {line_buffers.begin(), line_buffers.end()};
}

// Constants come first in a processor's memory.
Blend ReadWeights(const SimulatedProcessor& processor) {
  const std::vector<uint8_t>& data =
      processor.memories[common::hardware::STP_SCALAR_DATA_MEMORY];
  // Two 16-bit numbers, low byte first, in the order of Blend's fields: the previous weight, then
  // the current one. Bytes 0x00 and 0x20 give 8192, or 0.5.
  return {data[0] | data[1] << 8, data[2] | data[3] << 8};
}

// The outputs can hold different parts of the picture; each is computed from the input by its own
// places.
void DownsampleImage(const HostKernelCall& call) {
  const StoredImage fine(call.inputs[0]);
  for (StoredImage& coarse : ToImages(call.outputs)) {
    coarse.Fill(
        [&](int64_t x, int64_t y, int64_t) { return Downsample(fine, x, y); });
  }
}

void ComputeLaplace(const HostKernelCall& call) {
  const StoredImage fine(call.inputs[0]), coarse(call.inputs[1]);
  StoredImage(call.outputs[0]).Fill([&](int64_t x, int64_t y, int64_t) {
    return fine.Get(x, y) - Upsample(coarse, x, y);
  });
}

// The sum is limited to 0 to 255, as rounding and filtering can take it out of a pixel's range.
void Collapse(const HostKernelCall& call) {
  const StoredImage laplace(call.inputs[0]), coarse(call.inputs[1]);
  StoredImage(call.outputs[0]).Fill([&](int64_t x, int64_t y, int64_t) {
    return ToPixel(laplace.Get(x, y) + Upsample(coarse, x, y));
  });
}

// Stands in for "align": if nothing has moved, the first input is aligned as it is, and further
// inputs aren't read.
void CopyFirst(const HostKernelCall& call) {
  const StoredImage from(call.inputs[0]);
  StoredImage(call.outputs[0]).Fill([&](int64_t x, int64_t y, int64_t c) {
    return from.Get(x, y, c);
  });
}

void Denoise(const HostKernelCall& call) {
  const StoredImage current(call.inputs[0]), previous(call.inputs[1]);
  const Blend blend = ReadWeights(*call.processor);
  StoredImage(call.outputs[0]).Fill([&](int64_t x, int64_t y, int64_t c) {
    return ToPixel(blend(current.Get(x, y, c), previous.Get(x, y, c)));
  });
}

void DenoiseLaplace(const HostKernelCall& call) {
  const StoredImage fine(call.inputs[0]), coarse(call.inputs[1]),
      denoised_coarse(call.inputs[2]), previous(call.inputs[3]);
  const Blend blend = ReadWeights(*call.processor);
  // Both outputs use this one function, so the Gaussian one is built on the same differences that
  // the Laplacian one stores. Only the Gaussian one is limited to pixels.
  const auto denoise = [&](int64_t x, int64_t y) {
    return blend(fine.Get(x, y) - Upsample(coarse, x, y), previous.Get(x, y));
  };
  StoredImage(call.outputs[0]).Fill([&](int64_t x, int64_t y, int64_t) {
    return ToPixel(denoise(x, y) + Upsample(denoised_coarse, x, y));
  });
  StoredImage(call.outputs[1]).Fill([&](int64_t x, int64_t y, int64_t) {
    return denoise(x, y);
  });
}

// Tiles have come from where they were expected.
void Search(const HostKernelCall& call) {
  const StoredImage offsets(call.inputs[0]);
  StoredImage(call.outputs[0]).Fill([&](int64_t x, int64_t y, int64_t c) {
    // The first two components are the expected offset; further ones become 0.
    return c < 2 ? offsets.Get(x, y, c) : 0;
  });
}

// Leaves the outputs as they are. Search reads only its first input, the offsets, and needs no
// gradients.
void ComputeNothing(const HostKernelCall&) {}

}  // namespace

std::map<std::string, HostKernel> GetStandInKernels() {
  return {{"align", &CopyFirst},
          {"collapse", &Collapse},
          {"denoise", &Denoise},
          {"denoise_laplace", &DenoiseLaplace},
          {"downsample", &DownsampleImage},
          {"gradient", &ComputeNothing},
          {"hessian", &ComputeNothing},
          {"laplace", &ComputeLaplace},
          {"search", &Search}};
}

void RegisterStandInGraphs() {
  // They are looked at as long as the process lives.
  static auto& names = *new std::list<std::string>;
  // The graphs below point into these strings. A list never moves its elements when it grows,
  // while a vector would, and short strings keep their characters inside themselves.
  static auto& messages = *new std::list<std::string>;
  std::vector<EmbeddedGraph> graphs;
  for (const Graph& graph : GetGraphCatalog()) {
    const char* const name = names.emplace_back(graph.name).c_str();
    // The device hash goes into the message, so each graph is serialized once for each embedded
    // entry. Nothing but the hash is taken from that entry.
    for (const EmbeddedGraph* const replaced : kEmbeddedGraphs) {
      const int32_t device_hash = replaced->ir.device_hash;
      const std::string& message = messages.emplace_back(
          MakePipelineIr(graph, device_hash).SerializeAsString());
      graphs.push_back({name,
                        {device_hash, message.data(),
                         static_cast<int32_t>(message.size())}});
    }
  }
  ReplaceEmbeddedGraphs(std::move(graphs));
}

}  // namespace korvane::halide
