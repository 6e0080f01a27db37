#ifndef KORVANE_COMPILER_TRANSLATION_PREPARED_CASE_H_
#define KORVANE_COMPILER_TRANSLATION_PREPARED_CASE_H_

#include <string>

#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/testing/pass_check.h"

namespace korvane::translation {

// For passes that get programs as PrepareVisaProgram() leaves them. The code is
// as people write it: its buffers are found, blocks get their gates. Inputs
// hold in(x, y) = 10 * y + x.
//
//   PassCase pass_case = MakePreparedCase(
//       "input t0 <- __in[x+1][y][0]; output __out[x][y][0] <- t0;",
//       [](Program* program) { ... });
PassCase MakePreparedCase(const std::string& code, PassCase::Pass pass);

// The same for a pass that needs the program alone.
template <typename Pass>
PassCase MakePreparedCaseFor(const std::string& code) {
  return MakePreparedCase(code,
                          [](Program* program) { Pass(program).Translate(); });
}

// For passes that change how a program accesses its buffers.
void DeclareBuffersAgain(Program* program);

int CountInstructions(const Program& program, Opcode opcode);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_PREPARED_CASE_H_
