#ifndef KORVANE_COMPILER_TRANSLATION_POINTER_UPDATE_INSERTION_H_
#define KORVANE_COMPILER_TRANSLATION_POINTER_UPDATE_INSERTION_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Tells line buffers how far a program has got with an image. Each has pointers
// to the place where its reader, and its writer, go on: what lies before them
// is free for new rows, or ready for the next stage. Where a sheet's own
// transfer can move its pointer, it does; elsewhere a consume or commit
// follows, and others at the end of each row of sheets and of the image.
//
// Nothing comes for buffers whose pointers the program moves already. The
// program's properties name those that are moved by their transfers.
class PointerUpdateInsertion final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_POINTER_UPDATE_INSERTION_H_
