/*
 * Lays a grid of tiles over a level and starts a finer grid from the flows of a coarser one.
 */
#include "wireless/android/camera/llv/lib_align/tile_flow_field.h"

#include <algorithm>

namespace wireless_android_camera {
namespace llv {

// Rounds up, so a partial tile at the edge counts: width 600 with stride 16 has 38 columns.
TileFlowField::TileFlowField(int32_t width, int32_t height, int32_t stride)
    : width_(width),
      height_(height),
      stride_(stride),
      columns_((width + stride - 1) / stride),
      rows_((height + stride - 1) / stride),
      flows_(static_cast<size_t>(columns_) * rows_) {}

void TileFlowField::Fill(const TileFlow& flow) {
  std::fill(flows_.begin(), flows_.end(), flow);
}

void TileFlowField::Upsample(const TileFlowField& coarser) {
  // The coarser tile over a tile, along one axis.
  const auto parent = [&](int32_t index, int32_t size, int32_t coarser_size,
                          int32_t count) {
    // With equal strides, one coarser tile covers two here. Otherwise the centre is scaled to the
    // coarser level: 300 of 600 becomes 150 of 300, which is tile 9 at stride 16.
    const int32_t tile = stride_ == coarser.stride_
                             ? index / 2
                             : static_cast<int64_t>(Centre(index)) *
                                   coarser_size / size / coarser.stride_;
    // The centre of a partial last tile can lie beyond the image.
    return std::min(tile, count - 1);
  };
  for (int32_t row = 0; row < rows_; ++row) {
    const int32_t coarser_row =
        parent(row, height_, coarser.height_, coarser.rows_);
    for (int32_t column = 0; column < columns_; ++column) {
      const int32_t coarser_column =
          parent(column, width_, coarser.width_, coarser.columns_);
      TileFlow flow = coarser.At(coarser_column, coarser_row);
      // One coarser pixel spans two here; the error is no distance and stays.
      flow.dx *= 2;
      flow.dy *= 2;
      At(column, row) = flow;
    }
  }
}

}  // namespace llv
}  // namespace wireless_android_camera
