// Random programs: what is inferred of their values must hold for what they
// compute.

#include <random>

#include "gtest/gtest.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/random_programs.h"
#include "korvane/compiler/translation/block_gate_insertion.h"
#include "korvane/compiler/translation/util/alignment_inference.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/visa_preprocessor.h"
#include "korvane/simulator/lane_processor.h"

namespace korvane::translation {
namespace {

// Lanes along each side: the processor has 4 x 4 of them.
constexpr int32_t kLanes = 4;

// What a register of its own held last, in all lanes that wrote it.
void ExpectInferred(const Program& program, const Operand& value,
                    LaneProcessor* processor) {
  SparseMemory* const memory = processor->GetMemory(value.RegisterType());
  const Bounds bounds = program.inferred_values().GetBounds(&value);
  const Alignment alignment = program.inferred_values().GetAlignment(&value);
  const auto index = static_cast<int32_t>(value.Index());
  // A scalar has one value for all lanes, so only lane 0 is looked at.
  const int32_t lanes = value.IsScalar() ? 1 : kLanes;
  for (int32_t lane = 0; lane < lanes * lanes; ++lane) {
    const int32_t x = lane % lanes, y = lane / lanes;
    // A lane that didn't run the instruction wrote nothing, and its register says nothing about
    // the value.
    if (!memory->IsInitialized(index, x, y)) continue;
    int64_t held = memory->Read(index, x, y, "test");
    // Any number but 0 counts as true, while the bounds are compared with 0 and 1.
    if (value.IsPredicate()) held = held != 0 ? 1 : 0;
    const Bounds exact(static_cast<double>(held));
    EXPECT_TRUE(exact.IsWithin(bounds))
        << held << " is not in " << bounds << " for " << *value.producer();
    // What overflows keeps its remainder for powers of two only.
    const int64_t factor = alignment.factor & -alignment.factor;
    // A factor of 0 leaves nothing to divide by.
    if (factor == 0) continue;
    EXPECT_EQ(base::remainder_round_minus_inf(held - alignment.offset, factor),
              0)
        << held << " is no " << alignment << " in " << *value.producer();
  }
}

TEST(RandomValuesTest, ValuesAreWhatWasInferred) {
  std::mt19937 random(2);
  for (int i = 0; i < 1000 && !HasFailure(); ++i) {
    // PrepareVisaProgram, which would declare buffers, doesn't run here, so the text brings the
    // declaration of its output along.
    const auto program = ReadCode(
        ".buffer __out OUT[0].b16 1/1:1/1 "
        "[0..0][0..0][0..0][0..0][0..0] 0 1 16\n" +
        MakeRandomProgram(&random) + "terminate;");
    // Loops and gates come before the inference, so that bounds and alignments are those of the
    // instructions that really run.
    ProcessLoops(program.get());
    BlockGateInsertion(program.get()).Translate();
    InferBounds(program.get());
    InferAlignments(program.get());
    for (const Instruction* instruction : program->instructions()) {
      for (Operand* output : instruction->Outputs()) {
        if (output->IsRegister() &&
            output->RegisterType() != OPERAND_REGISTER_Handle) {
          // With its id as number, each value has a register to itself. Nothing overwrites it, and
          // it can still be read after the whole program has run.
          output->SetIndex(output->id());
        }
      }
    }
    // The trace is taken after renumbering, so its registers match those in the failures.
    SCOPED_TRACE(program->ToString());
    LaneProcessor processor(LaneProcessor::ConfigForLanes(kLanes, kLanes));
    const util::Status status = processor.Run(program.get());
    ASSERT_TRUE(status.ok()) << status;
    for (const Instruction* instruction : program->instructions()) {
      for (const Operand* output : instruction->Outputs()) {
        if (output->IsRegister() &&
            output->RegisterType() != OPERAND_REGISTER_Handle) {
          ExpectInferred(*program, *output, &processor);
        }
      }
    }
  }
}

}  // namespace
}  // namespace korvane::translation
