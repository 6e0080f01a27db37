#ifndef KORVANE_COMPILER_TRANSLATION_SUB_PIXEL_H_
#define KORVANE_COMPILER_TRANSLATION_SUB_PIXEL_H_

#include <cstdint>

#include "korvane/compiler/translation/base_translation.h"
#include "util/task/status.h"

namespace korvane::translation {

// How many lanes share a pixel, or how many pixels a lane works on.
struct PixelFactor {
  int32_t x = 1;
  int32_t y = 1;
};

// Lets several lanes work on each pixel of a program. Position p then stands
// for pixel p / factor, and accesses reach the same elements as before. Not for
// programs that walk over the image by themselves.
class SubPixel final : public BaseTranslation {
 public:
  SubPixel(Program* program, const PixelFactor& lanes_per_pixel)
      : BaseTranslation(program), factor_(lanes_per_pixel) {}
  void Translate() override;

 private:
  const PixelFactor factor_;
};

// Refuses programs that would write another picture. Lanes that share a pixel
// would write the elements of others if it had several.
util::Status CheckSubPixels(const Program& program,
                            const PixelFactor& lanes_per_pixel);

// What the program's author asks for, on both axes.
int32_t GetSubsampleRate(const Program& program);
void EraseSubsampleRate(Program* program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_SUB_PIXEL_H_
