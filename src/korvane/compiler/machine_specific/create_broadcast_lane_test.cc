/*
 * Runs words through the pass, the assembler and the disassembler, so the expectations show what
 * survives encoding and not just what the pass has built.
 */
#include "korvane/compiler/machine_specific/create_broadcast_lane.h"

#include <string>

#include "base/check.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/assembler/assembler.h"
#include "korvane/compiler/assembler/disassembler.h"
#include "korvane/compiler/representation/isa_parser.h"

namespace korvane::translation {
namespace {

// The words that the processor gets.
std::string Assemble(const std::string& words) {
  auto program = ParseProgramFromString("[words]\n!pisa\n" + words);
  CHECK(program.ok()) << program.status();
  CreateBroadcastLane((*program).get()).Translate();
  const assembler::AssemblerOptions options;
  const std::string text =
      assembler::Disassembler(options)
          .Disassemble(assembler::Assembler(options).Assemble((*program).get()))
          ->ToString();
  // Cuts off what the disassembler prints before the new slot. That is why the last pattern of the
  // first test can begin with "^set".
  return text.substr(text.find("set"));
}

TEST(CreateBroadcastLaneTest, TakesOneValueToTheLanes) {
  EXPECT_THAT(Assemble("add st1 <- st0, 1 | add t0 <- t1, st2 | "
                       "stp memimm(7) <- st2;"),
              testing::ContainsRegex("set.b16 bcast0 <- st2 .*add.b16 st1 <- "
                                     "st0, 1.*t1, bcast0 .*<- bcast0"));
  EXPECT_THAT(Assemble("nop | add t0 <- 5, 5 | nop;"),
              testing::ContainsRegex("bcast0 <- 5 .*t0 <- bcast0, bcast0"));
  // The 3 occurs twice in the slot, and both places read the register.
  EXPECT_THAT(
      Assemble("nop | add&shl null, t3 <- t0, 3, bypass0, 3 | nop;"),
      testing::ContainsRegex("bcast0 <- 3 .*t0, bcast0, bypass0, bcast0"));
  // The address and the value are both 4 here. Only the value is replaced, since the address is a
  // part of the word.
  EXPECT_THAT(Assemble("nop | nop | stpm memimm(4), t0 <- 4;"),
              testing::ContainsRegex("bcast0 <- 4 .*stpm.b16 4, t0 <- bcast0"));
  EXPECT_THAT(Assemble("nop | nop | nop;"),
              testing::ContainsRegex("^set.b16 bcast0 <- zero"));
}

TEST(CreateBroadcastLaneTest, RefusesTwoValues) {
  // The math lane comes first and claims the register for st2; the memory lane then asks for st3.
  // The text is from the CHECK in AddBroadcastSlot.
  EXPECT_DEATH(Assemble("nop | add t0 <- t1, st2 | stp memimm(7) <- st3;"),
               "st2 and st3 in ");
}

}  // namespace
}  // namespace korvane::translation
