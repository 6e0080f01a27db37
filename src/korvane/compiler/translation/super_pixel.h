#ifndef KORVANE_COMPILER_TRANSLATION_SUPER_PIXEL_H_
#define KORVANE_COMPILER_TRANSLATION_SUPER_PIXEL_H_

#include <cstdint>

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/compiler/translation/sub_pixel.h"

namespace korvane::translation {

// Lets each lane work on a block of pixels, one after the other: position p
// then stands for the pixels from p * factor on. A program that reads only one
// pixel of an image loads the whole block at first, and all pixels of a block
// are written at the end.
//
// Programs whose accesses divide positions only work on the first pixel of each
// block. Not for programs that walk over the image by themselves.
class SuperPixel final : public BaseTranslation {
 public:
  SuperPixel(Program* program, const PixelFactor& pixels_per_lane)
      : BaseTranslation(program), factor_(pixels_per_lane) {}
  void Translate() override;

 private:
  const PixelFactor factor_;
};

// Whether such a program writes the same picture. Blocks of 32-bit elements
// cannot wait in registers, and tables with an entry for each lane have none
// for each of its pixels.
bool CanUseSuperPixels(const Program& program,
                       const PixelFactor& pixels_per_lane);

// What the program's author asks for, on both axes.
int32_t GetSupersampleRate(const Program& program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_SUPER_PIXEL_H_
