/*
 * Differentiates an 8-bit image into two interleaved float channels. ComputeGradient sizes the
 * result and hands each row with its neighbours to ComputeRow, which divides by their distance.
 */
#include "vision/image/gradient.h"

#include <algorithm>

namespace vision::image {
namespace {

// Central differences inside, one-sided ones at the two ends.
void ComputeRow(const uint8_t* above, const uint8_t* row, const uint8_t* below,
                float rows_apart, int width, float* gradient) {
  // The distance is 2 inside but 1 in the first and last row, where one neighbour is the row
  // itself.
  const float per_row = 1 / rows_apart;
  for (int x = 1; x < width - 1; ++x) {
    gradient[2 * x] = (row[x + 1] - row[x - 1]) * 0.5f;
    gradient[2 * x + 1] = (below[x] - above[x]) * per_row;
  }
  const int last = width - 1;
  gradient[0] = row[1] - row[0];
  gradient[1] = (below[0] - above[0]) * per_row;
  gradient[2 * last] = row[last] - row[last - 1];
  gradient[2 * last + 1] = (below[last] - above[last]) * per_row;
}

}  // namespace

void ComputeGradient(const WImageC<uint8_t, 1>& image,
                     WImageBufferC<float, 2>* gradient) {
  const int width = image.Width(), height = image.Height();
  gradient->Allocate(width, height);
  // Below two pixels, row[1] would lie outside the row, or both neighbours would be the same row
  // and the distance 0.
  if (width < 2 || height < 2) {
    gradient->SetZero();
    return;
  }
  for (int y = 0; y < height; ++y) {
    const int above = std::max(y - 1, 0), below = std::min(y + 1, height - 1);
    ComputeRow(image.Row(above), image.Row(y), image.Row(below), below - above,
               width, gradient->Row(y));
  }
}

}  // namespace vision::image
