#ifndef KORVANE_COMPILER_ASSEMBLER_FAKE_ASSEMBLER_H_
#define KORVANE_COMPILER_ASSEMBLER_FAKE_ASSEMBLER_H_

#include "korvane/compiler/assembler/assembler.h"
#include "korvane/compiler/representation/program.h"

namespace korvane::assembler {

// For simulators that read programs as text. Such a program begins with the
// line "//<FakeBinaryPisa>" and fills its last word with line ends.
class FakeAssembler final : public AssemblerInterface {
 public:
  AssembledProgram Assemble(Program* program) override;
};

}  // namespace korvane::assembler

#endif  // KORVANE_COMPILER_ASSEMBLER_FAKE_ASSEMBLER_H_
