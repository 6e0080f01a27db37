/*
 * Cuts a patch of a given size out of a byte or UV image through an affine map. The entry points
 * lead to one template that inverts the map, turns it into a grid of fixed-point source positions
 * and walks this grid with a sampler. If the patch would skip too many source pixels, the part
 * that it shows is first halved into the caller's buffer, and the grid is changed to match. The
 * same buffer takes a copy of the source when source and target are one image.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FilterWarp.h"

#include <algorithm>
#include <cstdlib>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Halving.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelChannels.h"

FACE_NAMESPACE_BEGIN

namespace {

// Positions count in 1/65536 of a pixel.
constexpr int32 kFractionBits = 16;
constexpr int32 kOne = 1 << kFractionBits;

int32 toFixed(float valueA) { return ebs_toInt32(valueA * kOne + 0.5f); }
// Rounds down for negative positions, too, which fits the mask below: -0.25 is -16384, with the
// whole part -1 and the fraction 49152, or 0.75.
int32 whole(int32 positionA) { return positionA >> kFractionBits; }
int32 fraction(int32 positionA) { return positionA & (kOne - 1); }

// Has 64 bits because a step times a column number may not fit into 32.
struct Position {
  int64 x;
  int64 y;
};

// Where the pixels of the patch lie in the source.
struct Grid {
  Position at(int64 columnA, int64 rowA) const {
    return {start.x + columnA * column.x + rowA * row.x,
            start.y + columnA * column.y + rowA * row.y};
  }

  Position start;
  Position column;  // From one column to the next.
  Position row;
};

Grid makeGrid(const ets_Float2DAlt& toSourceA, bool coordAdjustA) {
  const auto& m = toSourceA.mat.m;
  Grid grid = {{toFixed(toSourceA.vec.x), toFixed(toSourceA.vec.y)},
               {toFixed(m[0][0]), toFixed(m[1][0])},
               {toFixed(m[0][1]), toFixed(m[1][1])}};
  // Maps the centres of pixels instead of their corners, which adds half of both steps less half a
  // pixel. At a step of 2 this is (131072 - 65535) >> 1 = 32768, so the first pixel lies midway
  // between source pixels 0 and 1. At a step of 1 nothing moves.
  if (coordAdjustA) {
    grid.start.x += (grid.column.x + grid.row.x - (kOne - 1)) >> 1;
    grid.start.y += (grid.column.y + grid.row.y - (kOne - 1)) >> 1;
  }
  return grid;
}

template <typename Pixel>
struct Source {
  const Pixel* row(int32 yA) const { return pixels + int64{yA} * width; }
  // Whether the pixel there has neighbours to its right and below.
  bool contains(const Position& positionA) const {
    // A place right on the last column or row does not count, even with a fraction of 0, because
    // interpolation reads the neighbours whatever their weight.
    return positionA.x >= 0 && positionA.x >> kFractionBits < width - 1 &&
           positionA.y >= 0 && positionA.y >> kFractionBits < height - 1;
  }

  const Pixel* pixels;
  int32 width;
  int32 height;
};

// Both ways to take a pixel have a short form for places that the source
// contains.

struct Interpolation {
  template <typename Pixel>
  static Pixel inside(const Source<Pixel>& sourceA, int32 xA, int32 yA) {
    const Pixel* const upper = sourceA.row(whole(yA)) + whole(xA);
    const Pixel* const lower = upper + sourceA.width;
    const int32 x = fraction(xA);
    const int32 y = fraction(yA);
    const auto interpolate = [x, y](uint8 p00, uint8 p01, uint8 p10,
                                    uint8 p11) {
      // The first pass keeps four bits of fraction, at most 255 * 16 = 4080, so that the second
      // product still fits into 32 bits. Halfway between 10 and 20 gives 240, which is 15 * 16.
      // The last shift removes these four bits and the 16 of the weight.
      const int32 top = ((kOne - x) * p00 + x * p01 + 0x800) >> 12;
      const int32 bottom = ((kOne - x) * p10 + x * p11 + 0x800) >> 12;
      return static_cast<uint8>(((kOne - y) * top + y * bottom + 0x80000) >>
                                20);
    };
    return eim_perChannel(interpolate, upper[0], upper[1], lower[0], lower[1]);
  }

  template <typename Pixel>
  static Pixel anywhere(const Source<Pixel>& sourceA, int32 xA, int32 yA) {
    // Outside the source its edge is repeated: beyond the left or right side this interpolates
    // along y alone, beyond the upper or lower one along x alone, and beyond a corner it takes the
    // corner pixel. A source that is one pixel wide or high has no neighbours that way and is
    // treated alike.
    const bool hasColumn = xA >= 0 && whole(xA) < sourceA.width - 1;
    const bool hasRow = yA >= 0 && whole(yA) < sourceA.height - 1;
    if (hasColumn && hasRow) return inside(sourceA, xA, yA);
    const int32 x = std::clamp(whole(xA), 0, sourceA.width - 1);
    const int32 y = std::clamp(whole(yA), 0, sourceA.height - 1);
    const Pixel* const pixel = sourceA.row(y) + x;
    if (hasColumn) return between(pixel[0], pixel[1], fraction(xA));
    if (hasRow) return between(pixel[0], pixel[sourceA.width], fraction(yA));
    return *pixel;
  }

  template <typename Pixel>
  static Pixel between(const Pixel& aA, const Pixel& bA, int32 fractionA) {
    const auto interpolate = [fractionA](uint8 a, uint8 b) {
      return static_cast<uint8>(
          ((kOne - fractionA) * a + fractionA * b + 0x8000) >> 16);
    };
    return eim_perChannel(interpolate, aA, bA);
  }
};

struct Replication {
  // Rounds halves up without adding to the position, which might overflow: 1.5 is 98304, which is
  // shifted to 3, and (3 + 1) >> 1 is 2.
  static int32 nearest(int32 positionA) {
    return ((positionA >> (kFractionBits - 1)) + 1) >> 1;
  }

  template <typename Pixel>
  static Pixel inside(const Source<Pixel>& sourceA, int32 xA, int32 yA) {
    // Needs no clamping: the whole part lies before the last column and row, and rounding adds at
    // most one.
    return sourceA.row(nearest(yA))[nearest(xA)];
  }

  template <typename Pixel>
  static Pixel anywhere(const Source<Pixel>& sourceA, int32 xA, int32 yA) {
    const int32 x = std::clamp(nearest(xA), 0, sourceA.width - 1);
    const int32 y = std::clamp(nearest(yA), 0, sourceA.height - 1);
    return sourceA.row(y)[x];
  }
};

// The pixels belong to bufA, so a second call for the same buffer gives up those of the first.
template <typename Pixel>
Pixel* allocate(ebs_ByteArr& bufA, int64 sizeA) {
  bufA.size(static_cast<int32>(sizeA * sizeof(Pixel)), false);
  return reinterpret_cast<Pixel*>(bufA.data);
}

// To half the size, which may happen in place.
template <typename Pixel>
void halve(const Pixel* pixelsA, int32 strideA, int32 widthA, int32 heightA,
           Pixel* halvedA) {
  // Row y is written from y * (widthA / 2) on, which does not overtake the place it is read from,
  // 2 * y * strideA. An odd last column or row is dropped.
  for (int32 y = 0; y < heightA / 2; ++y, halvedA += widthA / 2) {
    const Pixel* const upper = pixelsA + int64{2} * y * strideA;
    eim_halveRows(upper, upper + strideA, widthA / 2, halvedA);
  }
}

// How often to halve the source so that a pixel of the patch steps over no more
// than so many of its pixels.
int32 findLevel(const Grid& gridA, float scaleThresholdA) {
  // The direction with the smaller step decides, so that a patch squeezed in one direction is not
  // blurred in the other. With steps of 4 and a threshold of 1.5 the level is 2, as 4 and 2 are
  // too much and 1 is not.
  const int64 step =
      std::min(std::max(std::abs(gridA.column.x), std::abs(gridA.column.y)),
               std::max(std::abs(gridA.row.x), std::abs(gridA.row.y)));
  const int64 threshold = ebs_toInt64(scaleThresholdA * kOne);
  int32 level = 0;
  while (step >> level > threshold) ++level;
  return level;
}

// Two pixels have to be left on each side.
int32 limitLevel(int32 levelA, int32 widthA, int32 heightA) {
  // A side of 10 allows level 2, which leaves 2 pixels, but not level 3, which leaves 1.
  const int64 side = std::min(widthA, heightA);  // The level may be 32.
  while (levelA > 0 && side >> levelA < 2) --levelA;
  return levelA;
}

// Halves the part of the source that the patch will show, if need be, and lets
// source and grid refer to that.
template <typename Pixel>
void reduce(int32 widthA, int32 heightA, float scaleThresholdA,
            ebs_ByteArr& bufA, Source<Pixel>& sourceA, Grid& gridA) {
  int32 level = limitLevel(findLevel(gridA, scaleThresholdA), sourceA.width,
                           sourceA.height);
  if (level == 0) return;

  // These corners lie one step past the last column and row. The map is affine, so what the patch
  // shows lies between them. The 2 added below makes room for the neighbour to the right or below
  // and for the exclusive end.
  const Position corners[] = {gridA.at(0, 0), gridA.at(widthA, 0),
                              gridA.at(0, heightA), gridA.at(widthA, heightA)};
  const auto [minX, maxX] =
      std::minmax({corners[0].x, corners[1].x, corners[2].x, corners[3].x});
  const auto [minY, maxY] =
      std::minmax({corners[0].y, corners[1].y, corners[2].y, corners[3].y});
  const auto limit = [](int64 pixel, int32 size) {
    return static_cast<int32>(std::clamp<int64>(pixel, 0, size));
  };
  const int32 left = limit(minX >> kFractionBits, sourceA.width);
  const int32 top = limit(minY >> kFractionBits, sourceA.height);
  int32 width = limit((maxX >> kFractionBits) + 2, sourceA.width) - left;
  int32 height = limit((maxY >> kFractionBits) + 2, sourceA.height) - top;
  // The part may be smaller than the source and bear fewer halvings. If the patch lies wholly
  // outside, the level drops to 0 and the full source stays in use.
  level = limitLevel(level, width, height);
  if (level == 0) return;

  Pixel* const reduced = allocate<Pixel>(bufA, int64{width / 2} * (height / 2));
  halve(sourceA.row(top) + left, sourceA.width, width, height, reduced);
  // From here on rows follow each other without gaps, so the stride is the width. Width and height
  // stay one halving behind, hence the division after the loop: at level 2 a width of 40 becomes
  // 20, then 10.
  for (int32 i = 1; i < level; ++i) {
    width /= 2;
    height /= 2;
    halve(reduced, width, width, height, reduced);
  }
  sourceA = {reduced, width / 2, height / 2};
  // The origin has to move before the scale changes, because left and top count full-size pixels.
  // At level 2 a start of 11 with left at 3 becomes 2, and a step of 4 becomes 1.
  gridA.start.x -= int64{left} * kOne;
  gridA.start.y -= int64{top} * kOne;
  for (Position* const position : {&gridA.start, &gridA.column, &gridA.row}) {
    position->x >>= level;
    position->y >>= level;
  }
}

// Positions that leave the 32 bits wrap around, to anywhere.
template <typename Image, typename Sample>
void fill(const Grid& gridA, Image& imageA, const Sample& sample) {
  // Unsigned, because signed numbers must not overflow, and the last addition in a row may already
  // leave the range.
  const uint32 columnX = static_cast<uint32>(gridA.column.x);
  const uint32 columnY = static_cast<uint32>(gridA.column.y);
  auto* pixel = imageA.begin();
  for (int32 row = 0; row < imageA.height(); ++row) {
    const Position start = gridA.at(0, row);
    uint32 x = static_cast<uint32>(start.x);
    uint32 y = static_cast<uint32>(start.y);
    for (int32 column = 0; column < imageA.width(); ++column) {
      *pixel++ = sample(static_cast<int32>(x), static_cast<int32>(y));
      x += columnX;
      y += columnY;
    }
  }
}

void checkSide(const char* functionA, const char* nameA, int32 sideA) {
  if (sideA <= eim_MAX_SIDE) return;
  throw ert_Error("%s:\n%s (%i) > %i", functionA, nameA, sideA, eim_MAX_SIDE);
}

template <typename Sampler, typename Image>
void filterWarp(const char* functionA, Image& dstImageA, const Image& srcImageA,
                const ets_Float2DAlt& altA, int32 widthA, int32 heightA,
                ebs_ByteArr& bufA, float scaleThresholdA, bool coordAdjustA) {
  using Pixel = typename Image::value_type;
  checkSide(functionA, "srcImageA.width()", srcImageA.width());
  checkSide(functionA, "srcImageA.height()", srcImageA.height());
  checkSide(functionA, "widthA", widthA);
  checkSide(functionA, "heightA", heightA);
  // Comes before the map is inverted and before sampling, which needs at least one pixel to clamp
  // to. The patch still gets its size.
  if (srcImageA.pixelCount() == 0 || altA.mat.det() == 0) {
    dstImageA.size(widthA, heightA);
    dstImageA.fill(Pixel());
    return;
  }

  Source<Pixel> source = {srcImageA.begin(), srcImageA.width(),
                          srcImageA.height()};
  // The map given leads from source to patch, but each patch pixel has to find its place in the
  // source.
  Grid grid = makeGrid(altA.inverse(), coordAdjustA);
  if (scaleThresholdA > 0) {
    reduce(widthA, heightA, scaleThresholdA, bufA, source, grid);
  }
  // Giving the target its new size may change the pixels that are still to be read. After halving,
  // the source lies in bufA already, and a copy made there would overwrite it.
  if (&dstImageA == &srcImageA && source.pixels == srcImageA.begin()) {
    Pixel* const copy = allocate<Pixel>(bufA, srcImageA.pixelCount());
    std::copy(srcImageA.begin(), srcImageA.end(), copy);
    source.pixels = copy;
  }
  dstImageA.size(widthA, heightA);

  // All other pixels lie between the corners.
  const bool isInside = source.contains(grid.at(0, 0)) &&
                        source.contains(grid.at(widthA - 1, 0)) &&
                        source.contains(grid.at(0, heightA - 1)) &&
                        source.contains(grid.at(widthA - 1, heightA - 1));
  // One corner outside sends the whole patch through the slower form, which checks the edges at
  // each pixel.
  if (isInside) {
    fill(grid, dstImageA,
         [&](int32 x, int32 y) { return Sampler::inside(source, x, y); });
  } else {
    fill(grid, dstImageA,
         [&](int32 x, int32 y) { return Sampler::anywhere(source, x, y); });
  }
}

}  // namespace

void eim_filterWarpInterpolation(eim_ByteImage& dstImageA,
                                 const eim_ByteImage& srcImageA,
                                 const ets_Float2DAlt& altA, int32 widthA,
                                 int32 heightA, ebs_ByteArr& bufA,
                                 float scaleThresholdA, bool coordAdjustA) {
  filterWarp<Interpolation>(
      "void eim_filterWarpInterpolation( eim_ByteImage& dstImageA, const "
      "eim_ByteImage& srcImageA, const ets_Float2DAlt& altA, int32 widthA, "
      "int32 heightA, ebs_ByteArr& bufA, float scaleThresholdA, bool "
      "coordAdjustA )",
      dstImageA, srcImageA, altA, widthA, heightA, bufA, scaleThresholdA,
      coordAdjustA);
}

void eim_filterWarpInterpolation(eim_UVByteImage& dstImageA,
                                 const eim_UVByteImage& srcImageA,
                                 const ets_Float2DAlt& altA, int32 widthA,
                                 int32 heightA, ebs_ByteArr& bufA,
                                 float scaleThresholdA, bool coordAdjustA) {
  filterWarp<Interpolation>(
      "void eim_filterWarpInterpolation( eim_UVByteImage& dstImageA, const "
      "eim_UVByteImage& srcImageA, const ets_Float2DAlt& altA, int32 widthA, "
      "int32 heightA, ebs_ByteArr& bufA, float scaleThresholdA, bool "
      "coordAdjustA )",
      dstImageA, srcImageA, altA, widthA, heightA, bufA, scaleThresholdA,
      coordAdjustA);
}

// Passes false for coordAdjustA, so positions are not shifted to the centres of pixels.
void eim_filterWarpPixelReplication(eim_ByteImage& dstImageA,
                                    const eim_ByteImage& srcImageA,
                                    const ets_Float2DAlt& altA, int32 widthA,
                                    int32 heightA, ebs_ByteArr& bufA,
                                    float scaleThresholdA) {
  filterWarp<Replication>(
      "void eim_filterWarpPixelReplication( eim_ByteImage& dstImageA, const "
      "eim_ByteImage& srcImageA, const ets_Float2DAlt& altA, int32 widthA, "
      "int32 heightA, ebs_ByteArr& bufA, float scaleThresholdA )",
      dstImageA, srcImageA, altA, widthA, heightA, bufA, scaleThresholdA,
      false);
}

// Without interpolation coordAdjustA has no effect.
void eim_filterWarp(eim_ByteImage& dstImageA, const eim_ByteImage& srcImageA,
                    const ets_Float2DAlt& altA, int32 widthA, int32 heightA,
                    ebs_ByteArr& bufA, float scaleThresholdA, bool interpolateA,
                    bool coordAdjustA) {
  if (interpolateA) {
    eim_filterWarpInterpolation(dstImageA, srcImageA, altA, widthA, heightA,
                                bufA, scaleThresholdA, coordAdjustA);
  } else {
    eim_filterWarpPixelReplication(dstImageA, srcImageA, altA, widthA, heightA,
                                   bufA, scaleThresholdA);
  }
}

void eim_filterWarp(eim_ByteImage& dstImageA, const eim_ByteImage& srcImageA,
                    const ets_Float2DAlt& altA, int32 widthA, int32 heightA,
                    float scaleThresholdA, bool interpolateA,
                    bool coordAdjustA) {
  // Lasts for this call; callers with many patches can pass a buffer of their own to the overload
  // above.
  ebs_ByteArr buf;
  eim_filterWarp(dstImageA, srcImageA, altA, widthA, heightA, buf,
                 scaleThresholdA, interpolateA, coordAdjustA);
}

void eim_filterWarp(eim_UVByteImage& dstImageA,
                    const eim_UVByteImage& srcImageA,
                    const ets_Float2DAlt& altA, int32 widthA, int32 heightA,
                    ebs_ByteArr& bufA, float scaleThresholdA, bool interpolateA,
                    bool coordAdjustA) {
  // Refused before the target is touched.
  if (!interpolateA) {
    throw ert_Error(
        "void eim_filterWarp( eim_UVByteImage& dstImageA, .... ):\nPixel "
        "replication is not implemented for this image type. Use "
        "interpolation.");
  }
  eim_filterWarpInterpolation(dstImageA, srcImageA, altA, widthA, heightA, bufA,
                              scaleThresholdA, coordAdjustA);
}

void eim_filterWarp(eim_UVByteImage& dstImageA,
                    const eim_UVByteImage& srcImageA,
                    const ets_Float2DAlt& altA, int32 widthA, int32 heightA,
                    float scaleThresholdA, bool interpolateA,
                    bool coordAdjustA) {
  ebs_ByteArr buf;
  eim_filterWarp(dstImageA, srcImageA, altA, widthA, heightA, buf,
                 scaleThresholdA, interpolateA, coordAdjustA);
}

FACE_NAMESPACE_END
