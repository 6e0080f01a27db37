/*
 * Fourier transform of square images whose width is a power of 2, forward or reverse. setWidth()
 * prepares tables that are kept until the width changes. imageTrafo() turns the input into complex
 * numbers and runs transformColumns() twice; each run writes columns as rows, so the second
 * handles the other direction and also turns the image upright again. Spectra have frequency zero
 * in the middle, at width / 2.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/FFT2D.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/AbsPhaseImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr const char* kSignature =
    "void egc_FFT2D::imageTrafo( const eim_Image& inImageA, eim_Image& "
    "outImageA, bool reverseA ) const";

template <typename Pixel>
Pixel toPixel(const ebs_Complex& valueA) {
  return eim_To<Pixel>()(valueA);
}
template <>
uint8 toPixel<uint8>(const ebs_Complex& valueA) {
  // A byte cannot hold a sign or a phase, so it takes the magnitude; the 0.5 is for rounding.
  return eim_cut<uint8>(valueA.abs() + 0.5);
}

}  // namespace

void egc_FFT2D::setWidth(int32 widthA) {
  if (widthA <= 0) throw ert_RangeError("width : widthA < 1");
  if (widthA < 8) {
    throw ert_NotImplementedError(
        "transformXXX : image width < 8: not implemented");
  }
  // A power of 2 has a single bit set: 16 & 15 is 0, but 24 & 23 is 16.
  if ((widthA & (widthA - 1)) != 0) {
    throw ert_RangeError("width : width is not a power of 2 : %d", widthA);
  }
  if (widthA == widthE) return;
  widthE = 0;  // Until there is memory for all of it.
  const auto width = static_cast<size_t>(widthA);
  twiddlesE.clear();
  // Half a turn is enough, as the other half has the same factors with opposite sign, which
  // transformLine() gets by subtracting.
  for (int32 i = 0; i < widthA / 2; ++i) {
    const double angle = 2 * M_PI * i / widthA;
    twiddlesE.emplace_back(static_cast<float>(std::cos(angle)),
                           static_cast<float>(std::sin(angle)));
  }
  reversedBitsE.assign(width, 0);
  for (size_t i = 1; i < width; ++i) {
    // Built from the entry for i / 2. For width 8, entry 3 is 4 / 2 + 4 = 6, as 011 reversed is
    // 110.
    reversedBitsE[i] = reversedBitsE[i / 2] / 2 + (i % 2 != 0 ? widthA / 2 : 0);
  }
  columnsE.size(widthA, widthA);
  widthE = widthA;
}

void egc_FFT2D::imageTrafo(const eim_Image& inImageA, eim_Image& outImageA,
                           bool reverseA) {
  if (inImageA.width() != inImageA.height()) {
    throw ert_RangeError(
        "%s: ( inImageA.width() = %i ) != ( inImageA.height() = %i )",
        kSignature, inImageA.width(), inImageA.height());
  }
  setWidth(inImageA.width());
  eim_ComplexImage image;
  const bool isKnown = eim_visit<eim_ByteImage, eim_FloatImage,
                                 eim_ComplexImage, eim_AbsPhaseImage>(
      inImageA, [&](const auto& inA) { image = inA; });
  if (!isKnown) throw ert_Error("%s: unhandled image type", kSignature);
  transformColumns(image.data, columnsE.data, reverseA);
  transformColumns(columnsE.data, image.data, reverseA);
  // Only the forward transform is scaled, by 1 / 64 for width 8, so that forward and reverse
  // together restore the values.
  const float factor =
      reverseA ? 1
               : 1 / (static_cast<float>(widthE) * static_cast<float>(widthE));
  const bool isFilled =
      eim_visit<eim_ByteImage, eim_FloatImage, eim_ComplexImage,
                eim_AbsPhaseImage>(outImageA, [&](auto& outA) {
        using Pixel = std::decay_t<decltype(*outA.begin())>;
        outA.size(widthE, widthE);
        std::transform(
            image.begin(), image.end(), outA.begin(),
            [factor](const ebs_Complex& valueA) {
              return toPixel<Pixel>({valueA.re * factor, valueA.im * factor});
            });
      });
  if (!isFilled) throw ert_Error("%s: unhandled image type", kSignature);
}

void egc_FFT2D::transformColumns(const ebs_Complex* inA, ebs_Complex* outA,
                                 bool reverseA) const {
  for (int32 column = 0; column < widthE; ++column) {
    transformLine(inA + column, outA + int64{column} * widthE, reverseA);
  }
}

void egc_FFT2D::transformLine(const ebs_Complex* inA, ebs_Complex* outA,
                              bool reverseA) const {
  const int32 half = widthE / 2;
  const float sign = reverseA ? 1 : -1;
  for (int32 i = 0; i < widthE; ++i) {
    // A spectrum has frequency zero in the middle, while the steps below need it first. For width
    // 8, place 0 reads from 4.
    const int32 from = reverseA ? (i + half) % widthE : i;
    outA[reversedBitsE[static_cast<size_t>(i)]] = inA[int64{from} * widthE];
  }
  // Joins neighbouring blocks of 1, 2, 4 and so on. This works in place because the values were
  // stored in bit-reversed order.
  for (int32 size = 1; size < widthE; size *= 2) {
    for (int32 begin = 0; begin < widthE; begin += 2 * size) {
      for (int32 i = 0; i < size; ++i) {
        // Smaller blocks take larger steps through the table. For width 8 and size 2, the step is
        // 4 / 2 = 2, which gives the angles 0 and 90 degrees.
        const ebs_Complex& w =
            twiddlesE[static_cast<size_t>(i * (half / size))];
        ebs_Complex& a = outA[begin + i];
        ebs_Complex& b = outA[begin + i + size];
        // The sign turns b backwards for the forward transform and forwards for the reverse one,
        // with the same table.
        const ebs_Complex turned(w.re * b.re - sign * w.im * b.im,
                                 w.re * b.im + sign * w.im * b.re);
        // b has to be written first, because it needs the old a.
        b = {a.re - turned.re, a.im - turned.im};
        a = {a.re + turned.re, a.im + turned.im};
      }
    }
  }
  // Moves frequency zero from place 0 to the middle, which the reverse transform undoes while
  // reading.
  if (!reverseA) std::swap_ranges(outA, outA + half, outA + half);
}

FACE_NAMESPACE_END
