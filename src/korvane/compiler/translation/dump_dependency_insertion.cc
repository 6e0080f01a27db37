#include "korvane/compiler/translation/dump_dependency_insertion.h"

#include "korvane/compiler/translation/util/dependency_edges.h"

namespace korvane::translation {

void DumpDependencyInsertion::Translate() {
  Instruction* last_dump = nullptr;
  for (Instruction* instruction : program_->instructions()) {
    switch (instruction->Opcode()) {
      case OPCODE_dump:
      case OPCODE_dumpc:
        AddGenericDependency(last_dump, instruction);
        last_dump = instruction;
        break;
      case OPCODE_output:
      case OPCODE_stsheet:
      case OPCODE_commit:
        AddGenericDependency(last_dump, instruction);
        break;
      default:
        break;
    }
  }
}

}  // namespace korvane::translation
