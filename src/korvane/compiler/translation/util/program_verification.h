#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_PROGRAM_VERIFICATION_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_PROGRAM_VERIFICATION_H_

#include "korvane/compiler/representation/operand.h"
#include "korvane/compiler/representation/program.h"

namespace korvane::translation {

// A property of programs that are ready for the assembler.
inline constexpr char kOptionFinalPisa[] = "__option_final_pisa";

// Ends the process if a pass has left something that others cannot work with:
// links that only one side knows, registers that nobody writes, blocks whose
// ends differ, values that a block does not import. Those with
// kOptionFinalPisa are not checked any more.
struct VerificationOptions {
  // Lanes of the halo usually can only move data.
  bool allows_halo_compute = false;
};
void VerifyProgram(const Program& program,
                   const VerificationOptions& options = {});

// The register that went through memory to get here: an mmov has stored it, and
// another one loaded it again. Null if that is not where the value is from.
Operand* FindSpillSource(const Operand* operand);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_PROGRAM_VERIFICATION_H_
