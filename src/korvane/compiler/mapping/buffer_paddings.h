#ifndef KORVANE_COMPILER_MAPPING_BUFFER_PADDINGS_H_
#define KORVANE_COMPILER_MAPPING_BUFFER_PADDINGS_H_

#include <cstdint>
#include <string>
#include <vector>

#include "korvane/base/buffer_padding.h"
#include "korvane/compiler/representation/pipeline.h"
#include "util/task/status.h"

namespace korvane::mapping {

// What a graph's author says about one of its images.
struct GraphImage {
  // From outside, to there, or between programs.
  enum class Kind : int32_t { kInput, kOutput, kInternal };

  std::string name;
  Kind kind = Kind::kInput;
  // What the programs that read it find around it.
  common::hardware::BufferPadding padding;
  int32_t stripe_width = 0;  // 0 lets it run as a whole.
};

// Tells the buffers of a pipeline what lies around their images. Later images
// replace earlier ones of the same name and kind. Inputs must be described,
// others are not padded without that.
util::Status SetBufferPaddings(const std::vector<GraphImage>& images,
                               Pipeline* pipeline);

// Refuses pipelines that need a padding which they would not get. Stages must
// be in their order.
//
// Line buffers hold whole blocks of 4 x 4 pixels, so they take what lies beside
// an image in its first block for a part of it. And where each position reads
// several columns or rows, an image only repeats itself after whole positions,
// and few are mirrored.
util::Status CheckPaddings(const Pipeline& pipeline);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_BUFFER_PADDINGS_H_
