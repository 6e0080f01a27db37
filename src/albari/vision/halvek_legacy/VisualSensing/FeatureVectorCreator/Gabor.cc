#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/Gabor.h"

#include <array>
#include <cmath>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

namespace {

// Sines and Gaussians count in 1024ths.
constexpr int32 kUnit = 1024;
constexpr int32 kTurn = 256;  // Entries for a full turn of the phase.
constexpr int32 kGaussianCenter = 512;

// Full turns of the phase have 65536 parts.
constexpr double kPhaseUnits = 10430.378;

struct Tables {
  Tables() {
    for (int32 i = 0; i < kTurn; ++i) {
      sine[i] = ebs_toInt16(kUnit * std::sin(2 * M_PI * i / kTurn));
    }
    for (int32 i = 0; i < 2 * kGaussianCenter; ++i) {
      const float u = static_cast<float>(i - kGaussianCenter) / 128;
      gaussian[i] = ebs_toInt16(kUnit * std::exp(-u * u));
    }
  }

  std::array<int16, kTurn> sine;
  std::array<int16, 2 * kGaussianCenter> gaussian;
};

const Tables& tables() {
  static const Tables tables;
  return tables;
}

int32 rounded(double valueA) {
  return ebs_roundToInt32(static_cast<float>(valueA));
}

// A column or a row of the window in which the wavelet counts.
struct Line {
  int32 weight;     // How much is left of the wave.
  int64 distance2;  // From the centre, squared, in 64ths of a pixel.
};

struct Window {
  Window(float centerA, float radiusA, int32 limitA)
      : begin(std::clamp(rounded(centerA - radiusA), 0, limitA)),
        end(std::clamp(rounded(centerA + radiusA), begin, limitA)),
        offset(static_cast<float>(begin) - centerA + 0.5f) {}

  // From one line to the next, the wave fades by so many 256ths of an entry of
  // the table.
  std::vector<Line> lines(int32 stepA) const {
    std::vector<Line> lines(end - begin);
    int64 position = rounded(double{offset} * stepA);
    int64 distance = rounded(offset * 64);
    for (Line& line : lines) {
      const int64 entry = std::clamp<int64>(
          (position + 128) >> 8, -kGaussianCenter, kGaussianCenter - 1);
      line.weight = tables().gaussian[kGaussianCenter + entry];
      line.distance2 = distance * distance;
      position += stepA;
      distance += 64;
    }
    return lines;
  }

  const int32 begin;
  const int32 end;
  const float offset;  // Of the first pixel's centre from that of the wave.
};

struct Sums {
  // Less what a uniform image would give.
  std::complex<float> response() const {
    if (count == 0) return {};
    const float mean = toUnit(pixels) / static_cast<float>(count);
    return {toUnit(pixelsReal) - mean * static_cast<float>(real),
            mean * static_cast<float>(imaginary) - toUnit(pixelsImaginary)};
  }
  static float toUnit(int64 sumA) { return static_cast<float>(sumA) / kUnit; }

  int64 count = 0;
  int64 pixels = 0;
  int64 real = 0, imaginary = 0;
  int64 pixelsReal = 0, pixelsImaginary = 0;
};

}  // namespace

std::complex<float> vfv_Gabor::response(const eim_ByteImage& imageA,
                                        const ets_Float2DVec& positionA,
                                        const ets_Float2DVec& waveA,
                                        float sigmaA, float logPrecisionA) {
  const float decay = static_cast<float>(waveA.norm2()) / (sigmaA * sigmaA);
  if (sigmaA * sigmaA == 0 || !(decay > 0)) return {};
  if (imageA.pixelCount() == 0) return {};
  const auto radius2 = static_cast<float>(2.0 * logPrecisionA / decay);
  const Window across(positionA.x, std::sqrt(radius2), imageA.width());
  const Window down(positionA.y, std::sqrt(radius2), imageA.height());
  const int32 fading = rounded(32768 * std::sqrt(decay / 2.0));
  const std::vector<Line> columns = across.lines(fading);
  const std::vector<Line> rows = down.lines(fading);
  const int64 reach2 = ebs_toInt64(std::nearbyint(radius2 * 4096));

  // Phases wrap around.
  const auto phaseOf = [](float radians) {
    return static_cast<uint32>(rounded(radians * kPhaseUnits));
  };
  const uint32 stepX = phaseOf(waveA.x);
  const uint32 stepY = phaseOf(waveA.y);
  uint32 rowPhase =
      phaseOf(waveA.x * across.offset + waveA.y * down.offset) + 128;

  const auto& sine = tables().sine;
  Sums sums;
  const uint8* row = imageA.row(down.begin) + across.begin;
  for (const Line& line : rows) {
    const int64 rest = reach2 - line.distance2;
    uint32 phase = rowPhase;
    const uint8* pixel = row;
    for (const Line& column : columns) {
      if (column.distance2 < rest) {
        const int32 weight = column.weight * line.weight;
        const uint32 turn = phase >> 8;
        const int32 real =
            (weight * sine[(turn + kTurn / 4) % kTurn] + (1 << 19)) >> 20;
        const int32 imaginary = (weight * sine[turn % kTurn] + (1 << 19)) >> 20;
        ++sums.count;
        sums.pixels += *pixel;
        sums.real += real;
        sums.imaginary += imaginary;
        sums.pixelsReal += real * *pixel;
        sums.pixelsImaginary += imaginary * *pixel;
      }
      ++pixel;
      phase += stepX;
    }
    row += imageA.width();
    rowPhase += stepY;
  }
  return sums.response() * decay;
}

FACE_NAMESPACE_END
