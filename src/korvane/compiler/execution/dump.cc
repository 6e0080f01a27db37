/*
 * Prints the inputs of dump instructions through the processor. Each register is first read lane
 * by lane into a RegisterGrid, which RegisterToText then formats according to the modifiers, so
 * those have to match what the grid holds. Texts among the inputs are printed in their place. The
 * variants differ in how they get a number: from one register, or from two neighbors in the input
 * list that are combined in each lane.
 */
#include "korvane/compiler/execution/dump.h"

#include <string>

#include "absl/base/casts.h"
#include "absl/functional/function_ref.h"
#include "absl/strings/strip.h"
#include "korvane/base/integer_math.h"
#include "korvane/base/software_float.h"
#include "korvane/compiler/execution/register_text.h"
#include "korvane/compiler/representation/instruction_builder.h"

namespace korvane {
namespace {

// The lanes of a scalar are one.
RegisterGrid ReadGrid(
    const Execution& execution, const LaneExtent& lanes,
    absl::FunctionRef<int64_t(const ExecutionContext&)> read) {
  // Goes row by row: lane (x, y) is at y * width + x, so with a width of 4, lane (1, 2) is value
  // 9. Grids of the same extent can therefore be compared by index.
  RegisterGrid grid(lanes.width, lanes.height);
  size_t i = 0;
  for (int32_t y = 0; y < lanes.height; ++y) {
    for (int32_t x = 0; x < lanes.width; ++x) {
      grid.values[i++] = read(execution.LaneAt(x, y));
    }
  }
  return grid;
}

LaneExtent ExtentOf(const Execution& execution, const Operand& operand) {
  return operand.IsScalar() ? LaneExtent{1, 1}
                            : LanesOf(operand, execution.processor());
}

LaneExtent LaneArray(const Execution& execution) {
  return LanesOf(execution.processor(), /*with_halo=*/false);
}

std::string Unquoted(const std::string& text) {
  // Takes off at most one quote at either end; others in the text stay.
  return std::string(absl::StripSuffix(absl::StripPrefix(text, "\""), "\""));
}

// With a condition, lanes where it doesn't hold print as dots.
void DumpInputs(const Execution& execution, size_t first,
                const Operand* condition) {
  const Instruction& instruction = execution.instruction;
  for (size_t i = first; i < instruction.Inputs().size(); ++i) {
    const Operand& input = *instruction.Inputs()[i];
    if (input.Type() == OPERAND_TYPE_DEPENDENCY) continue;
    if (!input.IsData()) {
      execution.processor().Print(Unquoted(input.ToString()));
      continue;
    }
    // A scalar condition needs no mask: ExecuteDumpc gets here only if it holds, and then it holds
    // for all lanes.
    const bool has_mask = condition != nullptr && !condition->IsScalar();
    // The halo is left out under a mask, so that the values and the mask have the same lanes.
    const LaneExtent lanes = has_mask && !input.IsScalar()
                                 ? LaneArray(execution)
                                 : ExtentOf(execution, input);
    RegisterGrid grid =
        ReadGrid(execution, lanes, [&](const ExecutionContext& lane) {
          // Brings the value to the width and sign of the instruction: the 16 bits 0xFFFF print as
          // -1 if it is signed and as 65535 if not.
          return base::ExtendBits(input.Read(lane), execution.width(),
                                  instruction.is_signed());
        });
    if (has_mask) {
      const RegisterGrid mask = ReadGrid(
          execution, lanes,
          [&](const ExecutionContext& lane) { return condition->Read(lane); });
      for (size_t k = 0; k < mask.values.size(); ++k) {
        grid.enabled[k] = mask.values[k] != 0;
      }
    }
    execution.processor().Print(RegisterToText(instruction.modifiers(), grid));
  }
}

// Lanes that both registers of a pair have.
LaneExtent ExtentOfPair(const Execution& execution, const Operand& a,
                        const Operand& b) {
  return a.HasHalo() ? ExtentOf(execution, b) : ExtentOf(execution, a);
}

bool PrintsAsText(const Operand& operand) {
  return operand.Type() == OPERAND_TYPE_OTHER;
}

InstructionModifiers WithDoubleSize(const Execution& execution) {
  const InstructionModifiers& modifiers = execution.instruction.modifiers();
  // Refuses what would need more than 64 bits. The modifiers still go back unchanged, so the
  // caller has something to work with.
  if (execution.width() > 32) {
    execution.Refuse("Unimplemented code Invalid instruction width " +
                     std::to_string(2 * execution.width()));
    return modifiers;
  }
  return WithWidth(modifiers, 2 * execution.width());
}

}  // namespace

void ExecuteDump(const Execution& execution) {
  DumpInputs(execution, 0, nullptr);
}

void ExecuteDumpc(const Execution& execution) {
  const Operand& condition = *execution.instruction.Input(0);
  // Looks at the array without its halo, the same lanes that the mask covers later.
  const LaneExtent lanes =
      condition.IsScalar() ? LaneExtent{1, 1} : LaneArray(execution);
  const RegisterGrid grid = ReadGrid(
      execution, lanes,
      [&](const ExecutionContext& lane) { return condition.Read(lane); });
  for (const int64_t value : grid.values) {
    // One lane is enough to print, and the return keeps further ones from printing it all again.
    // If the condition holds nowhere, not even the texts appear. Printing starts at input 1,
    // behind the condition.
    if (value != 0) return DumpInputs(execution, 1, &condition);
  }
}

void ExecuteDump32(const Execution& execution) {
  const std::vector<Operand*>& inputs = execution.instruction.Inputs();
  const InstructionModifiers modifiers = WithDoubleSize(execution);
  for (size_t i = 0; i < inputs.size(); ++i) {
    const Operand& low = *inputs[i];
    if (PrintsAsText(low)) execution.processor().Print(low.ToString());
    if (!low.IsData()) continue;
    // Only neighbors of the same kind make a pair. A scalar followed by a vector register is
    // printed alone, and the vector register may then start a pair of its own.
    const bool has_high = i + 1 < inputs.size() && inputs[i + 1]->IsData() &&
                          inputs[i + 1]->IsScalar() == low.IsScalar();
    // Steps over the high half, or the loop would take it for the next low one.
    const Operand& high = has_high ? *inputs[++i] : low;
    const RegisterGrid grid =
        ReadGrid(execution, ExtentOfPair(execution, low, high),
                 [&](const ExecutionContext& lane) {
                   if (!has_high) return low.Read(lane);
                   // The mask keeps the sign of the low half out of the high one: 1 and -1 give
                   // 0x1FFFF, or 131071. Multiplying also works for a negative high half, as in -1
                   // and -1, which give -1.
                   return high.Read(lane) * 0x10000 | (low.Read(lane) & 0xFFFF);
                 });
    execution.processor().Print(RegisterToText(modifiers, grid));
  }
}

void ExecuteDumpswfp(const Execution& execution) {
  const std::vector<Operand*>& inputs = execution.instruction.Inputs();
  // The grid will hold the bits of 32-bit floats, whatever the width of the instruction, so the
  // modifiers have to say the same.
  InstructionModifiers modifiers =
      WithWidth(execution.instruction.modifiers(), 32);
  modifiers.Add(INSTRUCTION_MODIFIER_fp);
  for (size_t i = 0; i < inputs.size(); ++i) {
    const Operand& exponent = *inputs[i];
    if (PrintsAsText(exponent)) {
      execution.processor().Print(exponent.ToString());
    }
    if (!exponent.IsData()) continue;
    const bool has_mantissa = i + 1 < inputs.size() &&
                              inputs[i + 1]->IsData() &&
                              inputs[i + 1]->IsScalar() == exponent.IsScalar();
    // Unlike a low half in ExecuteDump32, an exponent means nothing alone. What stood before it
    // has already been printed.
    if (!execution.Require(has_mantissa, "An exponent without a mantissa")) {
      return;
    }
    const Operand& mantissa = *inputs[++i];
    const RegisterGrid grid = ReadGrid(
        execution, ExtentOfPair(execution, exponent, mantissa),
        [&](const ExecutionContext& lane) -> int64_t {
          // The grid stores integers, so the float travels as its bits: 1.0 as 0x3F800000.
          // Converting the number instead would lose its fraction.
          return absl::bit_cast<uint32_t>(
              base::SoftwareFloat(static_cast<uint16_t>(exponent.Read(lane)),
                                  static_cast<int16_t>(mantissa.Read(lane)))
                  .ToFloat());
        });
    execution.processor().Print(RegisterToText(modifiers, grid));
  }
}

}  // namespace korvane
