/*
 * Builds small programs from text, ties their instructions with dependencies and checks the edges,
 * the changed code and the producers found. The fixture's tests share one program, in which an if
 * holds a loop that holds a nop, with one instruction before and one behind, so that edges can go
 * into blocks and out of them. Most of these tests end with a check that the ends of each block
 * still match. The table at the end pairs two transfers, ties them by hand and tells whether
 * RebuildIoDependencies() may drop the tie.
 */
#include "korvane/compiler/translation/util/dependency_edges.h"

#include <iterator>
#include <memory>
#include <regex>
#include <string>
#include <vector>

#include "gtest/gtest.h"
#include "korvane/base/buffer_padding.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

using common::hardware::PaddingMethod;

// Counts from 0 in program order, where the starts and ends of blocks count as well. The place
// must exist, as walking past the end is undefined.
Instruction* At(const Program& program, int place) {
  return *std::next(program.instructions().begin(), place);
}

// Whether each import has its export at both ends of all blocks.
bool HasCompleteBlocks(const Program& program) {
  for (Instruction* start : program.instructions()) {
    if (!start->IsBlockStart()) continue;
    const Instruction* const end = GetBlockHandleTarget(start);
    // Compares only how many operands there are, not which. The if and the endif of the fixture
    // have two inputs and two outputs each, so one dependency through them must raise all four
    // counts to three.
    const size_t size = start->Inputs().size();
    if (start->Outputs().size() != size || end->Inputs().size() != size ||
        end->Outputs().size() != size) {
      return false;
    }
  }
  return true;
}

// New dependencies have numbers that nobody else has.
std::string WithoutNumbers(const std::string& code) {
  // Also matches the tail of longer names: rsdep12 becomes rsdep, while nulldep has no digits and
  // stays as it is.
  return std::regex_replace(code, std::regex("dep[0-9]+"), "dep");
}

// Googletest creates a new fixture for each test, so each one starts from a program without
// dependencies.
class DependencyEdgesTest : public testing::Test {
 protected:
  const std::unique_ptr<Program> program_ = ReadCode(R"(set st0 <- 1;
if handle0, null <- null, spt;
  loop handle1, st1, null, null <- null, 0, 4, 1;
    nop;
  endloop null, st2, null, null <- handle1, st1, 4, 1;
endif null, null <- handle0, null;
nop;
)");
  // These point into program_, which has to be declared before them because members are
  // initialized in the order of their declarations.
  Instruction* const set_ = At(*program_, 0);
  Instruction* const if_ = At(*program_, 1);
  Instruction* const loop_ = At(*program_, 2);
  Instruction* const inside_ = At(*program_, 3);
  Instruction* const endloop_ = At(*program_, 4);
  Instruction* const endif_ = At(*program_, 5);
  Instruction* const last_ = At(*program_, 6);
};

TEST_F(DependencyEdgesTest, InstructionsShareOneDependencyOfEachType) {
  Operand* const memory =
      AddDependency(OPERAND_DEPENDENCY_LocalMemory, set_, last_);
  EXPECT_EQ(AddDependency(OPERAND_DEPENDENCY_LocalMemory, set_, last_), memory);
  // Another consumer joins the same dependency instead of getting its own.
  EXPECT_EQ(AddDependency(OPERAND_DEPENDENCY_LocalMemory, set_, if_), memory);
  EXPECT_NE(AddDependency(OPERAND_DEPENDENCY_Generic, set_, last_), memory);
  // The register st0 and one dependency of each of the two types.
  EXPECT_EQ(set_->Outputs().size(), 3u);
  EXPECT_EQ(last_->Inputs().size(), 2u);
  EXPECT_EQ(AddDependency(OPERAND_DEPENDENCY_Generic, set_, set_), nullptr);
  EXPECT_TRUE(HasCompleteBlocks(*program_));
}

TEST_F(DependencyEdgesTest, WhatFollowsInstructionInBlockFollowsTheBlock) {
  AddGenericDependency(inside_, last_);
  // The nop lies two blocks deep, yet the consumer sees only the end of the outermost block that
  // it isn't in.
  EXPECT_EQ(last_->Input(0)->producer(), endif_);
  EXPECT_TRUE(HasCompleteBlocks(*program_));
  AddGenericDependency(set_, inside_);
  // Output 0 of the set is st0, so its dependency is output 1. The if waits in place of the nop
  // inside, which gets no input of its own.
  EXPECT_TRUE(if_->HasInput(set_->Output(1)));
  EXPECT_TRUE(inside_->Inputs().empty());
  EXPECT_TRUE(HasCompleteBlocks(*program_));
  AddGenericDependency(nullptr, last_);
  EXPECT_EQ(last_->Inputs().size(), 1u);
}

TEST_F(DependencyEdgesTest, LoopEndCanWaitToo) {
  AddGenericDependency(inside_, endloop_);
  // The end of the loop belongs to the nop's own block, so the edge is direct. A nop has no
  // result, which makes the dependency its output 0.
  EXPECT_TRUE(endloop_->HasInput(inside_->Output(0)));
  EXPECT_TRUE(HasCompleteBlocks(*program_));
}

TEST_F(DependencyEdgesTest, NestedInstructionWaitsByItself) {
  AddNestedDependency(OPERAND_DEPENDENCY_Generic, set_, inside_);
  Operand* const dependency = set_->Output(1);
  EXPECT_TRUE(inside_->HasInput(dependency));
  // The set's own dependency has to pass both starts and both ends to reach the nop, not just the
  // if as with AddGenericDependency().
  for (const Instruction* end : {if_, loop_, endloop_, endif_}) {
    EXPECT_TRUE(end->HasInput(dependency)) << *end;
  }
  EXPECT_TRUE(HasCompleteBlocks(*program_));
  // The other way round, the producer lies deeper than its consumer, which a check refuses. The
  // death test runs in a process of its own and leaves this program alone.
  EXPECT_DEATH(AddNestedDependency(OPERAND_DEPENDENCY_Generic, inside_, set_),
               "IsSurroundingOrSameBlock");
}

TEST_F(DependencyEdgesTest, MemdepsLeadResourcesThroughBlocks) {
  AddResourceDependency(inside_, last_);
  // The chain starts from nulldep at a memdep in front of the if, goes through the if, a memdep
  // inside and the endif, and ends at the last nop.
  EXPECT_EQ(WithoutNumbers(CodeOf(*program_)), R"(set st0 <- 1;
memdep rsdep <- nulldep;
if handle0, null, rsdep <- null, spt, rsdep;
  memdep rsdep <- rsdep;
  loop handle1, st1, null, null <- null, 0, 4, 1;
    nop;
  endloop null, st2, null, null <- handle1, st1, 4, 1;
endif null, null, rsdep <- handle0, null, rsdep;
nop <- rsdep;
)");
  EXPECT_TRUE(HasCompleteBlocks(*program_));
  std::vector<Instruction*> producers;
  // The endif is no memdep, so the search stops there and doesn't go on into the block.
  CollectDependencyProducers(last_, &producers, /*detach=*/true);
  EXPECT_EQ(producers, std::vector<Instruction*>{endif_});
  EXPECT_TRUE(last_->Inputs().empty());
}

TEST_F(DependencyEdgesTest, ResourcesGoIntoBlocks) {
  AddResourceDependency(set_, inside_);
  EXPECT_TRUE(if_->HasInput(set_->Output(1)));
  EXPECT_TRUE(endif_->HasInput(set_->Output(1)));
  EXPECT_TRUE(HasCompleteBlocks(*program_));
  // A consumer at the end of the producer's own loop is refused.
  EXPECT_DEATH(AddResourceDependency(inside_, endloop_),
               "Values cannot be produced in a loop and used after");
}

TEST(DependencyProducersTest, AreFoundBehindMemdeps) {
  const auto program = ReadCode("nop; nop; memdep; nop;");
  Instruction* const last = program->LastInstruction();
  AddGenericDependency(At(*program, 0), At(*program, 2));
  AddGenericDependency(At(*program, 2), last);
  AddGenericDependency(At(*program, 1), last);
  std::vector<Instruction*> producers;
  CollectDependencyProducers(last, &producers, /*detach=*/false);
  // Follows the order of the inputs: the memdep was tied first, so the nop behind it comes before
  // the one tied directly.
  EXPECT_EQ(producers,
            (std::vector<Instruction*>{At(*program, 0), At(*program, 1)}));
  EXPECT_EQ(last->Inputs().size(), 2u);
}

// Two transfers as code, the later one tied to the earlier. The flag tells whether that tie has to
// remain, and the padding is that of buffer __a.
struct TransferCase {
  const char* name;
  const char* earlier;
  const char* later;
  bool waits;
  PaddingMethod padding = PaddingMethod::DO_NOT_PAD;
};

class RebuildIoDependenciesTest : public testing::TestWithParam<TransferCase> {
};

// Rows are counted from st1. A store has the rows [1, 5), a load [5, 9).
constexpr char kStore[] =
    "stsheet interlock0 <- __a, 0, st2, 0, spt, spf, spf, spf, 0, 0, 4, 4, 0, "
    "0, s0;";
constexpr char kLoad[] =
    "ldsheet interlock1, s1 <- __a, 0, st5, 0, spt, spf, spf, spf, 0, 0, 4, 4, "
    "0, 0;";
// The -1 moves the rows up by one, from [5, 9) to [4, 8), so that row 4 is shared with the store.
constexpr char kHaloLoad[] =
    "ldsheet interlock1, s1 <- __a, 0, st5, 0, spt, spf, spf, spf, 0, -1, 4, "
    "4, 0, 0;";
// Has the same rows as the store, so that only the buffer tells them apart.
constexpr char kOtherLoad[] =
    "ldsheet interlock1, s1 <- __b, 0, st2, 0, spt, spf, spf, spf, 0, 0, 4, 4, "
    "0, 0;";
// Starts at st0, which isn't derived from st1 as the store's st2 is, so there is no common base to
// measure a distance from.
constexpr char kOtherPlace[] =
    "ldsheet interlock1, s1 <- __a, 0, st0, 0, spt, spf, spf, spf, 0, 0, 4, 4, "
    "0, 0;";

TEST_P(RebuildIoDependenciesTest, KeepsOnlyRealConflicts) {
  const TransferCase& c = GetParam();
  const auto program = ReadCode(
      std::string(
          R"(.buffer __a ACCUM[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
.buffer __b IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
set st0 <- 1; set st1 <- 2; add st2 <- st1, 1; add st5 <- st1, 5; set s0 <- 0;
)") + c.earlier +
      c.later);
  Pipeline pipeline;
  pipeline.AddBuffer("__b", PipelineBuffer::INPUT_OUTPUT);
  common::hardware::BufferPadding padding;
  padding.method = c.padding;
  pipeline.AddBuffer("__a", PipelineBuffer::ACCUMULATOR)->set_padding(padding);
  program->set_pipeline(&pipeline);
  Instruction* const later = program->LastInstruction();
  Instruction* const earlier = program->PreviousInstruction(later);
  AddGenericDependency(earlier, later);
  // Counted with the new tie included, so one input less means that it was dropped.
  const size_t inputs = later->Inputs().size();
  RebuildIoDependencies(later);
  EXPECT_EQ(later->Inputs().size(), c.waits ? inputs : inputs - 1);
}

// The same store and load appear with three kinds of padding. Mirroring fills the outside of an
// image from rows inside it, so there separate rows no longer rule out a conflict. Names must be
// unique and made of letters and digits, as they become parts of test names.
INSTANTIATE_TEST_SUITE_P(
    Transfers, RebuildIoDependenciesTest,
    testing::Values(TransferCase{"Loads", kLoad, kHaloLoad, false},
                    TransferCase{"OtherBuffers", kStore, kOtherLoad, false},
                    TransferCase{"OtherRows", kStore, kLoad, false},
                    TransferCase{"OtherRowsOfConstantPadding", kStore, kLoad,
                                 false, PaddingMethod::CONSTANT},
                    TransferCase{"OtherRowsMirrored", kStore, kLoad, true,
                                 PaddingMethod::MIRROR_IMAGE},
                    TransferCase{"RowsAboveItsPlace", kStore, kHaloLoad, true},
                    TransferCase{"UnrelatedPlaces", kStore, kOtherPlace, true},
                    TransferCase{"NoTransfer", "nop;", kLoad, true}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
