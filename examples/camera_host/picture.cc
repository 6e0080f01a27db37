/*
 * Keeps pictures as rows of float colours, draws on them, resamples them and writes them as PNG.
 * Detail and Warp both read through Sample, which blends between pixels, while drawing blends
 * straight into the stored ones, so later shapes cover earlier ones. WritePng alone rounds to
 * bytes: it filters each row against the one above, compresses the rows with zlib and wraps them
 * in checksummed chunks.
 */
#include "picture.h"

#include <zlib.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <fstream>

#include "console.h"

namespace camera_host {
namespace {

// PNG wants the highest byte first: 400 becomes 0, 0, 1, 144.
void AppendNumber(uint32_t number, std::string* bytes) {
  for (int shift = 24; shift >= 0; shift -= 8) {
    *bytes += static_cast<char>(number >> shift);
  }
}

// The length counts the data alone, but the checksum covers the type too.
void AppendChunk(const std::string& type, const std::string& data,
                 std::string* png) {
  AppendNumber(data.size(), png);
  const std::string checked = type + data;
  *png += checked;
  AppendNumber(
      crc32(0, reinterpret_cast<const Bytef*>(checked.data()), checked.size()),
      png);
}

std::string Compress(const std::string& data) {
  // The bound is the most that zlib can need; compress2 then sets the size to what it used.
  uLongf size = compressBound(data.size());
  std::string compressed(size, '\0');
  compress2(reinterpret_cast<Bytef*>(compressed.data()), &size,
            reinterpret_cast<const Bytef*>(data.data()), data.size(),
            Z_BEST_COMPRESSION);
  compressed.resize(size);
  return compressed;
}

// What PNG expects of a byte from its neighbours to the left, above, and above
// the left one.
int Predict(int left, int above, int corner) {
  // With 10 left, 20 above and 15 in the corner, the estimate is 15 and the corner wins. Ties go
  // to left, then above. Readers undo the filter with the same order, so it can't change.
  const int estimate = left + above - corner;
  const int to_left = std::abs(estimate - left);
  const int to_above = std::abs(estimate - above);
  const int to_corner = std::abs(estimate - corner);
  if (to_left <= to_above && to_left <= to_corner) return left;
  return to_above <= to_corner ? above : corner;
}

}  // namespace

Colour Picture::Sample(const Vector2d& place) const {
  // Places count from the picture's corner, pixels from their middles: 2.0 becomes 1.5, halfway
  // between pixels 1 and 2. Clamping repeats the edge for places outside.
  const double x = std::clamp(place.x() - 0.5, 0.0, width_ - 1.0);
  const double y = std::clamp(place.y() - 0.5, 0.0, height_ - 1.0);
  // Leaves a neighbour to the right and below, so a picture needs at least two pixels each way. On
  // the far edge the share is 1.
  const int left = std::min(static_cast<int>(x), width_ - 2);
  const int top = std::min(static_cast<int>(y), height_ - 2);
  const float right_share = x - left, bottom_share = y - top;
  const Colour* const above = &At(left, top);
  const Colour* const below = above + width_;
  return (1 - bottom_share) *
             ((1 - right_share) * above[0] + right_share * above[1]) +
         bottom_share * ((1 - right_share) * below[0] + right_share * below[1]);
}

void Picture::DrawLine(const Vector2d& from, const Vector2d& to,
                       double thickness, const Colour& colour) {
  const Vector2d line = to - from;
  const Vector2d low = from.cwiseMin(to).array() - thickness;
  const Vector2d high = from.cwiseMax(to).array() + thickness;
  for (int y = std::max<int>(low.y(), 0); y <= high.y() && y < height_; ++y) {
    for (int x = std::max<int>(low.x(), 0); x <= high.x() && x < width_; ++x) {
      const Vector2d offset = Vector2d(x + 0.5, y + 0.5) - from;
      // The nearest point of the line, from 0 to 1. Clamping rounds the ends, and 1e-9 avoids
      // dividing by zero when they coincide.
      const double along =
          std::clamp(offset.dot(line) / (line.squaredNorm() + 1e-9), 0.0, 1.0);
      // At a thickness of 5, the colour is full up to 2 pixels from the line and gone at 3.
      const float share = std::clamp(
          (thickness + 1) / 2 - (offset - along * line).norm(), 0.0, 1.0);
      At(x, y) += share * (colour - At(x, y));
    }
  }
}

void Picture::DrawRectangle(const Vector2d& top_left,
                            const Vector2d& bottom_right, double thickness,
                            const Colour& colour) {
  const Vector2d top_right(bottom_right.x(), top_left.y());
  const Vector2d bottom_left(top_left.x(), bottom_right.y());
  DrawLine(top_left, top_right, thickness, colour);
  DrawLine(top_right, bottom_right, thickness, colour);
  DrawLine(bottom_right, bottom_left, thickness, colour);
  DrawLine(bottom_left, top_left, thickness, colour);
}

Picture Picture::Detail(const Vector2d& top_left, const Vector2d& bottom_right,
                        int width, int height) const {
  // Pixels here per pixel of the detail. Going from 800 to 400 gives 2, so each pixel averages 2
  // by 2 samples; enlarging takes one.
  const Vector2d step =
      (bottom_right - top_left).cwiseQuotient(Vector2d(width, height));
  // Averages where it shrinks.
  const int samples = std::max<int>(std::lround(step.maxCoeff()), 1);
  Picture detail(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      Colour& sum = detail.At(x, y);
      for (int i = 0; i < samples * samples; ++i) {
        const Vector2d place(x + (i % samples + 0.5) / samples,
                             y + (i / samples + 0.5) / samples);
        sum += Sample(top_left + place.cwiseProduct(step));
      }
      sum /= samples * samples;
    }
  }
  return detail;
}

// Nothing is clipped: the other picture has to fit.
void Picture::Paste(const Picture& other, int left, int top) {
  for (int y = 0; y < other.height_; ++y) {
    for (int x = 0; x < other.width_; ++x) {
      At(left + x, top + y) = other.At(x, y);
    }
  }
}

// Asks for each new pixel where it comes from, so none is left unset.
Picture Picture::Warp(const Source& source) const {
  const Vector2d size(width_, height_);
  Picture warped(width_, height_);
  for (int y = 0; y < height_; ++y) {
    for (int x = 0; x < width_; ++x) {
      const Vector2d place = Vector2d(x + 0.5, y + 0.5).cwiseQuotient(size);
      warped.At(x, y) = Sample(source(place).cwiseProduct(size));
    }
  }
  return warped;
}

void Picture::WritePng(const std::string& path) const {
  constexpr int kChannels = 3;
  constexpr char kPaethFilter = 4;
  const int row_size = kChannels * width_;
  // The zeros in front of each row, and the zero row above the first, are the neighbours that PNG
  // assumes outside the picture.
  std::vector<uint8_t> above(row_size + kChannels), row = above;
  std::string rows;
  for (int y = 0; y < height_; ++y) {
    rows += kPaethFilter;
    for (int i = kChannels; i < row_size + kChannels; ++i) {
      const float value = At(i / kChannels - 1, y)[i % kChannels];
      row[i] = std::lround(std::clamp(value, 0.0f, 255.0f));
      rows += static_cast<char>(
          row[i] - Predict(row[i - kChannels], above[i], above[i - kChannels]));
    }
    // The new row needs no clearing: each byte is written before the filter reads it.
    above.swap(row);
  }

  std::string header;
  AppendNumber(width_, &header);
  AppendNumber(height_, &header);
  // The length is explicit because the text contains zero bytes.
  header += std::string("\x08\x02\x00\x00\x00", 5);  // 8 bits of RGB each.
  std::string png = "\x89PNG\r\n\x1a\n";
  AppendChunk("IHDR", header, &png);
  AppendChunk("IDAT", Compress(rows), &png);
  AppendChunk("IEND", "", &png);
  // Flushing brings out write errors that the destructor would swallow.
  if (!(std::ofstream(path, std::ios::binary) << png).flush()) {
    Fail("cannot write " + path);
  }
}

Picture Arrange(const std::vector<std::vector<Picture>>& rows) {
  constexpr int kMargin = 8;
  int width = 0, height = 0;
  for (const std::vector<Picture>& row : rows) {
    // The last row decides the width, so rows must be equally wide, and none may be empty. Two
    // pictures of 400 take 2 * 408 - 8 = 808.
    width = (row[0].width() + kMargin) * row.size() - kMargin;
    height += row[0].height() + kMargin;
  }
  Picture sheet(width, height - kMargin, Colour(255, 255, 255));
  int top = 0;
  for (const std::vector<Picture>& row : rows) {
    for (size_t i = 0; i < row.size(); ++i) {
      sheet.Paste(row[i], i * (row[i].width() + kMargin), top);
    }
    top += row[0].height() + kMargin;
  }
  return sheet;
}

}  // namespace camera_host
