/*
 * Halves and doubles the resolution of images, in a fast and a smooth form. The public functions
 * check their arguments, then hand over to the function for the sample type. The fast forms go
 * straight from source to target, which therefore must be two images. The smooth forms fill a
 * temporary image along one axis and make the target from it along the other. halvedAt and
 * doubledAt work out one pixel of a line and serve rows and columns alike.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/YuvSampling.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelChannels.h"

FACE_NAMESPACE_BEGIN

namespace {

using UVImage = eim_TmplImage<ebs_UVByte>;

// Only for error messages. Pixel types without a specialization get this name.
template <typename Pixel>
constexpr char kClass[] = "eim_ByteImage";
template <>
constexpr char kClass<ebs_UVByte>[] = "eim_UVByteImage";

// Runs before a target is resized, so a refused call leaves it as it was. A wrong type is reported
// even if the images are identical, too.
template <typename Pixel>
void requireUsable(const char* functionA, const eim_TmplImage<Pixel>& sourceA,
                   const eim_TmplImage<Pixel>& targetA,
                   eim_YuvSampleType typeA) {
  const char* error = nullptr;
  if (typeA != eim_UV_SAMPLE_FAST && typeA != eim_UV_SAMPLE_SMOOTH) {
    error = "undefined UV sample type";
  } else if (typeA == eim_UV_SAMPLE_FAST && &sourceA == &targetA) {
    // Resizing the target would change the source before it is read.
    error = "dst and src image are identical";
  }
  if (error == nullptr) return;
  throw ert_Error(
      "eim_SegmLCByteImage::%s( const %s&, %s&, const eim_YuvSampleType& ): %s",
      functionA, kClass<Pixel>, kClass<Pixel>, error);
}

// Rounds up, so 5 gives 3. Adding 1 before the division would overflow for the largest int32.
int32 halfOf(int32 sizeA) { return sizeA / 2 + sizeA % 2; }

template <typename Pixel>
void halveFast(const eim_TmplImage<Pixel>& sourceA,
               eim_TmplImage<Pixel>& targetA) {
  const int32 lastX = sourceA.width() - 1;
  const int32 lastY = sourceA.height() - 1;
  targetA.size(halfOf(sourceA.width()), halfOf(sourceA.height()));
  for (int32 y = 0; y < targetA.height(); ++y) {
    const Pixel* const upper = sourceA.row(2 * y);
    // With an odd height the last row counts twice, as does the last column below. For a width of
    // 5 the last target pixel takes column 4 as left and right.
    const Pixel* const lower = sourceA.row(std::min(2 * y + 1, lastY));
    for (int32 x = 0; x < targetA.width(); ++x) {
      const int32 left = 2 * x;
      const int32 right = std::min(left + 1, lastX);
      // The mean is rounded down: 1, 2, 2 and 2 give 7 >> 2 = 1.
      targetA.pixel(x, y) =
          eim_perChannel([](int32 aA, int32 bA, int32 cA,
                            int32 dA) { return (aA + bA + cA + dA) >> 2; },
                         upper[left], upper[right], lower[left], lower[right]);
    }
  }
}

// The smooth forms go along one axis after the other. Lines are functions that
// give the pixels of a row or column.

template <typename Line>
auto halvedAt(const Line& lineA, int32 indexA, int32 sizeA) {
  // The result is centred on the odd place first + 1, with weights of 1, 2 and 1. For a size of 5,
  // index 0 takes the pixels 0 to 2, index 1 the pixels 2 to 4, and index 2 has only pixel 4.
  const int32 first = 2 * indexA;
  if (first + 2 < sizeA) {
    return eim_perChannel(
        [](int32 aA, int32 bA, int32 cA) { return (aA + 2 * bA + cA) >> 2; },
        lineA(first), lineA(first + 1), lineA(first + 2));
  }
  if (first + 1 < sizeA) {
    return eim_perChannel(
        [](int32 aA, int32 bA) {
          // The mean of the two pixels replaces the missing third, which makes the weights 1.5 and
          // 2.5. So 10 and 20 give (10 + 5 + 40 + 10) >> 2 = 16.
          return (aA + (aA >> 1) + 2 * bA + (bA >> 1)) >> 2;
        },
        lineA(first), lineA(first + 1));
  }
  // For the deduced return type, eim_perChannel has to give back the same type as the line.
  return lineA(first);
}

template <typename Line>
auto doubledAt(const Line& lineA, int32 indexA) {
  if (indexA == 0 || indexA % 2 != 0) return lineA(indexA / 2);
  return eim_perChannel([](int32 aA, int32 bA) { return (aA + bA) >> 1; },
                        lineA(indexA / 2 - 1), lineA(indexA / 2));
}

template <typename Pixel>
void halveSmoothly(const eim_TmplImage<Pixel>& sourceA,
                   eim_TmplImage<Pixel>& targetA) {
  eim_TmplImage<Pixel> narrow;
  narrow.size(halfOf(sourceA.width()), sourceA.height());
  for (int32 y = 0; y < narrow.height(); ++y) {
    const auto row = [&](int32 xA) { return sourceA.pixel(xA, y); };
    for (int32 x = 0; x < narrow.width(); ++x) {
      narrow.pixel(x, y) = halvedAt(row, x, sourceA.width());
    }
  }
  // From here on only narrow is read, so the target may be the source itself.
  targetA.size(narrow.width(), halfOf(narrow.height()));
  for (int32 y = 0; y < targetA.height(); ++y) {
    for (int32 x = 0; x < targetA.width(); ++x) {
      const auto column = [&](int32 yA) { return narrow.pixel(x, yA); };
      targetA.pixel(x, y) = halvedAt(column, y, narrow.height());
    }
  }
}

void doubleFast(const UVImage& sourceA, UVImage& targetA) {
  targetA.size(2 * sourceA.width(), 2 * sourceA.height());
  for (int32 y = 0; y < targetA.height(); ++y) {
    for (int32 x = 0; x < targetA.width(); ++x) {
      // Each source pixel fills a block of 2 x 2.
      targetA.pixel(x, y) = sourceA.pixel(x / 2, y / 2);
    }
  }
}

void doubleSmoothly(const UVImage& sourceA, UVImage& targetA) {
  UVImage high;
  high.size(sourceA.width(), 2 * sourceA.height());
  for (int32 y = 0; y < high.height(); ++y) {
    for (int32 x = 0; x < high.width(); ++x) {
      const auto column = [&](int32 yA) { return sourceA.pixel(x, yA); };
      high.pixel(x, y) = doubledAt(column, y);
    }
  }
  // The source has been read to its end, so it may be resized here as the target.
  targetA.size(2 * high.width(), high.height());
  for (int32 y = 0; y < targetA.height(); ++y) {
    const auto row = [&](int32 xA) { return high.pixel(xA, y); };
    for (int32 x = 0; x < targetA.width(); ++x) {
      targetA.pixel(x, y) = doubledAt(row, x);
    }
  }
}

}  // namespace

template <typename Pixel>
void eim_downsampleBy2(const eim_TmplImage<Pixel>& sourceA,
                       eim_TmplImage<Pixel>& targetA, eim_YuvSampleType typeA) {
  requireUsable("downsampleBy2", sourceA, targetA, typeA);
  if (typeA == eim_UV_SAMPLE_FAST) {
    halveFast(sourceA, targetA);
  } else {
    halveSmoothly(sourceA, targetA);
  }
}

// Other pixel types do not link unless they are added here.
template void eim_downsampleBy2(const eim_TmplImage<ebs_UVByte>&,
                                eim_TmplImage<ebs_UVByte>&, eim_YuvSampleType);
template void eim_downsampleBy2(const eim_TmplImage<uint8>&,
                                eim_TmplImage<uint8>&, eim_YuvSampleType);

void eim_upsampleBy2(const UVImage& sourceA, UVImage& targetA,
                     eim_YuvSampleType typeA) {
  requireUsable("upsampleBy2", sourceA, targetA, typeA);
  if (typeA == eim_UV_SAMPLE_FAST) {
    doubleFast(sourceA, targetA);
  } else {
    doubleSmoothly(sourceA, targetA);
  }
}

FACE_NAMESPACE_END
