#ifndef KORVANE_COMPILER_EXECUTION_REGISTER_TEXT_H_
#define KORVANE_COMPILER_EXECUTION_REGISTER_TEXT_H_

#include <cstdint>
#include <string>
#include <vector>

#include "korvane/compiler/representation/isa_enums.h"

namespace korvane {

// What a register holds in all lanes, row by row. One value if it is scalar.
struct RegisterGrid {
  RegisterGrid(int32_t width, int32_t height)
      : width(width),
        height(height),
        values(static_cast<size_t>(width) * static_cast<size_t>(height)),
        enabled(values.size(), true) {}

  int32_t width;
  int32_t height;
  std::vector<int64_t> values;
  std::vector<bool> enabled;  // Dots stand for the others.
};

// Hexadecimal, or with two decimals if the modifiers say that these are
// floating-point numbers. One line for each row, and an empty one before
// several rows.
std::string RegisterToText(const InstructionModifiers& modifiers,
                           const RegisterGrid& grid);

}  // namespace korvane

#endif  // KORVANE_COMPILER_EXECUTION_REGISTER_TEXT_H_
