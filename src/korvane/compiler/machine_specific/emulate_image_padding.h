#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_IMAGE_PADDING_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_IMAGE_PADDING_H_

#include "korvane/compiler/translation/base_translation.h"

// Sheets that reach beyond the edge of an image, for processors that only load
// what lies inside. Each such load becomes four: two along each axis, for the
// part inside and the one beyond. Sheets that are longer than their image have
// more parts. Loads run only where their part isn't empty, and each adds to
// what those before it have loaded.
namespace korvane::translation {

// Beyond the edge lies the mirrored image, with the outermost elements twice
// (MIRROR_IMAGE) or once (MIRROR_INTERIOR).
class EmulateMirrorPadding final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

// Beyond the edge lies the same image again.
class EmulateRepeatImagePadding final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_IMAGE_PADDING_H_
