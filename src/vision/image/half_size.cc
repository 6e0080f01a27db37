/*
 * Resamples 8-bit images by two with integer weights. For each row of the result the functions add
 * up the clamped source rows into an ExtendedRow, extend its edges, and only then weigh the
 * columns, so that reads just outside the row find values. Dividing once, at the end, means that
 * each pixel is rounded down a single time.
 */
#include "vision/image/half_size.h"

#include <algorithm>

#include "base/check.h"
#include "vision/image/extended_row.h"

// Each function first weighs rows against each other, then the columns of these
// sums: 16 bits hold all of them.
namespace vision::image {

void HalfSize(const WImageC<uint8_t, 1>& image,
              WImageBufferC<uint8_t, 1>* result) {
  CHECK(result != nullptr);
  const int width = image.Width(), half_width = (width + 1) / 2;
  result->Allocate(half_width, (image.Height() + 1) / 2);
  // An odd width needs one sum beyond the end: with width 5 the last pixel, x = 2, reads sums[4]
  // and sums[5].
  ExtendedRow<uint16_t> row(width, 1);
  uint16_t* const sums = row.data();
  for (int y = 0; y < result->Height(); ++y) {
    const uint8_t* const upper = ClampedRow(image, 2 * y);
    // With an odd height the last block has no lower row, and clamping takes the upper one twice.
    const uint8_t* const lower = ClampedRow(image, 2 * y + 1);
    for (int x = 0; x < width; ++x) sums[x] = upper[x] + lower[x];
    row.ExtendEdges();
    uint8_t* const out = result->Row(y);
    for (int x = 0; x < half_width; ++x) {
      // The sum of four pixels is at most 1020; the shift divides it by 4.
      out[x] = (sums[2 * x] + sums[2 * x + 1]) >> 2;
    }
  }
}

void HalfSizeGaussian(const WImageC<uint8_t, 1>& image,
                      WImageBufferC<uint8_t, 1>* result) {
  CHECK(result != nullptr);
  const int width = image.Width(), half_width = (width + 1) / 2;
  result->Allocate(half_width, (image.Height() + 1) / 2);
  // The margin is 2 because s[2] can lie two past the last sum: with width 5, x = 2 reads sums[6].
  ExtendedRow<uint16_t> row(width, 2);
  uint16_t* const sums = row.data();
  for (int y = 0; y < result->Height(); ++y) {
    const uint8_t* const a = ClampedRow(image, 2 * y - 1);
    const uint8_t* const b = ClampedRow(image, 2 * y);
    const uint8_t* const c = ClampedRow(image, 2 * y + 1);
    const uint8_t* const d = ClampedRow(image, 2 * y + 2);
    // The weights 1, 3, 3, 1 add up to 8, so a sum is at most 8 * 255 = 2040.
    for (int x = 0; x < width; ++x) sums[x] = a[x] + 3 * (b[x] + c[x]) + d[x];
    row.ExtendEdges();
    uint8_t* const out = result->Row(y);
    for (int x = 0; x < half_width; ++x) {
      const uint16_t* const s = sums + 2 * x;
      // Rows and columns each contribute a factor of 8, hence the division by 64.
      out[x] = (s[-1] + 3 * (s[0] + s[1]) + s[2]) >> 6;
    }
  }
}

void UpsampleBilinear(const WImageC<uint8_t, 1>& source,
                      WImageBufferC<uint8_t, 1>* result) {
  CHECK(result != nullptr);
  CHECK_GT(source.Width(), 0);
  CHECK_GT(source.Height(), 0);
  CHECK_GT(result->Width(), 0);
  CHECK_GT(result->Height(), 0);
  // What lies beyond belongs to no source pixel, nor to a repeated edge pixel.
  const int width = std::min(result->Width(), 2 * source.Width() + 2);
  const int height = std::min(result->Height(), 2 * source.Height() + 2);
  const int source_width = source.Width();
  // The loops reach x = source_width when the result is wider than twice the source, and then read
  // sums[source_width + 1], the second value of the margin.
  ExtendedRow<uint16_t> row(source_width, 2);
  uint16_t* const sums = row.data();
  for (int y = 0; y < height; ++y) {
    const uint8_t* const near = ClampedRow(source, y / 2);
    // Even rows lie in the upper half of their source pixel and lean on the row above, odd ones on
    // the row below: y = 4 takes rows 2 and 1, y = 5 rows 2 and 3.
    const uint8_t* const far =
        ClampedRow(source, y / 2 + (y % 2 == 0 ? -1 : 1));
    for (int x = 0; x < source_width; ++x) sums[x] = 3 * near[x] + far[x];
    row.ExtendEdges();
    uint8_t* const out = result->Row(y);
    for (int x = 0; x < width / 2; ++x) {
      // The nearer pixel weighs 3 to 1 in both directions, so the weights are 9, 3, 3 and 1 of 16.
      out[2 * x] = (3 * sums[x] + sums[x - 1]) >> 4;
      out[2 * x + 1] = (3 * sums[x] + sums[x + 1]) >> 4;
    }
    // The loop writes pairs, so an odd width leaves its last pixel, which is an even column and
    // leans to the left.
    if (width % 2 == 1) {
      const int x = width / 2;
      out[2 * x] = (3 * sums[x] + sums[x - 1]) >> 4;
    }
  }
}

}  // namespace vision::image
