#ifndef KORVANE_COMPILER_ASSEMBLER_ASSEMBLER_OPTIONS_H_
#define KORVANE_COMPILER_ASSEMBLER_ASSEMBLER_OPTIONS_H_

#include "korvane/interfaces/hardware/hw_config.h"

namespace korvane::assembler {

// What assembler and disassembler must agree on.
struct AssemblerOptions {
  common::hardware::IsaVersion isa_version =
      common::hardware::IsaVersion::TAVIK;
  bool reverse_byte_order = false;  // Of each word.

  // For the assembler alone.
  bool allow_undefined_symbols = false;  // They become 0.
  bool replace_mov_by_xor = false;
};

}  // namespace korvane::assembler

#endif  // KORVANE_COMPILER_ASSEMBLER_ASSEMBLER_OPTIONS_H_
