/*
 * Computes features that weigh cells by a fixed pattern and look up the result in 16 bins. The
 * shape number is the index of both the patterns and the corner weights, which are derived from
 * them at compile time. To activate a feature, the pixel sums at the corners are added up, scaled
 * and shifted into a bin number. Turning a feature looks for the turned pattern in the same table,
 * so the number changes and not the table.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Rect.h"

#include <algorithm>

FACE_NAMESPACE_BEGIN

namespace {

// The last argument that falls into bin 15, as each bin spans 1 << 24.
constexpr int32 kMaxOffset = 0x0fffffff;

struct Pattern {
  int32 columns, rows;
  std::array<int32, 9> weights;  // Row by row.
};

// Files store the index, so the order must stay. But for the last pattern, the weights add up to
// 0, which cancels even brightness. Weights that a pattern does not use are 0, and find compares
// these too.
constexpr Pattern kPatterns[] = {
    {2, 1, {1, -1}},
    {3, 1, {1, -2, 1}},
    {4, 1, {1, -1, -1, 1}},
    {1, 2, {1, -1}},
    {1, 3, {1, -2, 1}},
    {1, 4, {1, -1, -1, 1}},
    {3, 3, {1, 1, 1, 1, -8, 1, 1, 1, 1}},
    {2, 2, {1, -1, -1, 1}},
    {2, 2, {1, -3, 1, 1}},
    {2, 2, {1, 1, 1, -3}},
    {2, 2, {1, 1, -3, 1}},
    {2, 2, {-3, 1, 1, 1}},
    {3, 2, {1, -5, 1, 1, 1, 1}},
    {3, 2, {1, 1, 1, 1, -5, 1}},
    {2, 3, {1, 1, 1, -5, 1, 1}},
    {2, 3, {1, 1, -5, 1, 1, 1}},
    {3, 2, {1, -1, 1, -1, 1, -1}},
    {2, 3, {1, -1, -1, 1, 1, -1}},
    {1, 1, {1}},
};
constexpr int32 kPatternCount = 19;
static_assert(std::size(kPatterns) == kPatternCount);

// The same by the corners of the cells, as the sums of pixels need it.
struct CornerWeights {
  explicit constexpr CornerWeights(const Pattern& patternA) {
    for (int32 row = 0; row <= patternA.rows; ++row) {
      for (int32 column = 0; column <= patternA.columns; ++column) {
        // Each cell adds its weight at two of its corners and takes it off at the other two. For
        // {1, -1} side by side, the upper corners get 1, -2, 1 and the lower ones -1, 2, -1.
        const int32 weight =
            at(patternA, column, row) - at(patternA, column - 1, row) -
            at(patternA, column, row - 1) + at(patternA, column - 1, row - 1);
        if (weight != 0) corners[count++] = {column, row, weight};
      }
    }
  }
  static constexpr int32 at(const Pattern& patternA, int32 columnA,
                            int32 rowA) {
    const bool isInside = columnA >= 0 && columnA < patternA.columns &&
                          rowA >= 0 && rowA < patternA.rows;
    return isInside ? patternA.weights[rowA * patternA.columns + columnA] : 0;
  }

  struct Corner {
    int32 column = 0, row = 0, weight = 0;
  };
  // Enough for 3 x 3 cells, which have 4 x 4 corners, more than the other patterns.
  Corner corners[16];
  int32 count = 0;
};

template <size_t... kIndices>
constexpr std::array<CornerWeights, kPatternCount> cornerWeights(
    std::index_sequence<kIndices...>) {
  return {CornerWeights(kPatterns[kIndices])...};
}

constexpr std::array<CornerWeights, kPatternCount> kCornerWeights =
    cornerWeights(std::make_index_sequence<kPatternCount>());

Pattern turned(const Pattern& patternA, vbs_Turn turnA) {
  Pattern turned = patternA;
  if (turnA == vbs_TURN_RIGHT || turnA == vbs_TURN_LEFT) {
    std::swap(turned.columns, turned.rows);
  }
  for (int32 i = 0; i < patternA.columns * patternA.rows; ++i) {
    const vbs_Cell cell =
        vbs_Cell{i % patternA.columns, i / patternA.columns}.turned(
            turnA, patternA.columns, patternA.rows);
    turned.weights[cell.row * turned.columns + cell.column] =
        patternA.weights[i];
  }
  return turned;
}

// The number of a pattern, or the count if there is none.
int32 find(const Pattern& patternA) {
  int32 number = 0;
  for (const Pattern& pattern : kPatterns) {
    if (patternA.columns == pattern.columns && patternA.rows == pattern.rows &&
        patternA.weights == pattern.weights) {
      break;
    }
    ++number;
  }
  return number;
}

}  // namespace

esm_OutStream& vbs_Shape::write(esm_OutStream& outA) const {
  if (outA.isText()) return outA << number << " color = " << color;
  // Color must be below 4, or it would spill into the number. Number 5 with color 2 becomes 22,
  // and reading takes 22 / 4 and 22 % 4 apart again.
  return outA << static_cast<uint8>(number * 4 + color);
}

esm_InStream& vbs_Shape::read(esm_InStream& inA) {
  if (inA.isText()) {
    inA >> number;
    inA.expect("color =");
    return inA >> color;
  }
  uint8 both;
  inA >> both;
  number = both / 4;
  color = both % 4;
  return inA;
}

// To be asked before the methods below, which use the number as an index without a check.
bool vbs_Rect::isKnown() const { return shape.number < kPatternCount; }

bool vbs_Rect::fits(int32 widthA, int32 heightA) const {
  const Pattern& pattern = kPatterns[shape.number];
  return vbs_Grid::fits(pattern.columns, pattern.rows, widthA, heightA);
}

void vbs_Rect::turn(vbs_Turn turnA, int32 widthA, int32 heightA) {
  const Pattern& pattern = kPatterns[shape.number];
  vbs_Grid::turn(turnA, pattern.columns, pattern.rows, widthA, heightA);
  Pattern after = turned(pattern, turnA);
  int32 number = find(after);
  if (number == kPatternCount) {
    // The opposite exists, for which the bins change places.
    for (int32& cellWeight : after.weights) cellWeight = -cellWeight;
    // If {1, -1} comes out as {-1, 1} in a column, for example, the negated weights are those of
    // number 3.
    number = find(after);
    std::reverse(activation.table.begin(), activation.table.end());
    // The weight has no sign, so the argument is mirrored through the offset instead. With the new
    // pattern it is kMaxOffset minus the old one: 0x01000000 in bin 1 becomes 0x0effffff in bin
    // 14, where the reversed table has the same value.
    offset = static_cast<int32>(kMaxOffset - static_cast<uint32>(offset));
  }
  shape.number = static_cast<uint8>(number);
}

int32 vbs_Rect::activate(const vbs_Window& windowA, int32 factorA) const {
  const CornerWeights& weights = kCornerWeights[shape.number];
  // Wraps around like the pixel sums, so that only the final argument has to fit into 32 bits with
  // its sign.
  uint32 sum = 0;
  for (int32 i = 0; i < weights.count; ++i) {
    const CornerWeights::Corner& corner = weights.corners[i];
    sum +=
        corner.weight * *windowA.at(x + corner.column * w, y + corner.row * h);
  }
  const int32 argument =
      static_cast<int32>(offset + sum * weight * static_cast<uint32>(factorA));
  // The upper bits choose the bin: 0x03000000 gives 3. Negative arguments go to bin 0, those above
  // kMaxOffset to bin 15.
  return activation[std::clamp(argument >> 24, 0, 15)];
}

FACE_NAMESPACE_END
