/*
 * Answers what a program asks about its lane, its processor or the votes of all lanes. Each
 * Execute function runs for one lane: it takes its inputs from the Execution, works out a number
 * and writes it to output 0. A vote without an output goes to the memory of the Vote register
 * instead, and selector 0 of the scalar status reads it back from there, so the vote has to run
 * before the instruction that asks for it.
 */
#include "korvane/compiler/execution/lane_status.h"

#include "korvane/base/integer_math.h"

namespace korvane {
namespace {

int64_t ReadScalarStatus(const Execution& execution, int64_t selector) {
  constexpr int kChannels = 8;
  Processor& processor = execution.processor();
  switch (selector) {
    case 0:
      return processor.GetMemory(OPERAND_REGISTER_Vote)
          ->Read(0, 0, 0, execution.mnemonic());
    case 1: {
      int64_t status = 0;
      for (int channel = 0; channel < kChannels; ++channel) {
        // Two bits for each channel, with channel 0 lowest: states 1, 0 and 2 in channels 0 to 2
        // give 1 | 2 << 4 = 33. The mask keeps a larger state out of the bits of the next channel.
        status |= int64_t{processor.GetChannelStatus(channel) & 3}
                  << 2 * channel;
      }
      return status;
    }
    case 2:
      return processor.config().id;
    default:
      execution.Refuse("Unimplemented code Invalid input for srdstat");
      return 0;
  }
}

int64_t ReadLaneStatus(const Execution& execution, int64_t selector) {
  const auto [processor, x, y] = execution.context;
  switch (selector) {
    case 0:
      return x;
    case 1:
      return y;
    case 2:
      // Lane (3, 2) gives 3 * 256 | 2 = 770. The two parts stay apart only while y is below 256.
      return int64_t{x} * 256 | y;
    default:
      execution.Refuse("Unimplemented code Invalid input for rdstat");
      return 0;
  }
}

bool VoteOf(const Execution& execution, int64_t x, int64_t y) {
  return execution.ReadRawInLane(0, x, y) != 0;
}

// Whether a lane of the group that begins here says yes.
bool HasYesInGroup(const Execution& execution, int32_t first_x,
                   int32_t first_y) {
  const ProcessorConfig& config = execution.processor().config();
  for (int32_t y = 0; y < config.lane_group_height; ++y) {
    for (int32_t x = 0; x < config.lane_group_width; ++x) {
      if (VoteOf(execution, first_x + x, first_y + y)) return true;
    }
  }
  return false;
}

// Some processors have no more than this without an output: whether there is a
// yes in every group.
bool EvaluateVoteOfGroups(const Execution& execution) {
  const ProcessorConfig& config = execution.processor().config();
  // After a refusal the result is false, and ExecuteVote still stores it as 0.
  if (!execution.Require(execution.opcode() == OPCODE_voteand,
                         "This processor cannot store the vote")) {
    return false;
  }
  // Goes from the first lane of one group to that of the next. A group with the votes 0, 1, 0, 0
  // passes here, whereas EvaluateVote would end a voteand at its first lane.
  for (int32_t y = 0; y < config.lanes_y; y += config.lane_group_height) {
    for (int32_t x = 0; x < config.lanes_x; x += config.lane_group_width) {
      if (!HasYesInGroup(execution, x, y)) return false;
    }
  }
  return true;
}

bool EvaluateVote(const Execution& execution, bool has_output) {
  if (!has_output && !execution.features().votes_across_groups) {
    return EvaluateVoteOfGroups(execution);
  }
  // The vote that settles the matter alone: a yes for voteor, a no otherwise. The scan ends at the
  // first lane that has it, and if there is none the opposite is true. With votes 1, 1, 0 a
  // voteand ends at the third lane with false.
  const bool deciding_vote = execution.opcode() == OPCODE_voteor;
  const ProcessorConfig& config = execution.processor().config();
  for (int32_t y = 0; y < config.lanes_y; ++y) {
    for (int32_t x = 0; x < config.lanes_x; ++x) {
      if (VoteOf(execution, x, y) == deciding_vote) return deciding_vote;
    }
  }
  return !deciding_vote;
}

}  // namespace

void ExecuteRdstat(const Execution& execution) {
  const int64_t selector = execution.Read(0);
  // The same selector means different things for the two kinds of output: 1 is the state of the
  // channels for a scalar register and y for a vector register.
  execution.Write(0, execution.instruction.Output(0)->IsScalar()
                         ? ReadScalarStatus(execution, selector)
                         : ReadLaneStatus(execution, selector));
}

void ExecuteSrdstat(const Execution& execution) {
  if (execution.Require(execution.instruction.Output(0)->IsScalar(),
                        "srdstat must have scalar dest reg")) {
    execution.Write(0, ReadScalarStatus(execution, execution.Read(0)));
  }
}

void ExecuteQuadrant(const Execution& execution) {
  // Bits 0 to 4 are the first column on the right, bits 5 to 9 the first row below. A split of 264
  // is 8 in both, so lane (9, 3) adds 1 to input 1 and lane (9, 8) adds 3.
  const int64_t split = execution.ReadRaw(0);
  const int64_t right = execution.context.x >= (split & 31) ? 1 : 0;
  const int64_t below = execution.context.y >= (split >> 5 & 31) ? 2 : 0;
  execution.WriteRaw(
      0, base::ExtendBits(execution.ReadRaw(1) + right + below, 32, true));
}

void ExecuteIsFirstXy(const Execution& execution) {
  execution.WriteRaw(0, execution.processor().IsFirst(
                            static_cast<int32_t>(execution.ReadRaw(0))));
}

void ExecuteVote(const Execution& execution) {
  const bool has_output = execution.instruction.GetNumDataOutputs() > 0;
  // A yes has all bits set, so it remains non-zero however many low bits are kept, and VoteOf
  // takes it for a yes again.
  const int64_t result = EvaluateVote(execution, has_output) ? -1 : 0;
  if (has_output) {
    execution.WriteRaw(0, result);
  } else {
    execution.processor()
        .GetMemory(OPERAND_REGISTER_Vote)
        ->Write(0, 0, 0, result, execution.mnemonic());
  }
}

}  // namespace korvane
