#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_TILE_FLOW_FIELD_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_TILE_FLOW_FIELD_H_

#include <cstddef>
#include <cstdint>
#include <vector>

namespace wireless_android_camera {
namespace llv {

// How a tile's content moved from the previous frame to the current one, in
// pixels of a pyramid level, and how much it still differs: the root mean
// square, in 8-bit levels.
struct TileFlow {
  float dx = 0.0f;
  float dy = 0.0f;
  float error = 0.0f;
};

// The tiles of a pyramid level and how each of them moved.
class TileFlowField {
 public:
  // Of a level of this size; `stride` is the way from tile to tile.
  TileFlowField(int32_t width, int32_t height, int32_t stride);

  int32_t columns() const { return columns_; }
  int32_t rows() const { return rows_; }
  int32_t stride() const { return stride_; }

  // The centre of a column or a row of tiles.
  int32_t Centre(int32_t index) const { return stride_ / 2 + index * stride_; }

  TileFlow& At(int32_t column, int32_t row) {
    return flows_[static_cast<size_t>(row) * columns_ + column];
  }
  const TileFlow& At(int32_t column, int32_t row) const {
    return const_cast<TileFlowField*>(this)->At(column, row);
  }
  const std::vector<TileFlow>& flows() const { return flows_; }

  void Fill(const TileFlow& flow);
  // Takes over what is known from the next coarser level.
  void Upsample(const TileFlowField& coarser);

 private:
  int32_t width_;
  int32_t height_;
  int32_t stride_;
  int32_t columns_;
  int32_t rows_;
  std::vector<TileFlow> flows_;  // Row by row.
};

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_TILE_FLOW_FIELD_H_
