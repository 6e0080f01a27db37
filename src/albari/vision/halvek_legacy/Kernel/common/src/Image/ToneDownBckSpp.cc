/*
 * Fades what lies outside a region towards one background tone. The calls with two images copy the
 * source first; then each returns if nothing would fade, samples the tone, and blends the pixels
 * outside by the factor to the power of their distance. Borders and rectangles share fadeFrom(),
 * which needs one weight per column and row. Polygons go through fadeAround(), where an EdgeRegion
 * for each edge writes its part from an unchanged copy. The tone has to be known before the first
 * pixel is written, since in place the samples themselves may fade.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ToneDownBckSpp.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"

FACE_NAMESPACE_BEGIN

namespace {

// A pixel that keeps less of its contrast counts as background.
constexpr double kFaded = 0.1;

// Without pixels the value is 0. toneInside() and the rectangle's suppress() ask isEmpty() first,
// to sample elsewhere instead of fading towards 0.
class Mean {
 public:
  void add(double valueA) {
    sumE += valueA;
    ++countE;
  }
  bool isEmpty() const { return countE == 0; }
  double value() const { return isEmpty() ? 0 : sumE / countE; }

 private:
  double sumE = 0;
  int32 countE = 0;
};

// Blends a pixel with the tone: the weight 1 keeps the pixel, 0 gives the bare tone. With the
// factor 0.5 the distance 2 weighs 0.25, so 200 over a tone of 100 becomes 0.75 * 100 + 0.25 * 200
// = 125.
struct Fade {
  // What is left of the contrast at a distance.
  double weight(double distanceA) const { return std::pow(factor, distanceA); }

  template <typename Pixel>
  Pixel operator()(Pixel pixelA, double weightA) const {
    return eim_cut<Pixel>((1 - weightA) * tone + weightA * pixelA);
  }

  double factor;
  double tone;
};

// Calls the function with the image as what it is. False if that has no tones.
template <typename Function>
bool visitTones(eim_Image& imageA, const Function& functionA) {
  return eim_visit<eim_ByteImage, eim_FloatImage>(imageA, functionA);
}

// The outermost pixels of a rectangle, which may lie outside the image.
struct Outline {
  // Inclusive, and in 64 bits so that shrinking a rectangle or taking its width cannot overflow.
  int64 left, top, right, bottom;
};

// Takes the two rows, then the two columns, so the corners count twice. Each line is clipped to
// the image; if nothing is left, the mean is empty.
template <typename Image>
Mean meanOf(const Outline& outlineA, const Image& imageA) {
  const int64 lastColumn = imageA.width() - 1;
  const int64 lastRow = imageA.height() - 1;
  Mean mean;
  const auto add = [&](int64 x, int64 y) {
    mean.add(imageA.pixel(static_cast<int32>(x), static_cast<int32>(y)));
  };
  for (const int64 y : {outlineA.top, outlineA.bottom}) {
    if (y < 0 || y > lastRow) continue;
    const int64 end = std::min(outlineA.right, lastColumn);
    for (int64 x = std::max<int64>(outlineA.left, 0); x <= end; ++x) add(x, y);
  }
  for (const int64 x : {outlineA.left, outlineA.right}) {
    if (x < 0 || x > lastColumn) continue;
    const int64 end = std::min(outlineA.bottom, lastRow);
    for (int64 y = std::max<int64>(outlineA.top, 0); y <= end; ++y) add(x, y);
  }
  return mean;
}

template <typename Image>
double toneOfBorder(const Image& imageA) {
  const Outline border = {0, 0, imageA.width() - 1, imageA.height() - 1};
  return meanOf(border, imageA).value();
}

// So many pixels inside the image's border. Leaves some of the corners out, as
// trained models expect.
template <typename Image>
double toneInside(int32 distanceA, const Image& imageA) {
  const int32 right = imageA.width() - 1 - distanceA;
  const int32 bottom = imageA.height() - 1 - distanceA;
  Mean mean;
  // For 10 x 10 pixels and the distance 2, right and bottom are 7. x runs from 2 to 6 and y from 3
  // to 5, which gives 2 * 5 + 2 * 3 = 16 of the ring's 20 pixels.
  for (int32 x = distanceA; x < right; ++x) {
    mean.add(imageA.pixel(x, distanceA));
    mean.add(imageA.pixel(x, bottom));
  }
  for (int32 y = distanceA + 1; y < bottom - 1; ++y) {
    mean.add(imageA.pixel(distanceA, y));
    mean.add(imageA.pixel(right, y));
  }
  // For 10 x 10 pixels and the distance 5, right and bottom are 4 and neither loop runs, so the
  // border has to give the tone.
  return mean.isEmpty() ? toneOfBorder(imageA) : mean.value();
}

// The weights along one axis. Both ends of the outline fade by one step, and
// what is outside by another one for each pixel that it is away. Inside, they
// are not below 1.
std::vector<double> axisWeights(int64 firstA, int64 lastA, int32 sizeA,
                                const Fade& fadeA) {
  std::vector<double> weights(sizeA);
  for (int32 i = 0; i < sizeA; ++i) {
    // The larger difference is that of the nearer end, and negative inside. For an outline from 1
    // to 8, pixel 0 gets max(1, -8) + 1 = 2, pixel 1 gets 1, and pixel 2 gets 0, which weighs 1.
    const int64 distance = std::max(firstA - i, i - lastA) + 1;
    weights[i] = fadeA.weight(static_cast<double>(distance));
  }
  return weights;
}

// By the axis along which a pixel is further away.
template <typename Image>
void fadeFrom(const Outline& outlineA, const Fade& fadeA, Image& imageA) {
  const std::vector<double> columns =
      axisWeights(outlineA.left, outlineA.right, imageA.width(), fadeA);
  const std::vector<double> rows =
      axisWeights(outlineA.top, outlineA.bottom, imageA.height(), fadeA);
  for (int32 y = 0; y < imageA.height(); ++y) {
    auto* const row = imageA.row(y);
    for (int32 x = 0; x < imageA.width(); ++x) {
      const double weight = std::min(columns[x], rows[y]);
      // Weights from 1 up mean inside. Blending with them would raise the contrast, and the factor
      // 0 even gives infinite ones there.
      if (weight < 1) row[x] = fadeA(row[x], weight);
    }
  }
}

using Corners = std::vector<ets_Double2DVec>;

// Away from the polygon, if its corners are in order.
ets_Double2DVec outward(const ets_Double2DVec& edgeA) {
  // A quarter turn: the edge from (3, 12) to (3, 16) is (0, 4), its normal (-1, 0). An edge
  // without length has no direction, so repeated corners must be gone before.
  ets_Double2DVec normal(-edgeA.y, edgeA.x);
  return normal.normalize();
}

// In the order that outward() needs, and without repetitions.
Corners cornersOf(const ets_IntPolygon& polygonA) {
  Corners corners;
  const auto isLast = [&corners](const ets_Double2DVec& cornerA) {
    return !corners.empty() && (corners.back() - cornerA).norm2() == 0;
  };
  // The outline closes by itself, so a final corner equal to the first would make an edge without
  // length, just as two equal ones in a row.
  for (const ets_Int2DVec& corner : polygonA) {
    if (!isLast(corner)) corners.push_back(corner);
  }
  while (corners.size() > 1 && isLast(corners.front())) corners.pop_back();

  // Twice the signed area. (3, 12), (3, 16), (6, 16), (6, 12) gives 12 - 48 - 24 + 36 = -24 and
  // stays; the other way round it is 24 and gets reversed.
  double area = 0;
  for (size_t i = 0; i < corners.size(); ++i) {
    const ets_Double2DVec& next = corners[(i + 1) % corners.size()];
    area += corners[i].x * next.y - next.x * corners[i].y;
  }
  if (area >= 0) std::reverse(corners.begin(), corners.end());
  return corners;
}

// Either at the corners, or so far outside that pixels have faded.
template <typename Image>
double toneAround(const Corners& cornersA, eim_PixelAvgType typeA,
                  double reachA, const Image& imageA) {
  const double lastColumn = imageA.width() - 1;
  const double lastRow = imageA.height() - 1;
  Mean mean;
  const auto add = [&](const ets_Double2DVec& position) {
    mean.add(imageA.pixel(static_cast<int32>(position.x),
                          static_cast<int32>(position.y)));
  };
  // The last corner comes before the first, so each corner has an edge that ends at it. There must
  // be at least one corner.
  ets_Double2DVec previous = cornersA.back();
  for (const ets_Double2DVec& corner : cornersA) {
    if (typeA == eim_PIXEL_AVG_BACKGROUND) {
      // Goes along the normal of the edge that ends here. Clamping comes before the cast to int32,
      // because the reach is huge for factors near 1. It needs an image with pixels, or its bounds
      // would be out of order.
      const ets_Double2DVec sample =
          corner + outward(corner - previous) * reachA;
      add({std::clamp(sample.x, 0.0, lastColumn),
           std::clamp(sample.y, 0.0, lastRow)});
    } else if (typeA != eim_PIXEL_AVG_NODES) {
      eim_string(typeA);  // Raises.
    } else if (corner.x >= 0 && corner.x <= lastColumn && corner.y >= 0 &&
               corner.y <= lastRow) {
      add(corner);
    }
    previous = corner;
  }
  // This is 0 if the corners are to give the tone and none of them is inside the image.
  return mean.value();
}

// The part of a row between two positions; empty if they are the wrong way
// round.
struct Span {
  // Keeps what lies on that side of the line through a point to which the
  // vector across the line points.
  void cut(const ets_Double2DVec& pointA, const ets_Double2DVec& acrossA) {
    // Kept is each x with acrossA.x * (x - pointA.x) >= offset; dividing by a negative acrossA.x
    // makes that an upper bound. For the point (3, 12), the vector (-1, 1) and row 10, offset is 2
    // and last becomes at most 3 - 2 = 1.
    const double offset = acrossA.y * (pointA.y - y);
    if (acrossA.x > 0) {
      first = std::max(first, pointA.x + offset / acrossA.x);
    } else if (acrossA.x < 0) {
      last = std::min(last, pointA.x + offset / acrossA.x);
    } else if (offset > 0) {
      // The line is parallel to the row, and the row is on its wrong side. As first starts at 0
      // and can only grow, the span stays empty.
      last = -1;
    }
  }

  int32 y;
  double first;
  double last;
};

// What fades from one edge of a polygon: all that lies beyond it, up to the
// lines that halve the angles at its ends.
class EdgeRegion {
 public:
  // Needs the corners as cornersOf() returns them, three or more. Indices wrap around, so
  // direction(cornersA.size() - 1) is that of the edge before.
  EdgeRegion(const Corners& cornersA, size_t edgeA) {
    const auto corner = [&](size_t index) {
      return cornersA[(edgeA + index) % cornersA.size()];
    };
    const auto direction = [&](size_t index) {
      return (corner(index + 1) - corner(index)).normalize();
    };
    const ets_Double2DVec along = direction(0);
    startE = corner(0);
    endE = corner(1);
    outwardE = outward(along);
    // The sum of two unit vectors along neighbouring edges is perpendicular to the line that
    // halves their angle. It points onwards along the outline: into the region at its start, out
    // of it at its end, hence the -1.
    fromStartE = direction(cornersA.size() - 1) + along;
    fromEndE = (along + direction(1)) * -1;
  }

  // Regions share pixels on their common lines and can overlap. Reading from originalA keeps such
  // pixels from fading twice; the last edge that writes one decides.
  template <typename Image>
  void fade(const Image& originalA, const Fade& fadeA, Image& imageA) const {
    for (int32 y = 0; y < imageA.height(); ++y) {
      // Cuts only narrow the span, so one that is not empty has both ends within the row.
      Span span = {y, 0, imageA.width() - 1.0};
      span.cut(startE, outwardE);
      span.cut(startE, fromStartE);
      span.cut(endE, fromEndE);
      if (span.first > span.last) continue;
      fadeRow(originalA.row(y), span, fadeA, imageA.row(y));
    }
  }

 private:
  double distance(int32 xA, int32 yA) const {
    return outwardE.dotPrd(ets_Double2DVec(xA, yA) - startE);
  }

  template <typename Pixel>
  void fadeRow(const Pixel* originalA, const Span& spanA, const Fade& fadeA,
               Pixel* rowA) const {
    // Truncation may give a pixel just before the edge, on the polygon's side. Its distance is
    // negative, and it is left out.
    int32 x = static_cast<int32>(spanA.first);
    const int32 last = static_cast<int32>(spanA.last);
    // Counted before a pixel is left out: from 2 to 6 there are 4 steps, and without pixel 2 the
    // way from 3 to 6 is still divided by 4.
    const int32 steps = last - x;
    if (distance(x, spanA.y) < 0) ++x;
    // After a pixel that is left out the steps are a little short. Trained
    // models expect that.
    double fromEdge = distance(x, spanA.y);
    const double step =
        steps > 0 ? (distance(last, spanA.y) - fromEdge) / steps : 0;
    for (; x <= last; ++x, fromEdge += step) {
      // Rounding can bring fromEdge slightly below 0, where the weight would exceed 1.
      rowA[x] = fadeA(originalA[x], fadeA.weight(std::max(fromEdge, 0.0)));
    }
  }

  ets_Double2DVec startE, endE;
  // Across the three lines, into the region.
  ets_Double2DVec outwardE, fromStartE, fromEndE;
};

}  // namespace

ebs_Object& eim_ToneDownBckSpp::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<eim_ToneDownBckSpp>(objectA);
}

// The order and the labels have to match those in read().
esm_OutStream& eim_ToneDownBckSpp::write(esm_OutStream& outA) const {
  eim_BackgrSuppr::write(outA);
  outA << ebs_version100();
  if (!outA.isText()) return outA << toneDecFactorE << pixelAvgType;
  return outA << "tone decrease factor per pixel = " << toneDecFactorE
              << "\npixel average type = " << pixelAvgType << "\n";
}

esm_InStream& eim_ToneDownBckSpp::read(esm_InStream& inA) {
  ebs_ClassId stored;
  // Only peeks, so after an old text the stream still stands before the other object.
  stored.peek(inA);
  if (!stored.isDerivedFrom(staticClassId())) {
    constexpr char kOldFormat[] =
        "esm_InStream& eim_ToneDownBckSpp::read( esm_InStream& inA ): old "
        "format detected";
    if (!inA.isText()) throw ert_Error(kOldFormat);
    ert_warn(kOldFormat);  // These texts go on without the suppressor.
    return inA;
  }
  eim_BackgrSuppr::read(inA);
  ebs_Version version;
  inA >> version;
  ebs_version100().checkNewer(version, staticClassId());
  // Both values are read and the factor is checked before either setting changes, so a failure
  // here leaves the two as they were.
  double factor;
  eim_PixelAvgType type;
  ebs_readField(inA, "tone decrease factor per pixel =", factor);
  ebs_readField(inA, "pixel average type =", type);
  toneDecFactor(factor);
  pixelAvgType = type;
  return inA;
}

void eim_ToneDownBckSpp::toneDecFactor(double toneDecFactorA) {
  // Negated so that NaN, for which both comparisons are false, raises too.
  if (!(toneDecFactorA >= 0 && toneDecFactorA <= 1)) {
    throw ert_RangeError(
        "void eim_ToneDownBckSpp::toneDecFactor( double toneDecFactorA ): %g "
        "is not between 0 and 1",
        toneDecFactorA);
  }
  toneDecFactorE = toneDecFactorA;
}

// How far from the region pixels have faded.
double eim_ToneDownBckSpp::reach() const {
  // Solves factor ^ distance = kFaded: 10.3 pixels for 0.8, 3.3 for 0.5, and 0 for the factor 0.
  // The factor 1 would divide by 0, so callers return before.
  return std::log(kFaded) / std::log(toneDecFactorE);
}

// The same along a diagonal.
int32 eim_ToneDownBckSpp::sampleDistance(int32 maxA) const {
  // For 0.8 this is 10.3 * 0.707 = 7.3, cut to 7. The limit is applied before the cast, as the
  // reach may not fit in int32.
  return static_cast<int32>(std::min<double>(reach() * M_SQRT1_2, maxA));
}

void eim_ToneDownBckSpp::suppress(eim_Image& imageA, int32 widthA) const {
  suppress(imageA, widthA, imageA);
}

void eim_ToneDownBckSpp::suppress(const eim_Image& srcImageA, int32 widthA,
                                  eim_Image& dstImageA) const {
  // Comes before the checks, so the target holds the source even if nothing fades. From here on
  // the target's type counts.
  if (&dstImageA != &srcImageA) dstImageA = srcImageA;
  const int32 width = dstImageA.width();
  const int32 height = dstImageA.height();
  // At most half the image, so opposite bands cannot overlap.
  const int32 band = std::min({widthA, width / 2, height / 2});
  if (band <= 0 || toneDecFactorE == 1) return;
  const bool hasTones = visitTones(dstImageA, [&](auto& image) {
    const Fade fade = {toneDecFactorE, toneInside(sampleDistance(band), image)};
    // The outline is the innermost row or column that fades: with 10 columns and a band of 2,
    // columns 1 and 8 fade by one step, 0 and 9 by two.
    fadeFrom({band - 1, band - 1, width - band, height - band}, fade, image);
  });
  if (hasTones) return;
  throw ert_Error(
      "void eim_ToneDownBckSpp::computeAvgBackgroundGrayValue( const "
      "eim_Image& imageA, int32 borderDistanceA ) const: unsupported image "
      "type \"%s\"",
      eim_string(dstImageA.type()).c_str());
}

void eim_ToneDownBckSpp::suppress(eim_Image& imageA, const ets_IntRect& rectA,
                                  int32 widthA) const {
  suppress(imageA, rectA, widthA, imageA);
}

void eim_ToneDownBckSpp::suppress(const eim_Image& srcImageA,
                                  const ets_IntRect& rectA, int32 widthA,
                                  eim_Image& dstImageA) const {
  if (&dstImageA != &srcImageA) dstImageA = srcImageA;
  const Outline rect = {rectA.vecMin.x, rectA.vecMin.y, rectA.vecMax.x,
                        rectA.vecMax.y};
  const auto shrunk = [&rect](int32 distance) -> Outline {
    return {rect.left + distance, rect.top + distance, rect.right - distance,
            rect.bottom - distance};
  };
  // At most half the rectangle, so that shrinking cannot turn it inside out. Swapped corners give
  // a negative band, and nothing fades.
  const int32 band =
      static_cast<int32>(std::min({int64{widthA}, (rect.right - rect.left) / 2,
                                   (rect.bottom - rect.top) / 2}));
  if (band <= 0 || dstImageA.pixelCount() == 0 || toneDecFactorE == 1) return;
  const bool hasTones = visitTones(dstImageA, [&](auto& image) {
    const Mean mean = meanOf(shrunk(sampleDistance(band)), image);
    const double tone = mean.isEmpty() ? toneOfBorder(image) : mean.value();
    // Fading goes on beyond rectA up to the image's edges; the band only says how far inside rectA
    // it begins.
    fadeFrom(shrunk(band), {toneDecFactorE, tone}, image);
  });
  if (hasTones) return;
  throw ert_Error(
      "void eim_ToneDownBckSpp::computeAvgBackgroundGrayValue( const "
      "eim_Image& imageA, const ets_IntRect& rectA, int32 distanceA ) const: "
      "unsupported image type \"%s\"",
      eim_string(dstImageA.type()).c_str());
}

void eim_ToneDownBckSpp::suppress(eim_Image& imageA,
                                  const ets_IntPolygon& polygonA) const {
  // Comes before the early returns in fadeAround(), so other types raise even if nothing would
  // fade.
  if (ebs_cast<eim_ByteImage>(imageA) == nullptr) {
    throw ert_Error(
        "eim_ToneDownBckSpp::suppress( eim_Image& imageA, const "
        "ets_IntPolygon& polygonA ): image type \"%s\" not supported",
        eim_string(imageA.type()).c_str());
  }
  fadeAround(polygonA, imageA);
}

void eim_ToneDownBckSpp::suppress(const eim_Image& srcImageA,
                                  const ets_IntPolygon& polygonA,
                                  eim_Image& dstImageA) const {
  if (&dstImageA == &srcImageA) {
    suppress(dstImageA, polygonA);
    return;
  }
  dstImageA = srcImageA;
  fadeAround(polygonA, dstImageA);
}

void eim_ToneDownBckSpp::fadeAround(const ets_IntPolygon& polygonA,
                                    eim_Image& imageA) const {
  const Corners corners = cornersOf(polygonA);
  // Has to precede the sampling, which needs corners, pixels and a factor below 1.
  if (corners.size() < 3 || imageA.pixelCount() == 0 || toneDecFactorE == 1) {
    return;
  }
  // Each edge goes through all rows, so the time grows with corners times height.
  if (corners.size() > eim_MAX_OUTLINE) {
    throw ert_Error(
        "eim_ToneDownBckSpp::suppress( const eim_Image&, const "
        "ets_IntPolygon& ): an outline of %zu corners is too long",
        corners.size());
  }
  const bool hasTones = visitTones(imageA, [&](auto& image) {
    const auto original = image;
    // An unknown pixelAvgType raises here, before a pixel has faded.
    const Fade fade = {toneDecFactorE,
                       toneAround(corners, pixelAvgType, reach(), original)};
    for (size_t edge = 0; edge < corners.size(); ++edge) {
      EdgeRegion(corners, edge).fade(original, fade, image);
    }
  });
  if (hasTones) return;
  throw ert_Error(
      "eim_ToneDownBckSpp::computeAvgBackgroundGrayValue( const eim_Image&, "
      "const ets_IntPolygon& ): image type \"%s\" not supported",
      eim_string(imageA.type()).c_str());
}

FACE_NAMESPACE_END
