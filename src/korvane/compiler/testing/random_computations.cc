/*
 * Adds randomly chosen instructions to a stage, as lines of program text that build on values the
 * stage already has. WriteComputation draws a number and hands over to one writer; where the stage
 * lacks the feature for it, a plain lane instruction is written instead. The writers take operands
 * from the stage and mostly let Compute or ComputeScalar name the result. Operands are bounded
 * where it matters: divisors aren't zero, and the indices of memories stay within them. The
 * predicate p0 is shared, so a writer that uses it sets it first.
 */
#include "korvane/compiler/testing/random_computations.h"

#include <algorithm>
#include <string>

#include "absl/strings/str_cat.h"

namespace korvane {
namespace {

using Value = RandomStage::Value;

// --- Instructions

// Mostly that of the inputs, or any other.
ElementType TypeFor(const Value& a, const Value& b, RandomStage* stage) {
  if (stage->Has("types") && stage->Chance(3)) return stage->ChooseType();
  // Narrow inputs still compute in 16 bits: widths 8 and 8 give 16, while 8 and 32 give 32. One
  // signed input is enough to make the type signed.
  return {std::max({a.type.width, b.type.width, 16}),
          a.type.is_signed || b.type.is_signed};
}

// By numbers that nobody can object to, or that the program computes.
void WriteDivisionOrShift(const std::string& number, const ElementType& type,
                          RandomStage* stage) {
  const bool divides = stage->Chance(2);
  // Number(n) gives 0 to n - 1, so a literal divisor is 1 to 20 and a literal shift 1 to 6.
  std::string other = stage->Name(1 + stage->Number(divides ? 20 : 6));
  if (stage->Chance(4)) {
    // The mask 62 clears the lowest bit, so after adding 1 the divisor is odd and between 1 and
    // 63, never zero: 200 becomes 8, then 9. A shift needs no such step, since 0 to 7 is less than
    // even 8 bits.
    const std::string value = stage->AnyValue().name;
    other = stage->NewRegister();
    stage->Add("and ", other, " <- ", value, divides ? ", 62" : ", 7");
    if (divides) stage->Add("add ", other, " <- ", other, ", 1");
  }
  stage->Compute(divides ? stage->Pick({"div", "rem"})
                         : stage->Pick({"shr", "shr", "shl"}),
                 type, number, ", ", other);
}

// Compares, then selects by p0. The optional steps rewrite p0 in place, so they must stand between
// the comparison and the selection.
void WriteChoice(const Value& value, const std::string& input,
                 const ElementType& type, RandomStage* stage) {
  stage->Add(stage->Pick({"slt", "sle", "seq", "sne"}), type.modifiers(),
             " p0 <- ", value.name, ", ", input);
  if (stage->Chance(5)) stage->Add("pnot p0 <- p0");
  if (stage->Chance(5)) {
    const std::string condition = stage->ScalarCondition();
    stage->Add(stage->Pick({"pand", "por"}), " p0 <- p0, ", condition);
  }
  stage->Compute("sel", type, "p0, ", stage->AnyInput(type.width), ", ",
                 stage->AnyInput(type.width));
}

void WriteLaneInstruction(RandomStage* stage) {
  const Value a = stage->AnyValue();
  const Value b = stage->AnyValue();
  const ElementType type = TypeFor(a, b, stage);
  const std::string input =
      stage->Chance(2) ? b.name : stage->AnyInput(type.width);
  // Numbers 8 to 10 have no case and reach the common instructions at the end, as do the cases
  // that break because a feature is absent or the type is too wide.
  switch (stage->Number(11)) {
    case 0:
    case 1:
      return WriteDivisionOrShift(a.name, type, stage);
    case 2:
      return WriteChoice(a, input, type, stage);
    case 3:
      stage->Compute("mad", type, a.name, ", ", stage->Name(stage->Number(20)),
                     ", ", input);
      return;
    case 4:
      if (!stage->Has("many")) break;
      stage->Compute(stage->Pick({"add", "max", "min"}), type, a.name, ", ",
                     input, ", ", stage->AnyInput(type.width));
      return;
    case 5:
      stage->Compute(stage->Pick({"add.sat", "sub.sat"}), type, a.name, ", ",
                     input);
      return;
    case 6:
      if (stage->Chance(2)) {
        stage->Compute(stage->Pick({"abs", "not"}), type, a.name);
      } else {
        stage->Compute(stage->Pick({"clz", "popc"}), {}, a.name);
      }
      return;
    case 7:
      // The instructions below are written with 16 bits whatever the type was, so a 32-bit type
      // takes a common instruction instead of being cut.
      if (type.width == 32) break;
      // With so many digits behind the point.
      stage->Compute(stage->Pick({"mul.f8", "mul.f12", "mul.rtn.f8", "mulhi"}),
                     {16, type.is_signed}, a.name, ", ", input);
      return;
  }
  stage->Compute(stage->Pick({"add", "sub", "mul", "max", "min", "xor", "and",
                              "or", "absd", "avg"}),
                 type, a.name, ", ", input);
}

// What is the same for all pixels.
void WriteScalarInstruction(RandomStage* stage) {
  const Value a = stage->AnyScalar();
  const Value b = stage->AnyScalar();
  // Both scalars count for the type, even where the instruction uses only the first.
  const ElementType type = TypeFor(a, b, stage);
  switch (stage->Number(5)) {
    case 0:
      // The range 1 to 9 suits both uses: as a divisor it can't be zero, and as a shift it stays
      // below 16.
      stage->ComputeScalar(stage->Pick({"div", "rem", "shr"}), type, a.name,
                           ", ", stage->Name(1 + stage->Number(9)));
      return;
    case 1:
      stage->ComputeScalar("sel", type, stage->ScalarCondition(), ", ", a.name,
                           ", ", stage->Name(stage->Number(30)));
      return;
    case 2:
      stage->ComputeScalar(stage->Pick({"add.sat", "sub.sat"}), type, a.name,
                           ", ", b.name);
      return;
    default:
      // The literal lies between -20 and 39, so negative operands occur too.
      stage->ComputeScalar(
          stage->Pick({"add", "sub", "mul", "max", "min", "xor"}), type, a.name,
          ", ",
          stage->Chance(2) ? b.name : stage->Name(stage->Number(60) - 20));
  }
}

// Converts an integer to a float, computes with it in one register, and converts it back, so that
// the stage ends up with a signed 16-bit value.
void WriteFloats(RandomStage* stage) {
  const bool is_half = stage->Chance(2);
  const std::string width = is_half ? ".b16 " : ".b32 ";
  // The two numbers are joined as text: 7 and 5 give 7.5, not 7.05. Halves end in h, the wider
  // floats in f.
  const auto literal = [stage, is_half] {
    return absl::StrCat(stage->Number(60), ".", stage->Number(99),
                        is_half ? "h" : "f");
  };
  const std::string number = stage->NewRegister();
  const std::string result = stage->NewRegister();
  // The conversion's width may follow from the number. So does the sign, and
  // processors need one.
  const bool tells_width = stage->Chance(2);
  // Without steps the number is at most 1023; with them the mask may keep all sixteen bits.
  const bool is_small = !stage->Has("steps") || stage->Chance(2);
  stage->Add(tells_width ? "and " : "and.s ", number, " <- ",
             stage->AnyValue().name, ", ",
             is_small ? stage->Pick({"63", "1023"}) : "65535");
  stage->Add("i2f.s", width, result, " <- ", number, tells_width ? ", 16" : "");
  // The 1 is a digit in front of the literal, not an operand of its own: 7.5f becomes 17.5f. The
  // operand therefore lies between 10.0 and 159.98, and divfp can't divide by zero.
  stage->Add(stage->Pick({"mulfp", "addfp", "subfp", "divfp"}), width, result,
             " <- ", result, ", 1", literal());
  if (stage->Chance(2)) {
    stage->Add("madfp", width, result, " <- ", result, ", ", literal(), ", ",
               literal());
  }
  if (stage->Chance(3)) {
    stage->Add("sltfp", width, "p0 <- ", result, ", ", literal());
    stage->Add("sel.fp", width, result, " <- p0, ", result, ", ", literal());
  }
  stage->Compute("f2i", {16, true}, result,
                 stage->Chance(2) ? (is_half ? ", 16" : ", 32") : "");
}

// --- Numbers that change their width and sign

ElementType AnyType(RandomStage* stage) {
  // Without bytes or wide, 16 stands in for 8 or 32, so a width that the stage doesn't allow is
  // never drawn.
  return {stage->Pick(
              {stage->Has("bytes") ? 8 : 16, 16, stage->Has("wide") ? 32 : 16}),
          stage->Has("signed") && stage->Chance(2)};
}

// Of a register, which may be a scalar.
void WriteStep(const std::string& number, RandomStage* stage) {
  // The register is both the target and the first operand, so steps in a row form a chain. Each
  // step draws its type anew, and the same register may be read and written at different widths.
  const ElementType type = AnyType(stage);
  const std::string line =
      absl::StrCat(type.modifiers(), " ", number, " <- ", number, ", ");
  // A leading s tells a scalar. Its other operand must be a literal or a scalar too, because a
  // lane's value may differ between pixels and the result must not.
  const std::string input =
      stage->Chance(2)        ? stage->Name(stage->AnyLimit(type.width))
      : number.front() == 's' ? stage->AnyScalar().name
                              : stage->AnyInput(type.width);
  switch (stage->Number(4)) {
    case 0:
      // As people scale a number.
      if (stage->Chance(2)) stage->Add("mul", line, input);
      // Uses the same type and register as the optional multiplication, so it shifts the product
      // that was just left there.
      stage->Add(stage->Pick({"shr", "shr", "shl"}), line,
                 stage->AnyShift(type.width));
      return;
    case 1:
      stage->Add(
          stage->Pick({"slt", "sle", "seq", "sne", "add.sat", "sub.sat"}), line,
          input);
      return;
    default:
      stage->Add(stage->Pick({"add", "sub", "mul", "mul", "max", "min", "xor",
                              "and", "or", "absd", "avg"}),
                 line, input);
  }
}

void WriteSteps(RandomStage* stage) {
  const bool is_scalar = stage->Chance(3);
  // The input is first moved into a 32-bit register. The steps then overwrite this copy, with room
  // for their widths, and the input keeps its value for other instructions.
  const ElementType type = {32, stage->Chance(2)};
  const std::string input =
      is_scalar ? stage->AnyScalar().name : stage->AnyInput();
  const std::string number =
      (is_scalar ? stage->ComputeScalar("mov", type, input)
                 : stage->Compute("mov", type, input))
          .name;
  // Two to four steps.
  for (int count = 2 + stage->Number(3); count > 0; --count) {
    WriteStep(number, stage);
  }
}

// --- Tables and memories

// Stages share the tables, and look at different parts of them.
void WriteLookup(RandomStage* stage) {
  // The mask bounds the index whatever the value was: 300 with the mask 63 gives 44. No index
  // exceeds 255.
  const Value index = stage->Compute("and", {}, stage->AnyValue().name, ", ",
                                     stage->Pick({"15", "63", "255"}));
  if (stage->Has("wide") && stage->Chance(6)) {
    // The declared width and that of the result must go together: 32 for __wide_lut, 8 for
    // __curve.
    stage->Declare(".external_type __wide_lut UINT 32");
    stage->Compute("lut", {32}, "__wide_lut, ", index.name);
  } else if (stage->Has("bytes") && stage->Chance(3)) {
    stage->Declare(".external_type __curve UINT 8");
    stage->Compute("lut", {8}, "__curve, ", index.name);
  } else {
    stage->Declare(".external_type __lut UINT 16");
    stage->Compute("lut", {}, "__lut, ", index.name);
  }
}

// Each pixel has four words. Those of other stages may have the same name.
void WriteMemory(RandomStage* stage) {
  // Must be a power of two, as kSize - 1 serves as a mask below: 4 gives the mask 3 and so the
  // words 0 to 3, whereas 5 would give the mask 4 and reach only 0 and 4.
  constexpr int kSize = 4;
  const ElementType type = {stage->Has("wide") && stage->Chance(4) ? 32 : 16};
  // Each width has its own memory, so that this stage stores and loads the words of one name with
  // one width.
  const std::string memory =
      absl::StrCat(type.width == 32 ? "__wide_memory" : "__memory");
  // All words are stored before the first load, since a computed index may reach each of them and
  // must find a value there.
  for (int i = 0; i < kSize; ++i) {
    stage->Add("store", type.modifiers(), " ", memory, ", ", i, " <- ",
               stage->AnyInput());
  }
  // Gives a literal, or adds an instruction that masks a value and gives its register. Callers
  // fetch the place before they add the store or load, so that the index is computed first.
  const auto index = [&] {
    if (stage->Chance(2)) return stage->Name(stage->Number(kSize));
    const bool is_for_lanes = stage->Chance(2);
    const std::string result =
        is_for_lanes ? stage->NewRegister() : stage->NewScalar();
    stage->Add("and ", result, " <- ",
               is_for_lanes ? stage->AnyValue().name : stage->AnyScalar().name,
               ", ", kSize - 1);
    return result;
  };
  // May overwrite one of the words. A load whose index meets this one must then see the newer
  // value.
  if (stage->Chance(2)) {
    const std::string place = index();
    stage->Add("store", type.modifiers(), " ", memory, ", ", place, " <- ",
               stage->AnyInput());
  }
  for (int count = 1 + stage->Number(2); count > 0; --count) {
    const std::string place = index();
    stage->Compute("load", type, memory, ", ", place);
  }
}

// --- Blocks

// Changes a value again and again, or sometimes.
void WriteBlock(int depth, RandomStage* stage) {
  const bool has_steps = stage->Has("carried") && stage->Chance(2);
  const std::string input = stage->AnyInput();
  // Set before the block, so that it has a value even if the branch isn't taken or the loop makes
  // no round. The updates at the end of the block write it in place, which carries it from round
  // to round.
  const Value value = stage->Compute("mov", {has_steps ? 32 : 16}, input);
  std::string end = "endif";
  // What the block mixes into the value: a literal from 1 to 9 in a branch, the counter in a loop.
  std::string number = stage->Name(1 + stage->Number(9));
  if (stage->Chance(2)) {
    end = "endloop";
    std::string limit = stage->Name(2 + stage->Number(5));
    if (stage->Chance(3)) {
      // Perhaps no round at all.
      const std::string any = stage->AnyScalar().name;
      limit = stage->NewScalar();
      stage->Add("and ", limit, " <- ", any, ", 7");
    }
    number = stage->NewScalar();
    // The counter starts at 0 to 2 and grows by 1 or 2 while it is below the limit: a start of 1,
    // a limit of 6 and a step of 2 give the rounds 1, 3 and 5.
    stage->BeginBlock(stage->Pick({"loop", "loop.s"}), " ", number, " <- ",
                      stage->Name(stage->Number(3)), ", ", limit, ", ",
                      1 + stage->Number(2));
  } else {
    const std::string condition = stage->ScalarCondition();
    stage->BeginBlock("if <- ", condition);
  }
  // Blocks nest at most three deep, since depth begins at 0 and no block is added inside one of
  // depth 2. The inner block ends itself before this one goes on.
  if (depth < 2 && stage->Chance(4)) WriteBlock(depth + 1, stage);
  if (stage->Chance(3)) WriteLaneInstruction(stage);
  if (has_steps) WriteStep(value.name, stage);
  stage->Add(stage->Pick({"add", "mul", "sub", "max", "xor"}), " ", value.name,
             " <- ", value.name, ", ", number);
  stage->Add("mad ", value.name, " <- ", value.name, ", 3, ",
             stage->AnyInput());
  stage->EndBlock(end);
}

}  // namespace

void WriteComputation(RandomStage* stage) {
  if (stage->Chance(20)) stage->Add("membarall");
  // Numbers 10 to 15 have no case, and so lead to a lane instruction whatever features the stage
  // has.
  switch (stage->Number(16)) {
    case 0:
      if (stage->Has("tables")) return WriteLookup(stage);
      break;
    case 1:
      if (stage->Has("memories")) return WriteMemory(stage);
      break;
    case 2:
      if (stage->Has("floats")) return WriteFloats(stage);
      break;
    case 3:
      if (stage->Has("blocks")) return WriteBlock(0, stage);
      break;
    case 4:
      if (stage->Has("parameters")) {
        stage->Compute(stage->Pick({"add", "mul"}), {}, stage->AnyValue().name,
                       ", ", stage->LateParameter(stage->Number(9)));
        return;
      }
      break;
    case 5:
      if (stage->Has("unneeded")) {
        // The product is zero for any input, so nothing that led to the input matters to the
        // result.
        stage->Compute("mul", {}, stage->AnyInput(), ", 0");
        return;
      }
      break;
    case 6:
    case 7:
      if (stage->Has("steps")) return WriteSteps(stage);
      break;
    case 8:
    case 9:
      return WriteScalarInstruction(stage);
  }
  WriteLaneInstruction(stage);
}

}  // namespace korvane
