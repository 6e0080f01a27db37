/*
 * Computes the weighted magnitudes of a patch's frequencies in a ring, with integers up to the
 * last step. Data goes from windowed through transform for each row, then transposed, then
 * transform for the columns that count; ring tells map which results to read and how to weigh
 * them. Each transform divides by 32, so the numbers keep their range whatever the patch holds.
 * The tables of window and twiddles are built at first use and then shared by later calls.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/Fourier32ImgVecMap.h"

#include <array>
#include <cmath>
#include <numeric>
#include <utility>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/OptionalField.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kSide = 32;
constexpr int32 kMiddle = kSide / 2;

// Both parts fit into 16 bits.
struct Complex {
  int32 re, im;
};
using Line = std::array<Complex, kSide>;
using Lines = std::array<Line, kSide>;

// How much of each pixel is kept, in units of 1/16384: all in a disc, and next
// to nothing in the corners.
const std::array<int32, kSide * kSide>& window() {
  static const auto window = [] {
    std::array<int32, kSide * kSide> weights;
    for (int32 i = 0; i < kSide * kSide; ++i) {
      // Distances count from pixel (16, 16). At 12 half is kept, which is 8192, and at 16 only
      // 1953.
      const int32 dx = kMiddle - i % kSide, dy = kMiddle - i / kSide;
      const float radius = std::sqrt(static_cast<float>(dx * dx + dy * dy));
      const auto share =
          static_cast<float>(1 / (1 + std::exp(0.5 * (radius - 12))));
      weights[static_cast<size_t>(i)] = ebs_roundToInt32(16384 * share);
    }
    return weights;
  }();
  return window;
}

// Turns by -index/32 of a circle, in units of 1/32768.
const std::array<Complex, kMiddle>& twiddles() {
  // Half a circle is enough, as combine gets the other half by subtracting. Entry 8 is a quarter
  // turn, (0, -32768).
  static const auto twiddles = [] {
    std::array<Complex, kMiddle> turns;
    for (int32 i = 0; i < kMiddle; ++i) {
      const double angle = 2 * M_PI * i / kSide;
      turns[static_cast<size_t>(i)] = {
          ebs_roundToInt32(32768 * std::cos(angle)),
          ebs_roundToInt32(-32768 * std::sin(angle))};
    }
    return turns;
  }();
  return twiddles;
}

// Swaps each index with the one that has its five bits in reverse, such as 3 = 00011 and 24 =
// 11000. Those that read the same both ways, such as 4 and 10, stay. The stages after it need this
// order to work in place.
void reverseBits(Line& lineA) {
  constexpr std::pair<size_t, size_t> kSwaps[] = {
      {1, 16}, {2, 8},   {3, 24},  {5, 20},  {6, 12},  {7, 28},
      {9, 18}, {11, 26}, {13, 22}, {15, 30}, {19, 25}, {23, 29}};
  for (const auto& [a, b] : kSwaps) std::swap(lineA[a], lineA[b]);
}

// Does the first two stages at once, since their quarter turns only swap re and im and change
// signs. After reverseBits, a, b, c and d are the inputs 0, 2, 1 and 3 of a transform of four.
// Dividing by 4 halves once for each stage.
void transformFours(Line& lineA) {
  const auto quarter = [](int32 reA, int32 imA) {
    return Complex{(reA + 2) / 4, (imA + 2) / 4};
  };
  for (size_t i = 0; i < kSide; i += 4) {
    const auto [a, b, c, d] =
        std::array{lineA[i], lineA[i + 1], lineA[i + 2], lineA[i + 3]};
    const Complex sum1{a.re + b.re, a.im + b.im},
        sum2{c.re + d.re, c.im + d.im};
    const Complex dif1{a.re - b.re, a.im - b.im},
        dif2{c.re - d.re, c.im - d.im};
    lineA[i] = quarter(sum1.re + sum2.re, sum1.im + sum2.im);
    lineA[i + 1] = quarter(dif1.re + dif2.im, dif1.im - dif2.re);
    lineA[i + 2] = quarter(sum1.re - sum2.re, sum1.im - sum2.im);
    lineA[i + 3] = quarter(dif1.re - dif2.im, dif1.im + dif2.re);
  }
}

// Half of a + turn * b, and of a - turn * b.
void combine(Complex& aA, Complex& bA, const Complex& turnA) {
  const auto half = [](int32 partA, int64 turnedA) {
    return static_cast<int32>((int64{32768} * partA + turnedA + 32768) / 65536);
  };
  // Two products of up to 32768 * 32768 do not fit into 32 bits together. Without a turn, a = 100
  // and b = 40 become 70 and 30.
  const int64 re = int64{turnA.re} * bA.re - int64{turnA.im} * bA.im;
  const int64 im = int64{turnA.re} * bA.im + int64{turnA.im} * bA.re;
  // This needs the old aA, so it comes first; the old bA is already in re and im.
  bA = {half(aA.re, -re), half(aA.im, -im)};
  aA = {half(aA.re, re), half(aA.im, im)};
}

// The frequencies of a line divided by 32, with 0 in the middle.
void transform(Line& lineA) {
  reverseBits(lineA);
  transformFours(lineA);
  // Merges into blocks of 8, 16 and 32. Each stage halves, which with the 4 from before makes 32.
  // The turns are those of a block of 32, so a block of 8 takes every fourth.
  for (size_t half = 4; half < kSide; half *= 2) {
    for (size_t begin = 0; begin < kSide; begin += 2 * half) {
      for (size_t i = begin; i < begin + half; ++i) {
        combine(lineA[i], lineA[i + half],
                twiddles()[(i - begin) * (kMiddle / half)]);
      }
    }
  }
  std::swap_ranges(lineA.begin(), lineA.begin() + kMiddle,
                   lineA.begin() + kMiddle);
}

Lines transposed(const Lines& linesA) {
  Lines columns;
  for (size_t y = 0; y < kSide; ++y) {
    for (size_t x = 0; x < kSide; ++x) columns[x][y] = linesA[y][x];
  }
  return columns;
}

// The patch, faded to its mean outside the disc.
Lines windowed(const eim_ByteImage& imageA) {
  // The sum of 1024 pixels over 4 is 256 times their mean.
  const int32 mean256 = std::accumulate(imageA.begin(), imageA.end(), 0) / 4;
  Lines lines;
  for (size_t i = 0; i < kSide * kSide; ++i) {
    const int32 weight = window()[i];
    // Both shares are in 1/256 of a grey level, so white gives 65280 in all. Taking off 32768
    // centres this in 16 bits and changes only frequency 0, which is never in the ring.
    const int32 kept = (weight * imageA.data[i] + 32) >> 6;
    const int32 faded = (mean256 * (16384 - weight) + 8192) >> 14;
    lines[i / kSide][i % kSide] = {kept + faded - 32768, 0};
  }
  return lines;
}

struct Frequency {
  size_t line, index;
  int32 weight;  // 16 times the squared distance from frequency 0.
};

// Those of a ring in half of the plane, since the other half has the same
// magnitudes. For the same reason, all of them lie in the first 17 lines.
std::vector<Frequency> ring(float minA, float maxA) {
  const auto toWeight = [](double frequencyA) {
    // In quarters of a pixel: pi / 4 gives 16 and thus a weight of 256. The limit at pi keeps max
    // at 4096, which shuts out v = 0. Without it, that row would be mirrored to index 32, past the
    // end of a line.
    const double distance = std::min(frequencyA, M_PI) / M_PI * 4 * kMiddle;
    return ebs_roundToInt32(distance * distance);
  };
  const int32 min = toWeight(minA), max = toWeight(maxA);
  std::vector<Frequency> frequencies;
  for (int32 v = 0; v < kMiddle; ++v) {
    for (int32 u = 0; u < kSide; ++u) {
      const int32 du = kMiddle - u, dv = kMiddle - v;
      const int32 weight = 16 * (du * du + dv * dv);
      if (weight < min || weight >= max) continue;
      const bool isMirrored = u >= kMiddle;
      frequencies.push_back({static_cast<size_t>(isMirrored ? kSide - u : u),
                             static_cast<size_t>(isMirrored ? kSide - v : v),
                             weight});
    }
  }
  return frequencies;
}

}  // namespace

esm_InStream& vop_Fourier32ImgVecMap::read(esm_InStream& inA) {
  eim_ImageVecMap::read(inA);
  const ebs_FieldReader reader{inA, ebs_version(inA, staticClassId(), kRecord)};
  reader("f min =", fMin);
  reader("f max =", fMax);
  // Without the field, normalize stays as it was.
  if (ebs_hasField(inA, "normalize =")) reader("normalize =", normalize);
  return inA;
}

void vop_Fourier32ImgVecMap::map(const eim_Image& imageA,
                                 ets_FloatVec& vecA) const {
  constexpr char kSignature[] =
      "void vop_Fourier32ImgVecMap::map( const eim_Image& imageA, "
      "ets_FloatVec& vecA ) const";
  const auto* const image = ebs_cast<eim_ByteImage>(imageA);
  if (image == nullptr) {
    throw ert_Error("%s:\nimageA (%s) must be eim_ByteImage", kSignature,
                    imageA.classId().name);
  }
  // Needed before windowed, which reads 1024 pixels without asking for the size.
  if (image->width() != kSide || image->height() != kSide) {
    throw ert_Error("%s:\nsize of imageA must be 32x32", kSignature);
  }
  Lines lines = windowed(*image);
  for (Line& line : lines) transform(line);
  lines = transposed(lines);
  // The lines are columns now, and ring asks for none after 16.
  for (size_t i = 0; i <= kMiddle; ++i) transform(lines[i]);

  ets_FloatVec magnitudes;
  // Pixels came in times 256 and were divided by 1024, while the root of the weight is 4 times the
  // distance. So a value is the distance times the magnitude of the plain transform. As the
  // transforms average, the sum of squares stays around 2^30 at most and fits into 32 bits.
  for (const Frequency& frequency : ring(fMin, fMax)) {
    const auto [re, im] = lines[frequency.line][frequency.index];
    magnitudes.append(std::sqrt(static_cast<float>(frequency.weight) *
                                static_cast<float>(re * re + im * im)));
  }
  if (normalize) magnitudes.normalize();
  vecA = magnitudes;
}

FACE_NAMESPACE_END
