#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_FLOATING_POINT_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_FLOATING_POINT_H_

#include <cstdint>
#include <map>
#include <string>
#include <utility>

#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/base_translation.h"
#include "util/task/status.h"

namespace korvane::translation {

// A number with a point in two registers: mantissa * 2^(exponent - 141). The
// mantissa has 14 bits behind its first one, and the sign. Zero is (0, 0); see
// base::SoftwareFloat.
struct FloatPair {
  // That of products, so that the sum of two still has 16 bits. Numbers that
  // grow from round to round stay large.
  static constexpr int32_t kLargestExponent = 10000;

  Operand* exponent = nullptr;
  Operand* mantissa = nullptr;
  int32_t max_exponent = kLargestExponent;  // Of what blocks carry, too.
};

// Computes with floats on processors that only have integers. Floats come from
// constants and i2f, and go to f2i, comparisons and dumps. There is no
// infinity: results that are too large are wrong.
//
// Readers tell whether a value is a float, also through blocks. If one takes an
// integer for a float, or the other way round, that is an error.
class EmulateFloatingPoint final : public FallibleTranslation {
 public:
  using FallibleTranslation::FallibleTranslation;

  // Whether there is anything to do.
  bool NeedsEmulation() const;
  // An error if the program asks for what isn't known here.
  util::Status TryTranslate() override;

 private:
  // Tells what a value must be for this reader, and what blocks must carry for
  // that. Where a path to the reader isn't certain, there may also be something
  // else.
  void LearnFormat(const Operand* value, bool is_float,
                   const Instruction& reader, bool is_certain);
  bool IsFloat(const Operand* value) const;
  bool IsInteger(const Operand* value) const;

  void Rewrite(Instruction* instruction);
  void RewriteBoundary(Instruction* boundary);
  void AddPair(Instruction* boundary, int place);
  void CarryInteger(Instruction* start, Instruction* end, int place);
  void RewriteDump(Instruction* dump);
  void RewriteArithmetic(Instruction* instruction);
  void Refuse(const std::string& fault, const Instruction& instruction,
              const char* remedy);

  FloatPair GetPair(const Operand* value);
  void SetPair(Instruction* instruction, const FloatPair& pair);

  // The ids of values, each with whether somebody reads a float, and whether it
  // certainly gets there.
  std::map<std::pair<int32_t, bool>, bool> reads_;
  std::map<int32_t, FloatPair> pairs_;  // By the ids of floats.
  util::Status status_ = util::OkStatus();
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_FLOATING_POINT_H_
