/*
 * Answers questions about an operation from its name alone: which operands its text has, which of
 * them are predicates, and what kind of result it writes. CountOperands starts from the defaults
 * of OperandCounts and overrides them by lane and name, with the help of CountOutputs and
 * CountMemoryInputs. Names are compared whole in most places, so flags must be cut off before a
 * call: "add.s" does not match "add".
 */
#include "korvane/compiler/assembler/lane_operation.h"

namespace korvane::assembler {
namespace {

bool HasPrefix(std::string_view name, std::string_view prefix) {
  return name.substr(0, prefix.size()) == prefix;
}

int32_t CountOutputs(std::string_view operation) {
  if (IsOneOf(operation,
              {"nop", "stp", "stu", "stw", "stdm", "stia", "stpm", "stall",
               "stalli", "voteand", "startioi", "interrupt"})) {
    return 0;
  }
  return operation == "ldw" || HasWideResult(operation) ? 2 : 1;
}

int32_t CountMemoryInputs(std::string_view operation) {
  if (IsOneOf(operation, {"stdm", "stpm"})) return 3;
  return IsOneOf(operation,
                 {"stp", "rdnx", "rdny", "stia", "rdnxyi", "quadrant"})
             ? 2
             : 1;
}

}  // namespace

const LaneFormat& FormatOf(Lane lane) {
  if (lane == Lane::kScalar) return kScalarLane;
  return lane == Lane::kMath ? kMathLane : kMemoryLane;
}

bool IsMad(std::string_view operation) {
  return HasPrefix(operation, "mad") || HasPrefix(operation, "msub");
}

bool IsNarrowMad(std::string_view operation) {
  return HasPrefix(operation, "madn") || HasPrefix(operation, "msubn");
}

// The test for a mad comes first, so back() is never called on an empty name. Of "madnw" and
// "madnn", only the first has a wide result.
bool HasWideResult(std::string_view mad) {
  return IsMad(mad) && mad.back() == 'w';
}

bool HasDataResult(std::string_view operation) {
  return IsOneOf(operation, {"or", "add", "sub", "max", "min", "abs", "sel",
                             "clz", "shr", "avg", "shl", "and", "xor", "not",
                             "mov", "popc", "satu", "absadd"});
}

bool WritesPredicates(std::string_view operation) {
  return IsOneOf(operation,
                 {"por", "seq", "sne", "slt", "sle", "pand", "pnot"});
}

bool ReadsPredicate(std::string_view operation, int32_t input) {
  return IsOneOf(operation, {"por", "pand", "pnot", "voteand"}) ||
         (input == 0 && IsOneOf(operation, {"branch", "startio", "interrupt"}));
}

OperandCounts CountOperands(Lane lane, std::string_view operation) {
  OperandCounts counts;
  counts.outputs = CountOutputs(operation);
  if (operation == "nop") {
    counts.inputs = 0;
    counts.empty_outputs = 1;
    counts.empty_inputs = lane == Lane::kMemory ? 1 : 2;
  } else if (lane == Lane::kMemory) {
    counts.inputs = CountMemoryInputs(operation);
    // These two stand in front of the one input counted above. The table has "ldpm" as "r <- o @
    // r": the old result and an address, then the register.
    if (IsOneOf(operation, {"ldpm", "lddm"})) counts.hidden_inputs = 2;
  } else if (IsOneOf(operation,
                     {"abs", "clz", "mov", "not", "pnot", "popc", "satu"})) {
    counts.inputs = 1;
    counts.empty_inputs = 1;
  } else if (IsOneOf(operation, {"ldu", "ldw", "stall", "stalli", "rdstat"})) {
    counts.inputs = 1;
  } else if (operation == "stw" || IsNarrowMad(operation)) {
    counts.inputs = 3;
  } else if (IsMad(operation) || IsOneOf(operation, {"startio", "startioi"})) {
    counts.inputs = 4;
  }
  // Apart from the chain above because "satu" needs both: one input and one empty place from
  // there, and here the predicate in front of them.
  if (IsOneOf(operation, {"sel", "satu", "startioi"})) counts.hidden_inputs = 1;
  if (operation == "dsel") counts.hidden_inputs = 2;
  return counts;
}

}  // namespace korvane::assembler
