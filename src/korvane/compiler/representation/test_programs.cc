#include "korvane/compiler/representation/test_programs.h"

#include <utility>

#include "absl/strings/str_replace.h"
#include "base/check.h"
#include "korvane/compiler/representation/isa_parser.h"

namespace korvane {

std::unique_ptr<Program> ReadCode(const std::string& code) {
  auto parsed = ParseProgramFromString("[test]\n!visa\n" + code);
  CHECK(parsed.ok()) << parsed.status() << "\n" << code;
  std::unique_ptr<Program> program = *std::move(parsed);
  MarkBlocks(program.get());
  return program;
}

void MarkBlocks(Program* program) {
  program->RenumberInstructions();
  Instruction* block = nullptr;
  for (Instruction* instruction : program->instructions()) {
    instruction->set_block_head(block);
    if (instruction->IsBlockStart()) block = instruction;
    if (instruction->IsBlockEnd()) block = block->block_head();
  }
}

std::string CodeOf(const Program& program) {
  const std::string text = program.ToString();
  const std::string header = "isa\n";  // "!visa" or "!pisa".
  return absl::StrReplaceAll(text.substr(text.find(header) + header.size()),
                             {{".b16", ""}});
}

const char kSumProgram[] = R"([sum]
!visa
.set __limit=4
set st0 <- 0;
set st1 <- 0;
again: loop handle0, st0, null, null, st1 <- null, st0, __limit, 1, st1;
add st1 <- st1, st0;
endloop null, st0, null, null, st1 <- handle0, st0, __limit, 1, st1;
terminate;
)";

const char kJumpProgram[] = R"([jump]
!pisa
set st0 <- 1 | nop;
add&shl st1, st2 <- st0, 4, st0, 3;
branch <- spt, 5;
add st0 <- st0, 10;
add st0 <- st0, 100;
add.shl.b16 st3 <- st0, 4, 3;
terminate;
)";

const char kDeclarationsProgram[] = R"([declarations]
!visa
.buffer __in IN[0].s.b16 2/1:1/4 [-1..1][0..8][0..2][0..-1][0..-1] -1 -1 16
.buffer_mapping __in[3:5:0:2:1] buffer_type: MAPPING_SLIDING fb_rows: 4 sb_rows: 1 sb_cols: 8 fb_offset: 0 reuse_rows: 0 base_address: 64
.buffer __lut LUT[0].b8 [0..255]/4,2 0 256 8
.buffer __parameters CONST[0].b16 1/1:1/1 [0..0][0..0][0..9][0..-1][0..-1] 0 10 16
.set __gain=7 __parameters[3]
.set __late=0 null[-1]
.set __limit=-4
.external_type __in INT 16
.partition __lut /4,2
.partition_minimum_size __lut 64
.property __option_traversal_loops=1
.property __hint="first","say \"hello\""
.symbol_bound __limit -8 0
input.s.b16 t0 <- __in, x, 2, 1, 1, y, 1, 0, 4, 2;
lut.b8 t1 <- __lut, t0;
dump.b16 <- "t1", t1, __limit;
memdep.b16 dep0;
store.b16 __parameters, st0, lmdep1 <- memimm(-3), dep0;
)";

}  // namespace korvane
