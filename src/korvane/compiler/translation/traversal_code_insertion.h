#ifndef KORVANE_COMPILER_TRANSLATION_TRAVERSAL_CODE_INSERTION_H_
#define KORVANE_COMPILER_TRANSLATION_TRAVERSAL_CODE_INSERTION_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// A block that begins with "if <- __preamble;" runs once, before all positions.
// It must be the first one.
inline constexpr char kPreamble[] = "__preamble";

// Lets a program walk over its image by itself, row by row: a loop over x in a
// loop over y, whose counters are the processor's position. The host tells
// where they begin and end. The program must not end with a terminate.
class TraversalCodeInsertion final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_TRAVERSAL_CODE_INSERTION_H_
