#ifndef PELLUX_INTEROP_HALIDE_TF_SHARED_H_
#define PELLUX_INTEROP_HALIDE_TF_SHARED_H_

#include <cstdint>
#include <string>
#include <vector>

// Describes tensors of TensorFlow Lite as image buffers with interleaved
// channels:
//
//   const std::vector<int32_t> extents =
//       TfLiteDimsToBufferExtents({1, 192, 256, 3}, /*drop_batch=*/true);
//   const std::vector<int32_t> strides = BufferStridesForExtents(extents);
//   LOG(INFO) << DimsToString(extents);  // (256, 192, 3)
namespace pellux {

// Width comes first, channels last. The batch can be dropped only if its size
// is 1; else the result is empty.
std::vector<int32_t> TfLiteDimsToBufferExtents(const std::vector<int32_t>& dims,
                                               bool drop_batch);

// In elements.
std::vector<int32_t> BufferStridesForExtents(
    const std::vector<int32_t>& extents);

std::string DimsToString(const std::vector<int32_t>& dims);

}  // namespace pellux

#endif  // PELLUX_INTEROP_HALIDE_TF_SHARED_H_
