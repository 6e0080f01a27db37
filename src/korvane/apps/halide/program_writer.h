#ifndef KORVANE_APPS_HALIDE_PROGRAM_WRITER_H_
#define KORVANE_APPS_HALIDE_PROGRAM_WRITER_H_

#include <cstdint>
#include <string>
#include <tuple>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_join.h"

namespace korvane::halide {

// Writes the text of a stage program, instruction by instruction:
//
//   ProgramWriter code("negative");
//   const std::string pixel = code("input.b8", "__in[x][y][0]");
//   code.Into("__out[x][y][0]", "output.b8", code("sub", 255, pixel));
//   text = code.Finish();
//
// Each result gets a register of its own; the compiler finds out which of them
// can share one. The program runs once for each step over the image, for all
// pixels of the step side by side.
class ProgramWriter {
 public:
  explicit ProgramWriter(const std::string& name)
      : head_(absl::StrCat("[", name, "]\n!visa\n")) {}

  // Returns the register with the result: a value for each pixel,
  template <typename... Inputs>
  std::string operator()(const std::string& opcode, const Inputs&... inputs) {
    return Define("t", opcode, inputs...);
  }
  // one for all pixels of a step,
  template <typename... Inputs>
  std::string Scalar(const std::string& opcode, const Inputs&... inputs) {
    return Define("st", opcode, inputs...);
  }
  // or whether something holds, for each pixel.
  template <typename... Inputs>
  std::string Test(const std::string& opcode, const Inputs&... inputs) {
    return Define("p", opcode, inputs...);
  }
  // Writes to an image, or to a register once more.
  template <typename... Inputs>
  void Into(const std::string& target, const std::string& opcode,
            const Inputs&... inputs) {
    absl::StrAppend(&body_, opcode, " ", target, " <- ",
                    absl::StrJoin(std::make_tuple(inputs...), ", "), ";\n");
  }

  // A number that the host gives with each job.
  std::string Constant(const std::string& name);

  void SetOption(const std::string& name, int32_t value);  // Of the compiler.
  // A step does so many columns and rows, up to the processor's 16, and begins
  // at a multiple of them.
  void SetStep(int32_t size);
  // Beyond its edges, an image that the program reads goes on as in a mirror.
  void SetMirrored(const std::string& image);

  // The whole text.
  std::string Finish() const;

 private:
  template <typename... Inputs>
  std::string Define(const char* kind, const std::string& opcode,
                     const Inputs&... inputs) {
    std::string result = absl::StrCat(kind, next_register_++);
    Into(result, opcode, inputs...);
    return result;
  }

  std::string head_;
  std::string body_;
  int next_register_ = 0;
};

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_PROGRAM_WRITER_H_
