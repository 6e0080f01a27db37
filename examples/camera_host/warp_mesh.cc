/*
 * Turns a grid of points into a mapping between places in a warped picture and in the camera's, in
 * both directions. The stored values are centred on 0 in the node's units; Point turns them into
 * fractions, and the other methods build on it. OutputOf inverts SourceOf by repeated correction,
 * as the grid itself only leads from the warped picture to the camera's.
 */
#include "warp_mesh.h"

#include <algorithm>

namespace camera_host {
namespace {

constexpr double kWidth = 65536, kHeight = 49152;

Vector2d PixelOf(const Vector2d& place, const Picture& picture) {
  return place.cwiseProduct(Vector2d(picture.width(), picture.height()));
}

}  // namespace

WarpMesh::WarpMesh() {
  for (const double size : {kWidth, kHeight}) {
    for (int row = 0; row < kRows; ++row) {
      for (int column = 0; column < kColumns; ++column) {
        const double place =
            size == kWidth ? column / (kColumns - 1.0) : row / (kRows - 1.0);
        values_.push_back((place - 0.5) * size);
      }
    }
  }
}

WarpMesh::WarpMesh(QuillNode* node, int64_t frame)
    : values_(node->Receive<float>(QUILL_REALTIME_GRID_TRANSFORM, frame,
                                   2 * kColumns * kRows)) {}

Vector2d WarpMesh::Point(int column, int row) const {
  const int i = row * kColumns + column;
  return {values_[i] / kWidth + 0.5,
          values_[kColumns * kRows + i] / kHeight + 0.5};
}

Vector2d WarpMesh::SourceOf(const Vector2d& output) const {
  const double x = output.x() * (kColumns - 1);
  const double y = output.y() * (kRows - 1);
  // Stops at the last cell but keeps the fraction: x = 1 on the output gives column 31 and right =
  // 1, which is the last point. Places outside are extrapolated from the edge cell.
  const int column = std::clamp<int>(x, 0, kColumns - 2);
  const int row = std::clamp<int>(y, 0, kRows - 2);
  const double right = x - column, down = y - row;
  return (1 - down) * ((1 - right) * Point(column, row) +
                       right * Point(column + 1, row)) +
         down * ((1 - right) * Point(column, row + 1) +
                 right * Point(column + 1, row + 1));
}

Vector2d WarpMesh::OutputOf(const Vector2d& source) const {
  Vector2d output = source;
  // Each round moves the guess by what it misses. That closes in as long as the mesh is near to
  // moving nothing: with a plain scale of 0.9, the error shrinks to a tenth each time.
  for (int i = 0; i < 15; ++i) output += source - SourceOf(output);
  return output;
}

void WarpMesh::Draw(const Colour& colour, Picture* picture) const {
  const auto connect = [&](const Vector2d& from, const Vector2d& to) {
    picture->DrawLine(PixelOf(from, *picture), PixelOf(to, *picture), 0.3,
                      colour);
  };
  for (int row = 0; row < kRows; ++row) {
    for (int column = 0; column < kColumns; ++column) {
      const Vector2d point = Point(column, row);
      if (column + 1 < kColumns) connect(point, Point(column + 1, row));
      if (row + 1 < kRows) connect(point, Point(column, row + 1));
    }
  }
}

}  // namespace camera_host
