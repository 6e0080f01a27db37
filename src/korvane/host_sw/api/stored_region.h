/*
 * Converts image regions and ranges between their base types and the protos of stored graphs.
 * Regions are taken as they are, while ranges are checked when loaded.
 */
#ifndef KORVANE_HOST_SW_API_STORED_REGION_H_
#define KORVANE_HOST_SW_API_STORED_REGION_H_

#include <cstdint>

#include "korvane/base/image_region.h"
#include "korvane/base/range.h"
#include "korvane/host_sw/api/proto/common.pb.h"
#include "util/task/status_builder.h"
#include "util/task/statusor.h"

namespace imx_internal {

// Graphs' files keep the low 32 bits of each side.
inline void StoreRegion(const base::ImageRegion& region,
                        precompiled_graph_proto::ImageRegion* stored) {
  stored->set_left(static_cast<int32_t>(region.left));
  stored->set_right(static_cast<int32_t>(region.right));
  stored->set_top(static_cast<int32_t>(region.top));
  stored->set_bottom(static_cast<int32_t>(region.bottom));
}

inline base::ImageRegion LoadRegion(
    const precompiled_graph_proto::ImageRegion& stored) {
  return {stored.left(), stored.right(), stored.top(), stored.bottom()};
}

// Refuses ranges of which nobody may ask the length.
inline util::StatusOr<base::Range> LoadRange(
    const precompiled_graph_proto::Range& stored) {
  // A difference of -1 still passes: 0 to -1 is accepted, 5 to 3 is refused. Subtracting in 64
  // bits keeps extreme ends, such as INT32_MIN minus INT32_MAX, from overflowing.
  if (int64_t{stored.end()} - stored.start() < -1) {
    return util::MakeInvalidArgumentStatus()
           << "Stored range: " << stored.start() << " to " << stored.end();
  }
  return base::Range{stored.start(), stored.end()};
}

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_STORED_REGION_H_
