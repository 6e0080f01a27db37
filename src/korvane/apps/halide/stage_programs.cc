#include "korvane/apps/halide/stage_programs.h"

#include <algorithm>
#include <iterator>

#include "absl/strings/str_cat.h"
#include "korvane/apps/halide/program_writer.h"

namespace korvane::halide {
namespace {

using Value = std::string;  // The register that holds it.

std::string PixelOf(const std::string& image) {
  return absl::StrCat("__", image, "[x][y][0]");
}

// --- Pyramids

// Halves an image. Each pixel is the weighted mean of 3 x 3, rounded to the
// nearest:
//
//   1 2 1
//   2 3 2  / 15
//   1 2 1
//
// For sums up to 255 * 15 = 3825, n / 15 is (n + 1) * 273 / 4096, both rounded
// down.
void Downsample(const GraphProgram& program, ProgramWriter& code) {
  constexpr int kWeights[3][3] = {{1, 2, 1}, {2, 3, 2}, {1, 2, 1}};
  // Each strip brings its own columns, else the line buffers are too wide.
  code.SetOption("clone_pipeline", 2);
  code.SetOption("clone_dma_inputs", 1);
  const std::string& fine = program.inputs[0].image;
  Value sum = code("mov", 15 / 2 + 1);
  for (int y = 0; y < 3; ++y) {
    for (int x = 0; x < 3; ++x) {
      // Column 2 * x + offset, over 1, and so on.
      const Value pixel =
          code("input.b8", absl::StrCat("__", fine, ", x, 2, ", x - 1,
                                        ", 1, y, 2, ", y - 1, ", 1, 0"));
      sum = code("mad", pixel, kWeights[y][x], sum);
    }
  }
  const Value mean = code("madnn.f12", sum, 273, 0);
  for (const GraphImage& output : program.outputs) {
    code.Into(PixelOf(output.name), "output.b8", mean);
  }
}

// An image of half the size at this one's pixels: the mean of the four around,
// rounded down.
Value Upsample(const std::string& coarse, ProgramWriter& code) {
  const auto pixel = [&](const char* x, const char* y) {
    return code("input.b8",
                absl::StrCat("__", coarse, "[", x, "][", y, "][0]"));
  };
  Value sum = pixel("x/2", "y/2");
  sum = code("add", sum, pixel("(x+1)/2", "y/2"));
  sum = code("add", sum, pixel("x/2", "(y+1)/2"));
  sum = code("add", sum, pixel("(x+1)/2", "(y+1)/2"));
  return code("shr", sum, 2);
}

// What an image has more than its half.
Value LaplaceOf(const std::string& fine, const std::string& coarse,
                ProgramWriter& code) {
  const Value expected = Upsample(coarse, code);
  return code("sub.s", code("input.b8", PixelOf(fine)), expected);
}

Value ToByte(const Value& value, ProgramWriter& code) {
  return code("min.s", code("max.s", value, 0), 255);
}

void ComputeLaplace(const GraphProgram& program, ProgramWriter& code) {
  code.Into(PixelOf(program.outputs[0].name), "output.s",
            LaplaceOf(program.inputs[0].image, program.inputs[1].image, code));
}

// Puts a level of a Laplacian pyramid back on the next one.
void Collapse(const GraphProgram& program, ProgramWriter& code) {
  const Value expected = Upsample(program.inputs[1].image, code);
  const Value laplace = code("input.s", PixelOf(program.inputs[0].image));
  code.Into(PixelOf(program.outputs[0].name), "output.b8",
            ToByte(code("add.s", laplace, expected), code));
}

struct Kernel {
  const char* function;
  void (*write)(const GraphProgram& program, ProgramWriter& code);
};
constexpr Kernel kKernels[] = {{"downsample", &Downsample},
                               {"laplace", &ComputeLaplace},
                               {"collapse", &Collapse}};

}  // namespace

std::vector<std::string> MakeStagePrograms(const Graph& graph) {
  std::vector<std::string> programs;
  for (const GraphProgram& program : graph.programs) {
    const auto* const kernel = std::find_if(
        std::begin(kKernels), std::end(kKernels),
        [&](const Kernel& k) { return k.function == program.function; });
    if (kernel == std::end(kKernels)) return {};
    ProgramWriter code(program.name);
    kernel->write(program, code);
    programs.push_back(code.Finish());
  }
  return programs;
}

}  // namespace korvane::halide
