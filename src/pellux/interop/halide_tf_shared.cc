/*
 * Converts TensorFlow Lite shapes, outermost dimension first, into extents with the width first,
 * and derives strides from those extents. The channels hold the last place yet have stride 1, and
 * both functions rely on that.
 */
#include "pellux/interop/halide_tf_shared.h"

#include <algorithm>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_join.h"
#include "base/log.h"

namespace pellux {

std::vector<int32_t> TfLiteDimsToBufferExtents(const std::vector<int32_t>& dims,
                                               bool drop_batch) {
  std::vector<int32_t> extents = dims;
  if (drop_batch && !extents.empty()) {
    if (extents[0] != 1) {
      LOG(ERROR) << "Cannot drop batch size if it's not 1. batch_size = "
                 << extents[0];
      return {};
    }
    extents.erase(extents.begin());
  }
  // {2, 192, 256, 3} becomes {256, 192, 2, 3}; an empty list has no end() - 1.
  if (!extents.empty()) std::reverse(extents.begin(), extents.end() - 1);
  return extents;
}

std::vector<int32_t> BufferStridesForExtents(
    const std::vector<int32_t>& extents) {
  std::vector<int32_t> strides(extents.size(), 1);
  for (size_t i = 0; i + 1 < extents.size(); ++i) {
    // {256, 192, 3} gives 3, then 3 * 256 = 768.
    strides[i] = i == 0 ? extents.back() : strides[i - 1] * extents[i - 1];
  }
  return strides;
}

std::string DimsToString(const std::vector<int32_t>& dims) {
  return absl::StrCat("(", absl::StrJoin(dims, ", "), ")");
}

}  // namespace pellux
