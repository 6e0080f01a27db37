/*
 * Computes floating-point instructions and conversions on register bits, which travel as int64_t.
 * The width picks the format: at 32 the bits are reinterpreted as a float and the host does the
 * arithmetic, at 16 they go as uint16_t to the half-precision functions in base.
 * ComputeFloatingPoint and AddFloatingPoint return the bits of the result for the caller to write,
 * while the two conversions read their inputs and write output 0 themselves. A floating-point
 * width other than these is refused, and then 0 is returned or nothing is written.
 */
#include "korvane/compiler/execution/floating_point.h"

#include <cmath>

#include "absl/base/casts.h"
#include "base/half_float.h"
#include "korvane/base/half_arithmetic.h"
#include "korvane/base/integer_math.h"

namespace korvane {
namespace {

constexpr char kNoSuchNumbers[] = "No floating-point numbers of this width";

// The upper 32 bits are dropped, so it does not matter whether the register's value was
// sign-extended: 0x3F800000 gives 1.0f either way.
float ToFloat(int64_t value) {
  return absl::bit_cast<float>(static_cast<uint32_t>(value));
}

// The way through uint32_t leaves the upper half 0: -1.0f becomes the positive number 0xBF800000.
int64_t FromFloat(float value) { return absl::bit_cast<uint32_t>(value); }

// The comparisons return the integers 0 or 1, the other operations the bits of a float. If a or b
// is a NaN, snefp gives 1 and the other three comparisons 0.
int64_t ComputeSingle(const Execution& execution, float a, float b, float c) {
  switch (execution.opcode()) {
    case OPCODE_absfp:
      return FromFloat(std::fabs(a));
    case OPCODE_addfp:
      return FromFloat(a + b);
    case OPCODE_subfp:
      return FromFloat(a - b);
    case OPCODE_mulfp:
      return FromFloat(a * b);
    case OPCODE_madfp: {
      // Rounded on its own: no compiler may fuse it with the sum.
      const volatile float product = a * b;
      return FromFloat(product + c);
    }
    case OPCODE_divfp:
      return FromFloat(a / b);
    // A comparison with a NaN is false, so a is the result here and in minfp if either of the two
    // is a NaN. The same goes for equal numbers such as -0 and +0.
    case OPCODE_maxfp:
      return FromFloat(a < b ? b : a);
    case OPCODE_minfp:
      return FromFloat(b < a ? b : a);
    // Halves go away from zero: 2.5 becomes 3 and -2.5 becomes -3.
    case OPCODE_roundfp:
      return FromFloat(std::round(a));
    case OPCODE_rcpfp:
      return FromFloat(1 / a);
    case OPCODE_rsqrtfp:
      return FromFloat(1 / std::sqrt(a));
    case OPCODE_seqfp:
      return a == b;
    case OPCODE_snefp:
      return a != b;
    case OPCODE_sltfp:
      return a < b;
    case OPCODE_slefp:
      return a <= b;
    default:
      execution.Refuse("Unreachable code");
      return 0;
  }
}

int64_t ComputeHalf(const Execution& execution, uint16_t a, uint16_t b,
                    uint16_t c) {
  constexpr uint16_t kSign = 0x8000;
  switch (execution.opcode()) {
    case OPCODE_absfp:
      return a & ~kSign;
    case OPCODE_addfp:
      return base::HalfAdd(a, b);
    case OPCODE_subfp:
      // Subtracts by adding the negated number: flipping the top bit turns 0x3C00, which is 1,
      // into 0xBC00, which is -1.
      return base::HalfAdd(a, b ^ kSign);
    case OPCODE_mulfp:
      return base::HalfMultiply(a, b);
    case OPCODE_madfp:
      return base::HalfAdd(base::HalfMultiply(a, b), c);
    case OPCODE_divfp:
      return base::HalfDivide(a, b);
    case OPCODE_maxfp:
      // The bits themselves would give the wrong order, as -1 (0xBC00) lies above 1 (0x3C00)
      // there. HalfOrder supplies what is compared instead, here and in the comparisons below.
      return base::HalfOrder(a) < base::HalfOrder(b) ? b : a;
    case OPCODE_minfp:
      return base::HalfOrder(a) < base::HalfOrder(b) ? a : b;
    case OPCODE_roundfp:
      return base::HalfRound(a);
    case OPCODE_rcpfp:
      return base::HalfReciprocal(a);
    case OPCODE_rsqrtfp:
      return base::HalfReciprocalSqrt(a);
    case OPCODE_seqfp:
      return base::HalfOrder(a) == base::HalfOrder(b);
    case OPCODE_snefp:
      return base::HalfOrder(a) != base::HalfOrder(b);
    case OPCODE_sltfp:
      return base::HalfOrder(a) < base::HalfOrder(b);
    case OPCODE_slefp:
      return base::HalfOrder(a) <= base::HalfOrder(b);
    default:
      execution.Refuse("Unreachable code");
      return 0;
  }
}

// Both take the width of the number that they convert as a second input.
// Without it, or with 0, it is that of the instruction which writes the number;
// constants have the conversion's own.
int32_t ReadSourceWidth(const Execution& execution) {
  // The inputs are counted first because a conversion without a second one has no input 1 to read.
  const int64_t width =
      execution.instruction.GetNumDataInputs() > 1 ? execution.ReadRaw(1) : 0;
  if (width != 0) return static_cast<int32_t>(width);
  const Instruction* const writer = execution.instruction.Input(0)->producer();
  return writer == nullptr ? execution.width() : writer->width();
}

// What is out of reach becomes the largest or the smallest number.
int64_t SingleToInteger(float value) {
  // 2^63 is a float but one more than INT64_MAX, so the comparison must be strict: casting a float
  // that does not fit is undefined. A NaN fails the comparison too, and its sign bit then decides
  // which limit it becomes.
  constexpr float kLimit = 9223372036854775808.0f;  // 2^63
  if (std::fabs(value) < kLimit) return static_cast<int64_t>(value);
  return std::signbit(value) ? INT64_MIN : INT64_MAX;
}

}  // namespace

int64_t ComputeFloatingPoint(const Execution& execution, int64_t a, int64_t b,
                             int64_t c) {
  switch (execution.width()) {
    case 32:
      return ComputeSingle(execution, ToFloat(a), ToFloat(b), ToFloat(c));
    case 16:
      return ComputeHalf(execution, static_cast<uint16_t>(a),
                         static_cast<uint16_t>(b), static_cast<uint16_t>(c));
    default:
      execution.Refuse(kNoSuchNumbers);
      return 0;
  }
}

// Adds without looking at the opcode, so instructions other than addfp can use it too, where
// ComputeFloatingPoint would refuse those it does not list.
int64_t AddFloatingPoint(const Execution& execution, int64_t a, int64_t b) {
  switch (execution.width()) {
    case 32:
      return FromFloat(ToFloat(a) + ToFloat(b));
    case 16:
      return base::HalfAdd(static_cast<uint16_t>(a), static_cast<uint16_t>(b));
    default:
      execution.Refuse(kNoSuchNumbers);
      return 0;
  }
}

void ExecuteIntegerToFloat(const Execution& execution) {
  const int32_t source_width = ReadSourceWidth(execution);
  if (!execution.Require(source_width > 0, "No integers of this width")) return;
  // The register may hold more than the number, so it is first reduced to the source width: with 8
  // bits, 0xFF is -1 if the instruction is signed and 255 if not.
  const int64_t value = base::ExtendBits(execution.ReadRaw(0), source_width,
                                         execution.instruction.is_signed());
  switch (execution.width()) {
    case 32:
      // Rounds what needs more than 24 bits, so 16777217 becomes 16777216. The result already is a
      // register's bits, hence WriteRaw().
      return execution.WriteRaw(0, FromFloat(static_cast<float>(value)));
    case 16:
      return execution.WriteRaw(0, IntToHalf(value));
    default:
      execution.Refuse(kNoSuchNumbers);
  }
}

// Here the source width picks the floating-point format, and the instruction's own width is that
// of the integer. Write() fits the result to it: 300.0 in 8 bits is cut off to 44, or becomes 127
// if the instruction is signed and saturates.
void ExecuteFloatToInteger(const Execution& execution) {
  const int64_t value = execution.ReadRaw(0);
  switch (ReadSourceWidth(execution)) {
    case 32:
      return execution.Write(0, SingleToInteger(ToFloat(value)));
    case 16:
      return execution.Write(0, base::HalfToInt(static_cast<uint16_t>(value)));
    default:
      execution.Refuse(kNoSuchNumbers);
  }
}

}  // namespace korvane
