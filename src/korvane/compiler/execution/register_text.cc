/*
 * Turns the values of a register into rows of text, each as a number in hexadecimal or floating
 * point, or as dots where the lane is not enabled. The dots take as much room as a number usually
 * does, to keep the columns in line, so the widths in ValueToText and Placeholder have to change
 * together.
 */
#include "korvane/compiler/execution/register_text.h"

#include <cinttypes>
#include <cstdio>

#include "absl/base/casts.h"
#include "base/check.h"
#include "korvane/base/half_arithmetic.h"
#include "korvane/base/wrapping_math.h"

namespace korvane {
namespace {

float ToFloat(int64_t value, int32_t width) {
  // Any other width ends the program, so modifiers with fp must have 16 or 32 bits.
  CHECK(width == 16 || width == 32)
      << "Unreachable code: no floating-point numbers of " << width << " bits";
  if (width == 16) return base::HalfToFloat(static_cast<uint16_t>(value));
  return absl::bit_cast<float>(static_cast<uint32_t>(value));
}

std::string ValueToText(const InstructionModifiers& modifiers, int64_t value) {
  char text[64];
  if (modifiers.Has(INSTRUCTION_MODIFIER_fp)) {
    std::snprintf(text, sizeof(text), "%6.2f",
                  static_cast<double>(ToFloat(value, modifiers.width())));
  } else {
    // One digit for every four bits, rounded up: 5 in 10 bits is 005. Without LowBits, a -1 in 16
    // bits would have sixteen digits instead of ffff.
    std::snprintf(
        text, sizeof(text), "%0*" PRIx64, (modifiers.width() + 3) / 4,
        static_cast<uint64_t>(base::LowBits(value, modifiers.width())));
  }
  return text;
}

std::string Placeholder(const InstructionModifiers& modifiers) {
  // The least width of "%6.2f". Longer numbers such as -1234.50 still push their row to the right.
  constexpr size_t kFloatWidth = 6;
  return std::string(modifiers.Has(INSTRUCTION_MODIFIER_fp)
                         ? kFloatWidth
                         : static_cast<size_t>(modifiers.width() + 3) / 4,
                     '.');
}

}  // namespace

std::string RegisterToText(const InstructionModifiers& modifiers,
                           const RegisterGrid& grid) {
  std::string text = grid.height > 1 ? "\n" : "";
  // Not set back between rows: lane (x, y) is at y * width + x in both vectors.
  size_t i = 0;
  for (int32_t y = 0; y < grid.height; ++y) {
    for (int32_t x = 0; x < grid.width; ++x, ++i) {
      if (x > 0) text += " ";
      text += grid.enabled[i] ? ValueToText(modifiers, grid.values[i])
                              : Placeholder(modifiers);
    }
    text += "\n";
  }
  return text;
}

}  // namespace korvane
