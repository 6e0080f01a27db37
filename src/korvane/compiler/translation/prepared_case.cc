/*
 * Sets up checks for passes that expect a prepared program, and helps them to find buffers again
 * after a change and to count instructions.
 */
#include "korvane/compiler/translation/prepared_case.h"

#include <algorithm>
#include <utility>

#include "korvane/compiler/translation/program_preparation.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/buffer_discovery.h"

namespace korvane::translation {

PassCase MakePreparedCase(const std::string& code, PassCase::Pass pass) {
  PassCase pass_case;
  pass_case.program = code;
  // For instance, in(3, 2) = 23. Values are distinct just within 10 columns: in(10, 0) and in(0,
  // 1) are both 10.
  pass_case.pictures["__in"] = [](int64_t x, int64_t y, int64_t) {
    return 10 * y + x;
  };
  pass_case.prepare = [](Program* program) {
    PrepareVisaProgram(program, {}, {});
  };
  pass_case.pass = std::move(pass);
  return pass_case;
}

void DeclareBuffersAgain(Program* program) {
  // The same order as in ReanalyzeProgram(): bounds first, then buffers.
  InferBounds(program);
  FindIoBuffers(program, {}, {});
}

int CountInstructions(const Program& program, Opcode opcode) {
  return static_cast<int>(std::count_if(
      program.instructions().begin(), program.instructions().end(),
      [opcode](const Instruction* i) { return i->Opcode() == opcode; }));
}

}  // namespace korvane::translation
