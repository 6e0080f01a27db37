#ifndef KORVANE_COMPILER_TRANSLATION_COORDINATE_KERNEL_H_
#define KORVANE_COMPILER_TRANSLATION_COORDINATE_KERNEL_H_

#include <cstdint>
#include <memory>
#include <string>

#include "korvane/compiler/representation/program.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/statusor.h"

// Some programs compute which part of an image they read next:
//
//   input t0 <- __in[x + st0][y + st1][0];
//
// Where that may be too far away for the lane array, a transfer has to fetch
// the pixels. It gets the places from a program of their own.
namespace korvane::translation {

struct CoordinateKernel {
  // Null if the stage can read its image by itself.
  std::unique_ptr<Program> program;
  int32_t id = 0;           // Unique in the process.
  std::string name;         // The buffer for the places.
  std::string buffer_name;  // The one whose pixels are fetched.
  // How far its pixels go on with each sheet.
  int32_t step_x = 0;
  int32_t step_y = 0;
};

// From then on, the stage's program reads the pixels as they come. Its values
// must have bounds. Fails if it needs more than one transfer, or one inside of
// a block.
util::StatusOr<CoordinateKernel> ExtractCoordinateKernel(
    const common::hardware::StencilProcessorDescription& processor,
    Program* program);

// Whether the instruction reads an image at places that vary more than this.
bool NeedsGather(const Instruction* instruction, int32_t max_range);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_COORDINATE_KERNEL_H_
