/*
 * Grows the text of a random stage: lines collect in code_, declarations in head_, and registers
 * that later lines may read in values_ and scalars_. Helpers that return an operand may first add
 * lines that compute it. That works inside a call to Add, since arguments are evaluated before the
 * new line is appended, so what a line reads stands above it. Blocks close in the reverse order of
 * their opening.
 */
#include "korvane/compiler/testing/random_stage.h"

#include <cstdint>
#include <cstdlib>

namespace korvane {
namespace {

// "n3" for -3, where a name tells the value.
std::string Spell(int number) {
  // Widened first, since the absolute value of INT32_MIN doesn't fit in 32 bits.
  return absl::StrCat(number < 0 ? "n" : "", std::abs(int64_t{number}));
}

}  // namespace

std::string ElementType::modifiers() const {
  return absl::StrCat(is_signed ? ".s" : "",
                      width == 16 ? "" : absl::StrCat(".b", width));
}

ElementType RandomStage::ChooseType() {
  ElementType type;
  if (Has("bytes") && Chance(4)) type.width = 8;
  if (Has("wide") && Chance(8)) type.width = 32;
  type.is_signed = Has("signed") && Chance(4);
  return type;
}

// Forgets the registers written since the matching BeginBlock, whose sizes are on top of blocks_,
// so a block must be open. Their numbers aren't given out again.
void RandomStage::EndBlock(const std::string& end) {
  Add(end);
  values_.resize(blocks_.back().first);
  scalars_.resize(blocks_.back().second);
  blocks_.pop_back();
}

std::string RandomStage::Name(int number) {
  if (!Has("names") || !Chance(4)) return absl::StrCat(number);
  if (Chance(3)) return "__early_" + Spell(number);
  // Other stages may give it another value.
  const std::string name = absl::StrCat("__n", Number(2));
  const std::string declaration = absl::StrCat(".set ", name, "=", number);
  // The first number fixes what the name stands for. If head_ has __n0=5, a later 7 is written as
  // plain 7.
  if (!absl::StrContains(head_, absl::StrCat(".set ", name, "="))) {
    Declare(declaration);
  }
  // The line end keeps __n0=1 from matching __n0=12.
  return absl::StrContains(head_, declaration + "\n") ? name
                                                      : absl::StrCat(number);
}

int RandomStage::AnyNumber(int width) {
  return Has("limits") && Chance(5) ? AnyLimit(width)
                                    : Number(120) - (Has("signed") ? 20 : 0);
}

int RandomStage::AnyLimit(int width) {
  if (width == 8) return Pick({-128, -1, 127, 128, 255});
  if (width == 32 && Chance(3)) return Pick({INT32_MIN, INT32_MAX, 65536});
  return Pick(
      {-32767, -256, -1, 255, 256, 1023, 30000, 32767, 32768, 50000, 65535});
}

std::string RandomStage::LateParameter(int number) {
  const std::string name = "__late_" + Spell(number);
  Declare(absl::StrCat(".set ", name, "=0 null[-1]"));
  return name;
}

RandomStage::Value RandomStage::AnyScalar() {
  if (!scalars_.empty() && !Chance(4)) {
    return scalars_[Number(static_cast<int>(scalars_.size()))];
  }
  if (Has("tables") && Chance(2)) {
    Declare(".external_type __k UINT 16");
    return ComputeScalar("ldc", {}, "__k, ", Name(Number(10)));
  }
  if (Has("parameters") && Chance(2)) {
    return ComputeScalar(Pick({"add", "mul", "xor"}), {},
                         LateParameter(Number(9)), ", ", Name(Number(9)));
  }
  return ComputeScalar("mov", {}, Name(Number(40)));
}

std::string RandomStage::AnyInput(int width) {
  switch (Number(8)) {
    case 0:
      return Pick({"x", "y"});
    case 1:
    case 2:
      return Name(AnyNumber(width));
    case 3:
      return AnyScalar().name;
    default:
      return AnyValue().name;
  }
}

std::string RandomStage::ScalarCondition() {
  // Taken before the recursion, so sp0 can stand below sp1, which it reads. A call makes 0.25 *
  // 1.5 = 0.375 more on average, so the recursion dies out.
  const std::string condition = absl::StrCat("sp", num_conditions_++);
  if (Chance(4)) {
    const std::string other = ScalarCondition();
    if (Chance(2)) {
      Add("pnot ", condition, " <- ", other);
    } else {
      Add(Pick({"pand", "por"}), " ", condition, " <- ", other, ", ",
          ScalarCondition());
    }
    return condition;
  }
  const std::string number = Has("parameters") && Chance(2)
                                 ? LateParameter(Number(9))
                                 : AnyScalar().name;
  Add(Pick({"slt", "sle", "seq", "sne"}), " ", condition, " <- ", number, ", ",
      Name(Number(9)));
  return condition;
}

// The new code must leave its result in t0, hence new registers start at t1.
void RandomStage::SetResult(const std::string& code) {
  code_ = code;
  values_ = {{"t0", {}}};
  num_registers_ = 1;
}

// The factor 3 gives values different weights: a and then b lead to 9 * t0 + 3 * a + b, so
// swapping them changes the sum.
void RandomStage::WriteSum() {
  for (const auto* registers : {&values_, &scalars_}) {
    for (const Value& value : *registers) {
      if (value.name == "t0") continue;
      if (value.type.width == 32) {
        Add("shr.b32 t99 <- ", value.name, ", ", 1 + Number(20));
        Add("mad t0 <- t0, 5, t99");
      }
      Add("mad t0 <- t0, 3, ", value.name);
    }
  }
}

}  // namespace korvane
