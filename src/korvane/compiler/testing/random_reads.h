#ifndef KORVANE_COMPILER_TESTING_RANDOM_READS_H_
#define KORVANE_COMPILER_TESTING_RANDOM_READS_H_

#include <string>

#include "korvane/compiler/testing/random_stage.h"

namespace korvane {

struct RandomImage {
  std::string name;
  ElementType type;
  int components = 1;
  bool is_read = false;
  // Only one stage may read an image at a fractional ratio.
  bool is_taken = false;
};

// Elements for each position along an axis.
struct ElementRatio {
  bool IsOne() const { return scale == 1 && divisor == 1; }
  bool IsWhole() const { return scale == 1 || divisor == 1; }

  int scale = 1;
  int divisor = 1;
};

// "[x]", "[x*2+1]" or "[(x*3+-1)/2]".
std::string PlaceOf(const char* axis, const ElementRatio& ratio,
                    const std::string& offset, RandomStage* stage);

// Reads some pixels around each position: single ones, windows, what a zoom
// finds. Adds at least one value to the stage.
void WriteReads(RandomImage* image, RandomStage* stage);

}  // namespace korvane

#endif  // KORVANE_COMPILER_TESTING_RANDOM_READS_H_
