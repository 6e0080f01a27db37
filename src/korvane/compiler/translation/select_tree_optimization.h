#ifndef KORVANE_COMPILER_TRANSLATION_SELECT_TREE_OPTIMIZATION_H_
#define KORVANE_COMPILER_TRANSLATION_SELECT_TREE_OPTIMIZATION_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Reads one pixel where a program reads several and then chooses among them:
//
//   input t0 <- __in[x][y][0];          sel st0 <- sp0, 0, 1;
//   input t1 <- __in[x][y+1][0];   →    input t2 <- __in[x][y+st0][0];
//   sel t2 <- sp0, t0, t1;
//
// All lanes must choose alike.
class SelectTreeOptimization final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_SELECT_TREE_OPTIMIZATION_H_
