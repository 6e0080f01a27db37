/*
 * Fills the border outwards from the inner rectangle, a line at a time, in 16-bit fixed point.
 * Each line is made from the one just finished, so smoothing and greying add up with the distance.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Border.h"

#include <algorithm>

FACE_NAMESPACE_BEGIN

namespace {

// A line of the border: the one next to it, smoothed and closer to grey.
class Fading {
 public:
  explicit Fading(float softeningA)
      : partE(static_cast<uint32>(softeningA * 65536)),
        greyE(static_cast<uint32>((1.0 - softeningA) * 128 * 65536)) {}

  void operator()(const uint8* fromA, uint8* toA, int64 stepA,
                  int32 countA) const {
    for (int32 i = 0; i < countA; ++i) {
      const uint8 before = fromA[stepA * std::max(i - 1, 0)];
      const uint8 after = fromA[stepA * std::min(i + 1, countA - 1)];
      const bool isEnd = i == 0 || i == countA - 1;
      // A sum of two pixels, hence the shift by 17 below. With a softening of 0.5, neighbours 100
      // and 200 give 150 / 2 + 64 = 139. Ends have one neighbour and count themselves twice.
      const uint32 sum = isEnd ? 2u * fromA[stepA * i] : before + after;
      toA[stepA * i] = static_cast<uint8>((sum * partE + 2 * greyE) >> 17);
    }
  }

 private:
  const uint32 partE, greyE;
};

}  // namespace

// Rows above and below the image first, then whole columns.
void vbs_softenBorder(const vbs_BytePlane& planeA, const ets_IntRect& innerA,
                      float softeningA) {
  const Fading fade(softeningA);
  const ets_Int2DVec& begin = innerA.vecMin;
  const ets_Int2DVec& end = innerA.vecMax;
  const auto fadeRow = [&](int32 fromA, int32 toA) {
    fade(planeA.at(begin.x, fromA), planeA.at(begin.x, toA), planeA.xStep,
         innerA.width());
  };
  const auto fadeColumn = [&](int32 fromA, int32 toA) {
    fade(planeA.at(fromA, 0), planeA.at(toA, 0), planeA.yStep, planeA.height);
  };
  // The loops must run away from the inner part, to read finished lines only. Columns span the
  // full height and so fill the corners from rows done before.
  for (int32 y = begin.y; y > 0; --y) fadeRow(y, y - 1);
  for (int32 y = end.y; y < planeA.height; ++y) fadeRow(y - 1, y);
  for (int32 x = begin.x; x > 0; --x) fadeColumn(x, x - 1);
  for (int32 x = end.x; x < planeA.width; ++x) fadeColumn(x - 1, x);
}

FACE_NAMESPACE_END
