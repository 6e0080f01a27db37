/*
 * Packs grey and two-channel pictures into quantized frequencies of 8 x 8 blocks, and unpacks
 * them. An encoder transforms each block, subtracts a prediction from its mean, divides by the
 * steps and appends a record; the Huffman coder then packs the sizes and records of the planes
 * together. A decoder takes the same path backwards. Both walk the blocks through forBlocks(),
 * which gives them the same steps and predictions in the same order, so a change of order or
 * rounding there makes pictures packed before come out differently.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/Jpv.h"

#include <array>
#include <cmath>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/ByteForm.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/Huffman.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kSide = 8;
constexpr int32 kBlockSize = kSide * kSide;
constexpr int32 kSizeSize = 4;  // Before the planes of two channels.

// Pixels of a block row by row, or frequencies: 8 * horizontal + vertical.
using Block = std::array<int32, kBlockSize>;

// From low frequencies to high, along the diagonals, so that the zeros which quantizing leaves
// tend to gather at the end, where records drop them. Entry 1 is the lowest vertical frequency,
// entry 2 (place 8) the lowest horizontal one.
constexpr std::array<uint8, kBlockSize> kZigzag = {
    0,  1,  8,  16, 9,  2,  3,  10, 17, 24, 32, 25, 18, 11, 4,  5,
    12, 19, 26, 33, 40, 48, 41, 34, 27, 20, 13, 6,  7,  14, 21, 28,
    35, 42, 49, 56, 57, 50, 43, 36, 29, 22, 15, 23, 30, 37, 44, 51,
    58, 59, 52, 45, 38, 31, 39, 46, 53, 60, 61, 54, 47, 55, 62, 63};

// Frequencies in this form have upper and lower bytes of 0x80 when they are 0.
constexpr int32 kZero = 0x8080;

// Far beyond what pictures give. What damaged data give has to stay below for
// the transform to keep within 32 bits.
constexpr int32 kMaxFrequency = 1 << 20;

using Plane = eim_TmplImage<uint8>;

int32 blocksAlong(int32 sideA) { return sideA / kSide + (sideA % kSide > 0); }

// Cosines in 256ths.
void transform(const int32* inA, int32* outA, int32 strideA) {
  // Even frequencies depend only on sums of mirrored inputs, odd ones only on differences. The
  // first is a plain sum, so after both axes a block of pixels at -28 has -28 * 64 = -1792 in
  // front.
  const int32 s07 = inA[0] + inA[7], d07 = inA[0] - inA[7];
  const int32 s16 = inA[1] + inA[6], d16 = inA[1] - inA[6];
  const int32 s25 = inA[2] + inA[5], d25 = inA[2] - inA[5];
  const int32 s34 = inA[3] + inA[4], d34 = inA[3] - inA[4];
  const int32 frequencies[kSide] = {
      s07 + s16 + s25 + s34,
      (251 * d07 + 213 * d16 + 142 * d25 + 50 * d34 + 128) >> 8,
      (98 * (s16 - s25) + 236 * (s07 - s34) + 128) >> 8,
      (213 * d07 - 50 * d16 - 251 * d25 - 142 * d34 + 128) >> 8,
      (181 * (s07 + s34 - s16 - s25) + 128) >> 8,
      (142 * d07 - 251 * d16 + 50 * d25 + 213 * d34 + 128) >> 8,
      (-236 * (s16 - s25) + 98 * (s07 - s34) + 128) >> 8,
      (50 * d07 - 142 * d16 + 213 * d25 - 251 * d34 + 128) >> 8};
  for (int32 i = 0; i < kSide; ++i) outA[i * strideA] = frequencies[i];
}

void invert(const int32* inA, int32* outA, int32 strideA) {
  const int32 e0 = 32 * inA[0], e4 = 45 * inA[4];
  const int32 a = 59 * inA[2] + 24 * inA[6];
  const int32 b = 24 * inA[2] - 59 * inA[6];
  const int32 even[] = {e0 + e4 + a, e0 - e4 + b, e0 - e4 - b, e0 + e4 - a};
  const int32 odd[] = {62 * inA[1] + 53 * inA[3] + 35 * inA[5] + 12 * inA[7],
                       53 * inA[1] - 12 * inA[3] - 62 * inA[5] - 35 * inA[7],
                       35 * inA[1] - 62 * inA[3] + 12 * inA[5] + 53 * inA[7],
                       12 * inA[1] - 35 * inA[3] + 53 * inA[5] - 62 * inA[7]};
  for (int32 i = 0; i < kSide / 2; ++i) {
    outA[i * strideA] = (even[i] + 128 + odd[i]) >> 8;
    outA[(kSide - 1 - i) * strideA] = (even[i] + 128 - odd[i]) >> 8;
  }
}

// Along the rows, which become columns, then along what are rows now.
template <typename Transform>
Block alongBothAxes(const Block& blockA, const Transform& transformA) {
  Block turned;
  for (int32 i = 0; i < kSide; ++i) {
    transformA(&blockA[kSide * i], &turned[i], kSide);
  }
  for (int32 i = 0; i < kSide; ++i) {
    // Works in place, as both transforms read all eight inputs before they write the first output.
    transformA(&turned[kSide * i], &turned[kSide * i], 1);
  }
  return turned;
}

constexpr int32 kMaxStep = 65536;  // Leaves nothing at all.

struct Steps {
  Block sizes;
  Block reciprocals;  // As parts of the largest step.
};

int32 stepSize(float sizeA) {
  // Written this way round, the test catches NaN as well. What passes rounds to 1 at least, so
  // makeSteps() can divide by it, and the cap keeps huge sizes within int32.
  if (!(sizeA > 0.5f)) {
    throw ert_Error(
        "Steps makeSteps( const vpi_JpvQuality& qualityA ):\na step of %g is "
        "too small",
        sizeA);
  }
  return ebs_roundToInt32(std::min<double>(sizeA, kMaxStep));
}

Steps makeSteps(const vpi_JpvQuality& qualityA) {
  Steps steps;
  // Only the sum of both frequencies counts, so it does not matter which axis comes first. With
  // the default values, place 9 gets 10 + 7 * 2 = 24 and the reciprocal 65536 / 24 = 2730.
  for (int32 i = 0; i < kBlockSize; ++i) {
    const float frequency = static_cast<float>(i % kSide + i / kSide);
    steps.sizes[i] =
        stepSize(i == 0 ? qualityA.floor + qualityA.base
                        : qualityA.floor + qualityA.factor * frequency);
    steps.reciprocals[i] = kMaxStep / steps.sizes[i];
  }
  return steps;
}

// All but that of the mean.
Steps enlarged(Steps stepsA, int32 exponentA) {
  if (exponentA < 0 || exponentA > 15) {
    throw ert_Error(
        "Steps enlarged( Steps stepsA, int32 exponentA ):\nout down exp = %i "
        "is not from 0 to 15",
        exponentA);
  }
  // Rounds the reciprocal to the nearest; it is 0 for an exponent of 0. An exponent of 2 turns 24
  // and 2730 into 96 and 683. The size is shifted in 64 bits, since 65536 << 15 is beyond int32.
  const int32 half = (1 << exponentA) / 2;
  for (int32 i = 1; i < kBlockSize; ++i) {
    stepsA.sizes[i] = static_cast<int32>(
        std::min(int64{stepsA.sizes[i]} << exponentA, int64{kMaxStep}));
    stepsA.reciprocals[i] = (stepsA.reciprocals[i] + half) >> exponentA;
  }
  return stepsA;
}

// The ellipse in the middle of a picture that counts. Measures from there, in
// halves of pixels.
class Region {
 public:
  // With a width of 100, a height of 200 and a radius of 50, the aspect is 128 and the limit 25 *
  // 100 = 2500: 50 half pixels to each side. Writers and readers have to round alike, or a block
  // on the edge would get other steps.
  Region(int32 widthA, int32 heightA, int32 radiusA)
      : aspectE(heightA > 0 ? int64{widthA} * 256 / heightA : 0) {
    const double radius = radiusA;
    limitE = std::trunc(radius * widthA * radius / 10000) * widthA;
  }

  // The square of how far it reaches to both sides; below 0 beyond its ends.
  double reach(int64 yA) const {
    const double y = static_cast<double>((yA * aspectE + 128) >> 8);
    return limitE - y * y;
  }

 private:
  int64 aspectE;
  double limitE;
};

// Calls a function with the place of each block, its steps, and what its mean
// should be by those of the blocks to the left and above. Takes the mean that
// it returns for the prediction of the next ones.
template <typename Function>
void forBlocks(const Plane& planeA, const vpi_JpvQuality& qualityA,
               const Function& functionA) {
  const Steps inside = makeSteps(qualityA);
  const Steps outside = enlarged(inside, qualityA.outDownExp);
  const int32 width = planeA.width();
  const int32 height = planeA.height();
  const Region region(width, height, qualityA.radius);
  if (width == 0 || height == 0) return;
  // Holds the means of the row above until each is replaced. Zeros stand in above the first row,
  // as left does before the first column.
  std::vector<int32> means(blocksAlong(width));
  for (int32 row = 0; row < blocksAlong(height); ++row) {
    const int32 y = kSide * row;
    const double reach = region.reach(int64{2} * y + kSide - height);
    int32 left = 0;
    for (int32 column = 0; column < blocksAlong(width); ++column) {
      const int32 x = kSide * column;
      const double dx = 2.0 * x + kSide - width;
      int32& mean = means[column];
      // The first block is predicted as 0. With -1800 to the left and 0 above, the next one gets
      // -1799 >> 1 = -900. The function must run once per block, in this order, as readers take a
      // record each time.
      mean = functionA(x, y, dx * dx > reach ? outside : inside,
                       (left + mean + 1) >> 1);
      left = mean;
    }
  }
}

// Border pixels repeat beyond the picture.
Block pixelsAt(const Plane& planeA, int32 xA, int32 yA) {
  Block block;
  for (int32 i = 0; i < kBlockSize; ++i) {
    const int32 x = std::min(xA + i % kSide, planeA.width() - 1);
    const int32 y = std::min(yA + i / kSide, planeA.height() - 1);
    block[i] = planeA.pixel(x, y) - 128;
  }
  return block;
}

void setPixelsAt(int32 xA, int32 yA, const Block& blockA, Plane& planeA) {
  const int32 width = std::min(planeA.width() - xA, kSide);
  const int32 height = std::min(planeA.height() - yA, kSide);
  for (int32 y = 0; y < height; ++y) {
    for (int32 x = 0; x < width; ++x) {
      // Quantizing can carry pixels below 0 or above 255; without the clamp they would wrap
      // around.
      planeA.pixel(xA + x, yA + y) =
          static_cast<uint8>(std::clamp(blockA[kSide * y + x] + 128, 0, 255));
    }
  }
}

// A record has the upper bytes of the first frequencies, then the lower bytes,
// the last one first. Before them stands how many there are, above and below
// 128. All others are those of 0.
void appendRecord(const Block& frequenciesA, ebs_ByteArr& outA) {
  std::array<uint8, kBlockSize> upper, lower;
  int32 upperCount = 0;
  int32 lowerCount = 0;
  for (int32 i = 0; i < kBlockSize; ++i) {
    // Small values of either sign keep 0x80 as the upper byte: -36 becomes 0x805c. If it is the
    // first and all others are 0, the record is 128, 127, 0x5c.
    const int32 value = frequenciesA[kZigzag[i]] + kZero;
    upper[i] = static_cast<uint8>(value >> 8);
    lower[i] = static_cast<uint8>(value);
    if (upper[i] != 0x80) upperCount = i + 1;
    if (lower[i] != 0x80) lowerCount = i + 1;
  }
  outA.append(static_cast<uint8>(128 + upperCount));
  outA.append(static_cast<uint8>(128 - lowerCount));
  for (int32 i = upperCount; i > 0; --i) outA.append(upper[i - 1]);
  for (int32 i = lowerCount; i > 0; --i) outA.append(lower[i - 1]);
}

[[noreturn]] void raiseDamaged() {
  throw ert_Error(
      "void vpi_jpvDecode( const ebs_ByteArr& dataA, .... ):\ndata is damaged");
}

// The bytes of one plane or more, until they are used up.
struct Stream {
  const uint8* take(int64 sizeA) {
    // Callers make sure that a size is not negative, since this test would let one pass.
    if (end - begin < sizeA) raiseDamaged();
    begin += sizeA;
    return begin - sizeA;
  }

  const uint8* begin;
  const uint8* end;
};

Block takeRecord(Stream& inA) {
  const uint8* const counts = inA.take(2);
  const int32 upperCount = counts[0] - 128;
  const int32 lowerCount = 128 - counts[1];
  if (upperCount < 0 || upperCount > kBlockSize || lowerCount < 0 ||
      lowerCount > kBlockSize) {
    raiseDamaged();
  }
  const uint8* const upper = inA.take(upperCount);
  const uint8* const lower = inA.take(lowerCount);
  Block frequencies = {};
  for (int32 i = 0; i < upperCount; ++i) {
    frequencies[kZigzag[i]] = (upper[upperCount - 1 - i] - 0x80) * 256;
  }
  for (int32 i = 0; i < lowerCount; ++i) {
    frequencies[kZigzag[i]] += lower[lowerCount - 1 - i] - 0x80;
  }
  return frequencies;
}

int32 quantized(int32 frequencyA, int32 reciprocalA) {
  // Rounds to the nearest step, though reciprocals are rounded down and pull ties with them: 60 at
  // a step of 24 is (60 * 2730 + 32768) >> 16 = 2, which restored() makes 48.
  return (frequencyA * reciprocalA + 32768) >> 16;
}

int32 restored(int32 frequencyA, int32 stepA, int32 predictionA = 0) {
  // The product needs 64 bits before the clamp. The factors for one output of invert() add up to
  // no more than 322, and 322 << 20 still fits in 32 bits.
  return static_cast<int32>(std::clamp<int64>(
      int64{frequencyA} * stepA + predictionA, -kMaxFrequency, kMaxFrequency));
}

void appendPlane(const Plane& planeA, const vpi_JpvQuality& qualityA,
                 ebs_ByteArr& outA) {
  vpi_appendBytes(static_cast<uint32>(planeA.width()), outA);
  vpi_appendBytes(static_cast<uint32>(planeA.height()), outA);
  forBlocks(planeA, qualityA,
            [&](int32 x, int32 y, const Steps& steps, int32 prediction) {
              Block block = alongBothAxes(pixelsAt(planeA, x, y), transform);
              // A flat block of pixels at 100 in the top left corner has -1792 here, -36 at a step
              // of 50, and -1800 when restored. The two passes of invert() bring that to -225 and
              // -28, and so back to 100.
              block[0] -= prediction;
              for (int32 i = 0; i < kBlockSize; ++i) {
                block[i] = quantized(block[i], steps.reciprocals[i]);
              }
              appendRecord(block, outA);
              // As readers restore it, or else their errors would add up.
              return restored(block[0], steps.sizes[0], prediction);
            });
}

// Raises before it allocates more than so many blocks can fill.
void takeSize(Stream& inA, Plane& planeA) {
  const uint8* const header = inA.take(8);
  const int64 width = vpi_getBytes(header);
  const int64 height = vpi_getBytes(header + 4);
  // A record takes two bytes at least, its counts, so the rest of the stream limits the blocks:
  // 100 x 60 pixels are 13 * 8 = 104 of them and need 208 bytes. In 64 bits, neither sums nor
  // product can overflow.
  const int64 blocks =
      (width + kSide - 1) / kSide * ((height + kSide - 1) / kSide);
  if (std::max(width, height) > 0x7fffffff ||
      blocks > (inA.end - inA.begin) / 2) {
    raiseDamaged();
  }
  planeA.size(static_cast<int32>(width), static_cast<int32>(height));
}

void takePlane(Stream& inA, const vpi_JpvQuality& qualityA, Plane& planeA) {
  takeSize(inA, planeA);
  forBlocks(planeA, qualityA,
            [&](int32 x, int32 y, const Steps& steps, int32 prediction) {
              Block block = takeRecord(inA);
              block[0] = restored(block[0], steps.sizes[0], prediction);
              for (int32 i = 1; i < kBlockSize; ++i) {
                block[i] = restored(block[i], steps.sizes[i]);
              }
              setPixelsAt(x, y, alongBothAxes(block, invert), planeA);
              return block[0];
            });
}

using Channel = uint8 ebs_UVByte::*;

Plane channelOf(const eim_UVByteImage& imageA, Channel channelA) {
  Plane plane;
  plane.size(imageA.width(), imageA.height());
  std::transform(imageA.begin(), imageA.end(), plane.begin(),
                 [channelA](const ebs_UVByte& uv) { return uv.*channelA; });
  return plane;
}

// Both have to be of the same size: the picture decides how many bytes are read from the plane.
void setChannel(const Plane& planeA, Channel channelA,
                eim_UVByteImage& imageA) {
  const uint8* byte = planeA.begin();
  for (ebs_UVByte& uv : imageA) uv.*channelA = *byte++;
}

}  // namespace

void vpi_jpvEncode(const eim_ByteImage& imageA, const vpi_JpvQuality& qualityA,
                   ebs_ByteArr& dataA) {
  ebs_ByteArr planes;
  appendPlane(imageA, qualityA, planes);
  vpi_huffmanEncode(planes, dataA);
}

void vpi_jpvEncode(const eim_UVByteImage& imageA,
                   const vpi_JpvQuality& qualityA, ebs_ByteArr& dataA) {
  ebs_ByteArr planes;
  // Room for the size of the first plane, which is known only once that is appended. It has to be
  // filled in before the second plane follows, or it would count both.
  planes.size(kSizeSize, false);
  appendPlane(channelOf(imageA, &ebs_UVByte::u), qualityA, planes);
  vpi_putOffset(planes.size() - kSizeSize, planes.data);
  appendPlane(channelOf(imageA, &ebs_UVByte::v), qualityA, planes);
  vpi_huffmanEncode(planes, dataA);
}

void vpi_jpvDecode(const ebs_ByteArr& dataA, const vpi_JpvQuality& qualityA,
                   eim_ByteImage& imageA) {
  ebs_ByteArr planes;
  vpi_huffmanDecode(dataA, planes);
  Stream in = {planes.begin(), planes.end()};
  takePlane(in, qualityA, imageA);
}

void vpi_jpvDecode(const ebs_ByteArr& dataA, const vpi_JpvQuality& qualityA,
                   eim_UVByteImage& imageA) {
  ebs_ByteArr planes;
  vpi_huffmanDecode(dataA, planes);
  Stream in = {planes.begin(), planes.end()};
  const int32 sizeOfU = vpi_getOffset(in.take(kSizeSize));
  if (sizeOfU < 0) raiseDamaged();
  const uint8* const u = in.take(sizeOfU);
  // The take() above has moved in.begin to the end of the first plane, so reading u cannot run
  // into v, and in goes on with v.
  Stream inU = {u, in.begin};
  Plane plane;
  takePlane(inU, qualityA, plane);
  imageA.size(plane.width(), plane.height());
  setChannel(plane, &ebs_UVByte::u, imageA);
  takePlane(in, qualityA, plane);
  if (plane.width() != imageA.width() || plane.height() != imageA.height()) {
    raiseDamaged();
  }
  setChannel(plane, &ebs_UVByte::v, imageA);
}

void vpi_adjustToContrast(const eim_ByteImage& imageA, float refContrastA,
                          vpi_JpvQuality& qualityA) {
  if (!(refContrastA > 0)) return;
  const int32 width = imageA.width();
  const int32 height = imageA.height();
  const Region region(width, height, qualityA.radius);
  int64 count = 0;
  int64 sum = 0;
  int64 sumOfSquares = 0;
  for (int32 y = 0; y < height; ++y) {
    const double reach = region.reach(int64{2} * y - height);
    const uint8* const row = imageA.row(y);
    for (int32 x = 0; x < width; ++x) {
      const double dx = 2.0 * x - width;
      if (dx * dx >= reach) continue;
      ++count;
      sum += row[x];
      sumOfSquares += row[x] * row[x];
    }
  }
  const double mean = static_cast<double>(sum) / std::max<int64>(count, 1);
  const double meanOfSquares =
      static_cast<double>(sumOfSquares) / std::max<int64>(count, 1);
  // The standard deviation of the pixels inside the ellipse. Rounding can bring the difference
  // just below 0, where the root would be NaN.
  const double contrast = std::sqrt(std::max(meanOfSquares - mean * mean, 0.0));
  const float change = static_cast<float>(contrast) / refContrastA;
  // At half the reference contrast, the default factor and base fall to 3.5 and 20. A uniform
  // picture brings both to about 0, so that floor alone has to be above a half. Decoders need the
  // changed values, and a second call changes them again.
  qualityA.factor *= change;
  qualityA.base *= change;
}

FACE_NAMESPACE_END
